#include "core/request/requestprocessors.h"

#include <unistd.h>

#include <ctime>
#include <iostream>
#include <memory>
#include <sstream>
#include <string_view>
#include <system_error>

#include "common/base64.h"
#include "common/text.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/users/safefile.h"

using namespace kvr;

namespace {

constexpr int saved = 0, formSaved = 1;

void complete(std::string& path, std::string_view extension) {
    if (!path.ends_with(extension)) path += extension;
}

std::vector<unsigned char> pemToDer(const std::string& pem) {
    std::string base64;
    std::istringstream lines(pem);
    for (std::string line; std::getline(lines, line);)
        if (!line.starts_with("-----")) base64 += trim(line);
    const std::string der = decode64(base64);
    return {der.begin(), der.end()};
}

}  // namespace

void SaveKeyProcessor::result(int code) {
    switch (code) {
        case saved:
            std::cout << messages::request_success();
            break;
        case formSaved:
            std::cout << messages::request_print_form_success();
            break;
        default:
            std::cout << messages::titled_error_string(code);
    }
    std::cout << std::endl;
}

void GenReqProcessor::setData(const CertRequestData& source) {
    data = source;
    if (data.keyUsage == 0) data.keyUsage = CertRequestData::usualKeyUsage;
    if (data.extendedKeyUsage.empty()) data.extendedKeyUsage = {"clientAuth"};
    if (data.dsAgentClass == 0) data.dsAgentClass = 1;
    complete(data.requestFileName, ".req");
    complete(data.printableFormName, ".html");
}

void GenReqProcessor::createKeyName(std::string& name) {
    const std::string time = localTime(std::time(nullptr), " (%d-%m-%Y %H:%M:%S)");
    name = std::string(cut(name, CertRequestData::max_key_length - time.size())) + time;
}

void GenReqProcessor::onCertReqGenError(int) {
    result(-result::requestNotMade);
}

int GenReqProcessor::onCertReqGenSuccess(const std::string& request,
                                         const std::string& keyContainer) try {
    if (data.ksType == KeyStorage::IBUTTON && askiButton() != 0) return -result::idNotFound;
    const std::unique_ptr<KeyStorage> storage(
        KeyStorage::Open(pContext, data.ksPath, data.rutokenPin, data.ksType));
    if (!storage) return -result::keyStorageNotOpened;

    // The file waits for the key: not every storage would let go of a key without a request.
    // Another program may be about to write the same one.
    const std::string& file = data.requestFileName;
    const std::string waiting = file + "." + std::to_string(getpid());
    const auto owner = safefile::treeOwner(file);
    safefile::replaceFile(waiting, request, {}, owner);
    const int index =
        storage->Add(KeyStorage::makeContainer(SecContainer(keyContainer), data.kcName));
    if (index < 0 || !safefile::renameEntry(waiting, file, owner)) {
        safefile::removeEntry(waiting, owner);
        if (index < 0) return -result::keyNotWritten;
        storage->Del(index);
        return -result::requestNotWritten;
    }
    lastKeyFile = storage->getLastKeyFile();
    return saved;
} catch (const std::system_error& error) {
    log::error("GenReqProcessor::%s: %s") % __func__ % error.what();
    return -result::requestNotWritten;
}

void GenReqProcessorV4::onCertReqGenSuccess(const std::string& request,
                                            const std::string& keyContainer) {
    const int code = GenReqProcessor::onCertReqGenSuccess(request, keyContainer);
    result(code);
    if (code != saved || !data.printableForm) return;
    crypto::pkcs10PrintableFormInfo info;
    const auto der = data.pemForm ? pemToDer(request)
                                  : std::vector<unsigned char>(request.begin(), request.end());
    const bool made = crypto::getPkcs10PrintableFormInfo(der, info) &&
                      generatePrintableForm(data, ReqPrintableFormInfo(info)) == 0;
    result(made ? formSaved : -result::printableFormNotMade);
}

void GenReqProcessorV3::onCertReqGenError(Error) {
    result(-result::requestNotMade);
}

void GenReqProcessorV3::onCertReqGenSuccess(const std::string& request,
                                            const std::string& keyContainer,
                                            const K3Proto::CertRequest::PrintableFormInfo& info) {
    const int code = GenReqProcessor::onCertReqGenSuccess(request, keyContainer);
    result(code);
    if (code != saved) return;
    const bool made =
        !data.printableForm || generatePrintableForm(data, ReqPrintableFormInfo(info)) == 0;
    result(made ? saved : -result::printableFormNotMade);
}
