/*
 * Raises the soft limit on open descriptors, never lowering it.
 */
#include "platform/system/open_files.h"

#include <sys/resource.h>

#include <algorithm>

namespace platform {

size_t allowOpenFiles(size_t count) {
  rlimit limit{};
  if (::getrlimit(RLIMIT_NOFILE, &limit) != 0) return 0;
  if (limit.rlim_cur >= count) return limit.rlim_cur;
  // The hard limit caps the request, because going beyond it takes privileges.
  const rlimit raised{std::min<rlim_t>(count, limit.rlim_max), limit.rlim_max};
  return ::setrlimit(RLIMIT_NOFILE, &raised) == 0 ? raised.rlim_cur : limit.rlim_cur;
}

}  // namespace platform
