/*
 * Converts an asset's references between levels in memory, packs, streams and XML. Level 0 is the
 * outermost container and the last level is the asset itself. Whatever is written starts from
 * buildPack, and whatever is loaded ends in readLevels, which replaces the state only after
 * everything was read. Changing a single reference through XML takes both ways: the levels become
 * a pack, one item is exchanged, and the pack is read back.
 */
#include "access/assets/asset/asset_obj.h"

#include <map>

#include "access/assets/asset/reference_pack.h"
#include "access/assets/common/asset_error.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/answer.h"

using namespace assets;

namespace {

HRESULT packToNode(IPack* pack, IDOMDocument* document, IDOMNode** node) {
  const auto xml = queryInterface<IPack3>(pack);
  return xml ? xml->toXMLNode(document, node) : E_FAIL;
}

// The caller supplies an empty pack of the right kind, a list for a whole asset or a record for
// one reference, and gets it back filled, or null.
CInterfacePtr<IPack> packFromNode(CInterfacePtr<IPack> pack, IDOMNode* node) {
  const auto xml = pack.as<IPack3>();
  return xml && SUCCEEDED(xml->fromXMLNode(node)) ? pack : nullptr;
}

}  // namespace

// Null if the module is absent or is no store. The lookup is silenced because readReference treats
// an absent store as normal.
CInterfacePtr<IAssetStore> CAssetObj::storeOf(const CLSID& id) const {
  const ErrorSilencer silence;
  CInterfacePtr<IPlugInModule> module;
  stores_->GetModule(id, module.out());
  return module.as<IAssetStore>();
}

CInterfacePtr<IPack> CAssetObj::buildPack() const {
  const auto pack = newListPack();
  // An asset without levels gives an empty list, while a level that cannot be appended gives null.
  for (int32_t level = 0; pack && hasLevel(level); ++level) {
    if (!reference_pack::appendLevel(pack, level, levels_[level])) return nullptr;
  }
  return pack;
}

bool CAssetObj::readReference(IPack* item, Level& level) const {
  CLSID id;
  if (!packs::read(item, reference_pack::kStore, &id)) return false;
  const auto store = storeOf(id);
  // An absent store is not a failure: the reference is left out of the level, and the rest still
  // loads. The item survives in pack_, from which fetchFromServer can use it.
  if (!store) return true;

  std::vector<uint8_t> data;
  if (!packs::read(item, reference_pack::kData, &data)) return false;
  const auto saved = newMemoryStream(data);
  // The empty place is added before the store fills it. If the store fails, readLevels discards
  // the whole list, so no null reference stays behind.
  return saved && SUCCEEDED(store->NewAssetRef(saved, level.emplace_back().out()));
}

bool CAssetObj::readLevels(IPack* pack) {
  const auto items = pack ? packs::listPacks(pack) : std::nullopt;
  if (!items) return false;
  // The pointers are borrowed from the items, which live until the method returns.
  std::map<int32_t, std::vector<IPack*>> itemsByLevel;
  for (const auto& item : *items) {
    // An item without a level number belongs to level 0.
    int32_t level = 0;
    if (!packs::readIfPresent(item, reference_pack::kLevel, &level)) return false;
    itemsByLevel[level].push_back(item);
  }

  std::vector<Level> levels;
  // Reading stops at the first gap: items of levels 0, 1 and 3 give two levels, and the item of
  // level 3 stays only in the pack.
  for (int32_t number = 0; itemsByLevel.contains(number); ++number) {
    Level& level = levels.emplace_back();
    for (IPack* item : itemsByLevel[number]) {
      if (!readReference(item, level)) return false;
    }
  }
  // Nothing was changed up to here, so a failed load leaves the object as it was. The opened asset
  // and the record belonged to the old references and must go.
  levels_ = std::move(levels);
  pack_ = pack;
  resolved_.release();
  record_.release();
  return true;
}

HRESULT CAssetObj::SaveToStream(IDataStream* stream) { return toResult(reference_pack::write(buildPack(), stream)); }

HRESULT CAssetObj::LoadFromStream(IDataStream* stream) { return toResult(readLevels(reference_pack::read(stream))); }

HRESULT CAssetObj::SetFromRecord(IAssetTag* record) {
  if (!readLevels(reference_pack::readFromRecord(record))) return E_FAIL;
  // Set only now, since readLevels clears it. Later, mayTransfer checks the permission against
  // this record.
  record_ = record;
  return S_OK;
}

HRESULT CAssetObj::AddAssetRef(IAssetRef* reference) {
  if (!reference) return fail(AccessError::kBadArgument);
  // The opened asset and the stored pack no longer match the references once one is added. The new
  // one becomes a further alternative of level 0.
  resolved_.release();
  pack_.release();
  if (levels_.empty()) levels_.emplace_back();
  levels_.front().emplace_back(reference);
  return S_OK;
}

HRESULT CAssetObj::GetLevelCount(int32_t* count) { return answer(count, static_cast<int32_t>(levels_.size())); }

HRESULT CAssetObj::GetRefCount(int32_t level, int32_t* count) {
  if (!hasLevel(level)) return fail(AccessError::kBadArgument);
  return answer(count, static_cast<int32_t>(levels_[level].size()));
}

HRESULT CAssetObj::GetRef(int32_t level, int32_t index, IAssetRef** reference) {
  if (!hasLevel(level) || index < 0 || index >= std::ssize(levels_[level])) return fail(AccessError::kBadArgument);
  return levels_[level][index].handOut(reference);
}

HRESULT CAssetObj::ToXMLNode(IDOMDocument* document, IDOMNode** node) {
  return packToNode(buildPack(), document, node);
}

HRESULT CAssetObj::RefToXMLNode(int32_t level, int32_t index, IDOMDocument* document, IDOMNode** node) {
  const auto pack = buildPack();
  // The pack is one flat list over all levels, so level and index must first be turned into a
  // position in it.
  const auto place = reference_pack::findItem(pack, level, index);
  CInterfacePtr<IPack> item;
  if (!place || FAILED(pack->listGetPack(*place, item.out()))) return E_FAIL;
  return packToNode(item, document, node);
}

HRESULT CAssetObj::FromXMLNode(IDOMNode* node) { return toResult(readLevels(packFromNode(newListPack(), node))); }

HRESULT CAssetObj::ReplaceRefFromXMLNode(int32_t level, int32_t index, IDOMNode* node) {
  const auto pack = buildPack();
  if (const auto place = reference_pack::findItem(pack, level, index)) {
    const auto item = packFromNode(newRecordPack(), node);
    // Inserting at the position just freed keeps the order of the alternatives. The exchange
    // happens in a pack built for this call, so a failure leaves the levels untouched.
    if (!item || FAILED(pack->listDeleteItem(*place)) || FAILED(pack->listInsertPack(*place, item))) return E_FAIL;
  }
  return toResult(readLevels(pack));
}

bool CAssetObj::saveUnder(IPack* container, IDataStream* stream) const {
  if (!container) return false;
  const int32_t highest = reference_pack::highestLevel(container);
  // One is added to the highest level below, which would overflow at INT32_MAX.
  if (levels_.empty() || highest == INT32_MAX) return fail(AssetError::kNoReference);
  // Only the last level, the asset itself, is added, because the container's pack already has the
  // outer ones. If that pack ends at level 1, the asset becomes level 2.
  return reference_pack::appendLevel(container, highest + 1, levels_.back()) &&
         reference_pack::write(container, stream);
}

HRESULT CAssetObj::SaveToStreamUnderRecord(IUnknown* record, IDataStream* stream) {
  return toResult(saveUnder(reference_pack::readFromRecord(record), stream));
}

HRESULT CAssetObj::SaveToStreamUnder(IAsset* container, IDataStream* stream) {
  if (!container) return SaveToStream(stream);
  // The stream serves twice: the container saves its reference there, which is read back and then
  // written again with the new level.
  return toResult(SUCCEEDED(container->SaveToStream(stream)) && saveUnder(reference_pack::read(stream), stream));
}
