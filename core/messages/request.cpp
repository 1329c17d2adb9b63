#include "core/messages/request.h"

#include "core/messages/general.h"

namespace kvr::messages {

namespace {

std::string markDefault(bool marked) {
    return marked ? std::string(" (") + default_str() + ')' : "";
}

}  // namespace

std::string request_common_name(const std::string& default_name) {
    if (default_name.empty()) return common_name();
    return fill("Common name (default: %s)", {default_name});
}

const char* field_invalid() {
    return Text("Field contains invalid characters")();
}

std::string field_invalid(const std::string& field) {
    return fill("Field %s contains invalid characters", {field});
}

std::string select_ds_agent_class(int default_class) {
    std::string text = Text("Select a digital signature tool class")();
    const char* separator = ". ";
    for (const int number : {1, 2, 3}) {
        const std::string digit = std::to_string(number);
        text += separator + digit + " - KC" + digit + markDefault(number == default_class);
        separator = ", ";
    }
    return text;
}

std::string yes_no_choice(bool yes_is_default) {
    return "y" + markDefault(yes_is_default) + " / n" + markDefault(!yes_is_default);
}

}  // namespace kvr::messages
