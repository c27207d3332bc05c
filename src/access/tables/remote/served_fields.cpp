/*
 * Turns the stub's pack of field descriptions into field objects and answers lookups on them by
 * position, ID or GUID. `read` builds the complete set or nothing. The lookups hand out plain
 * pointers that the set still owns, so a caller keeps the set alive while it uses one. `describe`
 * gathers one field's settings and picks its display name for a language. Packs that come from a
 * field are cloned under `packs_` before they leave.
 */
#include "access/tables/remote/served_fields.h"

#include <algorithm>

#include "access/remote/asset_tag_field.h"
#include "access/remote/field_protocol.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"

namespace {

// Gives null if a required value is missing. Only the GUID, the properties and the names may be
// absent.
CInterfacePtr<IAssetTagField> readField(IPack* description) {
  int32_t id = 0;
  int32_t indexKind = 0;
  GUID guid = GUID_NULL;
  tTypedString type;
  CXString name;
  CXString displayName;
  uint8_t language = kLanguageNone;
  CInterfacePtr<IPack> properties;
  using namespace field_key;
  if (!packs::read(description, kID, &id, kName, &name, kType, &type.type, kListTable, &type.stringListTable) ||
      !packs::read(description, kIndexKind, &indexKind, kDisplayName, &displayName, kLanguage, &language) ||
      !packs::readIfPresent(description, kGUID, &guid) ||
      !packs::readIfPresent(description, kProperties, &properties)) {
    return nullptr;
  }
  const auto field = makeObject<CAssetTagField>();
  field->setFieldID(id);
  field->setFieldName(name);
  field->setFieldKind(type);
  field->setFieldType(indexKind);
  field->setLocalizedName(displayName, language);
  field->setFieldPack(properties);
  // Not checked, unlike the reads above: a field without names is still good, and `describe` makes
  // up a pack for it.
  field->setNamesPack(packs::findPack(description, kNames));
  // GUID_NULL means here that the description carried none, so the field's UID is left unset.
  if (guid != GUID_NULL) field->setFieldUID(guid);
  return field;
}

bool readGUID(IAssetTagField* field, GUID* guid) {
  // A failure is an ordinary answer here, so it must not be left behind as an error.
  const ErrorSilencer notEveryFieldHasOne;
  return SUCCEEDED(field->getFieldUID(guid));
}

template <class Matches>
IAssetTagField* findIf(const std::vector<CInterfacePtr<IAssetTagField>>& fields, const Matches& matches) {
  // The first match in the stub's order wins if an ID or a GUID occurs twice.
  const auto found = std::ranges::find_if(fields, matches);
  return found == fields.end() ? nullptr : found->get();
}

}  // namespace

std::shared_ptr<const ServedFields> ServedFields::read(IPack* descriptions) {
  const auto list = packs::listPacks(descriptions);
  if (!list) return nullptr;
  auto result = std::make_shared<ServedFields>();
  for (const auto& description : *list) {
    auto field = readField(description);
    // One bad description discards the whole set. Skipping it would shift the positions of all
    // later fields.
    if (!field) return nullptr;
    result->fields_.push_back(std::move(field));
  }
  return result;
}

IAssetTagField* ServedFields::at(int32_t position) const {
  return position >= 0 && position < count() ? fields_[position].get() : nullptr;
}

IAssetTagField* ServedFields::find(int32_t id) const {
  return findIf(fields_, [&](const auto& field) {
    int32_t its = 0;
    // Without the check for success, a field whose ID cannot be read would match a search for 0.
    return SUCCEEDED(field->getFieldID(&its)) && its == id;
  });
}

IAssetTagField* ServedFields::find(const GUID& guid) const {
  return findIf(fields_, [&](const auto& field) {
    GUID its;
    return readGUID(field.get(), &its) && its == guid;
  });
}

FieldDescription ServedFields::describe(IAssetTagField* field, int32_t language) const {
  FieldDescription result;
  CXString displayName;
  uint8_t displayLanguage = kLanguageNone;
  field->getFieldID(&result.id);
  field->getFieldName(&result.internalName);
  field->getFieldKind(&result.type);
  field->getFieldType(&result.indexKind);
  field->getLocalizedName(&displayName, &displayLanguage);
  result.hasGUID = readGUID(field, &result.guid);
  result.properties = propertiesOf(field);
  result.names = namesOf(field);
  if (!result.names) {
    // Stands in for the missing names: the internal name as the default entry, the display name
    // under its own language.
    result.names = packs::record(kLanguageNone, result.internalName, displayLanguage, displayName);
  }

  const uint8_t wanted =
      language == IMasterTable2::kLanguageInForce ? uiuGetModuleDefaultLanguage() : static_cast<uint8_t>(language);
  // With names for `kLanguageNone` and 7, a wanted 7 stays 7, while a wanted 9 becomes
  // `kLanguageNone`. The internal name serves if that entry is missing too.
  result.language = packs::has(result.names, wanted) ? wanted : uint8_t{kLanguageNone};
  result.displayName = packs::find<CXString>(result.names, result.language).value_or(result.internalName);
  return result;
}

CInterfacePtr<IPack> ServedFields::namesOf(IAssetTagField* field) const {
  CInterfacePtr<IPack> names;
  field->getNamesPack(names.out());
  // The mutex is not recursive, so this and `propertiesOf` must not be called by code that already
  // holds it.
  const std::scoped_lock guard(packs_);
  return names ? packs::clone(names) : nullptr;
}

CInterfacePtr<IPack> ServedFields::propertiesOf(IAssetTagField* field) const {
  CInterfacePtr<IPack> properties;
  field->getFieldPack(properties.out());
  const std::scoped_lock guard(packs_);
  return properties ? packs::clone(properties) : nullptr;
}
