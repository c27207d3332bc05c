#include "platform/system/file_on_disk.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdlib>

#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "platform/system/temporary.h"

namespace platform {
namespace {

constexpr uint64_t kBlockSize = 8192;
constexpr uint64_t kMostBlocks = 5;  // Of a large file, as a disk may take some milliseconds to come to each.
constexpr uint64_t kMegabyte = 1 << 20;
constexpr char kWhole = 'w';  ///< Before the number of a file that former versions have read in part.

/// Photos, films, songs and scanned documents are large and many. Most are compressed, so that whatever is changed
/// there changes the rest, too, or the size.
constexpr std::string_view kCompressed =
    " jpg jpeg jpe jfif png gif webp heic heif hif avif jxl jp2 pdf"
    " 3fr arw cr2 cr3 crw dcr dng erf fff gpr iiq kdc mef mos mrw nef nrw orf pef raf raw rw2 rwl sr2 srf srw x3f"
    " mp4 m4v mov 3gp 3g2 avi mkv webm mpg mpeg m2v vob mts m2ts ts wmv asf flv f4v ogv"
    " mp3 m4a m4b aac ogg oga opus flac wma ape wv ";
constexpr std::string_view kSounds = " wav wave aif aiff ";
/// Next month's poster has another title only. A run reads all of them anyway, for their thumbnails.
constexpr std::string_view kPictures = " tif tiff psd psb bmp ";

/// Up to which size all of such a file is read. Programs write most other kinds in equal sizes, and next month's slides
/// or another certificate differ from the former ones in one place only.
uint64_t largestRead(std::string_view path) {
  const std::string_view name = fileName(path);
  const size_t dot = name.rfind('.');
  std::string word = ' ' + std::string(dot == name.npos ? "" : name.substr(dot + 1)) + ' ';
  std::ranges::transform(word, word.begin(), [](char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
  });
  const auto isAmong = [&](std::string_view kinds) { return kinds.find(word) != kinds.npos; };
  if (isAmong(kCompressed)) return kMegabyte;
  if (isAmong(kPictures)) return 256 * kMegabyte;
  return (isAmong(kSounds) ? 32 : 64) * kMegabyte;
}

bool isReadWhole(std::string_view path, uint64_t size) {
  return size > kMostBlocks * kBlockSize && size <= largestRead(path);
}

std::string contentsIn(const File& file, uint64_t size, bool isWhole) {
  constexpr uint64_t kFactor = 0x9E37'79B9'7F4A'7C15;
  const uint64_t first = std::min(size, kBlockSize);
  const uint64_t all = (size - first + kBlockSize - 1) / kBlockSize;
  const uint64_t further = isWhole ? all : std::min(kMostBlocks - 1, all);
  // Many files share what programs write at the beginning and the end, and silence or white paper between.
  bool isTelling = size <= kMostBlocks * kBlockSize;
  uint64_t mark = size;
  for (uint64_t block = 0; block <= further; ++block) {
    std::array<uint64_t, kBlockSize / sizeof(uint64_t)> data{};
    const uint64_t start = (size - first) * block / std::max<uint64_t>(further, 1);
    if (file.readAt(start, data.data(), first) != first) return {};
    for (const uint64_t each : data) {
      mark = (mark ^ each) * kFactor;
      mark ^= mark >> 32;
    }
    constexpr size_t kPeriod = 3;  // Of words, after which colours of three bytes come again.
    const bool isInside = block > 0 && block < further;
    isTelling |= isInside && !std::equal(data.begin() + kPeriod, data.end(), data.begin());
  }
  if (!isTelling) return {};
  return std::to_string(size) + ' ' + (isWhole ? std::string(1, kWhole) : "") + std::to_string(mark);
}

uint64_t sizeIn(std::string_view mark) {
  uint64_t size = 0;
  std::from_chars(mark.data(), mark.data() + mark.size(), size);
  return size;
}

/// Empty where the disk keeps no birth times, or may only keep them in such steps.
std::string identityUnlessBornInSteps(const std::string& path, uint32_t nanoseconds) {
  struct statx status {};
  if (::statx(AT_FDCWD, path.c_str(), 0, STATX_INO | STATX_BTIME, &status) != 0 || !(status.stx_mask & STATX_BTIME) ||
      (nanoseconds != 0 && status.stx_btime.tv_nsec % nanoseconds == 0)) {
    return {};
  }
  return std::to_string(status.stx_ino) + ' ' + std::to_string(status.stx_btime.tv_sec) + ' ' +
         std::to_string(status.stx_btime.tv_nsec);
}

}  // namespace

std::optional<uint64_t> sizeOnDisk(const std::string& path) {
  const File file = File::open(path, FileAccess::kRead);
  struct statx status {};
  if (!file || ::statx(file.descriptor(), "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE, &status) != 0) {
    return std::nullopt;
  }
  // The last byte, and one that is there only if the file has grown.
  const uint64_t size = status.stx_size;
  const uint64_t start = size - (size > 0);
  std::array<char, 2> end{};
  const auto count = file.readAt(start, end.data(), size - start + 1);
  if (!count) return std::nullopt;
  if (start + *count >= size) return start + *count;
  errno = EIO;
  return std::nullopt;
}

std::string identityOnDisk(const std::string& path) { return identityUnlessBornInSteps(path, 0); }

std::string lastingIdentityOnDisk(const std::string& path) {
  constexpr uint32_t kStepOnFAT = 10'000'000;  // Nanoseconds.
  return identityUnlessBornInSteps(path, kStepOnFAT);
}

std::optional<int64_t> birthIn(const std::string& identity) {
  const size_t inode = identity.find(' ');
  return inode == identity.npos ? std::nullopt : std::optional(std::strtoll(identity.c_str() + inode, nullptr, 10));
}

std::string contentsOnDisk(const std::string& path) {
  const File file = File::open(path, FileAccess::kRead);
  const auto size = file ? file.size() : std::nullopt;
  return size ? contentsIn(file, *size, isReadWhole(path, *size)) : std::string();
}

bool beginsAsMarked(const std::string& path, std::string_view mark) {
  const File file = File::open(path, FileAccess::kRead);
  const uint64_t size = sizeIn(mark);
  return file && size > 0 && contentsIn(file, size, isReadWhole(path, size)) == mark;
}

bool tellsAllContents(std::string_view mark, std::string_view path) {
  const size_t space = mark.find(' ');
  return !isReadWhole(path, sizeIn(mark)) ||
         mark.substr(std::min(space, mark.size())).starts_with(std::string{' ', kWhole});
}

std::string formerContentsOnDisk(const std::string& path) {
  const File file = File::open(path, FileAccess::kRead);
  const auto size = file ? file.size() : std::nullopt;
  return size ? contentsIn(file, *size, /*isWhole=*/false) : std::string();
}

bool takesLongToMark(std::string_view path, uint64_t size) { return size > kMegabyte && isReadWhole(path, size); }

bool hasGoneFromDisk(const std::string& path) {
  if (File::open(path, FileAccess::kRead)) return false;
  return errno == ENOENT;
}

bool mayBeSameFolder(const std::string& path, const std::string& otherPath) {
  const TemporaryFile probe("folionix", "", path);
  return !probe || !isMissing(joinPath(otherPath, fileName(probe.path())));
}

}  // namespace platform
