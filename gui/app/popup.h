// A notification of the program's own: a card that fades in at the bottom right of the screen,
// stays for some seconds, or until it is clicked, and makes room for the next one.
#pragma once

#include <QLabel>
#include <QPropertyAnimation>
#include <QTimer>
#include <QWidget>
#include <deque>

#include "gui/app/elidedlabel.h"

class PopUp : public QWidget {
    Q_OBJECT
    Q_PROPERTY(float popupOpacity READ getPopupOpacity WRITE setPopupOpacity)

public:
    explicit PopUp(QWidget* parent = nullptr);

    /// Shows the message now or after those that came before. One that repeats the last is not
    /// shown twice. The type is one of SystemTray::MessageType. A long text is cut or, when it is
    /// `resizable`, printed smaller.
    Q_INVOKABLE void showMessage(const QString& title, const QString& text, int type,
                                 bool resizable);
    /// Takes the place of the last one that came this way, and goes before all that wait. Without a
    /// text, only that one goes.
    void replaceMessage(const QString& title, const QString& text, int type);

    float getPopupOpacity() const { return popupOpacity_; }
    void setPopupOpacity(float opacity);

protected:
    void paintEvent(QPaintEvent* event) override;
    /// On a small screen it may cover the buttons of a dialog.
    void mousePressEvent(QMouseEvent*) override { hide(); }

private:
    struct Message {
        QString title, text;
        int type;
        bool resizable;
        bool isReplaceable = false;
    };

    void present(const Message& message);
    void presentNext();
    void show();
    void onMessageTimerTimeout();

    QLabel iconLabel_, titleLabel_;
    ElidedLabel textLabel_;
    QPropertyAnimation animation_;
    float popupOpacity_ = 0;
    std::deque<Message> queue_;
    bool showsReplaceable_ = false;
    QTimer timer_;
    int ticks_ = 0;  // seconds that the message has been shown
};
