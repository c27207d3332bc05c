// Reads passwords, which never stand on a command line.
#pragma once

#include <string>

/// From the terminal without echo, after the prompt; else the next line of the standard input.
std::string readPassword(const char* prompt);
