// Moves IDs between vectors and lists of any kind. Failures are thrown.
#pragma once

#include <vector>

#include "engine/storage/index_interfaces.h"
#include "engine/storage/io/guarded.h"
#include "interfaces/values/id_list.h"
#include "platform/com/interface_ptr.h"

namespace storage {

template <typename List>
int32_t countOf(List* list) {
  require(list != nullptr, Fault::kBadArgument);
  int32_t count = 0;
  check(list->getCount(&count));
  return count;
}

template <typename List>
std::vector<int32_t> readList(List* list, int32_t start = 0, int32_t maximum = INT32_MAX) {
  // A start beyond the end gives an empty vector. With 10 IDs, a start of 8 and a maximum of 5, it
  // has room for 2.
  std::vector<int32_t> ids(std::clamp(countOf(list) - start, 0, maximum));
  int32_t copied = 0;
  if (!ids.empty()) check(list->getIDs(start, static_cast<int32_t>(ids.size()), ids.data(), &copied));
  // The list may have become shorter since it was counted.
  ids.resize(copied);
  return ids;
}

inline void addToList(IIDList* list, std::span<const int32_t> ids) {
  // Lists with the extension take all IDs in one call, others get them one at a time.
  if (const auto batch = queryInterface<IIDListExtension>(list)) return check(batch->addIDs(ids));
  for (const int32_t id : ids) check(list->addID(id, nullptr, nullptr));
}

}  // namespace storage
