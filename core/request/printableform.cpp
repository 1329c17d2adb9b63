/*
 * Makes the paper form of a request. The two constructors bring the details of either generation
 * of cryptography into one structure; generatePrintableForm() writes these and the subject's data
 * as XML, lets the external program xsltproc turn that into HTML and stores the result. The
 * stylesheet depends on the kind of subject and the language of the user's messages. An empty
 * string stands for failure between the helpers, and the public method turns it into a code and a
 * log entry.
 */
#include "core/request/printableform.h"

#include <fcntl.h>
#include <langinfo.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <boost/algorithm/hex.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <cerrno>
#include <clocale>
#include <iterator>
#include <string_view>
#include <utility>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/request/requestprocessors.h"
#include "core/users/safefile.h"

using Bytes = ReqPrintableFormInfo::Bytes;

// The names differ from their sources: keyHash takes the digest of the request's signed part and
// requestHash the signature.
ReqPrintableFormInfo::ReqPrintableFormInfo(const crypto::pkcs10PrintableFormInfo& info)
    : keyData(info.publicKey),
      keyDataAlg(info.keyAlgorithm),
      keyHash(info.requestInfoHash),
      requestHash(info.signature),
      requestHashAlg(info.signatureAlgorithm),
      keyHashAlg(info.hashAlgorithm) {}

ReqPrintableFormInfo::ReqPrintableFormInfo(const K3Proto::CertRequest::PrintableFormInfo& info)
    : keyData(info.publicKey),
      keyDataAlg(info.keyAlgorithm),
      keyHash(info.digest),
      requestHash(info.signature),
      requestHashAlg(info.signatureAlgorithm),
      keyHashAlg(info.hashAlgorithm) {}

namespace {

/// The standard behind the name of an algorithm; other names stay as they are.
std::string standardOf(const Bytes& algorithm) {
    static constexpr std::pair<std::string_view, const char*> standards[] = {
        {"id-twcsp-gost3410-2001-key", "34.10-2001"},
        {"gost2012tw", "34.10-2012"},
        {"gost2012_256", "34.10-2012"},
        {"id-GostR3411-94-CryptoProParamSet", "34.11-94"},
        {"id-tc26-gost3411-12-256", "34.11-2012"},
        {"id-twcsp-gost3410-2001", "34.10-2001"},
        {"tw-GostR3411-2012-with-GostR3410-2012", "34.10-2012"},
        {"id-tc26-signwithdigest-gost3410-2012-256", "34.10-2012"},
    };
    const std::string name(algorithm.begin(), algorithm.end());
    // Names must match in full: "gost2012_256" gives the word for GOST followed by 34.10-2012,
    // while a longer or shorter name is returned unchanged.
    for (const auto& [known, number] : standards)
        if (name == known) return std::string(kvr::messages::gost()) + ' ' + number;
    return name;
}

std::string text(const Bytes& bytes) {
    return GenReqProcessor::ArrayToString(bytes, static_cast<int>(bytes.size()));
}

/// What the stylesheets read.
std::string describe(const CertRequestData& data, const ReqPrintableFormInfo& form) {
    const std::pair<const char*, std::string> parameters[] = {
        {"CommonName", data.commonName},
        {"Title", data.position},
        {"Surname", data.surname},
        {"GivenName", data.givenName},
        {"Organization", data.organizationName},
        {"Department", data.organizationUnitName},
        {"Region", data.stateName},
        {"City", data.localityName},
        {"Country", data.countryName},
        {"EMail", data.email},
        {"SNILS", data.snils},
        {"INN", data.inn},
        {"OGRN", data.ogrn},
        {"OGRNIP", data.ogrnip},
        {"Address", data.streetAddress},
        {"KeyDataAlg", standardOf(form.keyDataAlg)},
        {"KeyData", text(form.keyData)},
        {"KeyHashAlg", standardOf(form.keyHashAlg)},
        {"KeyHash", text(form.keyHash)},
        {"RequestHashAlg", standardOf(form.requestHashAlg)},
        {"RequestHash", text(form.requestHash)},
    };
    std::string xml = "<?xml version=\"1.0\" encoding=\"utf-8\"?> \n<Request> \n";
    // Takes copies, because the table is constant and the escaping changes the value in place.
    for (auto [id, value] : parameters) {
        // The ampersand goes first, or it would spoil the next replacement: "<" would end as
        // "&amp;lt;". In this order "A&B<C" becomes "A&amp;B&lt;C".
        boost::replace_all(value, "&", "&amp;");
        boost::replace_all(value, "<", "&lt;");
        xml += std::string("<Param id=\"") + id + "\">" + value + "</Param>\n";
    }
    return xml + "</Request>\n";
}

std::string stylesheetFor(int subjectType) {
    // Of the messages alone: users may have numbers or dates in the manner of another country.
    const locale_t locale = newlocale(LC_MESSAGES_MASK, "", nullptr);
    const std::string_view name = locale ? nl_langinfo_l(NL_LOCALE_NAME(LC_MESSAGES), locale) : "";
    // Copied into a string before the locale is freed, since the name may lie in its storage.
    // "ru_RU.UTF-8" selects ru, and every language but Russian gets the English forms.
    const std::string language = name.starts_with("ru") ? "ru" : "en";
    if (locale) freelocale(locale);

    static constexpr const char* kinds[] = {"FL", "FLUL", "IP", "UL"};
    // Guards the index below: 2 to 5 map to entries 0 to 3, so 4 gives "requestIP.xsl", and any
    // other number "requestCustom.xsl".
    const bool known = 2 <= subjectType && subjectType <= 5;
    return "/etc/kvr/paper-request-forms/" + language + "/request" +
           (known ? kinds[subjectType - 2] : "Custom") + ".xsl";
}

bool run(const char* const command[], int input, int output) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The duplicates stay open in the new program, while the originals, made with MFD_CLOEXEC,
    // close when it starts.
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    pid_t child;
    const int error =
        posix_spawnp(&child, command[0], &files, nullptr, const_cast<char**>(command), environ);
    posix_spawn_file_actions_destroy(&files);
    // Keeps this value if the program can't be started, so that counts as failure too. Zero is
    // left only by a normal exit with code 0; a signal gives something else.
    int status = -1;
    while (!error && waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    return status == 0;
}

/// What the stylesheet makes of the description; empty when that fails.
std::string transform(const std::string& description, const std::string& stylesheet) {
    // In memory, and not through pipes: a program that ends early would break them.
    const int input = memfd_create("request", MFD_CLOEXEC);
    const int output = memfd_create("form", MFD_CLOEXEC);
    const char* const command[] = {"xsltproc", stylesheet.c_str(), "-", nullptr};
    std::string html;
    // The program shares the file offset with this descriptor, so without the rewind it would
    // start reading at the end and find nothing.
    if (write(input, description.data(), description.size()) == std::ssize(description) &&
        lseek(input, 0, SEEK_SET) == 0 && run(command, input, output)) {
        // The end of the file gives the size of the output, and pread then reads from the start
        // whatever the offset. A short read is dropped whole, so no partial form gets out.
        html.resize(static_cast<std::size_t>(lseek(output, 0, SEEK_END)));
        if (pread(output, html.data(), html.size(), 0) != std::ssize(html)) html.clear();
    }
    close(input);
    close(output);
    return html;
}

}  // namespace

std::string GenReqProcessor::ArrayToString(std::vector<unsigned char> bytes, int count) {
    std::string text;
    // A negative count gives no digits and one beyond the end gives all bytes: of 0A FF 01 a count
    // of 2 yields "0AFF".
    const auto end = bytes.begin() + std::clamp<std::ptrdiff_t>(count, 0, std::ssize(bytes));
    boost::algorithm::hex(bytes.begin(), end, std::back_inserter(text));
    return text;
}

int GenReqProcessor::generatePrintableForm(CertRequestData& data,
                                           const ReqPrintableFormInfo& form) try {
    const std::string stylesheet = stylesheetFor(data.subjectType);
    const std::string html = transform(describe(data, form), stylesheet);
    // Checked before the file is replaced, so a failed transformation leaves an earlier form in
    // place.
    if (html.empty()) {
        kvr::log::error("GenReqProcessor::%s: xsltproc made nothing with %s") % __func__ %
            stylesheet;
        return kvr::result::printableFormNotMade;
    }
    safefile::replaceFile(data.printableFormName, html, {},
                          safefile::treeOwner(data.printableFormName));
    return 0;
} catch (const std::system_error& error) {
    kvr::log::error("GenReqProcessor::%s: %s") % __func__ % error.what();
    return kvr::result::printableFormNotMade;
}
