#include "gui/app/popup.h"

#include <QGridLayout>
#include <QGuiApplication>
#include <QIcon>
#include <QPainter>
#include <QToolButton>

#include "gui/shared/mydevice.h"

namespace {

/// One of the icons of the screens, in grey.
QPixmap icon(const QString& name, int size) {
    const double scale = qGuiApp->devicePixelRatio();
    QPixmap pixmap =
        QIcon(":/icons/icons_2.0/24x24/" + name + ".svg").pixmap(static_cast<int>(size * scale));
    pixmap.setDevicePixelRatio(scale);
    QPainter painter(&pixmap);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(pixmap.rect(), QColor("#7d7d7d"));
    return pixmap;
}

QString iconName(int type) {
    switch (type) {
        case 0:
            return "status/status_complete";
        case 2:
            return "status/status_alert";
        case 3:
            return "status/status_error_alt";
        default:
            return "status/status_information_alt";
    }
}

}  // namespace

PopUp::PopUp(QWidget* parent)
    : QWidget(parent, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint),
      textLabel_({}, this, true),
      animation_(this, "popupOpacity") {
    setAttribute(Qt::WA_TranslucentBackground);
    setAttribute(Qt::WA_ShowWithoutActivating);

    iconLabel_.setFixedSize(78, 108);
    iconLabel_.setAlignment(Qt::AlignCenter);

    const double dp = MyDevice::instance()->dp();
    titleLabel_.setFixedSize(static_cast<int>(282 * dp), static_cast<int>(50 * dp));
    titleLabel_.setAlignment(Qt::AlignLeft | Qt::AlignTop);
    titleLabel_.setContentsMargins(0, 10, 8, 0);  // two lines fit
    titleLabel_.setWordWrap(true);
    titleLabel_.setTextFormat(Qt::PlainText);
    titleLabel_.setFont(QFont("Open Sans", 10, QFont::Bold));

    textLabel_.setFixedSize(282, 76);
    textLabel_.setFont(QFont("Open Sans", 9));

    auto* const close = new QToolButton;
    close->setIcon(icon("base-actions/base-actions_close", 24));
    close->setStyleSheet("QToolButton { border: 0px; }");
    close->setFixedSize(36, 36);
    connect(close, &QToolButton::clicked, this, &QWidget::hide);

    auto* const layout = new QGridLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 2);  // for the frame
    layout->addWidget(&iconLabel_, 0, 0, -1, 1);
    layout->addWidget(&titleLabel_, 0, 1);
    layout->addWidget(&textLabel_, 1, 1);
    layout->addWidget(close, 0, 2, Qt::AlignTop);

    timer_.setInterval(1000);
    connect(&timer_, &QTimer::timeout, this, &PopUp::onMessageTimerTimeout);
}

void PopUp::showMessage(const QString& title, const QString& text, int type, bool resizable) {
    const Message message{title, text, type, resizable};
    if (!isVisible())
        present(message);
    else if (text == textLabel_.text())
        ticks_ = 0;
    else if (queue_.empty() || queue_.back().text != text)
        queue_.push_back(message);
}

void PopUp::replaceMessage(const QString& title, const QString& text, int type) {
    std::erase_if(queue_, [](const Message& waiting) { return waiting.isReplaceable; });
    if (!text.isEmpty()) queue_.push_front({title, text, type, true, true});
    if (!isVisible() || showsReplaceable_) presentNext();
}

/// Without another message, the last one goes.
void PopUp::presentNext() {
    if (queue_.empty()) {
        hide();
        timer_.stop();
        return;
    }
    const Message next = queue_.front();
    queue_.pop_front();
    present(next);
}

void PopUp::present(const Message& message) {
    showsReplaceable_ = message.isReplaceable;
    const QString program = tr("Kavrel Velt Client");
    titleLabel_.setText(message.title.isEmpty() ? program : program + ". " + message.title);
    textLabel_.setText(message.text);
    textLabel_.setAllowEliding(!message.resizable);
    iconLabel_.setPixmap(icon(iconName(message.type), 32));
    adjustSize();
    show();
    ticks_ = 0;
    timer_.start();
}

void PopUp::show() {
    setPopupOpacity(0);
    animation_.stop();
    animation_.setDuration(600);
    animation_.setStartValue(0.0F);
    animation_.setEndValue(1.0F);

    constexpr int margin = 35;
    const QRect room = MyDevice::instance()->desktopAvailableGeometry();
    move(room.right() - width() - margin, room.bottom() - height() - margin);
    QWidget::show();
    animation_.start();
}

/// A message stays for five seconds, or two when another one waits.
void PopUp::onMessageTimerTimeout() {
    const int shown = ticks_++;
    if (shown >= (queue_.empty() ? 4 : 1)) presentNext();
}

void PopUp::setPopupOpacity(float opacity) {
    popupOpacity_ = opacity;
    setWindowOpacity(opacity);
}

void PopUp::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(palette().base());
    painter.setPen(QPen(palette().color(QPalette::Mid), 3));
    painter.drawRect(rect());
}
