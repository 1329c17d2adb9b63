// Messages on the desktop: through its own service for them or, where it has none, in a window of
// the program.
#pragma once

#include <QObject>
#include <QString>
#include <memory>
#include <optional>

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

private slots:
    /// Some desktops don't show what takes the place of a notification that has gone.
    void onClosed(unsigned int number);

private:
    /// In place of the notification with this number, which becomes that of the new one. Null: of
    /// none.
    void send(const Message& message, unsigned int* number);
    void replaceByNext();

    unsigned int replaceable_ = 0;  // its number at the desktop's service
    bool isReplacing_ = false;      // that number is still to come, as the service may be starting
    std::optional<Message> next_;   // the latest that waits for it
    std::unique_ptr<PopUp> popUp_;
};
