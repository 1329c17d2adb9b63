#include "qmlkit/markup.h"

#include <QTextDocumentFragment>

QString Markup::escape(const QString& text) const {
    return text.toHtmlEscaped();
}

QString Markup::plain(const QString& richText) const {
    return QTextDocumentFragment::fromHtml(richText).toPlainText();
}
