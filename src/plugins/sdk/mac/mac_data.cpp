/*
 * Finds, reads and writes the Finder data, comment and resource fork that belong to a file's path.
 * Finder data is sought in an extended attribute first and in the side file after that; comments
 * come from an attribute alone. Forks are looked up through the side file's entry list, and both
 * ways of writing one end in writeSideFile. A fork opened for writing comes back through
 * replaceFork when its stream is flushed.
 */
#include "plugins/sdk/mac/mac_data.h"

#include <array>

#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/mac/fork_stream.h"

namespace mac_data {
namespace {

using apple_double::Entry;
using apple_double::EntryID;

constexpr char kFinderAttribute[] = "user.com.apple.FinderInfo";
constexpr char kCommentAttribute[] = "user.xdg.comment";
constexpr uint16_t kNewFileFlags = 0x0400;

platform::File openSideFile(const std::string& path) {
  return platform::File::open(sideFileOf(path), platform::FileAccess::kRead);
}

// A failed read or an unknown size counts as 0. Only the bytes that were read are passed on,
// because the buffer starts out uninitialised.
std::optional<Entry> findEntry(const platform::File& side, EntryID id) {
  if (!side) return std::nullopt;
  std::array<uint8_t, apple_double::kHeadSize> buffer;
  const size_t count = side.readAt(0, buffer.data(), buffer.size()).value_or(0);
  return apple_double::findEntry(ByteSpan(buffer).first(count), side.size().value_or(0), id);
}

// Returns the bytes in the same form as the attribute, so readDetails can use either. An entry
// under 32 bytes is refused, and of a longer one just the first 32 are read.
std::optional<std::string> finderBytesIn(const platform::File& side) {
  const auto entry = findEntry(side, EntryID::kFinderInfo);
  std::string bytes(FinderInfo::kSize, '\0');
  if (!entry || entry->length < bytes.size() ||
      side.readAt(entry->offset, bytes.data(), bytes.size()) != bytes.size()) {
    return std::nullopt;
  }
  return bytes;
}

std::string_view textOf(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

bool writeSideFile(const std::string& path, std::string_view beforeFork, std::span<const uint8_t> fork) {
  platform::AtomicFile side(sideFileOf(path));
  // The commit comes last and is skipped when either write fails.
  return side.write(beforeFork) && side.write(fork.data(), fork.size()) && side.commit();
}

}  // namespace

// "/a/b.txt" gives "/a/._b.txt".
std::string sideFileOf(const std::string& path) {
  return platform::joinPath(platform::parentPath(path), "._" + std::string(platform::fileName(path)));
}

std::optional<FinderInfo> readFinderInfo(const std::string& path) { return readDetails(path, false, true).finderInfo; }

Details readDetails(const std::string& path, bool forkSize, bool finderInfo) {
  Details details;
  auto finder = finderInfo ? platform::readAttribute(path, kFinderAttribute) : std::nullopt;
  // The side file is opened for the fork's size or when the attribute is missing, and that one
  // opening serves both lookups.
  if (forkSize || (finderInfo && !finder)) {
    const auto side = openSideFile(path);
    const auto fork = forkSize ? findEntry(side, EntryID::kResourceFork) : std::nullopt;
    if (fork) details.forkSize = fork->length;
    if (finderInfo && !finder) finder = finderBytesIn(side);
  }
  if (finder) details.finderInfo = FinderInfo::fromBytes(bytesOf(*finder));
  return details;
}

bool writeFinderInfo(const std::string& path, const CXString& type, const CXString& creator) {
  // Checked here because toBytes would write a code of another length as zeros and report nothing.
  if (type.view().size() != 4 || creator.view().size() != 4) return false;
  const auto bytes = FinderInfo{type, creator, kNewFileFlags}.toBytes();
  return platform::writeAttribute(path, kFinderAttribute, textOf(bytes));
}

std::optional<CXString> readComment(const std::string& path) {
  const auto bytes = platform::readAttribute(path, kCommentAttribute);
  if (!bytes || bytes->empty()) return std::nullopt;
  return CXString(*bytes);
}

std::optional<uint32_t> forkSize(const std::string& path) { return readDetails(path, true, false).forkSize; }

CInterfacePtr<IDataStream> openFork(const std::string& path, StreamMode mode) {
  const auto entry = findEntry(openSideFile(path), EntryID::kResourceFork);
  const auto side = entry ? openFileStream(sideFileOf(path)) : nullptr;
  const auto fork = side ? newSubStream(side, entry->offset, entry->length) : nullptr;
  // Reading works on the side file itself. For writing, the fork is copied, so nothing in the file
  // changes before a flush.
  if (!fork || mode == StreamMode::kRead) return fork;
  const auto bytes = streams::readAll(fork);
  return bytes ? newForkStream(path, *bytes) : nullptr;
}

bool replaceFork(const std::string& path, std::span<const uint8_t> fork) {
  const auto entry = findEntry(openSideFile(path), EntryID::kResourceFork);
  // The whole side file is read into memory first, as it is about to be written anew.
  auto kept = entry ? platform::readFile(sideFileOf(path)) : std::nullopt;
  if (!kept) return false;
  // The other entries stay where they are, and the fork comes behind them.
  if (entry->offset + size_t{entry->length} == kept->size()) kept->resize(entry->offset);
  // A fork that ended the file was cut off above, and one with data behind it stays as unused
  // bytes. In a file of 1000 bytes, a fork at 82 with 918 bytes is replaced at 82, while one with
  // 400 bytes leaves the new one to start at 1000. The entry must still lie within what is kept,
  // and the new fork must end within 32 bits.
  if (kept->size() < entry->place + apple_double::kEntrySize || kept->size() + fork.size() > UINT32_MAX) return false;
  const auto moved = apple_double::entryBytes(EntryID::kResourceFork, kept->size(), fork.size());
  // Old and new entry are both 12 bytes long, so nothing behind them shifts and the other entries'
  // offsets still hold.
  kept->replace(entry->place, moved.size(), textOf(moved));
  return writeSideFile(path, *kept, fork);
}

// The fork follows a 38-byte header with a single entry.
bool writeFork(const std::string& path, std::span<const uint8_t> fork) {
  return writeSideFile(path, textOf(apple_double::headerFor(fork.size(), false)), fork);
}

}  // namespace mac_data
