// The value by which a record is sorted, and the same operations on the four kinds of index. Failures are thrown.
#pragma once

#include <optional>
#include <variant>

#include "base/text/cxstring.h"
#include "engine/indexers/custom_indexer.h"
#include "platform/com/interface_ptr.h"

class CTempFile;

namespace collection {

using SortKey = std::variant<int32_t, int64_t, double, CXString>;

/// Nothing for a record that is null or has no value. Of several values the lowest counts.
std::optional<SortKey> sortKeyOf(IRecord* record, int32_t field, IndexKind kind);

/// An empty index that orders its keys as `model` does.
CInterfacePtr<ISortedIndex> newIndexLike(ISortedIndex* model, IndexKind kind, CTempFile& tempFile);

struct Place {
  int32_t position = 0;  ///< Where the entry is, or would be.
  bool found = false;
};

/// The key is of the index's kind.
Place findEntry(ISortedIndex* index, const SortKey& key, int32_t id);
void addEntry(ISortedIndex* index, const SortKey& key, int32_t id);
/// False when there was no such entry.
bool removeEntry(ISortedIndex* index, const SortKey& key, int32_t id);

int32_t entryCount(ISortedIndex* index);
/// -1 past the end.
int32_t recordAt(ISortedIndex* index, int32_t position);

}  // namespace collection
