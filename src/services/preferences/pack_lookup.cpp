/*
 * Walks lists and reads items of option packs with errors silenced. itemAt holds the rules for an
 * index, and both loops, in items and in findSetInList, rely on it and on countOf.
 */
#include "services/preferences/pack_lookup.h"

#include "services/pack/ref_pack.h"

namespace prefs {

bool readID(IPack* pack, FourCC key, GUID* id) {
  const auto parsed = GUID::parse(text(pack, key).toUtf8());
  if (parsed) *id = *parsed;
  return parsed.has_value();
}

PackPtr ensureList(IPack* pack, FourCC key) {
  if (!pack) return nullptr;
  // An entry that is there but is no pack is not overwritten; child then returns null.
  if (!packs::has(pack, key) && !packs::put(pack, key, rpkNewList().get())) return nullptr;
  return child(pack, key);
}

int32_t countOf(IPack* list) {
  const ErrorSilencer silence;
  return packs::count(list);
}

PackPtr itemAt(IPack* list, int32_t index) {
  const ErrorSilencer silence;
  PackPtr item;
  return list && index >= 0 && SUCCEEDED(list->listGetPack(index, item.out())) ? item : nullptr;
}

std::vector<PackPtr> items(IPack* list) {
  std::vector<PackPtr> all;
  for (int32_t index = 0, count = countOf(list); index < count; ++index) {
    PackPtr item = itemAt(list, index);
    if (!item) break;
    all.push_back(std::move(item));
  }
  return all;
}

}  // namespace prefs

FoundSet findSetInList(IPack* list, FourCC key, const CXString& name, tStringComparisonMode mode) {
  // Without this, an empty name would match the first record that lacks `key`, since its text
  // reads as empty.
  if (name.isEmpty()) return {};
  for (int32_t index = 0, count = prefs::countOf(list); index < count; ++index) {
    auto item = prefs::itemAt(list, index);
    // An item that is no pack has no text, so the search goes on past it.
    if (prefs::text(item, key).equals(name, mode)) return {std::move(item), index};
  }
  return {};
}
