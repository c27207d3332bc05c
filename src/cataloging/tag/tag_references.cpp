#include "cataloging/tag/tag_references.h"

#include "base/error/error.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/options/option_ids.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/references/xml_asset_ref.h"
#include "services/values/asset_xref_field.h"

namespace cataloging {
namespace {

constexpr FourCC kNameKey = "Name"_fcc;
constexpr FourCC kReferencesKey = "Refs"_fcc;

struct FirstOutcome {
  bool heard = false;
  std::optional<int32_t> recordID;
};

void keepFirstOutcome(IAssetTagCollection*, assetProcessingMethod method, IAssetAccess*, int32_t recordID, int32_t,
                      int32_t, void* data) {
  auto* outcome = static_cast<FirstOutcome*>(data);
  if (std::exchange(outcome->heard, true)) return;
  if (method == kAssetAdded || method == kAssetUpdated) outcome->recordID = recordID;
}

}  // namespace

HRESULT TagReferences::edit(const std::function<bool(CAssetXRefField&)>& change) {
  constexpr GUID kField = record_field_uid::kRelatedSubAssets;
  const auto values = queryInterface<IAssetInformation>(tag_.owner);
  bool wanted = false;
  if (FAILED(values->isFieldAvailable(kField, &wanted))) return E_FAIL;
  if (!wanted) return S_OK;

  const bool isNewModule = std::exchange(tag_.referencingModule, tag_.module) != tag_.module;
  CAssetXRefField references;
  const auto stored = readBinaryValue(values, kField);
  if (!stored || !references.setData(*stored)) return E_FAIL;
  if (isNewModule) references.removeXRefAssetByReleation(kDefaultXRefRelation);
  if (!change(references)) return E_FAIL;
  if (references.countXRefAssets() == 0) return S_OK;
  const auto bytes = references.getData();
  return values->setBinary(kField, bytes.data(), static_cast<uint32_t>(bytes.size()));
}

bool TagReferences::catalogsMissingAssets() const {
  int32_t on = 0;
  return SUCCEEDED(tag_.env->options->getOptionIntegerValue(option_id::kCatalogMissingReferencedAssets, &on)) && on;
}

std::optional<int32_t> TagReferences::catalogMissingAsset(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  // Documents may refer to each other, or to themselves.
  if (CCataloger::isBeingAdded(asset)) return std::nullopt;
  CInterfacePtr<IAssetAccessCollection> assets;
  if (!duGetIAssetAccessCollection(asset, assets.out())) return std::nullopt;
  FirstOutcome outcome;
  CCataloger(tag_.env, tag_.catalog, tag_.shownCategories)
      .CatalogAssets(nullptr, assets, {}, 0, keepFirstOutcome, &outcome, CCataloger::kNoCategory, false, nullptr);
  return outcome.recordID;
}

bool TagReferences::addByLookup(IAssetAccess* asset, CAssetXRefField& references) {
  CXString name;
  if (FAILED(asset->GetName(&name))) return false;
  CInterfacePtr<IIDList> found;
  if (CCataloger::findAssetInCatalog(tag_.env, tag_.catalog, tag_.shownCategories, asset, found.out())) {
    const auto ids = id_lists::read(found);
    if (!ids) return false;
    for (const int32_t id : *ids) references.appendAssetXRefThisCatalog(name, id, kDefaultXRefRelation);
  } else if (catalogsMissingAssets()) {
    if (const auto id = catalogMissingAsset(asset)) {
      references.appendAssetXRefThisCatalog(name, *id, kDefaultXRefRelation);
    }
  }
  return true;
}

HRESULT TagReferences::AddAssets(IAssetAccessCollection* assets) {
  return edit([&](CAssetXRefField& references) {
    int32_t count = 0;
    if (FAILED(assets->GetCount(&count))) return false;
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetAccess> asset;
      if (FAILED(assets->GetItem(index, asset.out())) || !addByLookup(asset, references)) return false;
    }
    return true;
  });
}

HRESULT TagReferences::AddFromMetadata(IPack* assets) {
  return edit([&](CAssetXRefField& references) {
    const auto items = packs::listPacks(assets);
    if (!items) return false;
    for (IPack* item : *items) {
      CXString name;
      CInterfacePtr<IPack> records;
      if (!packs::read(item, kNameKey, &name, kReferencesKey, &records)) return false;
      if (!references.appendAssetXRefFromMetadata2(name, records)) return false;
    }
    return true;
  });
}

HRESULT TagReferences::AddAsset(IAssetAccess* asset) {
  return edit([&](CAssetXRefField& references) { return addByLookup(asset, references); });
}

HRESULT TagReferences::AddReference(const CXString& name, std::span<const uint8_t> location, int32_t recordID) {
  return edit([&](CAssetXRefField& references) {
    references.appendAssetXRef(name, location, recordID, kDefaultXRefRelation);
    return true;
  });
}

}  // namespace cataloging
