#include "services/users/cached_properties.h"

#include "base/values/pack_access.h"

namespace {

constexpr FourCC kNames = "Name"_fcc;
constexpr FourCC kGlobal = "Glob"_fcc;
constexpr FourCC kCatalogs = "Cata"_fcc;
constexpr FourCC kCatalogName = "CNam"_fcc;
constexpr FourCC kCatalogObjects = "CObj"_fcc;

constexpr int32_t kNoID = 0;

bool holds(const CCachedProperties::IDs& ids, int32_t id) { return std::ranges::find(ids, id) != ids.end(); }

bool readNames(IPack* names, CCachedProperties* properties) {
  for (int32_t index = 0, count = packs::count(names); index < count; ++index) {
    FourCC id = 0;
    CXString name;
    if (FAILED(names->recGetKeyAt(index, &id)) || !packs::read(names, id, &name)) return false;
    properties->putName(name, static_cast<int32_t>(id));
  }
  return true;
}

bool readCatalogs(IPack* list, CCachedProperties* properties) {
  const auto catalogs = list ? packs::listPacks(list) : std::nullopt;
  return catalogs && std::ranges::all_of(*catalogs, [&](IPack* catalog) {
           CXString name;
           CCachedProperties::IDs ids;
           if (!packs::read(catalog, kCatalogName, &name) ||
               !CCachedProperties::readObjectIDArray(catalog, kCatalogObjects, &ids))
             return false;
           properties->setObjectIDs(std::move(ids), &name);
           return true;
         });
}

bool putCatalogs(IPack* pack, const CCachedProperties::CatalogMap& catalogs) {
  const auto list = newListPack();
  for (const auto& [name, ids] : catalogs) {
    const auto catalog = packs::record(kCatalogName, name, kCatalogObjects, std::span<const int32_t>(ids));
    if (!catalog || FAILED(list->listAppendPack(catalog))) return false;
  }
  return packs::put(pack, kCatalogs, list);
}

/// Takes the text up to the first tab out of `rest`. Without a tab, all of it is the part and also stays.
bool splitAtTab(CXString* rest, CXString* part) {
  const int32_t tab = rest->indexOf(u'\t');
  if (part) *part = tab == CXString::kNotFound ? *rest : rest->substring(0, tab);
  *rest = rest->substring(tab + 1);
  return tab != CXString::kNotFound;
}

}  // namespace

void CCachedProperties::setObjectIDs(IDs ids, const CXString* catalog) {
  (catalog ? catalogs_[*catalog] : global_) = std::move(ids);
}

void CCachedProperties::removeObjectNames(const CXString& name, const CXString* catalog) {
  const auto found = names_.find(name);
  if (found == names_.end() || (catalog && !catalogs_.contains(*catalog))) return;
  std::erase(catalog ? catalogs_[*catalog] : global_, found->second);
}

const CCachedProperties::IDs& CCachedProperties::idsOf(const CXString* catalog) const {
  static const IDs kNone;
  if (!catalog) return global_;
  const auto found = catalogs_.find(*catalog);
  return found == catalogs_.end() ? kNone : found->second;
}

bool CCachedProperties::containsObjectName(const CXString& name, const CXString* catalog, bool anyCatalog) const {
  const auto found = names_.find(name);
  if (found == names_.end() || found->second == kNoID || (catalog && !catalogs_.contains(*catalog))) return false;
  const int32_t id = found->second;
  if (holds(global_, id)) return true;
  if (catalog) return holds(idsOf(catalog), id);
  return anyCatalog && std::ranges::any_of(catalogs_, [&](const auto& entry) { return holds(entry.second, id); });
}

bool CCachedProperties::getObjectNames(CListOf<CXString>* names, const CXString* catalog) const {
  names->removeAll();
  const IDs& ids = idsOf(catalog);
  for (const auto& [name, id] : names_) {
    if (id == kNoID) return false;
    if (holds(ids, id)) names->append(name);
  }
  return true;
}

bool CCachedProperties::readObjectIDArray(IPack* pack, FourCC key, IDs* ids) {
  ids->clear();
  return packs::readIfPresent(pack, key, ids);
}

bool CCachedProperties::readProperties(IPack* pack, CCachedProperties* properties) {
  const auto names = packs::findPack(pack, kNames);
  return names && readNames(names, properties) && readObjectIDArray(pack, kGlobal, &properties->global_) &&
         (!packs::has(pack, kCatalogs) || readCatalogs(packs::getPack(pack, kCatalogs), properties));
}

bool CCachedProperties::buildProperties(const NameMap& names, const IDs* global, const CatalogMap* catalogs,
                                        IPack** pack) {
  const auto byID = newRecordPack();
  for (const auto& [name, id] : names) {
    if (!packs::put(byID, static_cast<FourCC>(id), name)) return false;
  }
  const auto result = packs::record(kNames, byID);
  return result && (!global || global->empty() || packs::put(result, kGlobal, std::span<const int32_t>(*global))) &&
         (!catalogs || putCatalogs(result, *catalogs)) && SUCCEEDED(result.handOut(pack));
}

bool CCachedProperties::parseConversionString(const CXString& conversion, CXString* name, CXString* module,
                                              CXString* parameter) {
  CXString rest = conversion;
  splitAtTab(&rest, name);
  const bool complete = splitAtTab(&rest, module);
  if (parameter) *parameter = rest;
  return complete;
}
