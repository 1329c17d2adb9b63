#pragma once

#include <QObject>

/// The singleton TWMarkup: what comes from outside goes through it before it stands in rich text.
class Markup : public QObject {
    Q_OBJECT

public:
    Q_INVOKABLE QString escape(const QString& text) const;
};
