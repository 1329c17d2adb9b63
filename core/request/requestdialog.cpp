#include <sys/stat.h>

#include <boost/algorithm/string/case_conv.hpp>
#include <cstdint>
#include <iostream>
#include <span>
#include <utility>

#include "common/wipe.h"
#include "core/console/questions.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "core/request/consoleentropy.h"
#include "core/request/genrequest.h"
#include "core/users/personals.h"

using namespace kvr;
using enum RequestFieldType;
using Data = CertRequestData;

namespace {

constexpr int legalEntity = 5;

/// A question about the subject.
struct Question {
    messages::Text prompt;
    std::string Data::*field;
    RequestFieldType type;
    int length;
    bool exactly;
    /// For each type of subject: the answer is mandatory (m) or optional (o), or there is no such
    /// question (-).
    const char* need;
};

constexpr Question k4Questions[] = {
    {messages::request_surname, &Data::surname, SURNAME, 1024, false, "ommm-"},
    {messages::request_given_name, &Data::givenName, GIVEN_NAME, 1024, false, "ommm-"},
    {messages::common_name, &Data::commonName, COMMON_NAME, 1024, false, "momom"},
    {messages::request_org_name, &Data::organizationName, ORGANIZATION, 1024, false, "omo-o"},
    {messages::request_org_unit_name, &Data::organizationUnitName, ORGANIZATION_UNIT, 128, false,
     "ooo--"},
    {messages::request_title, &Data::position, TITLE, 1024, false, "oom--"},
    {messages::request_country, &Data::countryName, COUNTRY, 2, false, "ooooo"},
    {messages::request_state_or_province_name, &Data::stateName, STATE_OR_PROVINCE, 128, false,
     "oomom"},
    {messages::request_locality, &Data::localityName, LOCALITY, 128, false, "oomom"},
    {messages::request_street_address, &Data::streetAddress, STREET_ADDRESS, 128, false, "oomom"},
    {messages::request_email, &Data::email, EMAIL, 128, false, "oooo-"},
    {messages::request_inn, &Data::inn, INN, 12, true, "oomom"},
    {messages::request_snils, &Data::snils, SNILS, 11, true, "omom-"},
    {messages::request_ogrn, &Data::ogrn, OGRN, 13, true, "o-m-m"},
    {messages::request_ogrnip, &Data::ogrnip, OGRNIP, 15, true, "---m-"},
};

constexpr Question k3Questions[] = {
    {messages::request_user_name, &Data::commonName, COMMON_NAME, 64, false, "m"},
    {messages::request_org_name, &Data::organizationName, ORGANIZATION, 64, false, "m"},
    {messages::request_org_unit_name, &Data::organizationUnitName, ORGANIZATION_UNIT, 64, false,
     "m"},
    {messages::request_state_or_province_name, &Data::stateName, STATE_OR_PROVINCE, 128, false,
     "o"},
    {messages::request_locality, &Data::localityName, LOCALITY, 128, false, "o"},
    {messages::request_country, &Data::countryName, COUNTRY, 2, false, "o"},
    {messages::request_email, &Data::email, EMAIL, 128, false, "o"},
};

int ask(GenRequest& dialog, std::span<const Question> questions, int column, Data& data) {
    for (const Question& question : questions) {
        const char need = question.need[column];
        if (need == '-') continue;
        std::string prompt = question.prompt(), proposal;
        if (question.type == COUNTRY) proposal = "RU";
        if (question.type == COMMON_NAME && need == 'o') {
            proposal = data.surname + " " + data.givenName;
            prompt = messages::request_common_name(proposal);
        }
        // Their numbers are shorter, and stand in certificates with two zeros before them.
        const bool shortInn = question.type == INN && data.subjectType == legalEntity;

        std::string& answer = data.*question.field;
        if (!dialog.inputField(prompt, answer, need == 'm', question.type,
                               shortInn ? 10 : question.length, question.exactly))
            return kvr::result::terminatedByUser;
        if (answer.empty()) answer = proposal;
        if (shortInn) answer.insert(0, "00");
    }
    return 0;
}

/// Asks for a number from 1 to `last`. Without an answer it stays. False: input has ended.
template <typename Number>
bool choose(GenRequest& dialog, const std::string& prompt, int last, Number& number) {
    for (std::string answer; dialog.inputField(prompt, answer, false, NON_REQUEST, 1);) {
        const int chosen = answer.empty() ? number : answer.front() - '0';
        if (1 <= chosen && chosen <= last) {
            number = static_cast<Number>(chosen);
            return true;
        }
        std::cout << messages::titled_error_string(kvr::result::invalidValue) << std::endl;
    }
    return false;
}

/// False: input has ended.
bool askKeyPassword(std::string& password) {
    constexpr int shortest = 6, longest = 64;
    for (;;) {
        std::cout << messages::key_password_tooltip() << '\n' << messages::set_password() << ": ";
        if (!getPasswd(password)) return false;
        std::string refusal;
        if (password.size() < shortest) {
            refusal = messages::error_password_too_short(shortest);
        } else if (password.size() > longest) {
            refusal = messages::error_password_too_long(longest);
        } else if (const int code = checkPasswordComplexity(password)) {
            refusal = messages::error_string(code);
        } else {
            std::cout << messages::repeat_password();
            std::string repetition;
            const bool there = getPasswd(repetition), same = repetition == password;
            wipe(repetition);
            if (!there || same) return there;
            refusal = messages::error_password_not_equal();
        }
        std::cout << refusal << std::endl;
    }
}

/// Also for a file that this process may not read.
bool exists(const std::string& path) {
    struct stat file;
    return lstat(path.c_str(), &file) == 0;
}

/// Reports on the terminal, and remembers what went wrong.
class DialogProcessor : public GenReqProcessorV4 {
public:
    void result(int code) override {
        GenReqProcessorV4::result(code);
        if (code > 1) failure = -code;
    }
    int failure = 0;
};

}  // namespace

int GenRequest::fillK4Creds(Data& data) {
    return ask(*this, k4Questions, data.subjectType - 1, data);
}

int GenRequest::fillK3Creds(Data& data) {
    data.provider = 1;
    return ask(*this, k3Questions, 0, data);
}

int GenRequest::fillAdditionalFields(Data& data) {
    static constexpr std::pair<messages::Text, std::uint16_t> usages[] = {
        {messages::ku_key_cert_sign, 0x0004},
        {messages::ku_crl_sign, 0x0002},
        {messages::ku_encipher_only, 0x0001},
        {messages::ku_decipher_only, 0x8000},
    };
    static constexpr std::pair<messages::Text, const char*> purposes[] = {
        {messages::ekp_server_auth, "serverAuth"},
        {messages::ekp_code_signing, "codeSigning"},
        {messages::ekp_email_protection, "emailProtection"},
        {messages::ekp_time_stamping, "timeStamping"},
        {messages::ekp_ocsp_signing, "OCSPSigning"},
    };
    data.keyUsage = Data::usualKeyUsage;
    data.extendedKeyUsage = {"clientAuth"};
    data.dsAgentClass = 1;

    const auto confirm = [this](messages::Text question) {
        return askYesNo(question(), false, false);
    };
    int answer = confirm(messages::is_cert_request_extended);
    if (answer != 1) return answer;

    std::cout << messages::select_key_usage() << '\n';
    for (const auto& [question, bit] : usages) {
        if ((answer = confirm(question)) < 0) return answer;
        if (answer) data.keyUsage |= bit;
    }
    std::cout << messages::select_extended_key_purpose() << '\n';
    for (const auto& [question, name] : purposes) {
        if ((answer = confirm(question)) < 0) return answer;
        if (answer) data.extendedKeyUsage.push_back(name);
    }
    while ((answer = confirm(messages::add_custom_extended_key_purpose)) == 1) {
        std::string oid;
        for (;;) {
            if (!inputField(messages::enter_ekp_oid(), oid, false, NON_REQUEST, longestAnswer))
                return kvr::result::terminatedByUser;
            if (!oid.empty() && isValidOid(oid)) break;
            std::cout << messages::titled_error_string(kvr::result::invalidValue) << std::endl;
        }
        data.extendedKeyUsage.push_back(oid);
    }
    if (answer < 0) return answer;
    return choose(*this, messages::select_ds_agent_class(data.dsAgentClass), 3, data.dsAgentClass)
               ? 0
               : kvr::result::terminatedByUser;
}

int GenRequest::generateInteractive() {
    Data data;
    std::string answer;
    const auto input = [&](const std::string& prompt) {
        const bool there = inputField(prompt, answer, false, NON_REQUEST, longestAnswer);
        boost::to_lower(answer, std::locale::classic());
        return there;
    };

    do {
        if (!input(messages::request_ras_version())) return kvr::result::terminatedByUser;
    } while (!answer.empty() && answer != "3" && answer != "4");
    data.rasVersion = answer == "3" ? 3 : 4;

    std::cout << messages::request_prompt() << '\n';
    if (!choose(*this, messages::request_subject_type(), legalEntity, data.subjectType))
        return kvr::result::terminatedByUser;
    if (const int error = fillK4Creds(data)) return error;
    if (const int error = fillAdditionalFields(data)) return error;

    do {
        if (!input(messages::request_file_format())) return kvr::result::terminatedByUser;
        data.pemForm = answer.empty() || answer == "p" || answer == "pem";
    } while (!data.pemForm && answer != "d" && answer != "der");
    std::string& file = data.requestFileName;
    for (;;) {
        if (!inputField(messages::request_save_to(), file, true, NON_REQUEST, 200))
            return kvr::result::terminatedByUser;
        if (!file.starts_with('/')) file.insert(0, Personals::HomeDir("") + "/");
        if (file.ends_with(".req")) file.resize(file.size() - 4);
        data.printableFormName = file + ".html";
        file += ".req";
        // In place of another request, it would make that one's key worthless.
        if (!exists(file) && !exists(data.printableFormName)) break;
        std::cout << messages::titled_error_string(kvr::result::alreadyExists) << std::endl;
    }
    if (!input(messages::request_printable_form())) return kvr::result::terminatedByUser;
    data.printableForm = answer == "y" || answer == "yes";

    data.ksType = GetKeyStorage(data.ksPath, data.rutokenPin, false);
    if (data.ksType < 0) return data.ksType;

    if (!askKeyPassword(data.keyPassword)) return kvr::result::terminatedByUser;
    std::string name = data.commonName;
    GenReqProcessor::createKeyName(name);
    const std::string prompt = std::string(messages::enter_key_container_name()) + " (" +
                               messages::default_str() + " " + name + ") ";
    if (!inputField(prompt, data.kcName, false, NON_REQUEST, 1024))
        return kvr::result::terminatedByUser;
    if (data.kcName.empty()) data.kcName = name;

    std::string seed;
    if (const int error = ConsoleEntropy::ConsoleEntropyGenerator().fillEntropyV4(seed))
        return error;
    const auto processor = std::make_shared<DialogProcessor>();
    processor->setData(data);
    processor->setPContext(context);
    std::cout << messages::generating_request() << std::endl;
    const int error = Generate(seed, processor);
    wipe(seed);
    return error ? error : processor->failure;
}
