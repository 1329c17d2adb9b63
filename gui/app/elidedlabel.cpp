#include "gui/app/elidedlabel.h"

#include <QPaintEvent>
#include <QPainter>
#include <QTextLayout>

ElidedLabel::ElidedLabel(const QString& text, QWidget* parent, bool allowEliding)
    : QFrame(parent), allowEliding_(allowEliding), text_(text) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void ElidedLabel::setText(const QString& text) {
    text_ = text;
    update();
}

void ElidedLabel::paintEvent(QPaintEvent* event) {
    QFrame::paintEvent(event);
    QPainter painter(this);
    QFont font = painter.font();
    const bool inPixels = font.pixelSize() > 0;
    int size = inPixels ? font.pixelSize() : font.pointSize();
    const int smallest = allowEliding_ ? size : size / 2;

    bool elided = false;
    if (size >= 2) elided = draw(painter);
    while (elided && size >= 3 && size > smallest) {
        --size;
        inPixels ? font.setPixelSize(size) : font.setPointSize(size);
        painter.fillRect(event->rect(), palette().base());
        painter.setFont(font);
        elided = draw(painter);
    }
    if (std::exchange(isElided_, elided) != elided) emit elisionChanged(elided);
}

/// Draws as many lines as fit. True: there are more.
bool ElidedLabel::draw(QPainter& painter) const {
    const QFontMetrics metrics = painter.fontMetrics();
    const int spacing = metrics.lineSpacing();
    constexpr int most = 1000;  // far more than fits: names from outside may have millions
    const QString text = text_.left(most).replace('\n', QChar::LineSeparator);
    QTextLayout layout(text, painter.font());
    layout.beginLayout();
    for (int y = 0;; y += spacing) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) return false;
        line.setLineWidth(width());
        if (height() >= y + 2 * spacing) {
            line.draw(&painter, {0, static_cast<qreal>(y)});
            continue;
        }
        const QString rest = text.mid(line.textStart());
        painter.drawText(QPoint(0, y + metrics.ascent()),
                         metrics.elidedText(rest, Qt::ElideRight, width()));
        return layout.createLine().isValid();
    }
}
