#pragma once

#include <QObject>

class QQuickItem;

/// The singleton TWSpeech: what screen readers have to be told beside what Qt tells them.
class Speech : public QObject {
    Q_OBJECT

public:
    /// Arrow keys have led to this row, while its list keeps the focus.
    Q_INVOKABLE void follow(QQuickItem* row) const;

    /// This Accessible.Notification has a new text.
    Q_INVOKABLE void announce(QQuickItem* notification) const;
};
