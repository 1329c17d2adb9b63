// A small screen of the kit's controls, used by mouse and keyboard.
#pragma once

#include <QQmlApplicationEngine>
#include <QQuickWindow>
#include <QTest>

#include "qmlkit/kit.h"
#include "qmlkit/tests/application.h"

class Screen {
public:
    /// The QML of what stands in the window. Tests find its objects by their objectName.
    explicit Screen(const QByteArray& content, const QVariantMap& properties = {}) {
        twcomponents::addTo(engine_);
        engine_.setInitialProperties(properties);
        engine_.loadData(R"(
            import QtQuick 2.15
            import QtQuick.Layouts 1.15
            import QtQuick.Templates 2.15 as T
            import twcomponents 2.0
            T.ApplicationWindow {
                id: window
                property var model
                property var heard: []
                function hear(something) { heard = heard.concat([something]) }
                visible: true; width: 600; height: 400
        )" + content + "}");
        if (engine_.rootObjects().isEmpty()) throw std::runtime_error("the screen doesn't load");
        QTest::qWait(0);
    }

    QQuickWindow& window() { return *qobject_cast<QQuickWindow*>(engine_.rootObjects()[0]); }
    QObject& operator[](const char* name) {
        auto* object = window().findChild<QObject*>(name);
        if (!object) throw std::runtime_error(name);
        return *object;
    }

    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(&window(), key, modifiers);
    }
    void type(const QString& text) {
        for (const QChar letter : text) QTest::keyClick(&window(), letter.toLatin1());
    }
    void click(const QPoint& place, Qt::KeyboardModifiers modifiers = {}) {
        QTest::qWait(20);
        window().grabWindow();  // everything lies where it is shown, however busy the machine is
        QTest::mouseClick(&window(), Qt::LeftButton, modifiers, place);
    }

    /// What the screen called hear() with since the last time, as a list in text.
    std::string heard() {
        const auto heard = window().property("heard").value<QJSValue>().toString().toStdString();
        window().setProperty("heard", QVariant::fromValue(engine_.newArray()));
        return heard;
    }

private:
    QQmlApplicationEngine engine_;
};
