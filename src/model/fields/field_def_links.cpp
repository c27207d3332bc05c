/*
 * Keeps a field's links as lists of records inside its options pack and works out which module
 * fields feed it. Reading goes through `links`, which joins the field's own list and the migrated
 * one into a vector. Editing takes another path: `assureCustomLinks` gives a copy of the own list,
 * the copy is changed, and `storeCustomLinks` puts it back into the cached options, where it waits
 * for `Save`. A step that fails in between leaves the cached list as it was. Matching by GUID or
 * name adds to the explicit links.
 */
#include <algorithm>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "model/fields/field_def.h"
#include "model/fields/field_options.h"
#include "model/fields/module_fields.h"

namespace {

using namespace field_option;

// Adds the links of one list to the end of `links`; an absent list adds none and is no failure.
// After a failure `links` may hold part of the list, so the caller has to discard it.
bool appendLinks(IPack* options, FourCC listKey, std::vector<FieldLink>* links) {
  if (!packs::has(options, listKey)) return true;
  const auto list = packs::getPack(options, listKey);
  if (!list) return false;
  for (int32_t index = 0, count = packs::count(list); index < count; ++index) {
    CInterfacePtr<IPack> record;
    FieldLink link;
    if (FAILED(list->listGetPack(index, record.out())) ||
        !packs::read(record, kLinkModule, &link.module, kLinkField, &link.moduleField) ||
        !packs::readIfPresent(record, kLinkText, &link.text)) {
      return false;
    }
    // The field's own links are always active. A migrated one is inactive only if it stores 0:
    // without the key, `find` gives an empty optional, which differs from 0 and so counts as
    // active.
    link.active = listKey == kLinks || packs::find<int32_t>(record, kLinkActive) != 0;
    links->push_back(std::move(link));
  }
  return true;
}

std::optional<CXString> nameOf(IFieldSupport* moduleFields, const GUID& field) {
  CXString name;
  bool found = false;
  if (FAILED(moduleFields->GetFieldName(field, uiuGetModuleDefaultLanguage(), &found, &name)) || !found) {
    return std::nullopt;
  }
  return name;
}

// Two missing or empty names do not match, or every unnamed module field would feed every unnamed
// field. Case is ignored, so "SHOOT" matches "Shoot".
bool isSameName(const std::optional<CXString>& a, const std::optional<CXString>& b) {
  return a && b && !a->isEmpty() && a->equals(*b, kCompareIgnoreCase);
}

}  // namespace

std::optional<std::vector<FieldLink>> CFieldDef::links() {
  if (!loadPack()) return std::nullopt;
  std::vector<FieldLink> all;
  // Migrated links count only beside a list of the field's own, even an empty one.
  if (!packs::has(cache_.options, kLinks)) return all;
  if (!appendLinks(cache_.options, kLinks, &all) || !appendLinks(cache_.options, kMigratedLinks, &all)) {
    return std::nullopt;
  }
  return all;
}

bool CFieldDef::CountLinks(int32_t* count) {
  const auto all = links();
  if (all) *count = static_cast<int32_t>(all->size());
  return all.has_value();
}

// The index runs over the joined list. With two own links and one migrated link, index 2 is the
// migrated one, which the editing methods cannot reach.
bool CFieldDef::GetIndLink(int32_t index, CLSID* module, GUID* moduleField, bool* active, CXString* text) {
  const auto all = links();
  if (!all) return false;
  if (index < 0 || index >= std::ssize(*all)) return fail(Error::kBadArgument);
  const FieldLink& link = (*all)[index];
  *module = link.module;
  *moduleField = link.moduleField;
  if (active) *active = link.active;
  if (text) *text = link.text;
  return true;
}

// False also when the links cannot be read.
bool CFieldDef::LinkExists(const CLSID& module, const GUID& moduleField) {
  const auto all = links();
  return all && std::ranges::any_of(*all, [&](const FieldLink& link) {
           return link.module == module && link.moduleField == moduleField;
         });
}

/// A copy of the field's own links to edit, which is empty if it has none yet.
CInterfacePtr<IPack> CFieldDef::assureCustomLinks() {
  if (!loadPack()) return nullptr;
  return packs::has(cache_.options, kLinks) ? packs::getPack(cache_.options, kLinks) : newListPack();
}

bool CFieldDef::AddLink(int32_t index, const CLSID& module, const GUID& moduleField) {
  // A link already present in either list, even an inactive migrated one, counts as success and is
  // not added twice.
  if (LinkExists(module, moduleField)) return true;
  const auto list = assureCustomLinks();
  const auto link = packs::record(kLinkModule, module, kLinkField, moduleField);
  // The index may come from `CountLinks`, which includes migrated links. With one own link and one
  // migrated link it gives 2, which is cut to 1, the end of the own list.
  return list && link && SUCCEEDED(list->listInsertPack(std::min(index, packs::count(list)), link)) &&
         storeCustomLinks(list);
}

bool CFieldDef::RemoveIndLink(int32_t index) {
  const auto list = assureCustomLinks();
  return list && SUCCEEDED(list->listDeleteItem(index)) && storeCustomLinks(list);
}

// `to` is a position in the list after the link has been taken out: moving 0 to 2 in A, B, C gives
// B, C, A. If the insertion fails, only the copy has lost the link.
bool CFieldDef::MoveIndLink(int32_t from, int32_t to) {
  const auto list = assureCustomLinks();
  CInterfacePtr<IPack> link;
  return list && SUCCEEDED(list->listGetPack(from, link.out())) && SUCCEEDED(list->listDeleteItem(from)) &&
         SUCCEEDED(list->listInsertPack(to, link)) && storeCustomLinks(list);
}

/// The stored name in the language in force, if the field can match by name.
std::optional<CXString> CFieldDef::nameForMatching() const {
  CXString name;
  // A draft has no stored name yet, and a pending rename does not count until it is saved.
  if (newlyCreated_ || isCategoriesField() || !layout_ ||
      FAILED(layout_->getFieldName(uid_, uiuGetModuleDefaultLanguage(), &name, nullptr))) {
    return std::nullopt;
  }
  return name;
}

bool CFieldDef::getAllMatchingFields(IFieldSupport* moduleFields, CListOf<GUID>& fields) {
  int32_t count = 0;
  if (!moduleFields || FAILED(moduleFields->GetFieldCount(&count))) return false;
  const auto ownName = nameForMatching();
  for (int32_t index = 0; index < count; ++index) {
    GUID field;
    if (FAILED(moduleFields->GetFieldUID(index, &field))) return false;
    // The GUID is compared first, so the module is asked for a name only when that can still
    // decide the match.
    if (field == uid_ || (ownName && isSameName(ownName, nameOf(moduleFields, field)))) fields.append(field);
  }
  return true;
}

bool CFieldDef::GetAllMatchingFieldsForModule(const CLSID& module, IFieldSupport* moduleFields, CListOf<GUID>& fields) {
  fields.removeAll();
  const auto all = links();
  if (!all) return false;

  // The field's own links still hold for a module that cannot list its fields.
  CListOf<GUID> matching;
  // A failure is ignored on purpose; whatever matched before it is still used.
  if (GetLinkToAllFields()) getAllMatchingFields(moduleFields, matching);
  for (const FieldLink& link : *all) {
    if (link.module != module) continue;
    if (link.active) {
      fields.append(link.moduleField);
    } else {
      // An inactive link takes its field out of the automatic matches, but not out of the explicit
      // links in `fields`.
      matching.removeItem(link.moduleField);
    }
  }
  // Matches follow the explicit links, and one that is already linked is not listed again.
  for (const GUID& field : matching) {
    if (!fields.contains(field)) fields.append(field);
  }
  return true;
}

bool CFieldDef::AddAllMatchingModuleFields(const CXString* name) {
  CModuleFields directory;
  directory.setWanted(true, true, true);
  if (!directory.bind(env_, catalog_, table_) || !directory.fill()) return false;

  const auto givenName = name ? std::optional(*name) : std::nullopt;
  const auto ownName = nameForMatching();
  for (int32_t position = 0, count = directory.count(); position < count; ++position) {
    CLSID module;
    GUID field;
    if (!directory.getIndField(position, &module, &field)) return false;
    CXString fieldName;
    const bool matches = field == uid_ || (directory.getFieldName(field, module, &fieldName) &&
                                           (isSameName(fieldName, givenName) || isSameName(fieldName, ownName)));
    // The largest index makes `AddLink` append, and fields already linked are passed over. When
    // one addition fails, the links added before it stay in the object.
    if (matches && !AddLink(INT32_MAX, module, field)) return false;
  }
  return true;
}
