#include "qmlkit/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QQuickItem>
#include <QRegularExpression>

void Clipboard::paste(QQuickItem* field, bool marked) const {
    static const QRegularExpression lineEnd("\\s*[\\r\\n]\\s*");
    const auto mode = marked ? QClipboard::Selection : QClipboard::Clipboard;
    const QString text = QGuiApplication::clipboard()->text(mode).trimmed().replace(lineEnd, " ");

    // A moved cursor ends what one "Undo" takes back. A selection does, too, and has to stay.
    const auto endStep = [field] {
        if (field->property("selectionStart") != field->property("selectionEnd")) return;
        const int cursor = field->property("cursorPosition").toInt();
        field->setProperty("cursorPosition", cursor > 0 ? cursor - 1 : 1);
        field->setProperty("cursorPosition", cursor);
    };
    endStep();
    // As if it was typed at once: the validator takes all of it, or nothing changes.
    QInputMethodEvent typed;
    typed.setCommitString(text);
    QCoreApplication::sendEvent(field, &typed);
    endStep();
}
