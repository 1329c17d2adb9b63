// Texts on their way between the core, Qt and memory that forgets them.
#pragma once

#include <QString>
#include <string>

#include "core/secrets/kvr_mask_scontainer.h"
#include "core/secrets/kvr_passwd.h"

inline std::string plain(const KvrSecContainer& secret) {
    return {reinterpret_cast<const char*>(secret.data()), secret.size()};
}

inline KvrSecContainer secret(const QString& text) {
    const QByteArray bytes = text.toUtf8();
    return KvrSecContainer(bytes.toStdString());
}

inline QString qt(const std::string& text) {
    return QString::fromStdString(text);
}

inline QString qt(const KvrPasswd& secret) {
    KvrSecContainer bytes;
    secret.getPasswdContainer(bytes);
    return QString::fromUtf8(reinterpret_cast<const char*>(bytes.data()),
                             static_cast<int>(bytes.size()));
}
