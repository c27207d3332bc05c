// The server's events, written to the system log. Other products write none.
// Safe to call from any thread.
#pragma once

#include <cstdint>
#include <optional>

#include "base/text/cxstring.h"

/// Kinds 1 to 4 are errors, 5 is a warning, and 6 to 9 are information.
enum class EventKind : int32_t { kError = 4, kWarning = 5, kInformation = 7 };

/// Each has a text for one severity only; see the table in event_log.cpp.
enum class EventNumber : uint16_t {
  kServerStarted = 256,
  kShutdownStarted = 261,
  kShutdownComplete = 262,
  kDatabaseOpened = 264,
  kCannotOpenDatabase,
  kCannotReadConfiguration,
  kCannotStartSockets,
  kCannotCreateSocket,
  kSocketError,
  kCannotBind,
  kListening,
  kCannotListen,
  kProtocolAvailable,
  kChannelConnected,
  kChannelDisconnected,
  kCannotCloseSocket,
  kSocketClosed,
  kChannelWriteError,
  kChannelReadError,
  kUnknownError,
  kChannelTimeout,
  kIncompleteMessage,
  kUnknownMessage,
  kErrorText,
  kCannotFork,
  kOtherErrorText,
  kCannotInitializeComponents,
  kInformationText,
  kBackupDone,
  kBackupFailed,
  kSharedCatalogName,
};

/// Opens the log and forgets the pending messages.
bool oslInit();
bool oslExit();
/// The texts that are present fill the event's placeholders in order. Always true.
bool oslReportEvent(EventKind kind, EventNumber number, const std::optional<CXString>& first = {},
                    const std::optional<CXString>& second = {});
/// Takes the oldest of the (at most 15) errors and warnings kept for display.
bool oslGetPendingMessage(CXString* message);
/// The module that holds the events' texts.
CXString oslGetMessageLibPath();
CXString oslIntToIStr(int32_t number);
