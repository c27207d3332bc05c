// The files in which other systems keep what a Macintosh knows of a file beside its data: AppleDouble, and AppleSingle,
// which holds the data too (RFC 1740).
#pragma once

#include <optional>
#include <vector>

#include "base/bytes/byte_reader.h"
#include "base/text/cxstring.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

/// Type and creator have four characters each, or are empty.
struct FinderInfo {
  static constexpr size_t kSize = 32;

  /// Nothing when there are too few bytes.
  static std::optional<FinderInfo> fromBytes(ByteSpan bytes);
  /// Of a file whose icon has no place yet.
  std::vector<uint8_t> toBytes() const;

  CXString type;
  CXString creator;
  uint16_t flags = 0;
};

namespace apple_double {

enum class EntryID : uint32_t { kDataFork = 1, kResourceFork = 2, kComment = 4, kFinderInfo = 9 };

struct Entry {
  uint32_t offset = 0;
  uint32_t length = 0;
  size_t place = 0;  ///< Of the entry itself, in the file's head.
};

/// As much of a file as is searched for entries.
inline constexpr size_t kHeadSize = 512;
inline constexpr size_t kEntrySize = 12;

/// `head` is the start of a file of `fileSize` bytes. Nothing when it lacks the entry, or is no such file.
std::optional<Entry> findEntry(ByteSpan head, uint64_t fileSize, EntryID id);
/// One entry of the list that `findEntry` reads.
std::vector<uint8_t> entryBytes(EntryID id, size_t offset, size_t length);

/// What comes before the fork in a file that holds it and, behind it, the Finder data if there are any.
std::vector<uint8_t> headerFor(size_t forkLength, bool withFinderInfo);

/// Null, with no error, when the file has no such part or an empty one.
CInterfacePtr<IDataStream> openEntry(IDataStream* file, EntryID id);
std::optional<FinderInfo> readFinderInfo(IDataStream* file);
std::optional<CXString> readComment(IDataStream* file);

}  // namespace apple_double
