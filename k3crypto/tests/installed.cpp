int main() {
    K3Proto::System::setSharedKeys(K3Proto::readSharedKeys());
    const bool started = K3Proto::System::initialize();
    const CertChain none{SecContainer()};
    const CRL nobody{SecContainer()};
    const bool refused = none.Verify(none, &nobody) == ChainStatus::ServerCertError;
    K3Proto::System::deinitialize();
    return !(started && refused);
}
