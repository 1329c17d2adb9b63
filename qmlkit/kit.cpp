#include "qmlkit/kit.h"

#include <dlfcn.h>

#include <QFileInfo>
#include <QPalette>
#include <QQmlComponent>
#include <QQmlEngine>
#include <memory>

namespace twcomponents {

void addTo(QQmlEngine& engine) {
    Dl_info library;
    if (!dladdr(reinterpret_cast<const void*>(&addTo), &library)) return;
    const QFileInfo file(QString::fromLocal8Bit(library.dli_fname));
    engine.addImportPath(file.canonicalPath() + QStringLiteral("/qml"));
}

QPalette palette(QQmlEngine& engine, bool dark) {
    QQmlComponent component(&engine);
    component.setData(
        "import QtQml 2.15; import twcomponents 2.0; QtObject {"
        "property QtObject light: ThemeState.lightSardenaTheme;"
        "property QtObject dark: ThemeState.darkSardenaTheme }",
        {});
    const std::unique_ptr<QObject> themes(component.create());
    if (!themes) return {};
    const auto* const theme = themes->property(dark ? "dark" : "light").value<QObject*>();
    const auto color = [&](const char* name) { return theme->property(name).value<QColor>(); };

    QPalette palette(color("surface"), color("window"));
    const auto paint = [&](const char* name, std::initializer_list<QPalette::ColorRole> roles) {
        for (const auto role : roles) palette.setColor(role, color(name));
    };
    paint("surface", {QPalette::Base, QPalette::ToolTipBase});
    paint("window", {QPalette::AlternateBase});
    paint("line", {QPalette::Mid});
    paint("text",
          {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText});
    paint("muted", {QPalette::PlaceholderText});
    paint("accent", {QPalette::Highlight, QPalette::Link});
    paint("textOnAccent", {QPalette::HighlightedText});
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, color("disabled"));
    return palette;
}

}  // namespace twcomponents
