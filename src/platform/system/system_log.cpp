#include "platform/system/system_log.h"

#include <syslog.h>

#include <algorithm>
#include <string>

namespace platform {
namespace {

int priorityOf(LogLevel level) {
  if (level == LogLevel::kError) return LOG_ERR;
  return level == LogLevel::kWarning ? LOG_WARNING : LOG_INFO;
}

}  // namespace

void openSystemLog(const char* source) { ::openlog(source, LOG_PID, LOG_DAEMON); }

void closeSystemLog() { ::closelog(); }

void writeSystemLog(LogLevel level, std::string_view message) {
  std::string line(message);
  std::ranges::replace_if(
      line, [](unsigned char c) { return c < ' '; }, ' ');
  line.erase(line.find_last_not_of(' ') + 1);
  ::syslog(priorityOf(level), "%s", line.c_str());
}

}  // namespace platform
