#include "core/keys/convertedkey.h"

#include <iostream>
#include <memory>

#include "core/messages/codes.h"
#include "core/messages/key.h"
#include "core/messages/result.h"

void KavrelKeyContainerConverterObserver::onKeyContainerConvertSuccess(
    const std::string& container) {
    if (storageType == KeyStorage::IBUTTON && askiButton() != 0)
        return result(-kvr::result::idNotFound);
    const std::unique_ptr<KeyStorage> storage(
        KeyStorage::Open(pContext, storageName, storageSecret, storageType));
    if (!storage) return result(-kvr::result::keyStorageNotOpened);
    const int index =
        storage->Add(KeyStorage::makeContainer(SecContainer(container), containerName));
    result(index < 0 ? -kvr::result::keyNotWritten : 0);
}

void KavrelKeyContainerConverterObserver::onKeyContainerConvertError(Error) {
    result(-kvr::result::wrongKeyPassword);
}

void KavrelKeyContainerConverterObserver::result(int code) {
    std::cout << (code ? kvr::messages::error_string(code) : kvr::messages::import_key_success())
              << std::endl;
}
