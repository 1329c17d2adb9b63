// Where the program's log goes, and what the libraries log with it.
#pragma once

void setUpLogging(bool debug);
