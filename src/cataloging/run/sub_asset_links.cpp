/*
 * Reads, extends and removes the containment links between the record of a container and the
 * records of what lies inside it, and rewrites the asset references that say where an inner asset
 * is. A reference is a list of items with levels; the highest level is the asset itself, lower
 * ones are its containers. Edits of links go through editLinks, which saves a record only when its
 * links have changed. Walks start in recordsBelow, which trusts a link only if the inner record
 * names its container in turn. Steps that remove links or replace references must first collect
 * what they need from the old ones.
 */
#include "cataloging/run/sub_asset_links.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/pack/upk.h"
#include "base/values/pack_access.h"
#include "interfaces/fields/built_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_saving.h"
#include "operations/saving/related_records.h"
#include "services/values/asset_xref_field.h"

namespace cataloging {
namespace {

using record_field_uid::kAssetRef;
using record_field_uid::kRelatedMasterAssets;
using record_field_uid::kRelatedSubAssets;

constexpr FourCC kLevelKey = "Levl"_fcc;

// Distinguishes a field without a value, which gives empty links, from one whose bytes can't be
// read, which gives nullopt.
std::optional<CAssetXRefField> readLinks(IAssetTag* record, const GUID& field) {
  const auto values = queryInterface<IAssetInformation>(record);
  CAssetXRefField links;
  if (!hasValue(values, field)) return links;
  const auto bytes = readBinaryValue(values, field);
  if (!bytes || !links.setData(*bytes)) return std::nullopt;
  return links;
}

/// Saves the record when `edit` has changed the links. A catalog without the field is left alone.
template <class Edit>
bool editLinks(CAppEnv* env, IAssetTag* record, const GUID& field, const Edit& edit) {
  // A field that isn't wanted counts as success, so callers that chain several edits carry on.
  return !wants(queryInterface<IAssetInformation>(record), field) ||
         editRelations(env, record, field, tWriteMetaMode::kMayAsk, false, edit);
}

/// The records of this catalog that are linked by containment.
std::set<int32_t> containedIn(const CAssetXRefField& links) {
  std::set<int32_t> ids;
  links.enumerateXRefAssets([&](const CXString&, const CAssetXRefField::Reference& link) {
    // Links with another relation, a location or a negative ID don't count as containment in this
    // catalog and stay out of every walk.
    if (link.relation == kContainmentRelation && link.location.empty() && link.recordID >= 0) ids.insert(link.recordID);
    return true;
  });
  return ids;
}

// Treats an unreadable field like an empty one, so a walk passes over it instead of failing.
std::set<int32_t> linkedRecords(IAssetTag* record, const GUID& field) {
  return containedIn(readLinks(record, field).value_or(CAssetXRefField()));
}

struct ReferenceItem {
  CInterfacePtr<IPack> pack;
  int32_t level;
};

// Empty bytes are a valid reference without items. Bytes that can't be parsed, or a single item
// without a level, make the whole reference nullopt, so nobody works with half a path.
std::optional<std::vector<ReferenceItem>> readReference(std::span<const uint8_t> bytes) {
  std::vector<ReferenceItem> items;
  if (bytes.empty()) return items;
  const Pack native = Pack::fromBytes(bytes);
  const auto list = native ? packs::listPacks(newPack(native.bytes())) : std::nullopt;
  if (!list) return std::nullopt;
  for (const auto& item : *list) {
    const auto level = packs::get<int32_t>(item, kLevelKey);
    if (!level) return std::nullopt;
    items.push_back({item, *level});
  }
  return items;
}

std::optional<std::vector<ReferenceItem>> readReference(IAssetTag* record) {
  const auto bytes = readBinaryValue(queryInterface<IAssetInformation>(record), kAssetRef);
  return bytes ? readReference(*bytes) : std::nullopt;
}

// An empty reference and one with only level 0 both have depth 0.
int32_t depthOf(std::span<const ReferenceItem> items) {
  return items.empty() ? 0 : std::ranges::max(items, {}, &ReferenceItem::level).level;
}

/// The container's items, then those of `inner` that lay below its old reference; in stored byte order.
std::optional<std::vector<uint8_t>> mergeReferences(std::span<const ReferenceItem> container,
                                                    std::span<const ReferenceItem> inner, int32_t oldDepth) {
  const auto list = newListPack();
  for (const ReferenceItem& item : container) {
    if (FAILED(list->listAppendPack(item.pack))) return std::nullopt;
  }
  // Items up to oldDepth describe the former container and give way to the new one's. With
  // oldDepth 1 and a new container of depth 0, an inner item of level 2 gets 2 - 1 + 0 = 1. The
  // new level is put into the item's own pack, while the level read earlier keeps its old value,
  // so `inner` must be read afresh for each merge.
  for (const auto& [pack, level] : inner) {
    if (level <= oldDepth) continue;
    if (!packs::put(pack, kLevelKey, level - oldDepth + depthOf(container)) || FAILED(list->listAppendPack(pack))) {
      return std::nullopt;
    }
  }
  // Comes after the last item has been appended, so that the swap covers the whole list.
  if (FAILED(list->swapByteOrder(true))) return std::nullopt;
  return packs::bytes(list);
}

}  // namespace

bool addContainmentLinks(CAppEnv* env, IAssetTag* record, const GUID& field, const NewLinks& links) {
  return editLinks(env, record, field, [&](CAssetXRefField& all) {
    std::set<int32_t> known = containedIn(all);
    const size_t before = known.size();
    // `known` grows with the loop, so an ID that occurs twice in `links` is appended once.
    // Comparing sizes then tells editLinks whether there is anything to save.
    for (const auto& [id, name] : links) {
      if (known.insert(id).second) all.appendAssetXRefThisCatalog(name, id, kContainmentRelation);
    }
    return known.size() != before;
  });
}

bool addContainmentLink(CAppEnv* env, IAssetTag* record, const GUID& field, IAssetTag* other,
                        IAssetAccess* otherAsset) {
  return editLinks(env, record, field, [&](CAssetXRefField& links) {
    const bool isNew = !links.findAssetXRef({}, idOf(other));
    // An asset whose name can't be had is still linked, with an empty name.
    const CXString name = getAssetName(otherAsset).value_or(CXString());
    if (isNew) links.appendAssetXRefThisCatalog(name, idOf(other), kContainmentRelation);
    return isNew;
  });
}

// Drops the innermost items and packs the rest again: of levels 0, 1 and 2, it keeps 0 and 1.
// Depth 0 has no container around it, and an unreadable reference is treated the same way.
std::optional<std::vector<uint8_t>> containerReference(std::span<const uint8_t> reference) {
  auto items = readReference(reference);
  const int32_t depth = items ? depthOf(*items) : 0;
  if (depth == 0) return std::nullopt;
  std::erase_if(*items, [&](const ReferenceItem& item) { return item.level == depth; });
  return mergeReferences(*items, {}, 0);
}

std::optional<std::vector<uint8_t>> referenceInFile(std::span<const uint8_t> reference, std::span<const uint8_t> file,
                                                    int32_t formerDepth) {
  const auto items = readReference(reference);
  const auto outermost = readReference(file);
  return items && outermost ? mergeReferences(*outermost, *items, formerDepth) : std::nullopt;
}

std::optional<int32_t> referenceDepth(IAssetTag* record) {
  const auto items = readReference(record);
  if (!items) return std::nullopt;
  return depthOf(*items);
}

// A link may lead to a deleted record, which is no error here, so the failed fetch is kept quiet
// and callers check for null.
CInterfacePtr<IAssetTag> SubAssetLinks::find(int32_t recordID) const {
  const ErrorSilencer quiet;
  return fetch_(recordID);
}

std::set<int32_t> SubAssetLinks::recordsBelow(IAssetTag* record) const {
  std::set<int32_t> below;
  std::vector<CInterfacePtr<IAssetTag>> pending{record};
  while (!pending.empty()) {
    // The ID and the links have to be read before pop_back, which gives up the stack's hold on the
    // record.
    const int32_t container = idOf(pending.back());
    const auto ids = linkedRecords(pending.back(), kRelatedSubAssets);
    pending.pop_back();
    for (const int32_t id : ids) {
      // Ends circles: neither the starting record nor one already found is entered again. A record
      // that is refused below because it doesn't name this container isn't noted, so it can still
      // be found through another.
      if (id == idOf(record) || below.contains(id)) continue;
      auto inner = find(id);
      if (!inner || !namesContainer(inner, container)) continue;
      below.insert(id);
      pending.push_back(std::move(inner));
    }
  }
  return below;
}

std::vector<CInterfacePtr<IAssetTag>> SubAssetLinks::fetchBelow(IAssetTag* record) const {
  std::vector<CInterfacePtr<IAssetTag>> below;
  for (const int32_t id : recordsBelow(record)) {
    if (auto inner = find(id)) below.push_back(std::move(inner));
  }
  return below;
}

std::set<int32_t> SubAssetLinks::recordsBeside(IAssetTag* record) const {
  // The record's own ID goes in first, so it is in the result even if none of its masters can be
  // fetched.
  std::set<int32_t> beside{idOf(record)};
  for (const int32_t master : linkedRecords(record, kRelatedMasterAssets)) {
    const auto container = find(master);
    if (container) beside.merge(linkedRecords(container, kRelatedSubAssets));
  }
  return beside;
}

// Looks at direct links only. With links to 4, 5 and 6 and 4 and 6 still present, 5 is left, and
// it counts as gone only if its record exists and still names this one as its container.
std::vector<CInterfacePtr<IAssetTag>> SubAssetLinks::recordsOfGone(IAssetTag* record, const NewLinks& present) const {
  std::set<int32_t> ids = linkedRecords(record, kRelatedSubAssets);
  for (const auto& [id, name] : present) ids.erase(id);
  std::vector<CInterfacePtr<IAssetTag>> gone;
  for (const int32_t id : ids) {
    auto inner = find(id);
    if (inner && namesContainer(inner, idOf(record))) gone.push_back(std::move(inner));
  }
  return gone;
}

// The record must already hold its new reference, since that is read from it here, while oldDepth
// has to be taken before the change. Inner records with an unreadable reference are skipped, but a
// failed write or save ends the loop with false, and those saved until then keep their new
// reference.
bool SubAssetLinks::updateXRefFields(IAssetTag* record, int32_t oldDepth) const {
  const auto container = readReference(record);
  return container && std::ranges::all_of(recordsBelow(record), [&](int32_t id) {
           const auto inner = find(id);
           const auto items = inner ? readReference(inner) : std::nullopt;
           const auto merged = items ? mergeReferences(*container, *items, oldDepth) : std::nullopt;
           return !merged ||
                  (SUCCEEDED(queryInterface<IAssetInformation>(inner.get())
                                 ->setBinary(kAssetRef, merged->data(), static_cast<uint32_t>(merged->size()))) &&
                   duSaveAssetTag(env_, inner, tWriteMetaMode::kMayAsk, false));
         });
}

bool SubAssetLinks::removeLinks(IAssetTag* record, const GUID& field, const std::set<int32_t>& ids) const {
  return editLinks(env_, record, field, [&](CAssetXRefField& links) {
    bool changed = false;
    // The compound assignment evaluates each removal even after one has succeeded; a
    // short-circuiting || would stop at the first.
    for (const int32_t id : ids) changed |= links.removeAssetXRefThisCatalog(id);
    return changed;
  });
}

// Clears the masters' side first and the record's own side last. If a master can't be saved, the
// record still lists its masters, so the call can be repeated.
bool SubAssetLinks::detachFromMasters(IAssetTag* record) const {
  const auto masters = linkedRecords(record, kRelatedMasterAssets);
  for (const int32_t id : masters) {
    const auto master = find(id);
    if (master && !removeLinks(master, kRelatedSubAssets, {idOf(record)})) return false;
  }
  return removeLinks(record, kRelatedMasterAssets, masters);
}

bool SubAssetLinks::unlink(IAssetTag* record, const std::set<int32_t>& gone) const {
  // Must be collected before any link is removed: the walk follows these same links, and records
  // under the gone ones would be out of reach afterwards.
  const auto below = recordsBelow(record);
  return removeLinks(record, kRelatedSubAssets, gone) && std::ranges::all_of(below, [&](int32_t id) {
           const auto inner = find(id);
           return !inner || removeLinks(inner, kRelatedSubAssets, gone);
         });
}

}  // namespace cataloging
