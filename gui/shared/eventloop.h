// An event loop to wait in, while the screens stay alive. A click that leads here holds the mouse
// until its handler returns: the next one would be lost, or go to the button behind.
#pragma once

#include <QEventLoop>

class EventLoop : public QEventLoop {
public:
    int exec();
};
