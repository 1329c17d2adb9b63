// A new user's key: its certificate request, its key container, and what the printed form shows.
#pragma once

#include "k3crypto/interfaces.h"

class CertRequestGenerator final : public K3Proto::CertRequest::Generator {
public:
    void generate(K3Proto::CertRequest::Observer& observer,
                  const K3Proto::CertRequest::Info& info) override;
};
