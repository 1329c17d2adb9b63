#include "qmlkit/kit.h"

#include <dlfcn.h>

#include <QFileInfo>
#include <QQmlEngine>

namespace twcomponents {

void addTo(QQmlEngine& engine) {
    Dl_info library;
    if (!dladdr(reinterpret_cast<const void*>(&addTo), &library)) return;
    const QFileInfo file(QString::fromLocal8Bit(library.dli_fname));
    engine.addImportPath(file.canonicalPath() + QStringLiteral("/qml"));
}

}  // namespace twcomponents
