#include "gui/app/failures.h"

#include <QCoreApplication>
#include <QDateTime>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/shared/texts.h"

namespace {

QString tr(const char* text) {
    return QCoreApplication::translate("failures", text);
}

}  // namespace

QString failures::reason(int result) {
    switch (result) {
        case kvr::result::connectionFailed:
        case kvr::result::gatewayNotReached:
            return {};
        case kvr::result::authenticationFailed:
            return tr("Wrong login or password");
        case kvr::result::wrongOneTimePassword:
            return tr("Wrong one-time code");
        case kvr::result::wrongKeyPassword:
        case kvr::result::tooManyAttempts:
            return tr("Wrong password");
        case kvr::result::serviceUnavailable:
            return tr("The VPN service isn't running");
        case kvr::result::otherUserConnected:
            return tr("Another user is connected or logged in");
        case kvr::result::keyStorageNotFound:
        case kvr::result::keyStorageNotOpened:
        case kvr::result::keyNotLoaded:
            return tr("The key can't be read");
        case kvr::result::keyOfAnotherCertificate:
            return tr("The key belongs to another certificate");
        case kvr::result::randomNotReady:  // each connection leaves a new seed with the key
            return tr("The key can't be written");
        case kvr::result::certificateExpired:
            return tr("Your certificate has expired, or the clock is wrong");
        case kvr::result::gatewayCertificateExpired:
            return tr("Server certificate has expired, or the clock is wrong");
        case kvr::result::authorityExpired:
            return tr("The root certificate has expired, or the clock is wrong");
        case kvr::result::certificateRevoked:
            return tr("Your certificate has been revoked");
        case kvr::result::certificateCheckFailed:
            return tr("Your certificate isn't accepted");
        case kvr::result::rootCertificateNotLoaded:
        case kvr::result::authorityNotFound:
            return tr("A root certificate is missing");
        case kvr::result::crlNotYetValid:
            return tr("A revocation list isn't valid yet, or the clock is wrong");
        case kvr::result::crlNotFound:
        case kvr::result::crlOutdated:
            return tr("A revocation list is missing or out of date");
        case kvr::result::invalidGatewayChain:
        case kvr::result::gatewayNotAuthentic:
            return tr("The server isn't trusted");
        default:
            return qt(kvr::messages::error_string(result));
    }
}

QString failures::explanation(int result) {
    const auto clock = [&] {
        return tr("This machine's clock shows %1.")
            .arg(QDateTime::currentDateTime().toString("dd.MM.yyyy hh:mm"));
    };
    const QString text = qt(kvr::messages::error_string(result));
    switch (result) {
        case kvr::result::serviceUnavailable:  // it may be late after a start
            return tr("Try again in a minute. If that doesn't help, restart this machine.");
        case kvr::result::otherUserConnected:  // tunnels can outlast a log-out
            return tr(
                "Ask them to disconnect and log out. If they have logged out already, restart this "
                "machine.");
        case kvr::result::authenticationFailed:
            return tr("If both are right, ask your administrator whether the account is locked.");
        case kvr::result::keyStorageNotFound:
        case kvr::result::keyStorageNotOpened:
        case kvr::result::keyNotLoaded:
            return tr(
                "Is its token or disk plugged in, and the PIN right? If the key is lost, request a "
                "new certificate.");
        case kvr::result::keyOfAnotherCertificate:
            return tr("Is the right disk plugged in?");
        case kvr::result::randomNotReady:
            return tr("Is its disk full or write-protected?");
        case kvr::result::connectionFailed:  // the last step says what the gateway objects to
        case kvr::result::systemError:
            return tr(
                "The program \"Diagnostics\" gathers what your administrator needs to find out "
                "why.");
        case kvr::result::gatewayNotReached:
            return tr(
                "Does the Internet work here? Public Wi-Fi may want you to sign in on a web "
                "page first. If the Internet works, ask your administrator.");
        case kvr::result::certificateCheckFailed:
            return tr("Is it the right one for this profile? If so, ask your administrator.");
        case kvr::result::certificateRevoked:
            return tr("Request a new one on the page \"Certificates\", or ask your administrator.");
        case kvr::result::rootCertificateNotLoaded:
        case kvr::result::authorityNotFound:
            return tr(
                "Ask your administrator for it, and import it on the page \"Certificates\", "
                "\"Root\".");
        case kvr::result::certificateExpired:
            return clock() + "\n" +
                   tr("If it is right, request a new certificate on the page \"Certificates\", or "
                      "ask your administrator.");
        case kvr::result::gatewayCertificateExpired:
        case kvr::result::authorityExpired:
        case kvr::result::crlNotYetValid:
            return clock() + "\n" + tr("If it is right, ask your administrator.");
        case kvr::result::crlNotFound:
        case kvr::result::crlOutdated:
            // A clock that is ahead makes all lists look old, the latest, too.
            return (result == kvr::result::crlOutdated ? clock() : text + ".") + "\n" +
                   tr("The button \"Load\" on the page \"Certificates\", \"CDP\" gets lists. If "
                      "that fails, ask your administrator for them.");
        default:
            return text;
    }
}
