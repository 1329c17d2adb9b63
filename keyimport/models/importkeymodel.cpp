/*
 * Carries out the import command and turns its needs into questions for the user. `importKey`
 * gathers the parameters, asks for the key's password and sends the command, again if the password
 * was wrong. While the command runs it may call `generateEntropy` or `isIButtonReady`; these wait
 * in `questions_` until an answer of the matching type arrives. The invokable methods supply those
 * answers, so each must use the answer type that its question asks for.
 */
#include "keyimport/models/importkeymodel.h"

#include <chrono>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/shared/awaitwork.h"
#include "gui/shared/ibutton.h"
#include "gui/shared/links.h"
#include "gui/shared/realuser.h"
#include "gui/shared/texts.h"

using namespace std::chrono_literals;
namespace Param = UserInterface::Param;

namespace {

constexpr int attempts = 5;

}  // namespace

ImportKeyModel::ImportKeyModel() {
    username = getRealUserName();
}

ImportKeyModel::~ImportKeyModel() {
    // Runs before any member or the QObject base is destroyed, so the questions are closed while
    // all that they may use still exists.
    questions_.close();
}

QString ImportKeyModel::appVersion() const {
    return qt(kvr::messages::version());
}

int ImportKeyModel::importKey(const QString& imported_key_path, const QByteArray& new_key_path,
                              const QString& imported_key_name, const QString& imported_key_pin,
                              const QString& new_key_pin, const QString& new_key_name,
                              int imported_ks_type, int new_ks_type) {
    UserInterface::ParameterBag bag;
    bag.setParam(Param::KeyStoragePath, imported_key_path.toStdString());
    bag.setParam(Param::TargetStoragePath, new_key_path.toStdString());
    bag.setParam(Param::KeyName, imported_key_name.toStdString());
    bag.setParam(Param::Pin, plain(imported_key_pin));
    bag.setParam(Param::TargetStoragePin, plain(new_key_pin));
    bag.setParam(Param::NewKeyName, new_key_name.toStdString());
    bag.setParam(Param::KeyStorageType, imported_ks_type);
    bag.setParam(Param::TargetStorageType, new_ks_type);
    bag.setParam(Param::RasVersion, 4);

    // Starts with the one result that the loop repeats on, so that the first round takes place.
    int result = kvr::result::wrongKeyPassword;
    // The user sees `left` counting down: two wrong passwords and then the right one show 5, 4 and
    // 3. After a fifth wrong one the result is still `wrongKeyPassword` and is reported below like
    // any other failure; other errors end the loop at once.
    for (int left = attempts; left > 0 && result == kvr::result::wrongKeyPassword; --left) {
        const auto password = questions_.ask<answer::Text>(
            [=, this] { emit requireKeyPassword(imported_key_name, left); });
        if (!password) return kvr::result::terminatedByUser;
        bag.setParam(Param::KeyPassword, plain(password->value));
        result =
            awaitUndisturbed([&] { return SendCommand(UserInterface::Command::ImportKey, bag); },
                             [this] { questions_.close(); });
    }
    if (result == 0) {
        // The finder is shared, so its next `found` signal also makes the list of keys read the
        // storages again and show the new one.
        finder_->look();
        emit keyImported(qt(kvr::messages::import_key_success()));
    } else {
        emit importFailed(qt(kvr::messages::titled_error_string(result)));
    }
    return result;
}

void ImportKeyModel::openMailClient(const QString& recipient, const QString& subject,
                                    const QString& body) {
    links::writeMail(recipient, subject, body);
}

void ImportKeyModel::setPassword(const QString& password) {
    questions_.answer(answer::Text{::secret(password), false, false});
}

void ImportKeyModel::entropyReady(const QByteArray& nextSeed) {
    questions_.answer(answer::Entropy{KvrSecContainer(plain(nextSeed))});
}

// Tells three outcomes apart: no answer means that the user cancelled, an answer without a seed
// comes from `entropyFailed` and gives `poorEntropy`, and otherwise the seed is handed over.
// `seed` is untouched unless 0 is returned.
int ImportKeyModel::generateEntropy(std::string& seed, int) {
    const auto given = questions_.ask<answer::Entropy>([this] { emit startEntropyGeneration(); });
    if (!given) return kvr::result::terminatedByUser;
    if (!given->seed) return kvr::result::poorEntropy;
    seed = plain(*given->seed);
    return 0;
}

bool ImportKeyModel::isIButtonReady() {
    // This question answers itself: the function that poses it calls `askForIButton` with a time
    // of 150 seconds and passes the result on as the answer. No answer counts as not ready.
    const auto given = questions_.ask<answer::Touch>(
        [this] { questions_.answer(answer::Touch{askForIButton(*this, *this, 150s)}); });
    return given && given->ready;
}
