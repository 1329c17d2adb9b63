#include "gui/models/requestmodel.h"

#include <QFileInfo>
#include <algorithm>
#include <chrono>
#include <memory>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/request/genrequest.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/guarded.h"
#include "gui/shared/ibutton.h"
#include "gui/shared/localpath.h"

using namespace std::chrono_literals;
namespace messages = kvr::messages;

namespace {

/// Writes down what comes of a request.
class GuiGenReqProcessorV4 : public GenReqProcessorV4 {
public:
    bool touched = false;  // the iButton, when the key goes to one
    bool isMade = false;   // even if its printable form is not
    QStringList outcomes;

    void result(int code) override {
        if (code != 0 && code != 1) {
            outcomes << qt(messages::titled_error_string(code));
            return;
        }
        isMade = true;
        std::string text = messages::request_success();
        if (code == 1) text += "\n" + std::string(messages::request_print_form_success());
        if (data.ksType == KeyStorage::FS)
            text += "\n" + std::string(messages::path_to_keyfile()) + " " + getLastKeyFile();
        text += "\n" + std::string(messages::path_to_requestfile()) + " " + data.requestFileName;
        outcomes << qt(text);
    }
    int askiButton() const override { return touched ? 0 : -1; }
};

}  // namespace

void RequestModel::setCommonName(const QString& text) {
    data_.commonName = data_.kcName = trimmed(text);
    GenReqProcessor::createKeyName(data_.kcName);
    emit kcNameChanged(kcName());
}

void RequestModel::setKeyAlgorithm(int algorithm) {
    if (algorithm != GOST_R_3410_2012_256 && algorithm != GOST_R_3410_2012_512) return;
    if (std::exchange(data_.keyAlgorithm, algorithm) != algorithm)
        emit keyAlgorithmChanged(algorithm);
}

void RequestModel::setRequestFileName(const QString& path) {
    if (!path.isEmpty()) data_.requestFileName = localPath(path).toStdString();
}

bool RequestModel::isFor(const char* usage) const {
    return std::ranges::find(data_.extendedKeyUsage, usage) != data_.extendedKeyUsage.end();
}

void RequestModel::use(int usage, bool wanted) {
    data_.keyUsage =
        static_cast<std::uint16_t>(wanted ? data_.keyUsage | usage : data_.keyUsage & ~usage);
}

void RequestModel::use(const char* usage, bool wanted) {
    std::erase(data_.extendedKeyUsage, usage);
    if (wanted) data_.extendedKeyUsage.push_back(usage);
}

bool RequestModel::resetUsage(int usage, bool usual) {
    use(usage, usual);
    return true;
}

bool RequestModel::resetUsage(const char* usage, bool usual) {
    if (usual && isFor(usage)) return false;
    use(usage, usual);
    return true;
}

void RequestModel::setKeyPassword(const QString& password) {
    data_.keyPassword = plain(password);
    isMade_ = false;
    if (!guarded("RequestModel", [this] { generate(); }))
        emit message(qt(messages::titled_error_string(-kvr::result::requestNotMade)));
}

void RequestModel::generate() {
    // Every seed serves once: the same one would give the same key.
    const KvrSecContainer seed = takeSeed();
    const auto processor = std::make_shared<GuiGenReqProcessorV4>();
    processor->setData(data_);
    if (data_.ksType == KeyStorage::IBUTTON)
        processor->touched = askForIButton(*this, *processor, 1s);
    awaitUndisturbed([&] {
        Context user = *Executor::instance();
        processor->setPContext(&user);
        const kvr::WipedText entropy(seed.text());
        if (const int code = GenRequest(&user).Generate(entropy, processor))
            processor->result(-code);
    });
    isMade_ = processor->isMade;
    for (const QString& outcome : processor->outcomes) emit message(outcome);
}

bool RequestModel::isFileExist(const QString& path) const {
    return QFileInfo::exists(localPath(path));
}

QString RequestModel::homeDir() const {
    return qt(Personals::HomeDir(Executor::instance()->username));
}

void RequestModel::disableEntropy() {
    Executor* const executor = Executor::instance();
    executor->run([executor] { return executor->disableEntropyVerbosely(); });
}
