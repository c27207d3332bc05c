// Questions about the fields of all members together.
#include "access/access_error.h"
#include "access/collections/super_collection_local.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"

namespace {

constexpr int32_t kCategoriesNameString = 46;
/// Fields whose values mean this cannot be sorted, though they have an index.
constexpr int32_t kUnsortableInterpretation = 7;

// The Categories field is ruled out whatever its entries say. The entry count has to equal the
// number of catalogs, so a field that one catalog lacks fails too: with 3 catalogs and 2 entries
// the answer is false even if both entries have the bit.
bool allEntriesHave(const CSuperLayout::MasterField& field, int32_t indexBit, int32_t catalogCount) {
  return field.uid() != CSuperLayout::m_fidCategories && std::ssize(field.entries) == catalogCount &&
         std::ranges::all_of(field.entries, [&](const tSuperFieldEntry& entry) { return entry.indexKind & indexBit; });
}

}  // namespace

// The name is only tried when the UID is not known, and an empty name matches nothing. A missing
// field is no failure: the answer is in has, the result is S_OK either way.
HRESULT CSuperCollectionLocal::hasMasterField(const GUID& fieldUID, const CXString* name, bool* has) {
  if (has) *has = layout_.getMasterFieldEntry(fieldUID) || (name && !name->isEmpty() && layout_.hasFieldEntry(*name));
  return S_OK;
}

// For an unknown field the result alone tells so, and type keeps the value the caller gave it. The
// other getters by UID here that return toResult work the same way.
HRESULT CSuperCollectionLocal::getBasicFieldType(const GUID& fieldUID, int32_t* type) {
  const auto field = layout_.getMasterFieldEntry(fieldUID);
  if (field && type) *type = static_cast<int32_t>(field->type.type);
  return toResult(field.has_value());
}

// The catalogs are counted anew at each call, since a field that was indexed everywhere stops
// being so when a catalog without it joins.
HRESULT CSuperCollectionLocal::isIndexedEverywhere(const GUID& fieldUID, int32_t indexBit, bool* indexed) {
  const auto field = layout_.getMasterFieldEntry(fieldUID);
  int32_t catalogs = 0;
  countCatalogs(&catalogs);
  if (field && indexed) *indexed = allEntriesHave(*field, indexBit, catalogs);
  return toResult(field.has_value());
}

HRESULT CSuperCollectionLocal::getSortIndexed(const GUID& fieldUID, bool* indexed) {
  return isIndexedEverywhere(fieldUID, index_bits::kWholeValue, indexed);
}

HRESULT CSuperCollectionLocal::getSortIndexed2(const GUID& fieldUID, bool* indexed) {
  return isIndexedEverywhere(fieldUID, index_bits::kSuffixes, indexed);
}

HRESULT CSuperCollectionLocal::moveMasterField(const GUID& fieldUID, const GUID& targetUID) {
  return toResult(layout_.moveMasterFieldEntry(fieldUID, targetUID));
}

HRESULT CSuperCollectionLocal::countMasterFields(int32_t* count) {
  if (count) *count = layout_.countMasterFields();
  return S_OK;
}

HRESULT CSuperCollectionLocal::getIndMasterField(int32_t index, GUID* fieldUID) {
  const auto field = layout_.getIndMasterFieldEntry(index);
  if (field && fieldUID) *fieldUID = field->uid();
  return toResult(field.has_value());
}

// Gives the short ID from the first entry only; the entries of other catalogs are not compared
// with it. Calling front() relies on a master field having at least one entry.
HRESULT CSuperCollectionLocal::getMasterFieldProperty(const GUID& fieldUID, int32_t* value) {
  const auto field = layout_.getMasterFieldEntry(fieldUID);
  if (field && value) *value = field->entries.front().shortID;
  return toResult(field.has_value());
}

// ---- Names and definitions

CXString CSuperCollectionLocal::nameOf(const CSuperLayout::MasterField& field, uint8_t language) const {
  // The name kept in the layout is the one in the module's default language, which is also what
  // fieldRefresher reads, so no catalog has to be asked for it.
  if (language == oiuGetModuleDefaultLanguage()) return field.name;
  CXString name;
  // A failed lookup below is no error for the caller, as the name in the default language takes
  // its place.
  const ErrorSilencer silence;
  // The name of the Categories field comes from this module's string resources, not from a
  // member's layout.
  if (field.uid() == CSuperLayout::m_fidCategories) {
    name.loadRsrc(GetModuleRsrcFile(FOLIONIX_MODULE), kCategoriesNameString, language);
  } else if (const auto layout = layoutOf(field.entries.front().catalogID)) {
    layout->getFieldName(field.uid(), language, &name, nullptr);
  }
  return name.isEmpty() ? field.name : name;
}

HRESULT CSuperCollectionLocal::getFieldName(const GUID& fieldUID, CXString* name, bool* found) {
  return getFieldNameForLanguage(fieldUID, oiuGetModuleDefaultLanguage(), name, found);
}

// An unknown field and one with an empty name both give found = false with S_OK. An unknown field
// leaves name untouched, so callers have to look at found before they use it.
HRESULT CSuperCollectionLocal::getFieldNameForLanguage(const GUID& fieldUID, uint8_t language, CXString* name,
                                                       bool* found) {
  const auto field = layout_.getMasterFieldEntry(fieldUID);
  const CXString text = field ? nameOf(*field, language) : CXString();
  if (field && name) *name = text;
  if (found) *found = !text.isEmpty();
  return S_OK;
}

// Asks the catalog of each entry for the field's properties and gives up at the first one that
// can't be read. It sets inAllCatalogs itself but can only clear sortIndexed, so the caller must
// have set that before.
bool CSuperCollectionLocal::readFieldProperties(const CSuperLayout::MasterField& field,
                                                CSuperLayoutFieldData& data) const {
  data.inAllCatalogs = true;
  for (const tSuperFieldEntry& entry : field.entries) {
    const auto member = findMember(entry.catalogID);
    const auto layout = member && member->checkAccessible() ? member->layout() : nullptr;
    bool exists = false;
    CInterfacePtr<IPack> properties;
    if (!layout || FAILED(layout->hasField(entry.fieldUID, &exists))) return false;
    if (exists && FAILED(layout->getFieldPack(entry.fieldUID, properties.out()))) return false;

    // Without a flags property the flags count as 0, which lacks kAllCatalogsFlag, so one such
    // entry is enough to clear inAllCatalogs.
    const int32_t flags = packs::find<int32_t>(properties, field_property::kFlags).value_or(0);
    if (!(flags & CSuperLayoutFieldData::kAllCatalogsFlag)) data.inAllCatalogs = false;
    // An absent interpretation is an empty optional, which equals no number, so it leaves
    // sortIndexed as it was.
    if (packs::find<int32_t>(properties, field_property::kValueInterpretation) == kUnsortableInterpretation) {
      data.sortIndexed = false;
    }
  }
  return true;
}

HRESULT CSuperCollectionLocal::getFieldDefinitions(std::vector<CSuperLayoutFieldData>* fields) {
  return getFieldDefinitionsForLanguage(oiuGetModuleDefaultLanguage(), fields);
}

HRESULT CSuperCollectionLocal::getFieldDefinitionsForLanguage(uint8_t language,
                                                              std::vector<CSuperLayoutFieldData>* fields) {
  if (!fields) return fail(AccessError::kNullResult);
  int32_t catalogs = 0;
  countCatalogs(&catalogs);

  // The list is built aside and moved to the caller only when complete, so a member that can't be
  // read leaves the caller's vector as it was.
  std::vector<CSuperLayoutFieldData> definitions;
  for (const auto& field : layout_.getMasterFields()) {
    CSuperLayoutFieldData& data = definitions.emplace_back();
    data.name = nameOf(field, language);
    // The entry has been added by now and stays in the list with its empty name, without UID or
    // properties. Callers that go through the list have to expect that.
    if (data.name.isEmpty()) continue;
    data.fieldUID = field.uid();
    // This has to come before readFieldProperties, which withdraws the flag for fields that have
    // an index but can't be sorted by it.
    data.sortIndexed = allEntriesHave(field, index_bits::kWholeValue, catalogs);
    if (!readFieldProperties(field, data)) return E_FAIL;
  }
  *fields = std::move(definitions);
  return S_OK;
}

// The returned function holds a plain pointer to this collection and must not outlive it. It
// returns true only if both the name and the index kind could be read; the name is fetched first
// and may be new even when the result is false.
CSuperLayout::Refresh CSuperCollectionLocal::fieldRefresher() const {
  return [this](tSuperFieldEntry& entry, CXString& name) {
    const ErrorSilencer silence;
    const auto layout = layoutOf(entry.catalogID);
    return layout && SUCCEEDED(layout->getFieldName(entry.fieldUID, oiuGetModuleDefaultLanguage(), &name, nullptr)) &&
           SUCCEEDED(layout->getIndexKind(entry.fieldUID, &entry.indexKind));
  };
}
