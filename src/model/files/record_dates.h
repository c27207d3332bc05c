// When the records of a saved collection were created. Once an older state of a catalog has been put back, its new
// records get numbers that others had, and those must not appear in the collection. Records that were copied into
// another catalog keep their dates, which say nothing there.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/values/pack.h"

struct ICatalog;

namespace collection_file {

/// Here a record's catalog ID is a position in the file.
class RecordDates {
 public:
  /// Null for a catalog that is not open.
  using CatalogAt = std::function<CInterfacePtr<ICatalog>(int32_t position)>;

  /// A file of an older version notes none.
  explicit RecordDates(IPack* content = nullptr);

  /// For a record that somebody has added just now: it is the one that the catalog has.
  void forget(const tRecordRec& record) { dates_.erase(record); }
  /// Takes out those whose number another record has.
  void removeReplaced(std::vector<tRecordRec>& records, const CatalogAt& catalogAt) const;
  /// Whether the catalog is neither the one that was noted at that position nor a copy of that.
  bool isOther(ICatalog* catalog, int32_t position) const;
  /// Whether the catalog has one of the records that are noted at that position.
  bool areIn(ICatalog* catalog, int32_t position) const;
  /// Whether other records have some of their numbers in that catalog, or will get them since it is not that far yet.
  bool haveOthersIn(ICatalog* catalog, int32_t position) const;
  bool areNotedAt(int32_t position) const;
  /// For a file with these records. Those that are not noted yet are the ones that the catalog has.
  bool put(IPack* content, std::span<const tRecordRec> records, const CatalogAt& catalogAt) const;

 private:
  /// Nothing where that can't be told now.
  std::optional<int32_t> originAt(int32_t position, const CatalogAt& catalogAt) const;
  /// Whether any that the catalog has now is as `suits` says, which takes its date there and the noted one.
  bool hasAny(ICatalog* catalog, int32_t position, const std::function<bool(uint32_t, uint32_t)>& suits) const;

  std::unordered_map<tRecordRec, uint32_t> dates_;
  /// By their position.
  std::map<int32_t, int32_t> origins_;
};

}  // namespace collection_file
