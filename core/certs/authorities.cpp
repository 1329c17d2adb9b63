#include "core/certs/authorities.h"

#include <algorithm>
#include <deque>
#include <set>

#include "core/certs/parsedstore.h"
#include "core/certs/revocationlists.h"
#include "core/log/log.h"

namespace kvr {
namespace {

bool isValidNow(const Authority& authority) {
    return authority.certificate().checkValidNotBefore() &&
           authority.certificate().checkValidNotAfter();
}

/// Those whose key signed the certificate. Others than the one it names are tried only when that
/// one is missing: an authority may have changed its name.
Authorities findSigners(const crypto::x509Cert& certificate, const Authorities& authorities) {
    const X509_NAME* const issuer = X509_get_issuer_name(certificate.record());
    for (const bool named : {true, false}) {
        Authorities signers;
        std::ranges::copy_if(authorities, std::back_inserter(signers), [&](const auto& each) {
            return (X509_NAME_cmp(each->name(), issuer) == 0) == named &&
                   certificate.validateOn(each->certificate());
        });
        if (!signers.empty()) return signers;
    }
    return {};
}

/// Breadth first: each authority is looked at once, whoever signed whom. `vouches` tells whether an
/// issuer stands by an authority that it has signed.
Authorities findPath(const crypto::x509Cert& certificate, const Authorities& authorities,
                     const auto& vouches) {
    struct Step {
        std::shared_ptr<const Authority> authority;
        const Step* below;
    };
    std::deque<Step> steps;  // which stay where they are
    std::set<std::shared_ptr<const Authority>> seen;
    const auto climb = [&](const crypto::x509Cert& from, const Step* below) {
        for (const auto& signer : findSigners(from, authorities))
            if ((!below || vouches(*signer, *below->authority)) && seen.insert(signer).second)
                steps.push_back({signer, below});
    };

    climb(certificate, nullptr);
    for (std::size_t i = 0; i < steps.size(); ++i) {
        const Step& step = steps[i];
        if (!step.authority->isRoot) {
            log::debug("root p7b is not self-signed, searching further to create chain");
            climb(step.authority->certificate(), &step);
            continue;
        }
        Authorities path;
        for (const Step* at = &step; at; at = at->below) path.push_back(at->authority);
        std::ranges::reverse(path);
        return path;
    }
    return {};
}

}  // namespace

Authority::Authority(const SecContainer& entry) : bytes(entry.begin(), entry.end()) {
    crypto::p7b bundle;
    if (!bundle.load(entry.data(), entry.size())) {
        log::info("failed to load root p7b");
        return;
    }
    certificates = bundle.getCerts();
    isRoot = !certificates.empty() && certificate().isSelfSigned();
}

std::optional<Authorities> storedAuthorities() {
    static ParsedStore<Authority> store(CertStorage::CaCerts);
    const auto entries = store.read();
    if (!entries) return {};
    Authorities authorities;
    for (const auto& [index, authority] : *entries)
        if (authority && !authority->certificates.empty()) authorities.push_back(authority);
    return authorities;
}

Authorities findIssuers(const crypto::x509Cert& certificate, const Authorities& authorities) {
    Authorities valid;
    std::ranges::copy_if(authorities, std::back_inserter(valid),
                         [](const auto& each) { return isValidNow(*each); });
    const auto vouches = [&](const Authority& issuer, const Authority& authority) {
        const crypto::x509Cert& issued = authority.certificate();
        return !isRevoked(issued, findLists(issued, &issuer.certificate(), authorities));
    };
    const auto always = [](const Authority&, const Authority&) { return true; };
    auto path = findPath(certificate, valid, vouches);
    if (path.empty()) path = findPath(certificate, valid, always);
    return path.empty() ? findPath(certificate, authorities, always) : path;
}

crypto::Certificates certificatesOf(const Authorities& path) {
    if (path.empty()) return {};
    crypto::Certificates certificates = path.back()->certificates;
    for (auto below = path.rbegin() + 1; below != path.rend(); ++below)
        certificates.push_front((*below)->certificates.front());
    return certificates;
}

}  // namespace kvr
