// The LibreOffice of this process, which does all that the slide decks cannot do themselves. It is started when it is
// first needed, and ends after a minute without work. resources/slides.py drives it, and describes the requests.
//
// Safe to call from any thread: requests wait for each other, so ask without holding a lock that others need.
#pragma once

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/child_process.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"

/// A path or a number.
struct OfficeArgument {
  OfficeArgument(const std::string& path);
  OfficeArgument(int32_t number) : text(std::to_string(number)) {}
  OfficeArgument(double number);

  std::string text;
};

struct OfficeAnswer {
  explicit operator bool() const { return succeeded; }

  bool succeeded = false;
  std::vector<std::string> results;
  std::string reason;  ///< Of a failure; it may be empty.
};

class SlideOffice {
 public:
  static SlideOffice& shared();

  /// Whether there is a LibreOffice that can work on slides.
  static bool isInstalled();
  /// Its program, which the preference "LibreOfficeProgram" may name.
  static std::string program();
  /// What users start. The program itself may end at once and want to be started again, which this does.
  static std::string starter();
  /// For temporary files, which go at the latest when the next process needs LibreOffice, even if this one is killed.
  static std::string workFolder();

  /// The path at which LibreOffice, which opens files itself, may read a deck while the answer is held. It is the
  /// deck's own, or that of a copy when the thread may not open all files. Nothing when it may not open this one.
  std::shared_ptr<const std::string> readablePath(const std::string& path);

  /// The first path is the file to blame when LibreOffice crashes or takes too long. It isn't opened again until it
  /// changes. `patience` is what the request may take longer than others.
  OfficeAnswer ask(const std::string& request, std::vector<OfficeArgument> arguments,
                   std::chrono::seconds patience = {});

 private:
  class Session;

  struct FileState {
    explicit FileState(const std::string& path);
    bool operator==(const FileState&) const = default;

    uint64_t inode = 0;
    uint64_t size = 0;
    int64_t modified = 0;
  };

  SlideOffice();
  ~SlideOffice();

  bool start();
  OfficeAnswer askSession(const std::string& line, std::chrono::seconds patience);
  void endWhenIdle(const std::stop_token& stop);

  std::mutex lock_;
  std::condition_variable_any started_;
  std::unique_ptr<Session> session_;
  platform::Clock::time_point lastUse_;
  platform::Clock::time_point nextStart_;  ///< After one that has failed.
  std::map<std::string, FileState> avoided_;

  struct Copy {
    platform::FileStatus original;
    platform::TemporaryFile file;
  };
  std::mutex copiesLock_;
  std::vector<std::shared_ptr<Copy>> copies_;  ///< Kept for a while, as LibreOffice keeps its decks by their files.
  std::jthread watcher_;
};
