#include "services/values/asset_xref_field.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

constexpr FourCC kNameKey = "Name"_fcc;
constexpr FourCC kReferencesKey = "Refs"_fcc;
constexpr FourCC kLocationKey = "CRef"_fcc;
constexpr FourCC kRecordIDKey = "RcID"_fcc;
constexpr FourCC kRelationKey = "RlID"_fcc;

using Reference = CAssetXRefField::Reference;

std::optional<Reference> decode(PackView stored) {
  const std::optional<int32_t> recordID = stored.getLong(kRecordIDKey);
  if (!recordID) return std::nullopt;
  std::vector<uint8_t> location = stored[kLocationKey].asArray<uint8_t>();
  const GUID implied = location.empty() ? kContainmentRelation : kDefaultXRefRelation;
  return Reference{std::move(location), *recordID, stored.getGUID(kRelationKey).value_or(implied)};
}

bool appendEncoded(Pack& list, const Reference& reference) {
  Pack stored = Pack::record();
  return (reference.location.empty() || stored.putBytes(kLocationKey, reference.location)) &&
         stored.putLong(kRecordIDKey, reference.recordID) && stored.putGUID(kRelationKey, reference.relation) &&
         list.appendPack(stored);
}

bool leadsTo(const Reference& reference, ByteSpan location, int32_t recordID) {
  return reference.recordID == recordID && std::ranges::equal(reference.location, location);
}

}  // namespace

bool CAssetXRefField::isHeldBy(const GUID& field) {
  return field == record_field_uid::kRelatedSubAssets || field == record_field_uid::kRelatedMasterAssets;
}

bool CAssetXRefField::setData(ByteSpan bytes) {
  const Pack list = bytes.empty() ? Pack::list() : Pack::fromBytes(bytes);
  if (!list) return false;
  std::vector<Asset> assets;
  for (const PackItem& stored : list.view()) {
    Asset& asset = assets.emplace_back(Asset{stored.value.getString(kNameKey).value_or(u""), {}});
    for (const PackItem& item : stored.value[kReferencesKey]) {
      std::optional<Reference> reference = decode(item.value);
      if (!reference) return fail(Error::kBadArgument);
      asset.references.push_back(std::move(*reference));
    }
  }
  assets_ = std::move(assets);
  return true;
}

// Fields hold their packs big-endian.
std::vector<uint8_t> CAssetXRefField::getData() const {
  if (assets_.empty()) return {};
  Pack list = Pack::list();
  for (const Asset& asset : assets_) {
    Pack references = Pack::list();
    Pack stored = Pack::record();
    if (!std::ranges::all_of(asset.references, [&](const Reference& one) { return appendEncoded(references, one); }) ||
        !stored.putString(kNameKey, asset.name.view()) || !stored.putPack(kReferencesKey, references) ||
        !list.appendPack(stored)) {
      return {};
    }
  }
  if (std::endian::native != std::endian::big && !upkSwap(list.get(), false)) return {};
  return {list.bytes().begin(), list.bytes().end()};
}

bool CAssetXRefField::hasReference(size_t asset, size_t index) const {
  return asset < assets_.size() && index < assets_[asset].references.size();
}

bool CAssetXRefField::getXRefIndAssetName(size_t asset, CXString* name) const {
  if (asset >= assets_.size()) return fail(Error::kBadArgument);
  *name = assets_[asset].name;
  return true;
}

bool CAssetXRefField::countXRefIndAssetRefs(size_t asset, size_t* count) const {
  if (asset >= assets_.size()) return fail(Error::kBadArgument);
  *count = assets_[asset].references.size();
  return true;
}

bool CAssetXRefField::getXRefIndAssetIndRef(size_t asset, size_t index, Reference* reference) const {
  if (!hasReference(asset, index)) return fail(Error::kBadArgument);
  *reference = assets_[asset].references[index];
  return true;
}

bool CAssetXRefField::enumerateXRefAssets(const Visitor& visit) const {
  return std::ranges::all_of(assets_, [&](const Asset& asset) {
    return std::ranges::all_of(asset.references, [&](const Reference& one) { return visit(asset.name, one); });
  });
}

bool CAssetXRefField::findAssetXRef(ByteSpan location, int32_t recordID) const {
  return !enumerateXRefAssets([&](const CXString&, const Reference& one) { return !leadsTo(one, location, recordID); });
}

void CAssetXRefField::getAssetRelations(std::vector<GUID>* relations) const {
  enumerateXRefAssets([&](const CXString&, const Reference& one) {
    if (std::ranges::find(*relations, one.relation) == relations->end()) relations->push_back(one.relation);
    return true;
  });
}

void CAssetXRefField::appendAssetXRef(const CXString& name, ByteSpan location, int32_t recordID, const GUID& relation) {
  const auto named = std::ranges::find(assets_, name, &Asset::name);
  Asset& asset = named != assets_.end() ? *named : assets_.emplace_back(Asset{name, {}});
  if (std::ranges::any_of(asset.references, [&](const Reference& one) { return leadsTo(one, location, recordID); })) {
    return;
  }
  asset.references.push_back({{location.begin(), location.end()}, recordID, relation});
}

bool CAssetXRefField::appendAssetXRefFromMetadata2(const CXString& name, IPack* references) {
  const packs::LockedBytes list(references);
  for (const PackItem& item : list.view()) {
    const std::optional<Reference> reference = decode(item.value);
    if (!reference || !item.value.has(kLocationKey)) return fail(Error::kBadArgument);
    appendAssetXRef(name, reference->location, reference->recordID, kDefaultXRefRelation);
  }
  return true;
}

bool CAssetXRefField::removeAssetXRef(ByteSpan location, int32_t recordID) {
  for (size_t asset = 0; asset < assets_.size(); ++asset) {
    const std::vector<Reference>& references = assets_[asset].references;
    const auto match = std::ranges::find_if(references, [&](const Reference& one) {
      return leadsTo(one, location, recordID == kAnyRecord ? one.recordID : recordID);
    });
    if (match != references.end()) return removeXRefIndAssetIndRef(asset, match - references.begin(), nullptr);
  }
  return false;
}

bool CAssetXRefField::removeXRefIndAssetIndRef(size_t asset, size_t index, bool* assetRemoved) {
  if (!hasReference(asset, index)) return fail(Error::kBadArgument);
  std::vector<Reference>& references = assets_[asset].references;
  references.erase(references.begin() + index);
  if (assetRemoved) *assetRemoved = references.empty();
  return !references.empty() || removeXRefAsset(asset);
}

bool CAssetXRefField::removeXRefAsset(size_t asset) {
  if (asset >= assets_.size()) return fail(Error::kBadArgument);
  assets_.erase(assets_.begin() + asset);
  return true;
}

void CAssetXRefField::removeXRefAssetByReleation(const GUID& relation) {
  for (Asset& asset : assets_) {
    std::erase_if(asset.references, [&](const Reference& one) { return one.relation == relation; });
  }
  std::erase_if(assets_, [](const Asset& asset) { return asset.references.empty(); });
}

void CAssetXRefField::renumberThisCatalog(const std::function<std::optional<int32_t>(int32_t)>& newNumber) {
  for (Asset& asset : assets_) {
    std::erase_if(asset.references, [&](Reference& one) {
      if (!one.location.empty()) return false;
      const std::optional<int32_t> number = newNumber(one.recordID);
      one.recordID = number.value_or(one.recordID);
      return !number;
    });
  }
  std::erase_if(assets_, [](const Asset& asset) { return asset.references.empty(); });
}
