// Messages on the desktop: through its own service for them or, where it has none, in a window of
// the program.
#pragma once

#include <QObject>
#include <QString>
#include <memory>

class PopUp;

class Notifications : public QObject {
    Q_OBJECT

public:
    Notifications();
    ~Notifications() override;

    /// The type is one of SystemTray::MessageType.
    void show(const QString& title, const QString& text, int type);

private:
    void showHere(const QString& title, const QString& text, int type);

    std::unique_ptr<PopUp> popUp_;
};
