// The gallery, for its program and for the test that looks at it.
#pragma once

#include <QQmlApplicationEngine>
#include <QQmlContext>
#include <QQuickWindow>
#include <QStandardItemModel>

#include "qmlkit/kit.h"

class Gallery {
public:
    Gallery() {
        for (int server = 1; server <= 4; ++server) {
            auto* item = new QStandardItem(QString("Сервер %1").arg(server));
            item->setToolTip(QString("tls%1.example.ru").arg(server));
            for (int resource = 1; resource <= 4; ++resource) {
                auto* child = new QStandardItem(QString("Портал %1").arg(resource));
                child->setToolTip(QString("portal%1.corp.example.ru").arg(resource));
                item->appendRow(child);
            }
            resources_.appendRow(item);
        }
        twcomponents::addTo(engine_);
        engine_.rootContext()->setContextProperty("exampleResources", &resources_);
        engine_.load(QUrl("qrc:/gallery/Gallery.qml"));
    }

    /// Null if it didn't load.
    QQuickWindow* window() const {
        return engine_.rootObjects().isEmpty()
                   ? nullptr
                   : qobject_cast<QQuickWindow*>(engine_.rootObjects().constFirst());
    }

private:
    QStandardItemModel resources_;
    QQmlApplicationEngine engine_;
};
