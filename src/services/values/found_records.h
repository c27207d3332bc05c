// The found records of a collection of several catalogs, which others may change at any moment.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/values/id_list_access.h"
#include "interfaces/catalog/super_collection_types.h"

/// All of them, in their order. They are read with one question: between one for their number and one for so many
/// records, somebody could add some, and the last ones would be missing.
template <class Collection>
std::optional<std::vector<tRecordRec>> readFoundRecords(Collection& collection) {
  constexpr int32_t kAllEntries = INT32_MAX - 1;
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(collection.getCount(&count))) return std::nullopt;
  if (count > 0 && FAILED(collection.getCatalogRecordIDs(0, kAllEntries, list.out()))) return std::nullopt;
  const auto entries = id_lists::read(list);
  if (!entries) return std::nullopt;
  std::vector<tRecordRec> records(entries->size() / 2);
  for (size_t index = 0; index < records.size(); ++index) {
    records[index] = {(*entries)[2 * index], (*entries)[2 * index + 1]};
  }
  return records;
}
