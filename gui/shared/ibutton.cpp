#include "gui/shared/ibutton.h"

#include <QCoreApplication>
#include <QTimer>

#include "gui/shared/eventloop.h"

using namespace std::chrono_literals;

bool awaitIButton(const iButtonUi& reader, std::chrono::milliseconds limit) {
    EventLoop loop;
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        if (reader.checkiButton() == 0) loop.quit();
    });
    look.start(15ms);
    QTimer::singleShot(limit, &loop, &QEventLoop::quit);
    loop.exec();
    return reader.checkiButton() == 0;
}

QString requestForIButton() {
    return QCoreApplication::translate("iButton", "Touch identificator...");
}
