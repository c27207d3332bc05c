// The directory of a compound file: an array of entries, in which the children of each storage form a tree.
#pragma once

#include <vector>

#include "base/bytes/byte_order.h"
#include "base/text/cxstring.h"
#include "plugins/sdk/compound/struct_stream.h"

class ByteWriter;

enum class StructEntryType : uint8_t { kEmpty = 0, kStorage = 1, kStream = 2, kRoot = 5 };

struct tStructEntry {
  static constexpr size_t kSize = 128;
  static constexpr size_t kClassOffset = 80;
  static constexpr uint32_t kNone = 0xFFFFFFFF;

  static tStructEntry readFrom(ByteSpan bytes);
  void writeTo(ByteWriter& writer) const;

  bool isStorage() const { return type == StructEntryType::kStorage || type == StructEntryType::kRoot; }

  CXString name;
  StructEntryType type = StructEntryType::kEmpty;
  uint32_t left = kNone;
  uint32_t right = kNone;
  uint32_t child = kNone;
  CLSID classID{};
  uint64_t created = 0;  ///< In units of 100 ns since 1601, as the next one.
  uint64_t modified = 0;
  uint32_t startSector = 0;
  uint32_t size = 0;
};

/// Storages and streams are known by their place in the array; the root has place 0. Threads: as for the file.
class CStructDirectory {
 public:
  bool Init(std::shared_ptr<const CBAT> table, const tStructHeader& header, bool writable);

  /// Nothing for an entry that is empty or not there.
  std::optional<tStructEntry> ReadEntry(uint32_t index) const;
  bool WriteClass(uint32_t index, const CLSID& classID);
  /// The place of the child of a storage. Letter case makes no difference.
  std::optional<uint32_t> FindChild(uint32_t storage, const CXString& name) const;

 private:
  std::optional<uint32_t> FindInTree(const CXString& name, uint32_t index) const;

  CInterfacePtr<IDataStream> stream_;
  std::vector<uint8_t> bytes_;
};
