// Where the program's log goes, and what the libraries log with it.
#pragma once

#include <string>

void setUpLogging(const std::string& program, bool debug);
