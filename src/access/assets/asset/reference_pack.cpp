#include "access/assets/asset/reference_pack.h"

#include "access/assets/common/asset_error.h"
#include "base/pack/pack.h"
#include "base/pack/upk.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/built_in_fields.h"

namespace assets::reference_pack {
namespace {

constexpr uint64_t kLargestPack = INT32_MAX - 1;

CInterfacePtr<IPack> fromStoredForm(std::span<const uint8_t> bytes) {
  const Pack pack = Pack::fromBytes(bytes);
  if (pack) return newPack(pack.bytes());
  reportError(AssetError::kNoReference);
  return nullptr;
}

bool appendItem(IPack* pack, const CLSID& store, int32_t level, IAssetRef* reference) {
  const auto stream = newMemoryStream();
  if (!stream || FAILED(reference->SaveToPack(stream))) return false;
  const auto data = streams::readAll(stream);
  if (!data) return false;
  const auto item = packs::record(kStore, store, kLevel, level, kData, std::span<const uint8_t>(*data));
  return item && SUCCEEDED(pack->listAppendPack(item));
}

std::vector<int32_t> levelsOfItems(IPack* pack) {
  std::vector<int32_t> levels;
  if (const auto items = packs::listPacks(pack)) {
    for (const auto& item : *items) levels.push_back(packs::find<int32_t>(item, kLevel).value_or(0));
  }
  return levels;
}

}  // namespace

CInterfacePtr<IPack> read(IDataStream* stream) {
  const auto bytes = stream ? streams::readAll(stream, kLargestPack) : std::nullopt;
  return bytes ? fromStoredForm(*bytes) : nullptr;
}

CInterfacePtr<IPack> readFromRecord(IUnknown* record) {
  const GUID& field = record_field_uid::kAssetRef;
  const auto values = queryInterface<IAssetInformation>(record);
  bool present = false;
  uint32_t size = 0;
  if (!values || FAILED(values->hasValue(field, &present))) return nullptr;
  if (present && FAILED(values->getBinarySize(field, &size))) return nullptr;
  if (size == 0) {
    reportError(AssetError::kNoReference);
    return nullptr;
  }
  std::vector<uint8_t> bytes(size);
  return SUCCEEDED(values->getBinary(field, bytes.data(), size, &size)) ? fromStoredForm(bytes) : nullptr;
}

bool write(IPack* pack, IDataStream* stream) {
  if (!pack || !stream) return fail(AccessError::kBadArgument);
  const Pack stored = Pack::fromBytes(packs::LockedBytes(pack).bytes());
  return stored && upkSwap(stored.get(), false) && SUCCEEDED(stream->setPosition(0)) &&
         streams::write(stream, stored.bytes()) && SUCCEEDED(stream->setSize(stored.bytes().size()));
}

bool appendLevel(IPack* pack, int32_t level, std::span<const CInterfacePtr<IAssetRef>> references) {
  std::vector<CLSID> stores;
  for (const auto& reference : references) {
    if (FAILED(reference->GetStoreClassID(&stores.emplace_back()))) return false;
  }
  for (size_t index = 0; index < stores.size(); ++index) {
    const bool superseded = std::find(stores.begin() + index + 1, stores.end(), stores[index]) != stores.end();
    if (!superseded && !appendItem(pack, stores[index], level, references[index])) return false;
  }
  return true;
}

int32_t highestLevel(IPack* pack) {
  const auto levels = levelsOfItems(pack);
  return levels.empty() ? -1 : std::ranges::max(levels);
}

std::optional<int32_t> findItem(IPack* pack, int32_t level, int32_t index) {
  const auto levels = levelsOfItems(pack);
  int32_t seen = 0;
  for (int32_t place = 0; place < std::ssize(levels); ++place) {
    if (levels[place] == level && seen++ == index) return place;
  }
  return std::nullopt;
}

CInterfacePtr<IAsset> loadAsset(IAssetStoreMgr* stores, IPack* pack) {
  const auto stream = newMemoryStream();
  CInterfacePtr<IAsset> asset;
  const bool loaded = stores && write(pack, stream) && SUCCEEDED(stores->NewAsset(asset.out())) &&
                      SUCCEEDED(asset->LoadFromStream(stream));
  return loaded ? asset : nullptr;
}

}  // namespace assets::reference_pack
