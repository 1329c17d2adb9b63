// Messages on the desktop: through its own service for them or, where it has none, in a window of
// the program.
#pragma once

#include <QObject>
#include <QString>
#include <functional>
#include <memory>

class PopUp;

class Notifications : public QObject {
    Q_OBJECT

public:
    struct Message {
        QString title, text;
        int type = 0;  // one of SystemTray::MessageType
    };

    Notifications();
    ~Notifications() override;

    void show(const Message& message);
    /// In place of the last one that came this way. Without a text, only that one goes.
    void replace(const Message& message);

private:
    void send(const Message& message, unsigned int replaced,
              const std::function<void(unsigned int)>& shown);

    unsigned int replaceable_ = 0;  // its number at the desktop's service
    std::unique_ptr<PopUp> popUp_;
};
