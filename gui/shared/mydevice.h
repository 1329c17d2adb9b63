// The display, for screens that place and scale themselves. It is the primary one at the moment of
// asking; without any, texts, sizes and rectangles are empty.
#pragma once

#include <QGuiApplication>
#include <QObject>
#include <QRect>
#include <QScreen>
#include <QSysInfo>

class MyDevice : public QObject {
    Q_OBJECT

    Q_PROPERTY(double dp READ dp CONSTANT)
    Q_PROPERTY(bool screenParamsValid READ screenParamsValid CONSTANT)
    Q_PROPERTY(QString cpuArch READ cpuArch CONSTANT)
    Q_PROPERTY(bool isMobile READ isMobile CONSTANT)

public:
    explicit MyDevice(QObject* parent = nullptr);
    /// Created by the first call and never destroyed: QML refers to it to the end.
    static MyDevice* instance();

    /// Device pixels for each pixel of the design, whose screen has 96 in an inch. Never below 1:
    /// televisions and projectors have few, but are seen from afar.
    double dp() const { return dp_; }
    Q_INVOKABLE double dp(int value) const { return value * dp_; }
    Q_INVOKABLE double dpX(int value) const { return value * dpX_; }
    Q_INVOKABLE double dpY(int value) const { return value * dpY_; }

    /// Whether the screen has room for the whole layout.
    bool screenParamsValid() const;
    /// Without the panels of the desktop, so docks need no margins of their own.
    QRect desktopAvailableGeometry() const { return ask(&QScreen::availableGeometry); }
    QSize desktopAvailableSize() const { return ask(&QScreen::availableSize); }
    /// What a window gets of it at most, with a frame around.
    QSize roomForWindows() const { return desktopAvailableSize() - QSize(0, 48); }
    QSize desktopSize() const { return ask(&QScreen::size); }
    QSizeF screenPhysicalSize() const { return ask(&QScreen::physicalSize); }  // millimetres

    QString screenManufacturer() const { return ask(&QScreen::manufacturer); }
    QString screenModel() const { return ask(&QScreen::model); }
    QString screenSerialNumber() const { return ask(&QScreen::serialNumber); }
    QString screenName() const { return ask(&QScreen::name); }

    QString cpuArch() const { return QSysInfo::currentCpuArchitecture(); }
    bool isMobile() const { return false; }

private:
    template <typename Value>
    static Value ask(Value (QScreen::*property)() const) {
        const QScreen* const screen = QGuiApplication::primaryScreen();
        return screen ? (screen->*property)() : Value{};
    }

    const double dp_, dpX_, dpY_;
};
