// How many files and sockets this process may have open at once.
#pragma once

#include <cstddef>

namespace platform {

/// Raises the limit to that number where it is lower, as far as the process may. Answers the limit.
size_t allowOpenFiles(size_t count);

}  // namespace platform
