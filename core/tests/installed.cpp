/// What a service does with them.
std::string read(const std::string& user, const std::string& path) {
    return kvr::asUser(user, [&] { return safefile::readFile(path); });
}
std::list<std::string> update(CrlManager& manager) {
    return manager.updateCrls(CrlManager::loadUserCdps());
}

int main() {
    kvr::log::error("%s") % kvr::messages::version();
    const std::string masked = ProxySettings::togglePasswordMask("secret");
    return ProxySettings::togglePasswordMask(masked) != "secret";
}
