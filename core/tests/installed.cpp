int main() {
    kvr::log::error("%s") % kvr::messages::version();
    const std::string masked = ProxySettings::togglePasswordMask("secret");
    return ProxySettings::togglePasswordMask(masked) != "secret";
}
