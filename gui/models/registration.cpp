#include "gui/models/registration.h"

#include "gui/models/cdpmodel.h"
#include "gui/models/certificatemodel.h"
#include "gui/models/generalsettingsmodel.h"
#include "gui/models/profilesmodel.h"
#include "gui/models/proxysettingsmodel.h"
#include "gui/models/requestmodel.h"
#include "gui/models/storagesmodel.h"
#include "gui/models/tlsresourcesmodel.h"
#include "gui/models/tlssettingsmodel.h"
#include "gui/shared/entropymodel.h"
#include "gui/shared/qmltypes.h"

void registerModels() {
    registerModel<CdpModel>("CdpModel");
    registerModel<CertificateModel>("CertificateModel");
    registerModel<EntropyModel>("EntropyModel");
    registerModel<GeneralSettingsModel>("GeneralSettingsModel");
    registerModel<ProfilesModel>("ProfilesModel");
    registerModel<ProxySettingsModel>("ProxySettingsModel");
    registerModel<RequestModel>("RequestModel");
    registerModel<StoragesModel>("StoragesModel");
    registerModel<TlsResourcesModel>("TlsResourcesModel");
    registerModel<TlsSettingsModel>("TlsSettingsModel");
}
