// Matching of whole UTF-8 texts.
#pragma once

#include <string>

#include "common/api.h"
#include "core/utf8.h"

namespace RegExp {

/// A regular expression in Perl's syntax. The empty one matches every text.
class KVR_API Matcher {
public:
    explicit Matcher(const std::string& expression = {});

    /// An empty expression changes nothing.
    void setExpr(const std::string& expression);
    void setExpr(const std::wstring& expression);
    std::string getExpr() const;

    /// 1 if the expression matches the text from its first to its last character, 0 if not,
    /// -1 if the expression is malformed or too costly to match.
    int Process(const std::string& text) const;

private:
    std::wstring expression_;
};

}  // namespace RegExp
