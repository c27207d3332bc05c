#include "access/users/named_string_id_list.h"

#include <unordered_set>

#include "base/values/pack_access.h"

namespace {

constexpr FourCC kNames = "PStr"_fcc;
constexpr FourCC kCatalogs = "CLst"_fcc;
constexpr FourCC kGlobalIDs = "CKey"_fcc;
constexpr FourCC kCatalogName = "CNam"_fcc;
constexpr FourCC kCatalogIDs = "CIDs"_fcc;

constexpr FourCC kCachedNames = "Name"_fcc;
constexpr FourCC kCachedGlobalIDs = "Glob"_fcc;
constexpr FourCC kCachedCatalogs = "Cata"_fcc;
constexpr FourCC kCachedCatalogIDs = "CObj"_fcc;

bool holds(const CNamedStringIDList::IDs& ids, int32_t id) { return std::ranges::find(ids, id) != ids.end(); }

bool readNames(IPack* names, CNamedStringIDList* list) {
  for (int32_t index = 0, count = packs::count(names); index < count; ++index) {
    FourCC id = 0;
    CXString name;
    if (FAILED(names->recGetKeyAt(index, &id)) || !packs::read(names, id, &name)) return false;
    list->putName(name, static_cast<int32_t>(id));
  }
  return true;
}

bool readCatalogs(IPack* pack, FourCC idsKey, CNamedStringIDList* list) {
  const auto catalogs = packs::listPacks(pack);
  return catalogs && std::ranges::all_of(*catalogs, [&](IPack* catalog) {
           CXString name;
           CNamedStringIDList::IDs ids;
           if (!packs::read(catalog, kCatalogName, &name) || !packs::readIfPresent(catalog, idsKey, &ids)) return false;
           list->setCatalogList(&name, std::move(ids));
           return true;
         });
}

}  // namespace

void CNamedStringIDList::clear() { *this = {}; }

CNamedStringIDList CNamedStringIDList::foldedIntoCatalogs() const {
  CNamedStringIDList copy;
  copy.merge(*this);
  return copy;
}

const CNamedStringIDList::IDs& CNamedStringIDList::idsOf(const CXString* catalog) const {
  static const IDs kNone;
  if (!catalog) return global_;
  const auto found = catalogs_.find(*catalog);
  return found == catalogs_.end() ? kNone : found->second;
}

void CNamedStringIDList::addNameToList(const CXString& name, int32_t id, IDs& ids) {
  const int32_t known = names_.try_emplace(name, id).first->second;
  if (!holds(ids, known)) ids.push_back(known);
}

void CNamedStringIDList::addName(const CXString& name, int32_t id, const CXString* catalog) {
  addNameToList(name, id, catalog ? catalogs_[*catalog] : global_);
}

void CNamedStringIDList::copyNames(const CNamedStringIDList& source, const IDs& granted, IDs& ids) {
  if (granted.empty()) return;
  const std::unordered_set<int32_t> wanted(granted.begin(), granted.end());
  for (const auto& [name, id] : source.names_) {
    if (wanted.contains(id)) addNameToList(name, id, ids);
  }
}

void CNamedStringIDList::merge(const CNamedStringIDList& source) {
  for (const auto& [catalog, granted] : source.catalogs_) {
    IDs& ids = catalogs_[catalog];
    copyNames(source, granted, ids);
    copyNames(source, source.global_, ids);
  }
}

void CNamedStringIDList::mergeGlobal(const CNamedStringIDList& source) { copyNames(source, source.global_, global_); }

std::optional<int32_t> CNamedStringIDList::findName(const CXString& name, const CXString* catalog) const {
  const auto found = names_.find(name);
  return found != names_.end() && holds(idsOf(catalog), found->second) ? std::optional(found->second) : std::nullopt;
}

// ---- Packs

bool CNamedStringIDList::readFromPack(IPack* pack) {
  const auto names = packs::getPack(pack, kNames);
  const auto catalogs = names && readNames(names, this) ? packs::getPack(pack, kCatalogs) : nullptr;
  return catalogs && readCatalogs(catalogs, kCatalogIDs, this) && packs::read(pack, kGlobalIDs, &global_);
}

CInterfacePtr<IPack> CNamedStringIDList::toPack() const {
  const auto names = newRecordPack();
  for (const auto& [name, id] : names_) {
    if (!names || !packs::put(names, static_cast<FourCC>(id), name)) return nullptr;
  }
  const auto catalogs = newListPack();
  for (const auto& [name, ids] : catalogs_) {
    const auto catalog = packs::record(kCatalogName, name, kCatalogIDs, std::span<const int32_t>(ids));
    if (!catalog || !catalogs || FAILED(catalogs->listAppendPack(catalog))) return nullptr;
  }
  return packs::record(kNames, names, kCatalogs, catalogs, kGlobalIDs, std::span<const int32_t>(global_));
}

bool CNamedStringIDList::readFromCachedPack(IPack* pack) {
  const auto names = packs::getPack(pack, kCachedNames);
  global_.clear();
  if (!names || !readNames(names, this) || !packs::readIfPresent(pack, kCachedGlobalIDs, &global_)) return false;
  if (!packs::has(pack, kCachedCatalogs)) return true;
  const auto catalogs = packs::getPack(pack, kCachedCatalogs);
  return catalogs && readCatalogs(catalogs, kCachedCatalogIDs, this);
}
