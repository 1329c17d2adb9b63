// Errors of the connector as error codes, beside those of the system. Their values are those of
// k4proto::Errors.
#pragma once

#include <boost/system/error_code.hpp>

#include <string>

#include "k4proto/k4proto_errors.h"

namespace k4proto::connection {

class Category final : public boost::system::error_category {
public:
    constexpr explicit Category(const char* name) : name_(name) {}

    const char* name() const noexcept override { return name_; }
    std::string message(int) const override { return {}; }  // the value tells it all
    boost::system::error_code code(Errors error) const { return {static_cast<int>(error), *this}; }

private:
    const char* name_;
};

inline constinit const Category category{"websocket connector error category"};

namespace proxy {
inline constinit const Category category{"proxy authentication error category"};
}

}  // namespace k4proto::connection

namespace k4proto::ws::error {
inline constinit const connection::Category fatalCategory{"websocket protocol error category"};
}
