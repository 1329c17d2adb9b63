#include "qmlkit/markup.h"

QString Markup::escape(const QString& text) const {
    return text.toHtmlEscaped();
}
