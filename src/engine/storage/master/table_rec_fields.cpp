/*
 * Reads and edits the field list inside one table definition. The list may be stored in an earlier
 * form, a plain list, which the constructor converts in memory to records keyed by field ID; the
 * definition itself is not touched until something is stored. Edits copy a field's record, alter
 * the copy and put it back through storeField and storeFieldList, so an error thrown before that
 * leaves the definition as it was. Used field IDs are kept apart from the fields, so that the ID
 * of a removed field is not handed out again.
 */
#include "engine/storage/master/table_rec_fields.h"

#include <algorithm>

#include "base/values/pack_access.h"
#include "engine/storage/master/definition_keys.h"

using namespace storage;
using namespace definition_key;

namespace {

constexpr int32_t kFirstFieldID = "Gen0"_fcc;
constexpr int32_t kFieldIDCandidates = 100000;
constexpr uint8_t kDefaultLanguage = 0;

// An entry without a language counts as language 0, the default one.
uint8_t languageOf(PackView entry) { return static_cast<uint8_t>(entry.getLong(kLanguage).value_or(0)); }

// No value means that the language has no entry. An entry without text gives an empty name, which
// still counts as found.
std::optional<CXString> findExternalName(PackView names, uint8_t language) {
  for (const PackItem& entry : names) {
    if (languageOf(entry.value) == language) return entry.value.getString(kDisplayName).value_or(u"");
  }
  return std::nullopt;
}

void appendName(Pack& names, uint8_t language, const CXString& name) {
  Pack entry = Pack::record();
  check(entry.putLong(kLanguage, language) && entry.putString(kDisplayName, name.view()) && names.appendPack(entry));
}

/// The first name in any language also becomes the default one.
void storeExternalName(Pack& field, uint8_t language, const CXString& name) {
  // The list is rebuilt without the old entry of this language, so a language has one name at
  // most. On a field without names, storing "Prix" for language 3 gives entries for 3 and for 0,
  // both "Prix". A later name for language 3 leaves the entry for 0 alone.
  Pack names = Pack::list();
  for (const PackItem& entry : field.view()[kDisplayNames]) {
    if (languageOf(entry.value) != language) check(names.appendPack(entry.value));
  }
  appendName(names, language, name);
  if (!findExternalName(names, kDefaultLanguage)) appendName(names, kDefaultLanguage, name);
  check(field.putPack(kDisplayNames, names));
}

}  // namespace

CTableRecFields::CTableRecFields(TableDefinition& definition) : definition_(definition) { loadFieldList(); }

void CTableRecFields::loadFieldList() {
  const PackView stored = definition_.view()[kFields];
  if (!stored.isList()) return;
  converted_ = Pack::record();
  for (const PackItem& item : stored) {
    const std::optional<int32_t> field = item.value.getLong(kFieldID);
    // Without its ID a record of the earlier form could not be keyed, so the whole definition is
    // refused as inconsistent.
    require(field.has_value(), Fault::kInconsistent);
    check(converted_.putPack(*field, item.value));
  }
}

PackView CTableRecFields::fieldList() const { return converted_ ? converted_.view() : definition_.view()[kFields]; }

PackView CTableRecFields::fieldRecord(int32_t field) const {
  const PackView record = fieldList()[field];
  require(record.isRecord(), Fault::kNoSuchField);
  return record;
}

// The list must not be a view into the definition, because edit() and the change that follows end
// such views. The converted list is dropped afterwards; otherwise fieldList() would go on
// answering with the state before this change.
void CTableRecFields::storeFieldList(PackView list) {
  check(definition_.edit().putPack(kFields, list));
  converted_ = {};
}

// Adds the record, or replaces the one with the same ID, in a copy of the whole list. A definition
// without fields starts from an empty record.
void CTableRecFields::storeField(int32_t field, PackView record) {
  Pack list = copyOrRecord(fieldList());
  check(list.putPack(field, record));
  storeFieldList(list);
}

// Positions count from 0 in the order of the list. A negative position never meets 0 while
// counting down, so it ends in kBadArgument just as one past the end does.
int32_t CTableRecFields::getFieldAt(int32_t position) const {
  for (const PackItem& item : fieldList()) {
    if (position-- == 0) return static_cast<int32_t>(item.key);
  }
  throw StorageError(Fault::kBadArgument);
}

void CTableRecFields::getFieldInfo(int32_t field, CXString* name, tTypedString* type) const {
  const PackView record = fieldRecord(field);
  if (name) *name = record.getString(kInternalName).value_or(u"");
  // A caller that wants only the name gets it even when the record has no base type.
  if (!type) return;
  const std::optional<int32_t> baseType = record.getLong(kBaseType);
  require(baseType.has_value(), Fault::kInconsistent);
  *type = {static_cast<BaseType>(*baseType), {}};
  if (type->type == BaseType::kStringList) type->stringListTable = record.getString(kStringListTable).value_or(u"");
}

std::vector<int32_t> CTableRecFields::getFieldIDs() const {
  std::vector<int32_t> fields;
  for (const PackItem& item : fieldList()) {
    if (item.value.getLong(kBaseType) == static_cast<int32_t>(BaseType::kDate)) fields.push_back(item.key);
  }
  return fields;
}

FieldDescription CTableRecFields::getFieldDescription(int32_t field, uint8_t language) const {
  FieldDescription description;
  description.id = field;
  getFieldInfo(field, &description.internalName, &description.type);
  const std::optional<GUID> id = getFieldGUID(field);
  description.hasGUID = id.has_value();
  description.guid = id.value_or(GUID_NULL);
  description.properties = getFieldProperties(field);

  Pack names = Pack::record();
  for (const PackItem& entry : fieldRecord(field)[kDisplayNames]) {
    check(names.putString(languageOf(entry.value), entry.value.getString(kDisplayName).value_or(u"")));
  }
  // If language 3 is asked for and has no name, the description says language 0 and carries the
  // default name. With no names at all it also says 0, and the internal name is shown instead.
  description.language = names.view().has(language) ? language : kDefaultLanguage;
  const auto name = names.view().getString(description.language);
  description.displayName = name ? CXString(*name) : description.internalName;
  description.names = toPackObject(names);
  return description;
}

// Changes only what is given: an empty string or null properties leave the stored value alone. All
// parts go into one copy of the record, which is stored once at the end.
void CTableRecFields::setFieldDescription(int32_t field, const CXString& internalName, uint8_t language,
                                          const CXString& displayName, IPack* names, IPack* properties) {
  Pack record = Pack::copyOf(fieldRecord(field));
  if (!internalName.isEmpty()) check(record.putString(kInternalName, internalName.view()));
  const packs::LockedBytes givenNames(names);
  for (const PackItem& name : givenNames.view()) {
    storeExternalName(record, static_cast<uint8_t>(name.key), name.value.asString().value_or(u""));
  }
  // Comes after the loop, so this name wins over one for the same language in the given names.
  if (!displayName.isEmpty()) storeExternalName(record, language, displayName);
  if (properties) putPackObject(record, kFieldProperties, properties);
  storeField(field, record);
}

// Case is ignored, so with a field "price" present, "Price" becomes "Price 0". An empty name
// becomes "Field".
CXString CTableRecFields::makeUniqueFieldName(const CXString& wanted) const {
  return makeUniqueName(wanted, u"Field", [&](const CXString& candidate) {
    for (const PackItem& item : fieldList()) {
      if (candidate.equals(item.value.getString(kInternalName).value_or(u""), kCompareIgnoreCase)) return true;
    }
    return false;
  });
}

void CTableRecFields::addField(int32_t field, const CXString& name, const tTypedString& type) {
  require(!hasField(field), Fault::kFieldExists);
  Pack record = Pack::record();
  check(record.putLong(kFieldID, field) && record.putString(kInternalName, makeUniqueFieldName(name).view()) &&
        record.putLong(kBaseType, static_cast<int32_t>(type.type)));
  if (type.type == BaseType::kStringList) check(record.putString(kStringListTable, type.stringListTable.view()));
  storeField(field, record);
  // Recorded at once, so the ID stays taken even if the field is removed later.
  addUsedFieldIDs({&field, 1});
}

void CTableRecFields::removeField(int32_t field) {
  require(hasField(field), Fault::kNoSuchField);
  addUsedFieldIDs({&field, 1});  // a definition from before the used IDs were kept has none yet
  // Read only now, because the call above changes the definition and so ends any earlier view of
  // its fields.
  Pack list = Pack::copyOf(fieldList());
  check(list.remove(field));
  storeFieldList(list);
}

// A definition without a list of used IDs counts its present fields as the used ones.
std::vector<int32_t> CTableRecFields::getUsedFieldIDs() const {
  if (const PackView used = definition_.view()[kUsedFieldIDs]) return used.asArray<int32_t>();
  std::vector<int32_t> fields;
  for (const PackItem& item : fieldList()) fields.push_back(item.key);
  return fields;
}

// Adding 2 and 5 to 1 and 2 gives 1, 2, 5. The list is written even when nothing is new, which
// also stores it for a definition that had none, and marks the definition as changed.
void CTableRecFields::addUsedFieldIDs(std::span<const int32_t> fields) {
  std::vector<int32_t> used = getUsedFieldIDs();
  for (const int32_t field : fields) {
    if (std::ranges::find(used, field) == used.end()) used.push_back(field);
  }
  check(definition_.edit().putLongs(kUsedFieldIDs, used));
}

// Finds the lowest free ID of the range. If the first, second and fourth are used, it gives the
// third. Sorting the copy is what makes the binary search valid. Nothing is reserved: the same ID
// comes back until a field is added with it or it is listed as used. No value means that all
// 100000 candidates are taken.
std::optional<int32_t> CTableRecFields::newFieldID() const {
  std::vector<int32_t> used = getUsedFieldIDs();
  std::ranges::sort(used);
  for (int32_t field = kFirstFieldID; field < kFirstFieldID + kFieldIDCandidates; ++field) {
    if (!std::ranges::binary_search(used, field)) return field;
  }
  return std::nullopt;
}

void CTableRecFields::setExternalName(int32_t field, uint8_t language, const CXString& name) {
  Pack record = Pack::copyOf(fieldRecord(field));
  storeExternalName(record, language, name);
  storeField(field, record);
}

// When the language has no name, the default name is still written to the output but the answer is
// false. If that is missing too, the output is empty.
bool CTableRecFields::getExternalName(int32_t field, uint8_t language, CXString* name) const {
  const PackView names = fieldRecord(field)[kDisplayNames];
  const std::optional<CXString> own = findExternalName(names, language);
  *name = own ? *own : findExternalName(names, kDefaultLanguage).value_or(CXString());
  return own.has_value();
}

void CTableRecFields::setFieldGUID(int32_t field, const GUID& id) {
  Pack record = Pack::copyOf(fieldRecord(field));
  // A GUID can be given once and is not replaced, so whoever stored it can go on finding the field
  // by it.
  require(!record.view().has(kGlobalID), Fault::kFieldHasGUID);
  check(record.putGUID(kGlobalID, id));
  storeField(field, record);
}

std::optional<GUID> CTableRecFields::getFieldGUID(int32_t field) const { return fieldRecord(field).getGUID(kGlobalID); }

// Fields without a GUID never match. If two fields had the same one, the first in the list would
// be found.
std::optional<int32_t> CTableRecFields::findFieldByGUID(const GUID& id) const {
  for (const PackItem& item : fieldList()) {
    if (item.value.getGUID(kGlobalID) == id) return static_cast<int32_t>(item.key);
  }
  return std::nullopt;
}

// A field without properties gives an empty record object, not null.
CInterfacePtr<IPack> CTableRecFields::getFieldProperties(int32_t field) const {
  return toPackObject(fieldRecord(field)[kFieldProperties]);
}

// Null is an error here (kBadArgument), while in setFieldDescription it means that the properties
// stay as they are.
void CTableRecFields::setFieldProperties(int32_t field, IPack* properties) {
  Pack record = Pack::copyOf(fieldRecord(field));
  putPackObject(record, kFieldProperties, properties);
  storeField(field, record);
}
