// Why there is no connection, for people who don't know what it is made of.
#pragma once

#include <QString>

namespace failures {

/// The few words that the window has room for. Empty: the last step of the connection tells more.
QString reason(int result);

/// All that is known, and what can be done about it.
QString explanation(int result);

}  // namespace failures
