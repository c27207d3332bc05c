#include "base/system/event_log.h"

#include <deque>
#include <mutex>

#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/system/system_paths.h"
#include "base/text/utf8.h"
#include "platform/system/system_log.h"

namespace {

using platform::LogLevel;
using enum EventNumber;

constexpr char kEventSource[] = "Pictara7";
constexpr size_t kMaxPending = 15;
constexpr size_t kMaxTextBytes = 255;

enum class Label : uint32_t { kError = 13003, kWarning = 13005 };

struct EventText {
  EventNumber number;
  LogLevel level;
  const char16_t* text;
};

constexpr EventText kEventTexts[] = {
    {kServerStarted, LogLevel::kInformation, u"Pictara server started."},
    {kShutdownStarted, LogLevel::kInformation, u"Pictara shutdown process started."},
    {kShutdownComplete, LogLevel::kInformation, u"Pictara server shutdown complete."},
    {kDatabaseOpened, LogLevel::kInformation, u"Database %s opened."},
    {kCannotOpenDatabase, LogLevel::kError, u"Could not open database: %s"},
    {kCannotReadConfiguration, LogLevel::kWarning, u"Could not successfully read config file."},
    {kCannotStartSockets, LogLevel::kError, u"Cannot start socket interface."},
    {kCannotCreateSocket, LogLevel::kError, u"Cannot create socket."},
    {kSocketError, LogLevel::kError, u"Socket error, closing socket %s."},
    {kCannotBind, LogLevel::kError, u"Cannot bind socket to port %s."},
    {kListening, LogLevel::kInformation, u"Listen to port %s."},
    {kCannotListen, LogLevel::kError, u"Cannot listen to port %s."},
    {kProtocolAvailable, LogLevel::kInformation, u"Protocol %s available."},
    {kChannelConnected, LogLevel::kInformation, u"Channel %s connected."},
    {kChannelDisconnected, LogLevel::kInformation, u"Channel %s disconnected."},
    {kCannotCloseSocket, LogLevel::kError, u"Cannot close socket %s."},
    {kSocketClosed, LogLevel::kInformation, u"Socket %s closed."},
    {kChannelWriteError, LogLevel::kWarning, u"Error writing to channel %s."},
    {kChannelReadError, LogLevel::kWarning, u"Error reading from channel %s."},
    {kUnknownError, LogLevel::kWarning, u"Unknown error."},
    {kChannelTimeout, LogLevel::kInformation, u"Timeout on channel %s, closing channel."},
    {kIncompleteMessage, LogLevel::kWarning, u"Uncomplete message received."},
    {kUnknownMessage, LogLevel::kWarning, u"Unknown message %s received."},
    {kErrorText, LogLevel::kError, u"%s"},
    {kCannotFork, LogLevel::kError, u"Cannot fork child process"},
    {kOtherErrorText, LogLevel::kError, u"%s"},
    {kCannotInitializeComponents, LogLevel::kError, u"CoInitialize Failed"},
    {kInformationText, LogLevel::kInformation, u"%s"},
    {kBackupDone, LogLevel::kInformation, u"Catalog %s successfully backed up"},
    {kBackupFailed, LogLevel::kError, u"Backup of catalog %s failed: %s"},
    {kSharedCatalogName, LogLevel::kWarning,
     u"Several shared catalogs are called \"%s\". Who has rights in one has them in all."},
};

std::mutex pendingMutex;
std::deque<CXString> pendingMessages;

std::optional<LogLevel> levelOf(EventKind kind) {
  constexpr EventKind kFirstKind{1};
  constexpr EventKind kLastKind{9};
  if (kind < kFirstKind || kind > kLastKind) return std::nullopt;
  if (kind < EventKind::kWarning) return LogLevel::kError;
  return kind == EventKind::kWarning ? LogLevel::kWarning : LogLevel::kInformation;
}

CXString shortened(const CXString& text) { return text::utf8Prefix(text.toUtf8(), kMaxTextBytes); }

/// Empty when the event has no text at that level.
CXString messageOf(EventNumber number, LogLevel level, const CXString& first, const CXString& second) {
  for (const EventText& event : kEventTexts) {
    if (event.number == number && event.level == level) return CXString::formatted(event.text, first, second) + u"\r\n";
  }
  return {};
}

void keepForDisplay(LogLevel level, const CXString& message) {
  const CXString label = moduleString(level == LogLevel::kError ? Label::kError : Label::kWarning);
  const std::scoped_lock guard(pendingMutex);
  if (pendingMessages.size() < kMaxPending)
    pendingMessages.push_back(shortened(CXString::formatted(u"%s: %s\n", label, message)));
}

}  // namespace

bool oslInit() {
  platform::openSystemLog(kEventSource);
  const std::scoped_lock guard(pendingMutex);
  pendingMessages.clear();
  return true;
}

bool oslExit() {
  if (productInfo().isServer) platform::closeSystemLog();
  return true;
}

bool oslReportEvent(EventKind kind, EventNumber number, const std::optional<CXString>& first,
                    const std::optional<CXString>& second) {
  const auto level = levelOf(kind);
  if (!productInfo().isServer || !level) return true;
  const CXString firstText = shortened((first ? first : second).value_or(CXString()));
  const CXString secondText = shortened(first && second ? *second : CXString());
  const CXString message = messageOf(number, *level, firstText, secondText);

  const CXString entry = message.isEmpty() ? firstText + u' ' + secondText : message;
  platform::writeSystemLog(*level, CXString::formatted(u"Event %d: %s", static_cast<int>(number), entry).toUtf8());
  if (productInfo().isServerApplication && level != LogLevel::kInformation) keepForDisplay(*level, message);
  return true;
}

bool oslGetPendingMessage(CXString* message) {
  const std::scoped_lock guard(pendingMutex);
  if (pendingMessages.empty()) return false;
  *message = std::move(pendingMessages.front());
  pendingMessages.pop_front();
  return true;
}

CXString oslGetMessageLibPath() { return getLibraryPath(); }

CXString oslIntToIStr(int32_t number) { return CXString(number); }
