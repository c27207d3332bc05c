#include "model/collection/relation_walk.h"

#include "base/values/pack_access.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/collection/catalog_entries.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/values/asset_xref_field.h"

bool RelationWalk::identifyCatalogs() {
  CInterfacePtr<IAssetTagSuperCollection> records;
  const auto entries = target_->getAssetTagSuperCollection(records.out()) ? listCatalogs(records) : std::nullopt;
  if (!entries) return false;
  for (const CatalogEntry& entry : *entries) {
    CInterfacePtr<IPack> identification;
    if (!duGetPersistPackByCatalog(entry.catalog, identification.out())) return false;
    catalogs_.push_back({entry.id, packs::bytes(identification)});
    // Links that plug-ins have written hold the form that they were given.
    if (auto reference = catalogReferenceOf(entry.catalog)) catalogs_.push_back({entry.id, std::move(*reference)});
  }
  return true;
}

std::optional<int32_t> RelationWalk::catalogAt(ByteSpan location, int32_t ownCatalogID) const {
  if (location.empty()) return ownCatalogID;
  for (const CatalogImage& catalog : catalogs_) {
    if (std::ranges::equal(catalog.bytes, location)) return catalog.catalogID;
  }
  return std::nullopt;
}

bool RelationWalk::pushLinks(FieldReader& reader, bool inTarget, std::span<const tRecordRec> records) {
  const auto first = std::ssize(stack_);
  const bool read = reader.read(records, [&](const tRecordRec& record, ByteSpan value) {
    CAssetXRefField links;
    if (!links.setData(value)) return false;
    const auto from = inTarget ? std::optional(record) : std::nullopt;
    links.enumerateXRefAssets([&](const CXString& /*assetName*/, const CAssetXRefField::Reference& link) {
      const auto catalogID = link.relation == relation_ ? catalogAt(link.location, record.catalogID) : std::nullopt;
      if (catalogID) stack_.push_back({from, {*catalogID, link.recordID}});
      return true;
    });
    return true;
  });
  std::reverse(stack_.begin() + first, stack_.end());
  return read;
}

bool RelationWalk::follow(CMultiCatalogCollection* source, std::span<const tRecordRec> records, bool towardsMasters,
                          RecordFilterRules::Levels levels) {
  const GUID& field = towardsMasters ? record_field_uid::kRelatedMasterAssets : record_field_uid::kRelatedSubAssets;
  FieldReader sourceReader(source, field, progress_);
  FieldReader targetReader(target_, field, progress_);
  if (!pushLinks(sourceReader, source == target_, records)) return false;
  while (!stack_.empty()) {
    const Link link = stack_.back();
    stack_.pop_back();
    if (!seen_.insert(link.to).second) continue;
    reached_.push_back(link.to);
    if (levels == RecordFilterRules::Levels::kLastLevel && link.from) {
      passed_.insert(*link.from);
      seen_.insert(*link.from);
    }
    if (levels != RecordFilterRules::Levels::kOneLevel && !pushLinks(targetReader, true, {&link.to, 1})) return false;
  }
  return true;
}

std::vector<tRecordRec> RelationWalk::found() const {
  std::vector<tRecordRec> records = reached_;
  std::erase_if(records, [this](const tRecordRec& record) { return passed_.contains(record); });
  return records;
}
