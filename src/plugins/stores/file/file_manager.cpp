#include "plugins/stores/file/file_manager.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <utility>
#include <vector>

#include "base/system/desktop.h"
#include "base/text/url_escape.h"
#include "base/thread/thread.h"
#include "platform/system/file_system.h"
#include "platform/system/process.h"
#include "plugins/stores/file/store_context.h"

namespace {

using Paths = std::vector<std::string>;

/// Well below what one argument of a program may have.
constexpr size_t kLongestList = 64 << 10;

/// All punctuation is escaped, so no name can end an item of the argument or add another.
std::string addressOf(const std::string& path) {
  if (path == "/") return "file://";
  return addressOf(platform::parentPath(path)) + '/' + EscapeSpecialChars(platform::fileName(path));
}

bool selectInFileManager(const std::string& addresses) {
  // Without a session bus, the call would start one. The root, whose address alone ends so, lies in no folder.
  if (!std::getenv("DBUS_SESSION_BUS_ADDRESS") || addresses.ends_with('/')) return false;
  return platform::runProgram({"dbus-send", "--print-reply=literal", "--reply-timeout=30000",
                               "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                               "org.freedesktop.FileManager1.ShowItems", "array:string:" + addresses, "string:"}) == 0;
}

void openFoldersOf(const Paths& paths) {
  Paths folders;
  for (const std::string& path : paths) {
    const std::string folder = platform::parentPath(path);
    if (std::ranges::count(folders, folder) > 0) continue;
    folders.push_back(folder);
    if (!ShellExecute_Unicode(folder)) reportError(FileStoreError::kCannotReveal, path);
  }
}

/// Files that are waiting to be shown, and whether a thread sees to them.
class Queue {
 public:
  /// True when a thread has to be started.
  bool add(const std::string& path) {
    const std::scoped_lock guard(mutex_);
    paths_.push_back(path);
    return !std::exchange(isServed_, true);
  }

  /// As many as one call takes, with their addresses. After an empty answer the thread must end.
  Paths take(std::string& addresses) {
    const std::scoped_lock guard(mutex_);
    addresses.clear();
    auto next = paths_.begin();
    for (; next != paths_.end() && addresses.size() < kLongestList; ++next) {
      addresses += (addresses.empty() ? "" : ",") + addressOf(*next);
    }
    Paths taken(paths_.begin(), next);
    paths_.erase(paths_.begin(), next);
    isServed_ = !taken.empty();
    return taken;
  }

 private:
  std::mutex mutex_;
  Paths paths_;
  bool isServed_ = false;
};

/// Lasts until the process has ended, whatever thread is still at work.
Queue& queue() {
  static Queue* const only = new Queue;
  return *only;
}

class Messenger final : public CZthThread {
 public:
  Messenger() : CZthThread("File manager") { setAutoDelete(); }

  void run() override {
    std::string addresses;
    for (Paths paths = queue().take(addresses); !paths.empty(); paths = queue().take(addresses)) {
      if (!selectInFileManager(addresses)) openFoldersOf(paths);
    }
  }
};

}  // namespace

void showInFileManager(const std::string& path) {
  if (!queue().add(path)) return;
  auto* messenger = new Messenger;
  if (messenger->start()) return;
  messenger->run();
  delete messenger;
}
