#include "gui/models/keyplace.h"

#include <QObject>

#include "core/certs/certmetadata.h"
#include "core/keys/storagekind.h"
#include "core/misc.h"

UserInterface::ProfileKeyParams keyPlaceIn(const CertMetadata& metadata) {
    auto key = UserInterface::keyParamsIn(metadata);
    if (metadata.getRecordData(CertMetadata::KeyIndex).empty()) key.containerIndex = -1;
    if (key.containerName.empty()) key.containerName = indexToString(key.containerIndex);
    return key;
}

QString storageName(StorageType type) {
    return type == KeyStorage::FS ? QObject::tr("System") : storageKind(type).name;
}
