#include "plugins/stores/slides/slide_office.h"

#include <algorithm>

#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "base/settings/prefs.h"
#include "base/text/number_text.h"
#include "platform/system/file_system.h"
#include "platform/system/helper_program.h"
#include "platform/system/opening_rule.h"
#include "platform/system/temporary.h"

namespace {

using namespace std::chrono_literals;

constexpr auto kStartLimit = 30s;
constexpr auto kRequestLimit = 120s;
constexpr auto kPatience = 60s;
constexpr uint64_t kMemory = uint64_t{4} << 30;
constexpr char kPython[] = "/usr/bin/python3";  // Another one in PATH knows nothing of LibreOffice.
constexpr char kUsualProgram[] = "/usr/lib/libreoffice/program/soffice.bin";
constexpr char kProgramPreference[] = "LibreOfficeProgram";

std::string escaped(std::string_view text) {
  std::string result;
  for (const char c : text) {
    if (c == '\\' || c == '\n' || c == '\t') result += '\\';
    result += c == '\n' ? 'n' : c == '\t' ? 't' : c;
  }
  return result;
}

std::vector<std::string> readFields(std::string_view line) {
  std::vector<std::string> fields(1);
  for (size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '\t') {
      fields.emplace_back();
    } else if (line[i] == '\\' && ++i < line.size()) {
      fields.back() += line[i] == 'n' ? '\n' : line[i] == 't' ? '\t' : line[i];
    } else {
      fields.back() += line[i];
    }
  }
  return fields;
}

/// For all that this process and its LibreOffice write on the way. A process that was killed leaves its own behind, and
/// the next one to come by removes it.
class WorkFolder {
 public:
  WorkFolder() {
    const std::string parent = platform::privateTemporaryFolder();
    // Nobody sweeps between the making of a folder and its lock.
    auto sweeping = openLock(platform::joinPath(parent, "slides.lock"));
    sweeping.lock(platform::FileLock::kExclusive);
    for (const std::string& name : platform::listFolder(parent).value_or(std::vector<std::string>())) {
      const std::string path = platform::joinPath(parent, name);
      if (!name.starts_with(kPrefix) || !platform::isFolder(path)) continue;
      if (openLock(lockIn(path)).tryLock(platform::FileLock::kExclusive)) platform::removeTree(path);
    }
    folder_.emplace(kPrefix, parent);
    held_ = openLock(lockIn(folder_->path()));
    held_.tryLock(platform::FileLock::kExclusive);
  }

  const std::string& path() const { return folder_->path(); }

 private:
  static constexpr std::string_view kPrefix = "slides-";

  static std::string lockIn(const std::string& folder) { return platform::joinPath(folder, "in use"); }
  static platform::File openLock(const std::string& path) {
    return platform::File::open(path, platform::FileAccess::kReadWrite, platform::FileCreation::kOpenOrCreate);
  }

  std::optional<platform::TemporaryFolder> folder_;
  platform::File held_;
};

std::string script() {
  const auto file = findResourceFile(u"slides.py", GetModuleRsrcFile()->module, 0);
  return file ? nativePath(file->path) : std::string();
}

/// Distributions have the way to LibreOffice in a package of its own, at places of their own.
bool pythonKnowsLibreOffice() {
  static const bool knows = [] {
    const auto result = platform::runForOutput({kPython, "-sEB", "-c", "import uno"}, {.time = kStartLimit});
    return result && result->status == 0;
  }();
  return knows;
}

}  // namespace

OfficeArgument::OfficeArgument(const std::string& path) : text(escaped(path)) {}
OfficeArgument::OfficeArgument(double number) : text(text::formatDecimal(number, 6, '.')) {}

std::string SlideOffice::workFolder() {
  static std::mutex lock;
  static std::optional<WorkFolder> folder;
  const std::scoped_lock guard(lock);
  // A long life can outlast the system's patience with temporary files.
  if (!folder || !platform::isFolder(folder->path())) folder.emplace();
  return folder->path();
}

class SlideOffice::Session {
 public:
  Session()
      : helper_({kPython, "-sEB", "-X", "utf8", script(), SlideOffice::program(), settings_.path()}, kMemory),
        isReady_(helper_ && helper_.ask("start", kStartLimit)) {}

  explicit operator bool() const { return isReady_; }
  std::optional<std::string> ask(std::string_view line, std::chrono::seconds patience) {
    return helper_.ask(line, kRequestLimit + patience);
  }

 private:
  const platform::TemporaryFolder settings_{"settings", workFolder()};
  platform::HelperProgram helper_;
  const bool isReady_;
};

SlideOffice::FileState::FileState(const std::string& path) {
  const auto status = platform::fileStatus(path);
  if (!status) return;
  inode = status->inode;
  size = status->size;
  modified = status->modified.seconds * 1'000'000'000 + status->modified.nanoseconds;
}

/// The folder must outlive the session in it.
SlideOffice::SlideOffice() { workFolder(); }
SlideOffice::~SlideOffice() = default;

SlideOffice& SlideOffice::shared() {
  static SlideOffice office;
  return office;
}

std::string SlideOffice::program() { return nativePath(CPrefs().getPrefString(kProgramPreference, kUsualProgram)); }

std::string SlideOffice::starter() {
  constexpr std::string_view kSuffix = ".bin";
  std::string path = program();
  if (path.ends_with(kSuffix)) path.resize(path.size() - kSuffix.size());
  return platform::findProgram(path) ? path : program();
}

bool SlideOffice::isInstalled() {
  // Debian has its parts in packages of their own.
  const std::string slides = platform::joinPath(platform::parentPath(program()), "libsdlo.so");
  return platform::findProgram(program()) && platform::exists(slides) && pythonKnowsLibreOffice();
}

std::shared_ptr<const std::string> SlideOffice::readablePath(const std::string& path) {
  if (!platform::OpeningRule::isInForce()) return std::make_shared<const std::string>(path);
  const auto deck = platform::File::open(path, platform::FileAccess::kRead);
  const auto status = deck ? platform::fileStatus(deck.lastingPath()) : std::nullopt;
  if (!status) return nullptr;

  constexpr size_t kMostCopies = 2;
  const std::scoped_lock guard(copiesLock_);
  auto copy = std::ranges::find_if(copies_, [&](const auto& each) {
    return each->original.isSameState(*status) && platform::exists(each->file.path());
  });
  if (copy == copies_.end()) {
    auto made = std::make_shared<Copy>(*status, platform::TemporaryFile("deck", ".ppt", workFolder()));
    if (!platform::copyFile(deck.lastingPath(), made->file.path(), platform::Existing::kReplace)) return nullptr;
    if (copies_.size() == kMostCopies) copies_.erase(copies_.begin());
    copy = copies_.insert(copies_.end(), std::move(made));
  }
  return {*copy, &(*copy)->file.path()};
}

bool SlideOffice::start() {
  if (session_) return true;
  if (platform::Clock::now() < nextStart_) return false;
  auto session = std::make_unique<Session>();
  if (!*session) {
    nextStart_ = platform::Clock::now() + kPatience;
    return false;
  }
  session_ = std::move(session);
  if (!watcher_.joinable()) {
    watcher_ = std::jthread([this](const std::stop_token& stop) { endWhenIdle(stop); });
  }
  started_.notify_all();
  return true;
}

void SlideOffice::endWhenIdle(const std::stop_token& stop) {
  std::unique_lock guard(lock_);
  while (!stop.stop_requested()) {
    if (!session_) {
      started_.wait(guard, stop, [this] { return session_ != nullptr; });
    } else if (platform::Clock::now() >= lastUse_ + kPatience) {
      session_.reset();
      const std::scoped_lock copiesGuard(copiesLock_);
      copies_.clear();
    } else {
      started_.wait_until(guard, stop, lastUse_ + kPatience, [] { return false; });
    }
  }
}

OfficeAnswer SlideOffice::ask(const std::string& request, std::vector<OfficeArgument> arguments,
                              std::chrono::seconds patience) {
  const auto blamed = std::ranges::find_if(arguments, [](const auto& each) { return each.text.starts_with('/'); });
  const std::string suspect = blamed == arguments.end() ? "" : readFields(blamed->text).front();
  std::string line = request;
  for (const OfficeArgument& argument : arguments) line += '\t' + argument.text;

  const std::scoped_lock guard(lock_);
  const FileState state(suspect);
  const auto avoided = avoided_.find(suspect);
  if (avoided != avoided_.end() && avoided->second == state) {
    return {.reason = "LibreOffice has failed on this file before."};
  }
  if (!start()) return {.reason = "LibreOffice does not start."};
  OfficeAnswer answer = askSession(line, patience);
  if (!session_) avoided_.insert_or_assign(suspect, state);
  lastUse_ = platform::Clock::now();
  return answer;
}

/// Afterwards there is no session if that has failed.
OfficeAnswer SlideOffice::askSession(const std::string& line, std::chrono::seconds patience) {
  const auto answer = session_->ask(line, patience);
  if (!answer) {
    const bool tookTooLong = errno == ETIMEDOUT;
    session_.reset();
    return {.reason = tookTooLong ? "LibreOffice has taken too long." : "LibreOffice has crashed."};
  }
  auto fields = readFields(*answer);
  if (fields.front() != "ok") return {.reason = fields.back()};
  fields.erase(fields.begin());
  return {true, std::move(fields), {}};
}
