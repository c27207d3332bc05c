// Stands in for the user in the dialog that asks for a file.
#pragma once

#include <string>

/// Names that file in the next such dialog that opens, and confirms. An empty path cancels.
void answerFileDialog(const std::string& path);
