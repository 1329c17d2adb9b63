/// Puts a key under a password and takes it out again, with seeds that change on the way.
bool keepsKeys() {
    char seed[40];
    Crypto::fill_random_weak(seed, sizeof seed);
    std::string next;
    const std::unique_ptr<K3Proto::RandomImpl> random(
        K3Proto::CryptoFactory::instance()->createRandom());
    if (!random->setCustomSeed(seed, &next)) return false;

    const SecContainer password(std::string_view("secret"));
    KeyFactory::PrivateKey key, found;
    KeyFactory::Seed stored, foundSeed;
    unsigned char bytes[32];
    Crypto::fill_random_strong(bytes, sizeof bytes, nullptr);
    key.assign(SecContainer(bytes, sizeof bytes));
    StoredPrivateKey record;
    // The chain stops at the first failure, as each call needs what the one before it left:
    // updateSeed changes the record that encryptKey filled, and decryptKey opens the result. The
    // key must come back unchanged although the seed part was written twice.
    return KeyFactory::encryptKey(key, stored, &record, password) &&
           KeyFactory::updateSeed(record, password, stored) &&
           KeyFactory::decryptKey(record, &found, &foundSeed, password) &&
           found.body() == key.body();
}

int main() {
    K3Proto::System::setSharedKeys(K3Proto::readSharedKeys());
    const bool started = K3Proto::System::initialize();
    const CertChain none{SecContainer()};
    const CRL nobody{SecContainer()};
    // A chain read from no bytes must be refused even when it is checked against itself.
    const bool refused = none.Verify(none, &nobody) == ChainStatus::ServerCertError;
    // The containers and the generator are local to keepsKeys, so they are gone before
    // deinitialize runs.
    const bool kept = keepsKeys();
    K3Proto::System::deinitialize();
    // Negated, because exit status 0 stands for success: it needs all three results to be true.
    return !(started && refused && kept);
}
