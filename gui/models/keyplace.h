// How the screens name the private key of a certificate.
#pragma once

#include <QString>

#include "core/hub/hui.h"
#include "core/keys/keystorage.h"

/// The key that the metadata name; its index is -1 when they name none. A key without a name goes
/// by its index, such as "000a".
UserInterface::ProfileKeyParams keyPlaceIn(const CertMetadata& metadata);

/// Of a kind of storage; empty for those that have none.
QString storageName(StorageType type);
