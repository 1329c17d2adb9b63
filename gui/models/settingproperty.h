// What the models of settings files share: properties over the fields of a record, `data_`.
#pragma once

#include <QMetaProperty>
#include <QObject>
#include <QString>
#include <string>
#include <vector>

#include "gui/shared/texts.h"

namespace properties {

inline QString shown(const std::string& text) {
    return qt(text);
}
template <typename Value>
Value shown(Value value) {
    return value;
}
inline void store(std::string& field, const QString& text) {
    field = plain(text);  // passwords among them
}
template <typename Field, typename Value>
void store(Field& field, Value value) {
    field = static_cast<Field>(value);
}

/// Runs what may change the model's properties, and tells which of them it has changed.
template <typename Change>
void tellChanges(QObject& model, Change change) {
    const QMetaObject& type = *model.metaObject();
    std::vector<QVariant> before;
    for (int i = 0; i < type.propertyCount(); ++i) before.push_back(type.property(i).read(&model));
    change();
    for (int i = 0; i < type.propertyCount(); ++i) {
        const QVariant now = type.property(i).read(&model);
        if (now == before[i]) continue;
        const QMetaMethod changed = type.property(i).notifySignal();
        if (changed.parameterCount() == 0)
            changed.invoke(&model);
        else
            changed.invoke(&model, QGenericArgument(now.typeName(), now.constData()));
    }
}

}  // namespace properties

/// The screen that writes such a property is not told: it knows.
#define SETTING(type, name, getter, setter, field, changed)       \
    Q_PROPERTY(type name READ getter WRITE setter NOTIFY changed) \
public:                                                           \
    type getter() const {                                         \
        return properties::shown(data_.field);                    \
    }                                                             \
    void setter(const type& value) {                              \
        properties::store(data_.field, value);                    \
    }                                                             \
    Q_SIGNAL void changed();
