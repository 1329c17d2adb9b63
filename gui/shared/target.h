// What the user clicks at to give entropy: a small window with a target on it, above all others.
#pragma once

#include <QLabel>
#include <QRect>

class Target : public QLabel {
    Q_OBJECT

public:
    explicit Target(const QRect& screen);

signals:
    void clicked(int x, int y);  // in the window's coordinates
    /// A click beside the circle, or anywhere else: then another window becomes active. The mouse
    /// is not grabbed, as that would take all clicks from the whole desktop.
    void missed();
    void typed();  // a key that gives no entropy: it is for the window below

protected:
    void mousePressEvent(QMouseEvent* press) override;
    void keyPressEvent(QKeyEvent* press) override;
    bool event(QEvent* event) override;
};
