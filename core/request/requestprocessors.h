// What becomes of a new key and its certificate request: the key goes into the storage that the
// user chose, the request into a file, and a form to sign beside it.
//
// Every outcome is reported through result(): 0 for the request, 1 for the form, or a positive code
// of the message catalogue.
#pragma once

#include <string>
#include <vector>

#include "common/api.h"
#include "core/request/certrequestdata.h"
#include "core/request/ibuttonui.h"
#include "core/request/printableform.h"
#include "core/users/context.h"
#include "k3crypto/types.h"

/// Saves keys for the user of its context, and tells how that went.
class KVR_API SaveKeyProcessor : public iButtonUi {
public:
    virtual ~SaveKeyProcessor() = default;
    /// Writes the text of the code on the terminal.
    virtual void result(int code);
    virtual void setPContext(Context* context) { pContext = context; }

protected:
    Context* pContext = nullptr;  // not owned
};

class KVR_API GenReqProcessor : public SaveKeyProcessor {
public:
    /// Copies the data, completes the file names and replaces missing extensions.
    void setData(const CertRequestData& data);
    CertRequestData& getData() { return data; }
    /// The file that the key went to; empty when it is on a token.
    const std::string& getLastKeyFile() const { return lastKeyFile; }

    /// Appends the time to the proposed name of a key container, which is cut to fit.
    static void createKeyName(std::string& name);

    virtual void onCertReqGenError(int code);

    /// Stores the key and writes the request file, both or neither. 0, -keyNotWritten,
    /// -requestNotWritten, -keyStorageNotOpened or -idNotFound.
    int onCertReqGenSuccess(const std::string& request, const std::string& keyContainer);
    /// Writes the form as HTML to the file that the data names. 0, or printableFormNotMade.
    int generatePrintableForm(CertRequestData& data, const ReqPrintableFormInfo& form);
    /// The first `count` bytes in hexadecimal.
    static std::string ArrayToString(std::vector<unsigned char> bytes, int count);

protected:
    CertRequestData data;
    std::string lastKeyFile;
};

/// Takes what GenRequest::Generate makes.
class KVR_API GenReqProcessorV4 : public GenReqProcessor {
public:
    virtual void onCertReqGenSuccess(const std::string& request, const std::string& keyContainer);
};

/// Takes what K3Proto::generateCertRequest makes.
class KVR_API GenReqProcessorV3 : public K3Proto::CertRequest::Observer, public GenReqProcessor {
public:
    using GenReqProcessor::onCertReqGenError;
    void onCertReqGenError(Error error) override;
    void onCertReqGenSuccess(const std::string& request, const std::string& keyContainer,
                             const K3Proto::CertRequest::PrintableFormInfo& info) override;
};
