// What the user clicks at to give entropy: a small window with a target on it, above all others.
#pragma once

#include <QElapsedTimer>
#include <QLabel>
#include <QRect>

class Target : public QLabel {
    Q_OBJECT

public:
    explicit Target(const QRect& screen);

signals:
    void clicked(int x, int y);  // in the window's coordinates
    /// A click beside the circle, or anywhere else: then another window becomes active. The mouse
    /// is not grabbed, as that would take all clicks from the whole desktop. Right after a jump it
    /// is none: the second click of a double click finds the target gone, and so does a keyboard
    /// that follows the mouse.
    void missed();
    void typed();  // a key that gives no entropy: it is for the window below

protected:
    void mousePressEvent(QMouseEvent* press) override;
    void keyPressEvent(QKeyEvent* press) override;
    bool event(QEvent* event) override;

private:
    QElapsedTimer sinceJump_;
};
