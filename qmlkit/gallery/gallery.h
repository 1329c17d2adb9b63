// The gallery, for its program and for the test that looks at it.
#pragma once

#include <QQmlApplicationEngine>
#include <QStandardItemModel>

class QQuickWindow;

class Gallery : public QObject {
    Q_OBJECT

public:
    Gallery();

    /// Null if it didn't load.
    QQuickWindow* window() const;

    /// The language of the kit's own texts.
    Q_INVOKABLE void speak(const QString& language);

private:
    QStandardItemModel resources_;
    QQmlApplicationEngine engine_;
};
