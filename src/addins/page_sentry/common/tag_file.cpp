#include "addins/page_sentry/common/tag_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <utility>

namespace {

/// Closed with the object.
class Descriptor {
 public:
  explicit Descriptor(int number) : number_(number) {}
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  ~Descriptor() { close(); }

  int get() const { return number_; }
  bool close() { return number_ < 0 || ::close(std::exchange(number_, -1)) == 0; }

 private:
  int number_;
};

/// A byte that is no UTF-8 is U+DC00 + byte in paths.
std::string toNative(const std::u16string& path) {
  std::string bytes;
  const auto put = [&](char32_t c, int shift, int lead) {
    bytes += static_cast<char>(lead | c >> shift);
    while ((shift -= 6) >= 0) bytes += static_cast<char>(0x80 | (c >> shift & 0x3F));
  };
  for (size_t i = 0; i < path.size(); ++i) {
    char32_t c = path[i];
    const bool isPair = c >= 0xD800 && c < 0xDC00 && i + 1 < path.size() && (path[i + 1] & 0xFC00) == 0xDC00;
    if (isPair) c = 0x10000 + ((c - 0xD800) << 10) + (path[++i] - 0xDC00);
    if (c < 0x80) {
      bytes += static_cast<char>(c);
    } else if (c >= 0xDC80 && c <= 0xDCFF) {
      bytes += static_cast<char>(c - 0xDC00);
    } else if (c < 0x800) {
      put(c, 6, 0xC0);
    } else {
      c < 0x10000 ? put(c, 12, 0xE0) : put(c, 18, 0xF0);
    }
  }
  return bytes;
}

bool writeAll(int file, std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    const ssize_t count = ::write(file, bytes.data(), bytes.size());
    if (count < 0 && errno != EINTR) return false;
    if (count > 0) bytes = bytes.subspan(static_cast<size_t>(count));
  }
  return true;
}

enum class TagFileState { kRead, kToBeMade, kNotOurs };

TagFileState load(const std::u16string& tagPath, CTagPack* tags) {
  std::vector<uint8_t> bytes;
  switch (COrvidFile::read(toNative(tagPath), &bytes)) {
    case COrvidFile::Outcome::kMissing:
      return TagFileState::kToBeMade;
    case COrvidFile::Outcome::kFailed:
      return TagFileState::kNotOurs;
    case COrvidFile::Outcome::kRead:
      break;
  }
  if (!tags->loadBytes(bytes)) return TagFileState::kToBeMade;
  return tags->isRecord() ? TagFileState::kRead : TagFileState::kNotOurs;
}

}  // namespace

COrvidFile::Outcome COrvidFile::read(const std::string& path, std::vector<uint8_t>* bytes) {
  constexpr off_t kLargest = 1 << 30;
  const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (file.get() < 0) return errno == ENOENT ? Outcome::kMissing : Outcome::kFailed;
  struct stat status {};
  if (::fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size > kLargest)
    return Outcome::kFailed;
  bytes->resize(static_cast<size_t>(status.st_size));
  for (size_t done = 0; done < bytes->size();) {
    const ssize_t count = ::read(file.get(), bytes->data() + done, bytes->size() - done);
    if (count == 0 || (count < 0 && errno != EINTR)) return Outcome::kFailed;
    if (count > 0) done += static_cast<size_t>(count);
  }
  return Outcome::kRead;
}

bool COrvidFile::replace(const std::string& path, std::span<const uint8_t> bytes) {
  const std::string draft = path + '.' + std::to_string(::getpid()) + ".new";
  Descriptor file(::open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
  if (file.get() < 0) return false;
  struct stat old {};
  const bool keepsRights = ::stat(path.c_str(), &old) != 0 || ::fchmod(file.get(), old.st_mode & 0777) == 0;
  const bool isWritten = keepsRights && writeAll(file.get(), bytes) && ::fsync(file.get()) == 0;
  if (file.close() && isWritten && std::rename(draft.c_str(), path.c_str()) == 0) return true;
  ::unlink(draft.c_str());
  return false;
}

std::u16string tagFilePath(const std::u16string& documentPath) { return documentPath + u".tag"; }

std::optional<CTagPack> readTagFile(const std::u16string& tagPath) {
  CTagPack tags;
  return load(tagPath, &tags) == TagFileState::kRead ? std::optional(std::move(tags)) : std::nullopt;
}

bool writeTagFile(const std::u16string& documentPath, const CTagPack& inddRecord) {
  const std::u16string path = tagFilePath(documentPath);
  CTagPack tags;
  const TagFileState state = load(path, &tags);
  if (state == TagFileState::kNotOurs) return false;
  if (state == TagFileState::kToBeMade) tags = CTagPack::newRecord();
  if (!tags.recHasKey("CMet"_tag)) tags.recPutPack("CMet"_tag, CTagPack::newList());
  tags.recDelete("Indd"_tag);
  tags.recPutPack("Indd"_tag, inddRecord);
  return COrvidFile::replace(toNative(path), tags.storeBytes());
}
