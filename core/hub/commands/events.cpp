#include <fstream>
#include <iostream>

#include "core/hub/hui.h"
#include "core/log/reader.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"

namespace UserInterface {

int HUI::EventsHandler(ParameterBag& bag) {
    kvr::log::Reader::Filters filters{.user = {}, .priorities = {}, .start = 0, .end = INT32_MAX};
    for (const auto& [id, value] : bag.strings) {
        if (id == Param::User) filters.user = value;
        if ((id == Param::LogCategory && !filters.addPriority(value)) ||
            (id == Param::LogStart && !filters.setStartTime(value)) ||
            (id == Param::LogEnd && !filters.setEndTime(value)))
            return kvr::result::invalidParameters;
    }
    if (filters.user.empty() && !Personals::IsRoot()) filters.user = Personals().Username();
    if (filters.priorities.empty()) filters.priorities = {2, 3, 6};  // critical, error, information
    for (const char* path : {"/var/log/kvr.log.1", "/var/log/kvr.log"}) {  // the older lines first
        std::ifstream log(path);
        kvr::log::Reader(log, filters).output(std::cout);
    }
    return 0;
}

}  // namespace UserInterface
