#include "plugins/stores/file/mac_data.h"

#include <array>

#include "base/text/encoding.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "plugins/stores/file/fork_stream.h"

namespace mac_data {
namespace {

constexpr char kFinderAttribute[] = "user.com.apple.FinderInfo";
constexpr char kCommentAttribute[] = "user.xdg.comment";
constexpr size_t kFinderInfoSize = 32;
constexpr uint16_t kNewFileFlags = 0x0400;

// The AppleDouble header (RFC 1740) is followed by a list of entries: id, offset and length.
constexpr uint32_t kMagic = 0x00051607;
constexpr uint32_t kVersion = 0x00020000;
constexpr size_t kCountOffset = 24;
constexpr size_t kHeaderSize = 26;
constexpr size_t kEntrySize = 12;
enum EntryID : uint32_t { kResourceFork = 2, kFinderInfo = 9 };

struct Entry {
  uint32_t offset;
  uint32_t length;
  size_t place;  ///< Of the entry itself.
};

uint32_t bigEndian(std::string_view bytes) {
  uint32_t value = 0;
  for (const char byte : bytes) value = value << 8 | static_cast<uint8_t>(byte);
  return value;
}

void appendBigEndian(std::string& bytes, uint32_t value, int width) {
  while (width-- > 0) bytes += static_cast<char>(value >> 8 * width);
}

platform::File openSideFile(const std::string& path) {
  return platform::File::open(sideFileOf(path), platform::FileAccess::kRead);
}

std::optional<Entry> findEntry(const platform::File& side, EntryID id) {
  if (!side) return std::nullopt;
  std::array<char, 512> buffer;
  const std::string_view head(buffer.data(), side.readAt(0, buffer.data(), buffer.size()).value_or(0));
  if (head.size() < kHeaderSize || bigEndian(head.substr(0, 4)) != kMagic) return std::nullopt;

  auto entries = head.substr(kHeaderSize, bigEndian(head.substr(kCountOffset, 2)) * kEntrySize);
  for (; entries.size() >= kEntrySize; entries.remove_prefix(kEntrySize)) {
    const Entry entry{bigEndian(entries.substr(4, 4)), bigEndian(entries.substr(8, 4)),
                      static_cast<size_t>(entries.data() - head.data())};
    if (bigEndian(entries.substr(0, 4)) == id && uint64_t{entry.offset} + entry.length <= side.size()) return entry;
  }
  return std::nullopt;
}

std::optional<std::string> finderBytes(const std::string& path) {
  if (auto bytes = platform::readAttribute(path, kFinderAttribute)) return bytes;
  const auto side = openSideFile(path);
  const auto entry = findEntry(side, kFinderInfo);
  std::string bytes(kFinderInfoSize, '\0');
  if (!entry || entry->length < bytes.size() ||
      side.readAt(entry->offset, bytes.data(), bytes.size()) != bytes.size()) {
    return std::nullopt;
  }
  return bytes;
}

std::string forkEntry(size_t offset, size_t length) {
  std::string entry;
  for (const size_t number : {size_t{kResourceFork}, offset, length}) {
    appendBigEndian(entry, static_cast<uint32_t>(number), 4);
  }
  return entry;
}

bool writeSideFile(const std::string& path, std::string_view beforeFork, std::span<const uint8_t> fork) {
  platform::AtomicFile side(sideFileOf(path));
  return side.write(beforeFork) && side.write(fork.data(), fork.size()) && side.commit();
}

CXString codeText(std::string_view code) {
  return text::decode(kEncodingMacRoman, code.substr(0, code.find('\0'))).value_or(u"");
}

}  // namespace

std::string sideFileOf(const std::string& path) {
  return platform::joinPath(platform::parentPath(path), "._" + std::string(platform::fileName(path)));
}

std::optional<FinderInfo> readFinderInfo(const std::string& path) {
  const auto bytes = finderBytes(path);
  if (!bytes || bytes->size() < kFinderInfoSize) return std::nullopt;
  const std::string_view info = *bytes;
  return FinderInfo{codeText(info.substr(0, 4)), codeText(info.substr(4, 4)),
                    static_cast<uint16_t>(bigEndian(info.substr(8, 2)))};
}

bool writeFinderInfo(const std::string& path, const CXString& type, const CXString& creator) {
  if (type.view().size() != 4 || creator.view().size() != 4) return false;
  std::string bytes = text::encode(kEncodingMacRoman, (type + creator).view()).value_or("????????");
  appendBigEndian(bytes, kNewFileFlags, 2);
  appendBigEndian(bytes, UINT32_MAX, 4);  // The icon has no place yet.
  bytes.resize(kFinderInfoSize);
  return platform::writeAttribute(path, kFinderAttribute, bytes);
}

std::optional<CXString> readComment(const std::string& path) {
  const auto bytes = platform::readAttribute(path, kCommentAttribute);
  if (!bytes || bytes->empty()) return std::nullopt;
  return CXString(*bytes);
}

std::optional<uint32_t> forkSize(const std::string& path) {
  const auto entry = findEntry(openSideFile(path), kResourceFork);
  return entry ? std::optional(entry->length) : std::nullopt;
}

CInterfacePtr<IDataStream> openFork(const std::string& path, StreamMode mode) {
  const auto entry = findEntry(openSideFile(path), kResourceFork);
  const auto side = entry ? openFileStream(sideFileOf(path)) : nullptr;
  const auto fork = side ? newSubStream(side, entry->offset, entry->length) : nullptr;
  if (!fork || mode == StreamMode::kRead) return fork;
  const auto bytes = streams::readAll(fork);
  return bytes ? newForkStream(path, *bytes) : nullptr;
}

bool replaceFork(const std::string& path, std::span<const uint8_t> fork) {
  const auto entry = findEntry(openSideFile(path), kResourceFork);
  auto kept = entry ? platform::readFile(sideFileOf(path)) : std::nullopt;
  if (!kept) return false;
  // The other entries stay where they are, and the fork comes behind them.
  if (entry->offset + size_t{entry->length} == kept->size()) kept->resize(entry->offset);
  if (kept->size() < entry->place + kEntrySize || kept->size() + fork.size() > UINT32_MAX) return false;
  kept->replace(entry->place, kEntrySize, forkEntry(kept->size(), fork.size()));
  return writeSideFile(path, *kept, fork);
}

bool writeFork(const std::string& path, std::span<const uint8_t> fork) {
  std::string header;
  appendBigEndian(header, kMagic, 4);
  appendBigEndian(header, kVersion, 4);
  header.resize(kCountOffset);
  appendBigEndian(header, 1, 2);
  return writeSideFile(path, header + forkEntry(kHeaderSize + kEntrySize, fork.size()), fork);
}

}  // namespace mac_data
