/*
 * Writes the cached changes to the layout and removes fields along with string lists that nothing
 * uses. A draft is first created by `addToLayout`; after that, name, index kind and options are
 * saved one by one, each with its own mark for a pending change. A mark is cleared only after its
 * write succeeds, which is what makes `Save` repeatable. A string list can be shared by fields of
 * both tables, so `Delete` searches both before removing it.
 */
#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/progress.h"
#include "model/fields/field_def.h"

namespace {

bool canBeIndexed(BaseType type) { return type != BaseType::kPicture && type != BaseType::kAudio; }

int32_t withoutImpossibleIndexes(int32_t kind, BaseType type) {
  // With both bits set, kind 3 stays 3 for a string, becomes 1 for an integer and 0 for data.
  if (type != BaseType::kString && type != BaseType::kStringList) kind &= ~index_bits::kSuffixes;
  if (type == BaseType::kData) kind &= ~index_bits::kWholeValue;
  return kind;
}

/// Nothing when the fields cannot be read.
std::optional<bool> isStringListUsed(ICatalog* catalog, const CXString& listName) {
  for (const tLayoutTable table : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    const auto layout = layoutOf(catalog, table);
    int32_t count = 0;
    // An unreadable field might use the list, so the answer is left open and the list is kept.
    if (!layout || FAILED(layout->getFieldCount(&count))) return std::nullopt;
    for (int32_t index = 0; index < count; ++index) {
      GUID field;
      tTypedString type;
      if (FAILED(layout->getIndFieldGUID(index, &field)) || FAILED(layout->getFieldType(field, &type))) {
        return std::nullopt;
      }
      if (type.type == BaseType::kStringList && type.stringListTable == listName) return true;
    }
  }
  return false;
}

}  // namespace

bool CFieldDef::Save(bool showProgress) {
  if (!layout_) return true;
  if (newlyCreated_ && !addToLayout()) return false;
  const bool named = saveName();
  const bool indexed = saveIndexKind(showProgress);
  // `saveOptions` stands first so that a failed name or index does not keep the options from being
  // written.
  return saveOptions() && named && indexed;
}

bool CFieldDef::addToLayout() {
  if (createGUIDOnSave_) uid_ = GUID::generate();
  if (!loadName() || !loadType() || !loadIndexKind()) return false;
  // Has to happen while the field is still a draft, and before creation, so that the new field's
  // type carries no list name.
  if (type() != BaseType::kStringList) dropUnusedNewStringList();
  if (FAILED(layout_->createField(uid_, cache_.name, cache_.type))) return false;
  newlyCreated_ = false;
  // Leaves the name pending, so that `saveName` also stores it under the language in force.
  cache_.newName = cache_.name;
  return true;
}

bool CFieldDef::saveName() {
  if (!cache_.newName) return true;
  if (FAILED(layout_->setFieldName(uid_, uiuGetModuleDefaultLanguage(), *cache_.newName))) return false;
  cache_.newName.reset();
  return true;
}

bool CFieldDef::saveIndexKind(bool showProgress) {
  if (!loadType()) return false;
  if (!cache_.indexKindChanged || !canBeIndexed(type())) return true;

  cache_.indexKind = withoutImpossibleIndexes(cache_.indexKind, type());
  if (FAILED(layout_->setIndexKind(uid_, cache_.indexKind))) return false;
  // Only new indexes are built: going from 1 to 3 adds 2. If the build fails, the stored kind
  // stays at 1 here, and the next `Save` works out the same 2 again.
  const int32_t added = cache_.indexKind & ~*cache_.storedIndexKind;
  if (added != 0 && indexWouldRebuild(added)) {
    const auto progress = showProgress ? createInstance<IProgress>(CLSID_ProgressDialog) : nullptr;
    if (showProgress && !progress) return false;
    if (FAILED(layout_->buildIndex(uid_, added, progress, /*interruptible=*/false))) return false;
  }
  cache_.storedIndexKind = cache_.indexKind;
  cache_.indexKindChanged = false;
  return true;
}

bool CFieldDef::saveOptions() {
  if (!cache_.optionsChanged) return true;
  IPack* options = cache_.options;
  if (FAILED(isCategoriesField() ? layout_->setLayoutPack(options) : layout_->setFieldPack(uid_, options))) {
    return false;
  }
  cache_.optionsChanged = false;
  return true;
}

bool CFieldDef::Delete() {
  if (!checkBound() || !canBeDeleted() || !loadType()) return false;
  if (!newlyCreated_ && FAILED(layout_->deleteField(uid_))) return false;

  // Copied because the name lives in the cache, which is emptied below. Emptying it also lets go
  // of the list before the list is deleted.
  const CXString listName = stringListName();
  newlyCreated_ = false;
  cache_ = {};
  if (listName.isEmpty()) return true;
  const auto used = isStringListUsed(catalog_, listName);
  // False here can mean that the field is gone but its list was left behind.
  return used && (*used || SUCCEEDED(layout_->deleteStringList(listName)));
}

void CFieldDef::dropUnusedNewStringList() {
  if (!newlyCreated_ || stringListName().isEmpty()) return;
  const ErrorSilencer silence;
  // The object gives up its own hold on the list before asking the layout to delete it.
  cache_.stringList.release();
  layout_->deleteStringList(stringListName());
  cache_.type.stringListTable.clear();
}
