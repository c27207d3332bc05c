/*
 * Reads and changes one entry that comes either from a string list of the catalog or from the
 * named values of a module's field; the reference that is set, strings or moduleFields, decides
 * the path. Access goes through use, which fails once the catalog or the entry is gone.
 */
#include "model/fields/string_enum.h"

#include "cataloging/tag/value_conversion.h"
#include "model/fields/catalog_references.h"
#include "model/fields/field_error.h"

bool CStringEnum::initialize(CPictaraSession* session, IFieldSupport* moduleFields, const GUID& moduleField,
                             int32_t valueIndex, uint8_t language) {
  moduleField_ = moduleField;
  valueIndex_ = valueIndex;
  language_ = language;
  CatalogReferences references;
  references.session = session;
  references.moduleFields = moduleFields;
  // Reading the text also gives the ID.
  CXString text;
  // Reading comes last because it needs the binding and the members set above.
  return binding_.bind(std::move(references), moduleFields) && getString(&text);
}

bool CStringEnum::initialize(CPictaraSession* session, CCatalog* catalog, IStringListTable* table, int32_t id,
                             uint8_t language) {
  id_ = id;
  language_ = language;
  auto references = CatalogReferences::of(nullptr, session, catalog);
  references.strings = table;
  // The watch lets use learn that the entry was deleted through another object.
  return binding_.bind(std::move(references), table) && binding_.watchString(table, id);
}

std::shared_ptr<const CatalogReferences> CStringEnum::use() const {
  const auto held = binding_.use();
  if (!held || !binding_.isSubjectDeleted()) return held;
  reportError(FieldError::kDeleted);
  return nullptr;
}

bool CStringEnum::getID(int32_t* id) const {
  *id = binding_.isSubjectDeleted() ? kNoID : id_;
  return use() != nullptr;
}

bool CStringEnum::getLanguageID(uint8_t* language) const {
  *language = language_;
  return use() != nullptr;
}

bool CStringEnum::getString(CXString* text) {
  text->clear();
  const auto held = use();
  if (!held) return false;
  if (held->strings) return SUCCEEDED(held->strings->getStringByID(id_, language_, text, nullptr));

  CXString name;
  bool named = false;
  if (FAILED(held->moduleFields->GetFieldValueName(moduleField_, language_, valueIndex_, &id_, &name, &named))) {
    return false;
  }
  // A value without a name is no failure: the text stays empty and the ID is still set.
  if (named) *text = std::move(name);
  return true;
}

bool CStringEnum::setString(const CXString& text) {
  const auto held = use();
  if (!held) return false;
  if (held->moduleFields) return fail(FieldError::kNotApplicable);
  if (!held->checkAdminPermission()) return false;
  // A search for the text would miss the records of one of the two.
  const auto namesake = cataloging::findListEntry(held->strings, text, language_);
  // The entry's own ID passes, so its present text can be set again, and 0 means that no entry has
  // the text. If entry 2 is called Summer, giving that text to entry 1 is refused.
  if (namesake && namesake != id_) return fail(FieldError::kEntryExists);
  return SUCCEEDED(held->strings->setString(id_, language_, text));
}
