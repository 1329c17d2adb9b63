/*
 * Asks for single answers on the terminal and repeats the question until one is accepted or input
 * ends. inputField trims the answer and passes it to check(), which applies the rules of the
 * field's type; askYesNo builds on it. Refusals are printed at once through refuse(), whose
 * constant false lets a check report and fail in one statement. False from either input method
 * means that input has ended, not that an answer was bad.
 */
#include <openssl/x509v3.h>
#include <utf8.h>

#include <boost/algorithm/string/case_conv.hpp>
#include <iostream>
#include <memory>

#include "core/console/questions.h"
#include "core/console/terminal.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "core/request/genrequest.h"
#include "core/request/validation.h"
#include "k4proto/keys/osslwrap.h"

using namespace kvr;
using kvr::terminal::readLine;

namespace {

/// Writes why an answer is refused. Always false.
bool refuse(const std::string& reason) {
    std::cout << reason << std::endl;
    return false;
}

/// Whether the field takes the answer, which is not empty. Otherwise the user learns why.
bool check(const std::string& prompt, const std::string& value, RequestFieldType type,
           int maxLength, bool exactLength) {
    // Has to come first: counting characters below needs well-formed UTF-8.
    if (!utf8::is_valid(value)) return refuse(messages::field_invalid());
    // Addresses have a validator of their own, and its verdict is final: the length limits below
    // don't apply to them.
    if (type == RequestFieldType::EMAIL) {
        try {
            return validation::Email().check(value);
        } catch (cli::Error& error) {
            validation::print_error(error.argument(prompt));
            return false;
        }
    }
    // Counts code points and not bytes, so four Cyrillic letters have length 4, though they take 8
    // bytes.
    const auto length = utf8::distance(value.begin(), value.end());
    if (exactLength && length != maxLength)
        return refuse(messages::error_value_size_not_equal(maxLength));
    if (length > maxLength) return refuse(messages::error_value_too_long(maxLength));
    if (CertRequestData::isValidField(value, type)) return true;
    return refuse(type == RequestFieldType::NON_REQUEST ? messages::field_invalid()
                                                        : messages::field_invalid(prompt));
}

}  // namespace

bool GenRequest::inputField(const std::string& prompt, std::string& value, bool mandatory,
                            RequestFieldType type, int maxLength, bool exactLength) {
    // A prompt that ends in one of these marks gets just a space, any other a colon too: "City"
    // becomes "City: ", while "Continue?" becomes "Continue? ".
    const bool ends =
        !prompt.empty() && std::string("!.:;<=>?").find(prompt.back()) != std::string::npos;
    for (;;) {
        std::cout << prompt << (prompt.empty() ? "" : ends ? " " : ": ");
        if (!readLine(value)) return false;
        // Trimmed before the test for emptiness, so an answer of blanks alone counts as none.
        value = trim(value, " \t");
        if (!value.empty()) {
            if (check(prompt, value, type, maxLength, exactLength)) return true;
        } else if (!mandatory) {
            return true;
        } else {
            refuse(messages::request_mandatory_field());
        }
    }
}

int GenRequest::askYesNo(const std::string& question, bool mandatory, bool defaultYes) {
    const std::string prompt = question + " (" + messages::yes_no_choice(defaultYes) + ")";
    for (std::string answer;;) {
        if (!inputField(prompt, answer, mandatory, RequestFieldType::NON_REQUEST, longestAnswer))
            return kvr::result::terminatedByUser;
        boost::to_lower(answer, std::locale::classic());
        // Reached only when the answer is optional, as inputField repeats a mandatory question
        // itself. The bool becomes 1 or 0.
        if (answer.empty()) return defaultYes;
        if (answer == "y" || answer == "yes") return 1;
        if (answer == "n" || answer == "no") return 0;
    }
}

bool GenRequest::isValidOid(const std::string& text) {
    // OpenSSL's syntax of extensions: several purposes, or something else altogether.
    if (text.find_first_of(",:") != text.npos) return false;
    osslwrap::initOpenssl();
    STACK_OF(X509_EXTENSION)* const extensions = sk_X509_EXTENSION_new_null();
    // The text is tried out by building a real extension in a throwaway stack, which is freed with
    // its content whatever the result.
    const bool valid = osslwrap::add_ext(extensions, NID_ext_key_usage, text.c_str()) == 0;
    sk_X509_EXTENSION_pop_free(extensions, X509_EXTENSION_free);
    return valid;
}

bool GenRequest::InputField(const std::string& prompt, std::string& value, bool mandatory,
                            bool isEmail, unsigned maxLength) {
    for (;;) {
        std::cout << prompt;
        if (!readLine(value)) return false;
        // Counts bytes, unlike inputField, and nothing is trimmed: four Cyrillic letters use up 8,
        // and a lone space is not empty.
        if (value.size() > maxLength) {
            refuse(messages::error_name_too_long(static_cast<int>(maxLength)));
        } else if (value.empty() && mandatory) {
            refuse(messages::request_mandatory_field());
        } else if (!CertRequestData::isValidNonRequestField(value)) {
            refuse(messages::field_invalid());
        } else if (isEmail && !value.empty() && !CertRequestData::spcEmailIsValid(value.c_str())) {
            refuse(messages::email_address_invalid());
        } else {
            return true;
        }
    }
}
