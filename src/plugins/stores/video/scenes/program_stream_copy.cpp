/*
 * Wraps the video data of a file in a program stream with a fixed layout, and recognises such a
 * copy later. The file is one head group, followed by units of pack header, video header and
 * kPayloadBytes of data. makeProgramStreamCopy() first looks for a usable copy and writes one only
 * if the name is free. Writer and check share the same constants, so changing them makes existing
 * copies unrecognisable.
 */
#include "plugins/stores/video/scenes/program_stream_copy.h"

#include <algorithm>

#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/mpeg_demux.h"

namespace {

using namespace std::string_literals;

// The s suffix is needed in these headers: they contain zero bytes, at which a plain C string
// would end.
const std::string kPackHeader = "\0\0\x01\xBA\x44\0\x04\0\x04\x01\x80\0\x03\0"s;
const std::string kSystemHeader = "\0\0\x01\xBB\0\x06\xC0\0\x01\x02\x20\0"s;
const std::string kPaddingHeader = "\0\0\x01\xBE\x80\0"s;
const std::string kVideoHeader = "\0\0\x01\xE0\x80\0\x80\0\0"s;
constexpr size_t kPaddingBytes = 32768;
constexpr size_t kPayloadBytes = 32765;
constexpr char kFiller = '\xFF';

std::string headGroup() { return kPackHeader + kSystemHeader + kPaddingHeader + std::string(kPaddingBytes, kFiller); }

std::string pathOf(IAssetAccess* video) {
  const auto file = queryInterface<IWinFileAssetAccess>(video);
  CXString path;
  return file && SUCCEEDED(file->GetPath(&path)) ? nativePath(path) : std::string();
}

// Checks type, time, size and head, but not the payload. The copy must be strictly newer than the
// video; equal times are refused.
bool isCopy(const std::string& path, const platform::FileStatus& video) {
  const auto status = platform::fileStatus(path);
  const std::string head = headGroup();
  const uint64_t unit = kPackHeader.size() + kVideoHeader.size() + kPayloadBytes;
  const auto when = [](const platform::FileStatus& file) {
    return std::pair(file.modified.seconds, file.modified.nanoseconds);
  };
  if (!status || status->kind != platform::FileKind::kRegular || when(*status) <= when(video)) return false;
  // The first test keeps the subtraction from wrapping. The second accepts whole units only.
  if (status->size < head.size() || (status->size - head.size()) % unit != 0) return false;
  const platform::File file = platform::File::open(path, platform::FileAccess::kRead);
  std::string start(head.size(), '\0');
  return file.readAt(0, start.data(), start.size()) == start.size() && start == head;
}

bool writeCopy(IDataStream* elementary, platform::AtomicFile& copy) {
  const auto size = streams::size(elementary);
  if (!size || !copy.write(headGroup())) return false;
  // The last payload is filled up so that all units have one size, which isCopy() relies on.
  // 100000 bytes give four units: three full ones hold 98295, and the fourth holds 1705 and 31060
  // bytes of filler.
  for (uint64_t position = 0; position < *size; position += kPayloadBytes) {
    const auto payload = streams::readRange(elementary, position, std::min<uint64_t>(kPayloadBytes, *size - position));
    if (!payload || !copy.write(kPackHeader) || !copy.write(kVideoHeader) ||
        !copy.write(payload->data(), payload->size()) ||
        !copy.write(std::string(kPayloadBytes - payload->size(), kFiller))) {
      return false;
    }
  }
  return true;
}

}  // namespace

std::string findProgramStreamCopy(IAssetAccess* video) {
  const std::string path = pathOf(video);
  // An asset without a path has no status, so the bare name ".tmp" is never looked at.
  const auto status = path.empty() ? std::nullopt : platform::fileStatus(path);
  const std::string copy = path + ".tmp";
  return status && isCopy(copy, *status) ? copy : std::string();
}

bool makeProgramStreamCopy(IAssetAccess* video, tVideoKind kind) {
  if (!findProgramStreamCopy(video).empty()) return true;
  const std::string path = pathOf(video);
  const auto data = path.empty() ? nullptr : filter::openData(video);
  const auto size = data ? streams::size(data) : std::nullopt;
  // A file that still has this name did not pass isCopy(), so it is left alone.
  if (!size || platform::exists(path + ".tmp")) return false;
  const auto elementary = kind == tVideoKind::kVideoKindMpegTransport ? DemuxTransportStream(data, *size) : data;
  platform::AtomicFile copy(path + ".tmp");
  // The commit is reached only after writeCopy() has written everything.
  return elementary && writeCopy(elementary, copy) && copy.commitAsNew();
}
