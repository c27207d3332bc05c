#include "operations/selection/contained_assets.h"

#include <algorithm>

#include "base/error/error.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/fields/built_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/xmp_files.h"

AssetPtr containerOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  AssetPtr container;
  if (const auto inner = queryInterface<IAssetAccessInAsset>(asset)) inner->GetContainerAsset(container.out());
  return container;
}

ContainedAssets::Records ContainedAssets::recordsOfFiles(const SelectedRecord& record) const {
  Records found;
  const CatalogPlace own{record.env, record.catalog, record.categories, record.superCollection};
  const auto places = own.withThoseBeside();
  for (AssetPtr file = containerOf(record.asset); file; file = containerOf(file)) {
    for (const CatalogPlace& place : places) {
      int32_t catalogID = 0;
      if (!duGetDatabaseID(place.catalog, &catalogID)) continue;
      for (const int32_t id : place.recordsOf(file).ids) {
        if (const tRecordRec listed{catalogID, id}; run_.contains(listed)) found.push_back(listed);
      }
    }
  }
  return found;
}

ContainedAssets::FileTurn ContainedAssets::turnOfFile(const SelectedRecord& record) {
  AssetPtr file = containerOf(record.asset);
  if (!file) return FileTurn::kNone;
  const ErrorSilencer quiet;
  const auto reference = readBinaryValue(record.values, record_field_uid::kAssetRef);
  const auto outer = reference ? cataloging::containerReference(*reference) : std::nullopt;
  auto known = known_.find(outer.value_or(std::vector<uint8_t>()));
  if (!outer || known == known_.end()) {
    known = known_.insert_or_assign(outer.value_or(std::vector<uint8_t>()), recordsOfFiles(record)).first;
  }
  if (!known->second.empty()) {
    const bool isOver = std::ranges::all_of(
        known->second, [&](const tRecordRec& each) { return each == record.id || done_.contains(each); });
    return isOver ? FileTurn::kOver : FileTurn::kToCome;
  }
  while (const AssetPtr outside = containerOf(file)) file = outside;
  const auto path = localFilePath(file);
  return path && donePaths_.contains(*path) ? FileTurn::kOver : FileTurn::kNone;
}

void ContainedAssets::noteTurn(const SelectedRecord& record) {
  done_.insert(record.id);
  if (const auto path = record.asset ? localFilePath(record.asset) : std::nullopt) donePaths_.insert(*path);
}
