// Texts on their way between the core, Qt and memory that forgets them.
#pragma once

#include <QString>
#include <string>

#include "common/wipe.h"
#include "core/secrets/kvr_mask_scontainer.h"
#include "core/secrets/kvr_passwd.h"

inline kvr::WipedText plain(const KvrSecContainer& secret) {
    return kvr::WipedText({reinterpret_cast<const char*>(secret.data()), secret.size()});
}

inline kvr::WipedText plain(QByteArray secret) {
    kvr::WipedText text({secret.constData(), static_cast<std::size_t>(secret.size())});
    kvr::wipe(secret.data(), text.size());
    return text;
}

inline kvr::WipedText plain(const QString& secret) {
    return plain(secret.toUtf8());
}

inline KvrSecContainer secret(const QString& text) {
    return KvrSecContainer(plain(text));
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
