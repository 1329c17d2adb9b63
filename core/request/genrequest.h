// Makes certificate requests: from data that a form has gathered, or in a dialog on the terminal.
#pragma once

#include <memory>
#include <string>

#include "common/api.h"
#include "core/request/requestprocessors.h"

class KVR_API GenRequest {
public:
    explicit GenRequest(Context* context) : context(context) {}

    /// Makes a key pair from the seed (40 bytes) and a request for its certificate, and hands both
    /// to the processor, which reports the outcome before this returns. Nothing is reported when
    /// its data won't do. invalidValue: they lack the common name, the key password or the request
    /// file; passwordTooLong: no connection could use the key.
    int Generate(const std::string& seed, std::shared_ptr<GenReqProcessor> processor);

    /// The whole dialog. 0, or a negative code; terminatedByUser when input has ended.
    int generateInteractive();

    // Its parts: the subject, as gateways of either generation want it, and the extensions.
    int fillK4Creds(CertRequestData& data);
    int fillK3Creds(CertRequestData& data);
    int fillAdditionalFields(CertRequestData& data);

    /// Asks until the field takes the answer. False: input has ended.
    bool inputField(const std::string& prompt, std::string& value, bool mandatory,
                    RequestFieldType type, int maxLength, bool exactLength = false);
    /// 1, 0 or terminatedByUser.
    int askYesNo(const std::string& question, bool mandatory, bool defaultYes);
    /// Whether an extended key usage can be made of the text.
    bool isValidOid(const std::string& text);
    /// The older form of inputField, with no rules for fields but that of e-mail addresses.
    bool InputField(const std::string& prompt, std::string& value, bool mandatory, bool isEmail,
                    unsigned maxLength);

private:
    Context* context;  // not owned
};
