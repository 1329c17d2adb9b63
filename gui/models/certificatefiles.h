// Certificates in files that the user has: one by one or in bundles, whatever the files are called.
#pragma once

#include <QString>
#include <QStringList>
#include <memory>

#include "core/certs/encoding.h"

using Certificate = std::shared_ptr<crypto::x509Cert>;

/// None when the file cannot be read.
kvr::Certificates loadCertsFromFile(const QString& path);

/// The names of the folder's files that are called like certificates.
QStringList listCertificateFiles(const QString& folder);

/// The certificate's issuer, the issuer's issuer and so on, as far as they are among the others.
kvr::Certificates findIssuersAmong(kvr::Certificates others, const crypto::x509Cert& certificate);

/// A file in the folder that holds the certificate's issuer, or nothing. The file `except` does not
/// count.
QString searchForRootCertificate(const QString& folder, const QString& except,
                                 const crypto::x509Cert& certificate);
