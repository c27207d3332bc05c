// The machine's log (syslog). Safe to call from any thread.
#pragma once

#include <string_view>

namespace platform {

enum class LogLevel { kError, kWarning, kInformation };

/// `source` must live as long as the log is open.
void openSystemLog(const char* source);
void closeSystemLog();
/// Control characters become blanks, so a message cannot forge a second entry.
void writeSystemLog(LogLevel level, std::string_view message);

}  // namespace platform
