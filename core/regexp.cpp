/*
 * Keeps an expression as wide text and compiles it anew for each match, so a malformed one shows
 * only in Process, not when it is set.
 */
#include "core/regexp.h"

#include <boost/regex.hpp>

namespace RegExp {

Matcher::Matcher(const std::string& expression) {
    setExpr(expression);
}

void Matcher::setExpr(const std::string& expression) {
    if (!expression.empty()) expression_ = toWideChar(expression.c_str());
}

void Matcher::setExpr(const std::wstring& expression) {
    if (!expression.empty()) expression_ = expression;
}

std::string Matcher::getExpr() const {
    return kvr::encodeUtf8(expression_);
}

int Matcher::Process(const std::string& text) const {
    if (expression_.empty()) return 1;
    try {
        // c_str() cuts the text at its first null character.
        return boost::regex_match(toWideChar(text.c_str()), boost::wregex(expression_));
    } catch (const std::exception&) {
        return -1;
    }
}

}  // namespace RegExp
