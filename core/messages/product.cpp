#include "core/messages/product.h"

namespace kvr::messages {

const char* website() {
    return "https://www.kavrel.example";
}

const char* support_email() {
    return "support@kavrel.example";
}

std::string version() {
    return "4.0.0-5969 (KC1)";
}

std::string titled_version() {
    return fill("Version: %s", {version()});
}

std::string about() {
    return std::string(Text("Control program for the Kavrel Velt Client.")()) + '\n' +
           titled_version() + '\n' + copyrights() + '\n' + website() + '\n' + support_email();
}

}  // namespace kvr::messages
