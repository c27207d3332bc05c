/*
 * Reads a field's name, type and index kind from the table layout when they are first asked for,
 * and answers later calls from `cache_`. `initialize` has to come first, since it binds the object
 * to a layout and empties the cache. The load methods set their marker only after a successful
 * read, so a failed one is tried again by the next call. Getters load and then copy out; setters
 * load, compare and change the cache alone. A draft, meaning a newly created field, has defaults
 * in place of stored values.
 */
#include "model/fields/field_def.h"

#include "base/language/language.h"
#include "model/fields/field_error.h"
#include "model/fields/field_options.h"
#include "model/fields/field_texts.h"

CFieldDef::CFieldDef() = default;

CFieldDef::~CFieldDef() { dropUnusedNewStringList(); }

bool CFieldDef::initialize(CAppEnv* env, ICatalog* catalog, tLayoutTable table, const GUID& field, bool newlyCreated,
                           bool createGUIDOnSave) {
  // Has to run before the members change: deleting the string list of an earlier draft needs that
  // draft's layout, cache and state.
  dropUnusedNewStringList();
  env_ = env;
  catalog_ = catalog;
  table_ = table;
  uid_ = field;
  newlyCreated_ = newlyCreated;
  createGUIDOnSave_ = createGUIDOnSave;
  cache_ = {};
  layout_ = layoutOf(catalog, table);
  return layout_ != nullptr;
}

bool CFieldDef::checkBound() const { return layout_ || reportError(FieldError::kNoCatalog); }

bool CFieldDef::getUID(GUID* uid) const {
  // The GUID of a draft may still be replaced when it is saved.
  if (newlyCreated_) return false;
  *uid = uid_;
  return true;
}

bool CFieldDef::getShortID(int32_t* id) const {
  if (isCategoriesField()) {
    *id = kCategoriesFieldID;
    return true;
  }
  return !newlyCreated_ && checkBound() && SUCCEEDED(layout_->getFieldID(uid_, id));
}

bool CFieldDef::canBeDeleted() const {
  if (newlyCreated_) return true;
  // In the category table every built-in field is kept, in the record table only the four named
  // below.
  if (table_ == LayoutKind::kCategories) return !field_option::findBuiltIn(table_, uid_);
  return !isCategoriesField() && uid_ != record_field_uid::kAssetRef && uid_ != record_field_uid::kAssetID &&
         uid_ != record_field_uid::kAssetModificationID;
}

bool CFieldDef::IsSpecialCategoryField(bool forInitialValue) const {
  if (table_ != LayoutKind::kCategories || newlyCreated_) return false;
  return IsBuiltInFieldGUID(uid_) && !(forInitialValue && uid_ == category_field_uid::kName);
}

bool CFieldDef::loadName(uint8_t language) {
  const uint8_t languageInForce = uiuGetModuleDefaultLanguage();
  if (language == kDefaultLanguage) language = languageInForce;
  if (cache_.nameLanguage == language) return true;

  // Until the read below succeeds, no language counts as loaded, so a failure cannot leave a wrong
  // name marked as valid.
  cache_.nameLanguage.reset();
  // A pending name answers for the language in force, and for every language while the field is a
  // draft. Other languages of a stored field still read the layout.
  if (cache_.newName && (newlyCreated_ || language == languageInForce)) {
    cache_.name = *cache_.newName;
  } else if (isCategoriesField() || newlyCreated_) {
    cache_.name = fieldText(isCategoriesField() ? FieldText::kCategoriesField : FieldText::kNewField, language);
  } else {
    bool defined = false;
    if (!checkBound() || FAILED(layout_->getFieldName(uid_, language, &cache_.name, &defined))) return false;
    if (!defined && FAILED(layout_->getFieldName(uid_, kLanguageNone, &cache_.name, nullptr))) return false;
  }
  cache_.nameLanguage = language;
  return true;
}

bool CFieldDef::getName(CXString* name, uint8_t language, bool reload) {
  if (reload) InvalidateNameLoaded();
  if (!loadName(language)) return false;
  *name = cache_.name;
  return true;
}

bool CFieldDef::setName(const CXString& name) {
  if (!canSetName() || !loadName()) return false;
  if (name != cache_.name) cache_.newName = cache_.name = name;
  return true;
}

bool CFieldDef::loadType() {
  if (cache_.typeLoaded) return true;
  if (!isCategoriesField() && !newlyCreated_) {
    if (!checkBound() || FAILED(layout_->getFieldType(uid_, &cache_.type))) return false;
    if (type() != BaseType::kStringList) {
      cache_.type.stringListTable.clear();
    } else if (FAILED(layout_->getStringListTable(uid_, &cache_.type.stringListTable, cache_.stringList.out()))) {
      return false;
    }
  }
  cache_.typeLoaded = true;
  return true;
}

bool CFieldDef::getType(BaseType* result) {
  if (!loadType()) return false;
  *result = type();
  return true;
}

bool CFieldDef::setType(BaseType newType) {
  if (!newlyCreated_ || !checkBound() || !loadType()) return false;
  // A list made by an earlier call is used again when the type changes away and back. If the draft
  // ends with another type, `addToLayout` drops the list.
  if (newType == BaseType::kStringList && stringListName().isEmpty() &&
      FAILED(layout_->createStringList(cache_.name, &cache_.type.stringListTable, cache_.stringList.out()))) {
    return false;
  }
  cache_.type.type = newType;
  return true;
}

bool CFieldDef::getStringEnum(IStringListTable** table) {
  return loadType() && type() == BaseType::kStringList && SUCCEEDED(cache_.stringList.handOut(table));
}

bool CFieldDef::loadIndexKind() {
  if (cache_.storedIndexKind) return true;
  if (isCategoriesField()) {
    cache_.indexKind = index_bits::kSuffixes;
  } else if (!newlyCreated_ && (!checkBound() || FAILED(layout_->getIndexKind(uid_, &cache_.indexKind)))) {
    return false;
  }
  // Serves as the mark that loading is done, and as the value from which `saveIndexKind` works out
  // the added indexes.
  cache_.storedIndexKind = cache_.indexKind;
  return true;
}

bool CFieldDef::getIndexKind(int32_t* kind) {
  if (!loadIndexKind()) return false;
  *kind = cache_.indexKind;
  return true;
}

bool CFieldDef::getOriginalIndexKind(int32_t* kind) {
  if (!loadIndexKind()) return false;
  *kind = *cache_.storedIndexKind;
  return true;
}

bool CFieldDef::setIndexKind(int32_t kind) {
  if (!canSetIndexKind() || !loadIndexKind()) return false;
  if (kind == cache_.indexKind) return true;
  // The category name field must keep its whole-value index, so kind 2, which lacks that bit, is
  // refused for it.
  if (uid_ == category_field_uid::kName && !(kind & index_bits::kWholeValue)) return fail(FieldError::kNotApplicable);
  cache_.indexKind = kind;
  cache_.indexKindChanged = true;
  return true;
}

bool CFieldDef::indexWouldRebuild(int32_t kind) const {
  // S_FALSE is a success code too, so testing with SUCCEEDED would take a no for a yes.
  return !newlyCreated_ && layout_ && layout_->needsIndexProgress(uid_, kind) == S_OK;
}
