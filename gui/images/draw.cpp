// Draws a picture from layers, while the program is built:
//
//     draw OUTPUT SIZE DRAWING[@DEGREES]...
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>
#include <cstdio>

int main(int count, char** arguments) {
    const QString output = arguments[1];
    const int size = QString(arguments[2]).toInt();
    QImage image(size, size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);

    QPainter painter(&image);
    const QPointF middle(size / 2.0, size / 2.0);
    for (int i = 3; i < count; ++i) {
        const QStringList layer = QString(arguments[i]).split('@');
        QSvgRenderer drawing(layer[0] + ".svg");
        if (!drawing.isValid()) {
            std::fprintf(stderr, "cannot draw %s\n", arguments[i]);
            return 1;
        }
        painter.resetTransform();
        painter.translate(middle);
        painter.rotate(layer.value(1).toDouble());
        painter.translate(-middle);
        drawing.render(&painter);
    }
    painter.end();
    return image.save(output) ? 0 : 1;
}
