#pragma once

#include <QObject>

/// The singleton TWMarkup, for rich text.
class Markup : public QObject {
    Q_OBJECT

public:
    /// What comes from outside goes through this before it stands in rich text.
    Q_INVOKABLE QString escape(const QString& text) const;
    /// What can be read of a rich text.
    Q_INVOKABLE QString plain(const QString& richText) const;
};
