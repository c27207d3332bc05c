// The records and indexes of a queried table. Failures are thrown.
#pragma once

#include <functional>

#include "engine/query/id_set.h"
#include "engine/query/query_evaluation.h"
#include "engine/storage/record_file_interface.h"
#include "engine/table_files/table_index_files.h"
#include "interfaces/values/record.h"

namespace query {

/// Null in a read-only catalog whose table never had a record.
CInterfacePtr<IRecordFile> recordFileOf(const QueriedTable& table);
IDSet allRecords(const QueriedTable& table);
CInterfacePtr<IRecord> readRecord(const QueriedTable& table, int32_t id);
/// Null, with the error reported, when it cannot be read.
CInterfacePtr<IRecord> readRecordIfIntact(const QueriedTable& table, int32_t id);
bool hasValue(IRecord* record, int32_t field);

/// Where a record's only entry in an index is; -1 for one without.
using PlaceOf = std::function<int32_t(int32_t id)>;

/// The records of the entries. Without `placeOf`, all entries are read of ranges with several keys.
IDSet recordsIn(const QueriedTable& table, ISortedIndex* index, const Ranges& ranges, const PlaceOf& placeOf = {});

/// Those of the listed records that the query finds.
IDSet keepFound(QueriedTable table, IQuery* query, const IDSet& listed);

/// The records with an entry in the index, or in its list of those that have a value.
IDSet indexedRecords(const QueriedTable& table, ISortedIndex* index, const PlaceOf& placeOf = {});

/// Null when the field has no such index.
template <typename Index>
CInterfacePtr<Index> findIndex(const QueriedTable& table, int32_t field, int32_t flavour) {
  CInterfacePtr<Index> index;
  bool exists = false;
  if constexpr (std::is_same_v<Index, IIntegerIndex>) {
    storage::check(table.indexFiles.getIntegerIndex(field, flavour, index.out(), &exists));
  } else if constexpr (std::is_same_v<Index, ILongIntegerIndex>) {
    storage::check(table.indexFiles.getLongIntegerIndex(field, flavour, index.out(), &exists));
  } else if constexpr (std::is_same_v<Index, IRealIndex>) {
    storage::check(table.indexFiles.getRealIndex(field, flavour, index.out(), &exists));
  } else {
    storage::check(table.indexFiles.getStringIndex(field, flavour, index.out(), &exists));
  }
  return exists ? index : nullptr;
}

template <typename Index>
struct BoundIndex {
  CInterfacePtr<Index> index;
  int32_t flavour;
};

/// The first of these flavours that the field has; error 8033 for none.
template <typename Index>
BoundIndex<Index> bindIndex(const QueriedTable& table, int32_t field, std::initializer_list<int32_t> flavours) {
  for (const int32_t flavour : flavours) {
    if (auto index = findIndex<Index>(table, field, flavour)) return {std::move(index), flavour};
  }
  throw storage::StorageError(storage::Fault::kNotSupported);
}

/// Error 8016 when the object lacks the interface.
template <typename Interface>
CInterfacePtr<Interface> requireInterface(IUnknown* object) {
  CInterfacePtr<Interface> found = queryInterface<Interface>(object);
  storage::require(found != nullptr, storage::Fault::kMissingInterface);
  return found;
}

}  // namespace query
