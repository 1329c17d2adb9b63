// ./dev bench table: how long a window with 10 000 rows keeps its user waiting, without a graphics
// card.
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQmlApplicationEngine>
#include <QQuickWindow>
#include <QStandardItemModel>
#include <algorithm>
#include <cstdio>

#include "qmlkit/kit.h"

namespace {

constexpr auto screen = R"(
    import QtQuick 2.15
    import QtQuick.Window 2.15
    import twcomponents 2.0
    Window {
        property var model
        width: 1280; height: 720; visible: true
        TWTableView {
            objectName: "table"; anchors.fill: parent; sourceModel: model; sortIndicatorColumn: -1
            TWTableViewColumn { role: "display"; title: "Name"; enableSort: true }
            TWTableViewColumn { role: "toolTip"; title: "Address"; enableSort: true }
            TWTableViewColumn { role: "statusTip"; title: "State"; enableSort: true }
        }
    })";

/// From the call to the end of the frame that shows its effect.
double milliseconds(QQuickWindow& window, const std::function<void()>& action) {
    bool shown = false;
    const auto connection =
        QObject::connect(&window, &QQuickWindow::frameSwapped, [&] { shown = true; });
    QElapsedTimer timer;
    timer.start();
    action();
    QCoreApplication::sendPostedEvents();
    window.update();
    while (!shown) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QObject::disconnect(connection);
    return timer.nsecsElapsed() / 1e6;
}

}  // namespace

int main(int arguments, char** values) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software);
    QGuiApplication application(arguments, values);

    QStandardItemModel model;
    for (int i = 0; i < 10000; ++i) {
        auto* item = new QStandardItem(QString("Филиал %1").arg(i * 7919 % 10000));
        item->setToolTip(QString("gw%1.example.ru").arg(i));
        item->setStatusTip(i % 5 ? "Ready to connect" : "Certificate is not bound to the profile");
        model.appendRow(item);
    }
    QElapsedTimer start;
    start.start();
    QQmlApplicationEngine engine;
    twcomponents::addTo(engine);
    engine.setInitialProperties({{"model", QVariant::fromValue<QObject*>(&model)}});
    engine.loadData(screen);
    auto& window = *qobject_cast<QQuickWindow*>(engine.rootObjects().at(0));
    auto& table = *window.findChild<QObject*>("table");
    milliseconds(window, [] {});
    std::printf("first frame          %6.1f ms\n", start.nsecsElapsed() / 1e6);

    const auto print = [&](const char* what, const std::function<void()>& action) {
        std::printf("%-20s %6.1f ms\n", what, milliseconds(window, action));
    };
    print("sort", [&] { table.setProperty("sortIndicatorColumn", 0); });
    print("sort the other way",
          [&] { table.setProperty("sortIndicatorOrder", Qt::DescendingOrder); });
    print("first letter sought", [&] { table.setProperty("filterString", "ф"); });
    print("next letter", [&] { table.setProperty("filterString", "фи"); });
    print("wildcards", [&] { table.setProperty("filterString", "ф*9?"); });
    table.setProperty("filterString", "");
    auto& rows = *table.property("rows").value<QObject*>();
    const auto pick = [&](int row, int modifiers) {
        QMetaObject::invokeMethod(&rows, "pick", Q_ARG(int, row), Q_ARG(int, modifiers));
    };
    print("select a row", [&] { pick(0, Qt::NoModifier); });
    print("select all", [&] { pick(9999, Qt::ShiftModifier); });
    double longest = 0;
    for (int y = 0; y < 6000; y += 130)
        longest =
            std::max(longest, milliseconds(window, [&] { table.setProperty("contentY", y); }));
    std::printf("scroll, longest      %6.1f ms\n", longest);
}
