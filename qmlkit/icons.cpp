#include "qmlkit/icons.h"

#include <QFile>
#include <QPainter>
#include <QSvgRenderer>

namespace {

/// The drawings have a grid of 16 units and lines of 1.5, which keep their width in larger icons.
QByteArray withEvenLines(QByteArray drawing, int units) {
    return drawing.replace("stroke-width=\"1.5\"",
                           "stroke-width=\"" + QByteArray::number(1.5 * 16 / units) + '"');
}

}  // namespace

QImage Icons::requestImage(const QString& id, QSize* size, const QSize& wanted) {
    QFile file(":/" + id.section('/', 1));
    if (!file.open(QFile::ReadOnly)) return {};
    const bool large = id.contains("/24x24/");
    QSvgRenderer drawing(withEvenLines(file.readAll(), large ? 24 : 16));
    if (!drawing.isValid()) return {};
    drawing.setAspectRatioMode(Qt::KeepAspectRatio);

    QImage image(wanted.isEmpty() ? drawing.defaultSize() : wanted,
                 QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    drawing.render(&painter);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(image.rect(), QColor("#" + id.section('/', 0, 0)));
    *size = image.size();
    return image;
}
