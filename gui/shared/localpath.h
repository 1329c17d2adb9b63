// Files as the screens name them.
#pragma once

#include <QString>
#include <QUrl>

/// Dialogs answer "file:" URLs. Everything else is a plain path, in which "#" and "%20" are what
/// they look like.
inline QString localPath(const QString& given) {
    return given.startsWith("file:", Qt::CaseInsensitive) ? QUrl(given).toLocalFile() : given;
}
