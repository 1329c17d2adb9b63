// Draws the pictures of TWIcon: SVG files of the resources, in one colour and as sharp as the
// screen.
#pragma once

#include <QQuickImageProvider>

/// Asked for "image://twicon/COLOUR/PATH", where the path leads into the resources.
class Icons : public QQuickImageProvider {
public:
    static constexpr auto name = "twicon";

    Icons() : QQuickImageProvider(Image) {}
    QImage requestImage(const QString& id, QSize* size, const QSize& wanted) override;
};
