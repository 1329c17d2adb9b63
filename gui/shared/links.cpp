#include "gui/shared/links.h"

#include <QDesktopServices>
#include <QUrl>

#include "core/log/log.h"

namespace {

bool open(const QUrl& url) {
    qunsetenv("MESA_SHADER_CACHE_DISABLE");  // meant for this program, see prepareQt()
    return QDesktopServices::openUrl(url);
}

}  // namespace

void links::openPage(const QString& address) {
    const QUrl url("https://" + address, QUrl::TolerantMode);
    const bool opened = open(url);
    kvr::log::info(opened ? "Open url \"%s\"" : "Failed to open url \"%s\"") %
        url.toString().toStdString();
}

void links::openFolder(const QString& path) {
    open(QUrl::fromLocalFile(path));
}

void links::writeMail(const QString& recipient, const QString& subject, const QString& body) {
    const auto encoded = [](const QString& text) {
        return QString::fromLatin1(QUrl::toPercentEncoding(text));
    };
    open(QUrl("mailto:?to=" + encoded(recipient) + "&subject=" + encoded(subject) +
              "&body=" + encoded(body)));
}
