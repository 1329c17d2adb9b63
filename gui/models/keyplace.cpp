#include "gui/models/keyplace.h"

#include <QObject>

#include "core/certs/certmetadata.h"
#include "core/misc.h"

UserInterface::ProfileKeyParams keyPlaceIn(const CertMetadata& metadata) {
    auto key = UserInterface::keyParamsIn(metadata);
    if (metadata.getRecordData(CertMetadata::KeyIndex).empty()) key.containerIndex = -1;
    if (key.containerName.empty()) key.containerName = indexToString(key.containerIndex);
    return key;
}

QString storageName(StorageType type) {
    switch (type) {
        case KeyStorage::RUTOKEN:
        case KeyStorage::RUTOKEN_P11:
            return "Rutoken";
        case KeyStorage::FS:
            return QObject::tr("System");
        case KeyStorage::IBUTTON:
            return "iButton";
        case KeyStorage::JACARTA:
            return "Jacarta";
        case KeyStorage::ESMART:
            return "Esmart";
        default:
            return "";
    }
}
