// One run of a record filter: fills a collection with the records that are related to a selection. One thread uses an
// object, once.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/pack/pack_view.h"
#include "base/text/cxstring.h"
#include "interfaces/catalog/super_collection_types.h"
#include "services/sets/record_filter_sets.h"

class CMultiCatalogCollection;
struct IProgress;

/// What a record filter set says.
struct RecordFilterRules {
  using Levels = CRecordFilterSet::tScope;
  using Kinds = CRecordFilterSet::tTypeRestrictionMode;

  GUID relation;
  bool towardsMasters = false;
  Levels levels = Levels::kOneLevel;
  Kinds kinds = Kinds::kNone;
  std::vector<GUID> listedKinds{};
  std::optional<CXString> query{};
};

class CRecordFilterState {
 public:
  /// The target holds no records yet. `progress` may be null.
  CRecordFilterState(CMultiCatalogCollection* target, RecordFilterRules rules, IProgress* progress);

  /// After a failure or a cancel, the target keeps what was found until then.
  bool run(CMultiCatalogCollection* source, std::span<const tRecordRec> records);

 private:
  bool findRelated(CMultiCatalogCollection* source, std::span<const tRecordRec> records);
  bool findByCategories(CMultiCatalogCollection* source, std::span<const tRecordRec> records, Combination combination);
  bool restrictKinds();
  bool keeps(ByteSpan assetReference) const;

  CMultiCatalogCollection* target_;
  RecordFilterRules rules_;
  IProgress* progress_;
};
