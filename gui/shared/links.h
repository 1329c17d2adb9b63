// What the desktop opens for the user: pages, folders and new mails.
#pragma once

#include <QString>

namespace links {

/// An address without its scheme, which is always https.
void openPage(const QString& address);
void openFolder(const QString& path);
void writeMail(const QString& recipient, const QString& subject, const QString& body);

}  // namespace links
