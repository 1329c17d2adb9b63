#pragma once

#include <QObject>

class QQuickItem;

/// The singleton TWClipboard: how fields take what was copied elsewhere.
class Clipboard : public QObject {
    Q_OBJECT

public:
    /// In place of what is selected in the field: one line, without the blanks and line ends around
    /// it that come along from tables and letters. A validator would take nothing because of them,
    /// and in a password nobody sees them. `marked`: what is selected in any window, as the middle
    /// button wants it.
    Q_INVOKABLE void paste(QQuickItem* field, bool marked = false) const;
};
