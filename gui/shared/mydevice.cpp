#include "gui/shared/mydevice.h"

#include <QDebug>
#include <algorithm>

namespace {

double scale(double dotsPerInch) {
    return std::max(1.0, static_cast<int>(dotsPerInch) / 96.0);
}

}  // namespace

MyDevice* MyDevice::instance() {
    static MyDevice* const instance = new MyDevice;
    return instance;
}

MyDevice::MyDevice(QObject* parent)
    : QObject(parent),
      dp_(scale(ask(&QScreen::physicalDotsPerInch))),
      dpX_(scale(ask(&QScreen::physicalDotsPerInchX))),
      dpY_(scale(ask(&QScreen::physicalDotsPerInchY))) {
    const auto pair = [](const auto& size) {
        return QString("%1x%2").arg(size.width()).arg(size.height());
    };
    const auto log = [] { return qDebug().noquote(); };
    log() << QString("*** dp: %1, dp_X: %2, dp_Y: %3").arg(dp_).arg(dpX_).arg(dpY_);
    log() << "*** screenManufacturer:" << screenManufacturer();
    log() << "*** screenModel:" << screenModel();
    log() << "*** screenSerialNumber:" << screenSerialNumber();
    log() << "*** screenName:" << screenName();
    log() << "*** desktopSize:" << pair(desktopSize());
    log() << "*** desktopAvailableSize:" << pair(desktopAvailableSize());
    log() << "*** screenPhysicalSize:" << pair(screenPhysicalSize());
}

bool MyDevice::screenParamsValid() const {
    const QSize size = desktopSize() * ask(&QScreen::devicePixelRatio);
    return size.width() >= 800 && size.height() >= 600;
}
