#include "testbed/machine/office.h"

#include "core/config/config.h"
#include "core/users/personals.h"

namespace testbed {

Office::Office()
    : k4_("k4gateway", {"--certificate", files_ / "server.pem", "--key", files_ / "server.key",
                        "--clients", files_ / "root.pem", "--user", "ivan:secret"}),
      service_("kvrd", {"--authorities", files_ / "root.p7b"}) {
    service_.waitFor("ready");
}

void Office::storeProfiles(const std::string& user) const {
    Config store(Personals(user, "").CfgPath());
    _Account password("Password");
    password.userConfig.authType = 1;
    password.userConfig.login = "ivan";
    password.userConfig.password.assign(KvrSecContainer("secret"));
    password.presentMask = _Account::AuthType | _Account::UserLogin | _Account::UserPassword;
    ConnectionConfigStruct& address = password.connections.emplace_back();
    address.name = address.address = "127.0.0.1";
    address.tcpPort = k4_.port();
    if (store.AddAccount(password) != 0) throw std::runtime_error("no profile");
    KvrParamsStruct params;
    store.GetParams(params);
    params.defAccount = password.name;
    store.SetParams(params);
}

}  // namespace testbed
