#include "gui/shared/target.h"

#include <QLineF>
#include <QMouseEvent>
#include <algorithm>
#include <cmath>

Target::Target(const QRect& screen) {
    setWindowFlags(Qt::WindowStaysOnTopHint | Qt::FramelessWindowHint);
    setAttribute(Qt::WA_TranslucentBackground);
    const double longer = std::max(screen.width(), screen.height());
    const int side = std::max(93, static_cast<int>(3.3 * std::sqrt(longer)));
    setFixedSize(side, side);  // tiling desktops let such windows float
    // Not every desktop has translucent windows.
    setMask(QRegion(rect().adjusted(-1, -1, 1, 1), QRegion::Ellipse));
    setScaledContents(true);
    setPixmap(QPixmap(":/images/target.png"));
}

void Target::mousePressEvent(QMouseEvent* press) {
    const QPoint point = press->localPos().toPoint();
    const bool hit = std::floor(QLineF(rect().center(), point).length()) <= (width() + 1) / 2 + 1;
    press->setAccepted(hit);
    if (hit)
        emit clicked(point.x(), point.y());
    else
        emit missed();
}

void Target::keyPressEvent(QKeyEvent* /*press*/) {
    emit typed();
}

bool Target::event(QEvent* event) {
    if (event->type() == QEvent::Move) sinceJump_.start();
    if (event->type() == QEvent::WindowDeactivate && sinceJump_.hasExpired(1000)) emit missed();
    return QLabel::event(event);
}
