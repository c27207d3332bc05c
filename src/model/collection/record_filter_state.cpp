#include "model/collection/record_filter_state.h"

#include <cstring>
#include <map>
#include <set>
#include <unordered_set>

#include "interfaces/fields/common_fields.h"
#include "model/collection/catalog_entries.h"
#include "model/collection/field_reader.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/collection/relation_walk.h"
#include "services/pack/orvid_package.h"

namespace {

constexpr FourCC kLevelKey = "Levl"_fcc;
constexpr FourCC kStoreKey = "ClID"_fcc;

constexpr GUID kFirstKind = "BCD58791-514C-4A12-96CD-67BFE3CA83DB"_guid;
constexpr GUID kSecondKind = "B1E92509-4FC5-4100-890A-53A20C760DE4"_guid;
constexpr GUID kThirdKind = "BA29D3F5-9B4D-457C-9781-2984C3DECF25"_guid;

struct StoreKind {
  CLSID store;
  GUID kind;
};

/// The kind of the records whose innermost asset lies in a store.
constexpr StoreKind kStoreKinds[] = {
    {"91EC2C31-7112-11D5-B576-0050BAEBA6C7"_guid, kFirstKind},
    {"E8439E35-9910-42BD-9A36-29167F3D3906"_guid, kFirstKind},
    {"D1D9F601-A377-11D5-B5A2-0050BAEBA6C7"_guid, kFirstKind},
    {"76A5F1A0-1D53-4DEE-8FDC-2C1E5BF0CA69"_guid, kFirstKind},
    {"5B4DC303-1DAB-4819-BE6F-B59026E45918"_guid, kFirstKind},
    {"F9D2DAC5-FE45-425E-B243-519B43850367"_guid, kFirstKind},
    {"393EB20F-1BCD-40BD-9813-FB7A28090B12"_guid, kSecondKind},
    {"84645CCC-4F85-457F-A4AC-072F60A931F9"_guid, kThirdKind},
    {"07543674-B509-4634-9C5B-462225219A1F"_guid, kThirdKind},
    {"7643DD0D-BE94-426E-B8F0-E2E2B4D074D4"_guid, kThirdKind},
};

std::optional<GUID> kindOf(ByteSpan assetReference) {
  const ErrorSilencer quiet;
  const auto levels = makeObject<COrvidPackage>();
  if (assetReference.empty() || !levels->initializeFromData(assetReference) || levels->view().count() < 2) {
    return std::nullopt;
  }
  const auto depthOf = [](PackView level) { return level.getLong(kLevelKey).value_or(0); };
  PackView deepest;
  for (const PackItem& level : levels->view()) {
    if (!deepest || depthOf(level.value) > depthOf(deepest)) deepest = level.value;
  }
  const auto* entry = std::ranges::find(kStoreKinds, deepest.getGUID(kStoreKey).value_or(GUID_NULL), &StoreKind::store);
  return entry == std::end(kStoreKinds) ? std::nullopt : std::optional(entry->kind);
}

std::vector<int32_t> idsIn(ByteSpan value) {
  std::vector<int32_t> ids(value.size() / sizeof(int32_t));
  if (!ids.empty()) std::memcpy(ids.data(), value.data(), ids.size() * sizeof(int32_t));
  return ids;
}

}  // namespace

CRecordFilterState::CRecordFilterState(CMultiCatalogCollection* target, RecordFilterRules rules, IProgress* progress)
    : target_(target), rules_(std::move(rules)), progress_(progress) {}

bool CRecordFilterState::run(CMultiCatalogCollection* source, std::span<const tRecordRec> records) {
  constexpr auto kNarrow = static_cast<uint32_t>(tQueryCombine::kNarrow);
  return findRelated(source, records) && (!rules_.query || target_->find(*rules_.query, kNarrow, nullptr)) &&
         restrictKinds();
}

bool CRecordFilterState::findRelated(CMultiCatalogCollection* source, std::span<const tRecordRec> records) {
  if (rules_.relation == filter_relation::kSelection) return target_->addRecords(records, nullptr, false);
  if (rules_.relation == filter_relation::kAnyCategory) return findByCategories(source, records, Combination::kOr);
  if (rules_.relation == filter_relation::kAllCategories) return findByCategories(source, records, Combination::kAnd);

  RelationWalk walk(target_, rules_.relation, progress_);
  bool walked = walk.identifyCatalogs();
  // The masters of the records, and from those down again, give the whole family.
  if (rules_.relation == kAlternateRelation && !rules_.towardsMasters) {
    walk.exclude(records);
    walked = walked && walk.follow(source, records, true, RecordFilterRules::Levels::kAllLevels) &&
             walk.follow(target_, walk.found(), false, rules_.levels);
  }
  walked = walked && walk.follow(source, records, rules_.towardsMasters, rules_.levels);
  return target_->addRecords(walk.found(), nullptr, false) && walked;
}

bool CRecordFilterState::findByCategories(CMultiCatalogCollection* source, std::span<const tRecordRec> records,
                                          Combination combination) {
  const bool inAll = combination == Combination::kAnd;
  const auto catalogsDiffer = [](const tRecordRec& a, const tRecordRec& b) { return a.catalogID != b.catalogID; };
  if (inAll && std::ranges::adjacent_find(records, catalogsDiffer) != records.end()) return true;

  std::map<int32_t, std::set<int32_t>> categoriesByCatalog;
  const auto gather = [&](const tRecordRec& record, ByteSpan value) {
    const std::vector<int32_t> ids = idsIn(value);
    const auto [entry, isFirst] = categoriesByCatalog.try_emplace(record.catalogID);
    if (isFirst || !inAll) {
      entry->second.insert(ids.begin(), ids.end());
    } else {
      std::erase_if(entry->second, [&](int32_t id) { return std::ranges::find(ids, id) == ids.end(); });
    }
    return true;
  };
  if (!FieldReader(source, record_field_uid::kCategories, progress_).read(records, gather)) return false;

  CListOf<tQueryRec> queries;
  for (const auto& [catalogID, categories] : categoriesByCatalog) {
    const auto query = newCategoryQuery(std::vector(categories.begin(), categories.end()), combination, 0);
    if (!query) return false;
    queries.append({catalogID, query});
  }
  return queries.empty() || target_->findRecords(queries, tQueryCombine::kReplace);
}

bool CRecordFilterState::keeps(ByteSpan assetReference) const {
  const auto kind = kindOf(assetReference);
  const bool listed = kind && std::ranges::find(rules_.listedKinds, *kind) != rules_.listedKinds.end();
  return listed == (rules_.kinds == RecordFilterRules::Kinds::kOnlyListed);
}

bool CRecordFilterState::restrictKinds() {
  if (rules_.kinds == RecordFilterRules::Kinds::kNone) return true;
  std::vector<tRecordRec> found;
  if (!target_->getFoundRecords(&found)) return false;

  FieldReader reader(target_, record_field_uid::kAssetRef, progress_);
  std::vector<tRecordRec> unwanted;
  bool read = true;
  for (size_t start = 0; read && start < found.size(); start += FieldReader::kRecordsPerBlock) {
    const auto block = std::span(found).subspan(start, std::min(FieldReader::kRecordsPerBlock, found.size() - start));
    std::unordered_set<tRecordRec> confirmed;
    read = reader.read(block, [&](const tRecordRec& record, ByteSpan assetReference) {
      if (keeps(assetReference)) confirmed.insert(record);
      return true;
    });
    std::ranges::copy_if(block, std::back_inserter(unwanted),
                         [&](const tRecordRec& record) { return !confirmed.contains(record); });
  }
  return target_->removeRecords(unwanted) && read;
}
