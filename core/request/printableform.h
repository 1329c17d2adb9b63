// The paper form of a certificate request, which its user signs and hands to the authority.
#pragma once

#include <string>
#include <vector>

#include "common/api.h"
#include "core/request/certrequestdata.h"
#include "k3crypto/types.h"
#include "k4proto/keys/keypair.h"

/// What the form tells of the key and the request.
struct KVR_API ReqPrintableFormInfo {
    using Bytes = std::vector<unsigned char>;

    explicit ReqPrintableFormInfo(const crypto::pkcs10PrintableFormInfo& info);
    explicit ReqPrintableFormInfo(const K3Proto::CertRequest::PrintableFormInfo& info);

    Bytes keyData;
    Bytes keyDataAlg;   // a text, as the other algorithms
    Bytes keyHash;      // digest of the request's signed part
    Bytes requestHash;  // its signature
    Bytes requestHashAlg;
    Bytes keyHashAlg;
};
