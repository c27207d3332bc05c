#include "framework/core/debug.h"

#include <csignal>
#include <cstdio>
#include <fstream>
#include <system_error>

#include "base/text/cxstring.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "framework/events/event_dispatcher.h"
#include "platform/gui/application.h"
#include "platform/gui/message_box.h"

namespace {

bool isDebuggerAttached() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    if (word == "TracerPid:") return status >> word && word != "0";
  }
  return false;
}

/// Another thread does not wait, since the main thread may be waiting for it to end.
void onMainThread(std::function<void()> work) {
  if (isMainThread()) {
    work();
  } else {
    postToMainThread(std::move(work));
  }
}

void showNote(const CXString& title, const CXString& text, gui::BoxIcon icon) {
  onMainThread([=] { gui::showMessageBox({title.view(), text.view(), icon}); });
}

void showFailure(const CXString& title, const CXString& text) {
  // The failure has been logged, which is all that can be done without a user.
  if (!gui::isInteractive()) return;
  const auto answer =
      gui::showMessageBox({title.view(), text.view(), gui::BoxIcon::kError, gui::BoxButtons::kOkCancel});
  if (answer == gui::BoxAnswer::kCancel && isDebuggerAttached()) std::raise(SIGTRAP);
}

void logFailure(const char* file, int line, const char* error) {
  std::fprintf(stderr, "%s (%d) : %s\n", file ? file : "", line, error ? error : "");
}

}  // namespace

void ZT_Debug::PostAlert(const char* file, int line, const char* error, const char* message) {
  logFailure(file, line, error);
  CXString text =
      CXString::formatted("Assertion thrown:\rError: %s\rFile: %s\rLine: %d", CXString(error), CXString(file), line);
  if (message) text += CXString("\rMessage: ") + message;
  onMainThread([text] { showFailure("ZT_Debug", text); });
}

void ZT_Debug::PostException(const char* file, int line, const char* message) {
  logFailure(file, line, message);
  const CXString text =
      CXString::formatted("Exception: %s\rFile: %s\rLine: %d", CXString(message), CXString(file), line);
  onMainThread([text] {
    showFailure("Exception thrown", text);
    ZT_M_EventDispatcher::UpdateMenus();  // The exception may have left commands disabled.
  });
}

void ZT_Debug::PostMessageA(const char* text) { showNote("ZENTA_Framework Message", text, gui::BoxIcon::kError); }

void ZT_Debug::DescribeError(int error) {
  showNote("DescribeError", std::generic_category().message(error), gui::BoxIcon::kNone);
}
