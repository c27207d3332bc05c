/*
 * Finds, makes and assigns categories on behalf of plug-ins. A text goes through `assignFromText`
 * line by line: `findLine` looks for a category, `createFromLine` makes a missing one, and the
 * record is then put into it. Folder categories go through `CreateCategory`, which first tries to
 * adopt a plain category of the same name. Newly made ones mostly end in `afterCreation`, which
 * brings them into the shown view and reads their metadata. A default parent is replaced by the
 * root that the field maps name for the categories field.
 */
#include "cataloging/tag/tag_categories.h"

#include "base/file/path.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/category_information.h"
#include "interfaces/catalog/folder_categories.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/query/query_values.h"
#include "operations/saving/category_metadata.h"
#include "operations/selection/asset_files.h"
#include "platform/gui/composed_text.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "services/databases/catalog_utilities.h"
#include "services/utilities/utils.h"

namespace cataloging {
namespace {

// Stands for "no parent" when categories are made, and for "no root of its own" in what `rootOf`
// returns.
constexpr int32_t kTopLevel = 0;

// The category flags that plug-ins get to see.
constexpr uint32_t kRelated = 0x04;
constexpr uint32_t kFolder = 0x08;
constexpr uint32_t kFileSystemFolder = 0x10;
constexpr uint32_t kURLFolder = 0x20;

// Not reported to plug-ins. It keeps `adoptPlainKid` from turning a master category into a
// folder's.
constexpr uint32_t kMaster = 0x40;

// Properties that cannot be read count as names that need not be unique.
bool keepsNamesUnique(ICatalog* catalog) {
  CInterfacePtr<ICatalogProperties> properties;
  bool unique = false;
  return SUCCEEDED(catalog->getPropertiesObject(properties.out())) &&
         SUCCEEDED(properties->getKeepCategoryNamesUnique(&unique)) && unique;
}

// With a file at hand its parent path must match exactly. Otherwise the end of the path decides:
// the names "Photos/2020" fit "/Disk/Photos/2020", while the added slash keeps them from fitting
// "/Disk/MyPhotos/2020".
bool liesIn(const std::string& folder, CAppEnv* env, IAssetTag* record) {
  if (const auto file = referencedFile(env, record)) return platform::parentPath(file->path) == folder;
  // An imported record may have no more than the names, without what leads to the volume.
  const auto names = textOf(queryInterface<IAssetInformation>(record), record_field_uid::kFolderName);
  return names && !names->isEmpty() && folder.ends_with('/' + names->toUtf8());
}

/// Whether a plain category holds nothing but what lies in the folder, and those below it what lies in its subfolders.
bool mirrorsFolder(ICatalog* catalog, CAppEnv* env, ICategories* tree, int32_t category, const std::string& folder) {
  int32_t kids = 0;
  if (!allRecordsInCategory(catalog, category, [&](IAssetTag* record) { return liesIn(folder, env, record); }) ||
      FAILED(tree->countKids(category, &kids))) {
    return false;
  }
  // Related and folder categories below are passed over. A plain one named "May" in the category
  // for "/Photos" has to mirror "/Photos/May" in turn. One that cannot be read counts as a
  // mismatch, so in doubt nothing is adopted.
  for (int32_t index = 0; index < kids; ++index) {
    int32_t kid = 0;
    uint32_t flags = 0;
    CXString name;
    if (FAILED(tree->getIndKid(category, index, &kid)) ||
        FAILED(tree->getCategory(false, kid, nullptr, nullptr, &flags, &name, nullptr)) ||
        (!(flags & (kRelated | kFolder)) &&
         !mirrorsFolder(catalog, env, tree, kid, platform::joinPath(folder, name.toUtf8())))) {
      return false;
    }
  }
  return true;
}

}  // namespace

int32_t TagCategories::rootOf(const GUID& moduleField) {
  const CXString& name = tag_.maps->categoryRoot(tag_.module, moduleField, tag_.moduleFields);
  const auto masters = tag_.categories.as<ICategories2>();
  const ErrorSilencer quiet;
  int32_t root = kTopLevel;
  // No name, no support for master categories and a failed search all lead to the top level.
  // `kNoMasterCategory` is translated too, so callers need to know one value only.
  if (name.isEmpty() || !masters || FAILED(masters->findMasterCategory(name, &root))) return kTopLevel;
  return root == ICategories2::kNoMasterCategory ? kTopLevel : root;
}

int32_t TagCategories::orDefaultRoot(int32_t parent) {
  return parent == kDefaultRoot ? rootOf(record_field_uid::kCategories) : parent;
}

/// Imported records bring the categories of their folders as plain ones. Cataloging must not grow a second tree. One
/// that somebody has filled with other things stays what it is.
bool TagCategories::adoptPlainKid(int32_t parent, const CXString& name, const CXString& folder, int32_t* category) {
  const ErrorSilencer quiet;
  ICategories* const tree = tag_.categories;
  uint32_t flags = 0;
  // Any success code other than S_OK counts as not found. The change to the category comes last,
  // after all checks have passed. On failure `category` may already hold the id of the kid that
  // was turned down.
  return tree->getNamedKid(parent, name, category) == S_OK &&
         SUCCEEDED(tree->getCategory(false, *category, nullptr, nullptr, &flags, nullptr, nullptr)) &&
         !(flags & (kRelated | kFolder | kMaster)) &&
         mirrorsFolder(tag_.catalog, tag_.env, tree, *category, nativePath(folder)) &&
         SUCCEEDED(tree->setWindowsFolder(*category, folder));
}

/// Somebody may have deleted the folder's category, and left the records.
void TagCategories::fileRecordsOf(const CXString& folder, int32_t category) {
  const auto layout = layoutOf(tag_.catalog, LayoutKind::kRecords);
  const auto names = textOf(tag_.record, record_field_uid::kFolderName);
  int32_t field = 0;
  // Without an index on the folder names the search is left out altogether, and the records stay
  // where they are.
  if (!names || !isIndexed(layout, record_field_uid::kFolderName) ||
      FAILED(layout->getFieldID(record_field_uid::kFolderName, &field))) {
    return;
  }
  // The record at hand lies in this folder, or below it.
  const std::string path = nativePath(folder);
  // Names are cut from the end until the folder's path ends with the rest. For "/Disk/Photos" and
  // a record in "Photos/2020/May" this goes by way of "Photos/2020" to "Photos", which is how
  // records directly in the folder name it. If nothing fits, `own` ends up empty and no search is
  // made.
  std::string own = names->toUtf8();
  while (!own.empty() && !path.ends_with('/' + own)) own.resize(own.find('/') == own.npos ? 0 : own.rfind('/'));
  const auto query = newQuery(table_name::kAssetRecords);
  if (own.empty() || !query ||
      !ConditionValue::ofText(own).addTo(query, Combination::kOr, field, QueryOperator::kEqual)) {
    return;
  }
  const auto current = tag_.record.as<IAssetTag>();
  allFoundRecords(tag_.catalog, query, [&](IAssetTag* record) {
    // The query compares names, which folders on other volumes may share, so the whole path is
    // checked again. The record now being filled is left out.
    const bool belongs = (!current || idOf(record) != idOf(current)) && liesIn(path, tag_.env, record);
    if (belongs && SUCCEEDED(queryInterface<IAssetTagCategories>(record)->addCategory(category))) record->saveRecord();
    return true;
  });
}

/// A view that shows the parent gains the new category.
bool TagCategories::showWithParent(int32_t parent, int32_t category) {
  // When both pointers are the same object, the new category is already in what is shown.
  if (tag_.categories.get() == tag_.shownCategories.get()) return true;
  const auto view = tag_.shownCategories.as<IEnterpriseCategories>();
  if (!view) return fail(Error::kNotInitialized);
  bool parentIsShown = false;
  bool isShown = false;
  if (FAILED(tag_.shownCategories->categoryExists(parent, &parentIsShown)) ||
      FAILED(tag_.shownCategories->categoryExists(category, &isShown))) {
    return false;
  }
  // Adding makes the view load its whole tree again, and most views have taken the category in by themselves.
  int32_t added = 0;
  return !parentIsShown || isShown || SUCCEEDED(view->addCategoriesToView(&category, 1, &added, true));
}

// The category exists by now. A failure here reports that the view could not take it in, and does
// not undo it.
HRESULT TagCategories::afterCreation(int32_t parent, int32_t category) {
  if (!showWithParent(parent, category)) return E_FAIL;
  duReadCategoryMetadata(tag_.env, tag_.catalog, queryInterface<ICategoryInformation>(tag_.owner).get(), category);
  return S_OK;
}

// Fits the methods of ICategories that take the parent first and the out parameter last, with
// their own arguments between.
template <class Method, class... Arguments>
HRESULT TagCategories::create(int32_t parent, int32_t* category, Method method, const Arguments&... arguments) {
  if (!tag_.categories) return fail(Error::kNotInitialized);
  return SUCCEEDED(call(tag_.categories, method, parent, arguments..., category)) ? afterCreation(parent, *category)
                                                                                  : E_FAIL;
}

HRESULT TagCategories::GetCategoryType(int32_t category, int32_t* type) {
  uint32_t flags = 0;
  if (FAILED(call(tag_.categories, &ICategories::getCategory, false, category, nullptr, nullptr, &flags, nullptr,
                  nullptr))) {
    return E_FAIL;
  }
  // A folder hides the related flag, and the file system wins over a URL: 0x0C gives 0x08, 0x38
  // gives 0x18. Plain and master categories give 0.
  const uint32_t folderKind = flags & kFileSystemFolder ? kFileSystemFolder : flags & kURLFolder;
  *type = static_cast<int32_t>(flags & kFolder ? kFolder | folderKind : flags & kRelated);
  return S_OK;
}

// The default root goes first, so a path below it wins over the same path from the top level.
HRESULT TagCategories::FindCategory(const CXString& path, int32_t* category) {
  const int32_t root = orDefaultRoot(kDefaultRoot);
  if (SUCCEEDED(call(tag_.categories, &ICategories::findCategoryByPath, path, root, category))) return S_OK;
  return call(tag_.categories, &ICategories::findCategoryByPath, path, kTopLevel, category);
}

bool TagCategories::findOrCreateKid(int32_t parent, const CXString& name, int32_t* category) {
  const auto find = [&] {
    const ErrorSilencer quiet;
    return SUCCEEDED(tag_.categories->getNamedKid(parent, name, category));
  };
  if (find()) return true;
  // Another client may have made the kid between the first look and the lock, hence the second
  // look. The first one spares the lock in the common case that the kid exists.
  const auto creating = lockNewCategories(databaseOf(tag_.catalog));
  if (find()) return true;
  const auto shared = tag_.categories.as<IFolderCategories>();
  bool created = false;
  // `created` tells whether the kid is really new. One that was found needs neither showing nor
  // its metadata.
  return shared && SUCCEEDED(shared->findOrCreateKid(parent, name, category, &created)) &&
         (!created || SUCCEEDED(afterCreation(parent, *category)));
}

HRESULT TagCategories::CreateCategoryPath(const CXString& path, int32_t parent, int32_t* category) {
  if (!tag_.categories) return fail(Error::kNotInitialized);
  *category = orDefaultRoot(parent);
  // The loop below would not run for an empty path, so this case is passed on as a single kid.
  if (path.isEmpty()) return toResult(findOrCreateKid(*category, path, category));
  // Each round takes one name off the front, and the category found for it is the parent in the
  // next round. Empty names are skipped. When a later name fails, the categories made before it
  // remain.
  for (CXString rest = path; !rest.isEmpty();) {
    CXString name;
    if (FAILED(tag_.categories->splitFirstPathComponent(&rest, &name))) return E_FAIL;
    if (!name.isEmpty() && !findOrCreateKid(*category, name, category)) return E_FAIL;
  }
  return S_OK;
}

HRESULT TagCategories::CreateMacFolderCategory(int32_t volume, int32_t directory, const CXString& name, int32_t parent,
                                               int32_t* category) {
  return create(orDefaultRoot(parent), category, &ICategories::createMacDirectoryCategory, volume, directory, name);
}

HRESULT TagCategories::CreateCategory(const CXString& folder, const CXString& name, int32_t parent, int32_t* category) {
  parent = orDefaultRoot(parent);
  if (!tag_.categories) return fail(Error::kNotInitialized);
  // Adoption needs the name as it was given, so it comes before `makeUniqueName` may change it. An
  // adopted category already holds its records and is not new, so the later steps are skipped.
  if (adoptPlainKid(parent, name, folder, category)) return S_OK;
  CXString free = name;
  CUtils::makeUniqueName(tag_.catalog, tag_.categories, &free);
  const auto shared = tag_.categories.as<IFolderCategories>();
  if (!shared || FAILED(shared->findOrCreateFolderCategory(parent, folder, free, category))) return E_FAIL;
  fileRecordsOf(folder, *category);
  return afterCreation(parent, *category);
}

HRESULT TagCategories::CreateURLCategory(const CXString& address, const CXString& name, int32_t parent,
                                         int32_t* category) {
  return create(orDefaultRoot(parent), category, &ICategories::createURLDirectoryCategory, address, name);
}

HRESULT TagCategories::CreateRelatedCategory(const CXString& name, int32_t parent, int32_t original,
                                             int32_t* category) {
  return create(orDefaultRoot(parent), category, &ICategories::createRelatedCategory, original, name);
}

// Where names are unique, an existing category may be used again instead of making a second one.
// Without ICategories2 no root can be passed along.
bool TagCategories::createFromLine(const GUID& moduleField, const CXString& line, int32_t* category) {
  const bool reuse = keepsNamesUnique(tag_.catalog);
  if (const auto rooted = tag_.categories.as<ICategories2>()) {
    return SUCCEEDED(rooted->findOrCreateCategoryPath(line, rootOf(moduleField), category, reuse));
  }
  return SUCCEEDED(tag_.categories->createCategoryPath(line, category, reuse));
}

/// Several categories may have the name. First comes one below the field's own root.
std::optional<int32_t> TagCategories::findKeyword(const GUID& moduleField, const CXString& name) {
  int32_t count = 0;
  int32_t first = 0;
  if (FAILED(tag_.categories->findCategoryByName(name, &first)) ||
      FAILED(tag_.categories->findCategoriesByName(category_match::kEquals, name, nullptr, &count))) {
    return std::nullopt;
  }
  // The root matters only among namesakes. A single category of that name is taken wherever it
  // lies.
  const int32_t root = count > 1 ? rootOf(moduleField) : kTopLevel;
  if (root == kTopLevel) return first;
  std::vector<int32_t> namesakes(count);
  if (FAILED(tag_.categories->findCategoriesByName(category_match::kEquals, name, namesakes.data(), &count))) {
    return first;
  }
  // Climbs from the category's parent to the top level, so the root is not below itself. `id` is a
  // copy, and the climb leaves `namesakes` as it is. A category that cannot be read, or has one of
  // `kwKindBits`, is no match.
  const auto isBelowRoot = [&](int32_t id) {
    uint32_t flags = 0;
    const bool isFolder = FAILED(tag_.categories->getCategory(false, id, nullptr, nullptr, &flags, nullptr, nullptr)) ||
                          (flags & kwKindBits);
    while (!isFolder && SUCCEEDED(tag_.categories->getParent(id, &id)) && id != kTopLevel) {
      if (id == root) return true;
    }
    return false;
  };
  const auto own = std::ranges::find_if(namesakes, isBelowRoot);
  return own == namesakes.end() ? first : *own;
}

/// A line is a keyword or what `createFromLine` has made something else of: a path, or a name that a folder has taken.
std::optional<int32_t> TagCategories::findLine(const GUID& moduleField, const CXString& line) {
  // Finding nothing is an ordinary outcome here and should not be reported as an error.
  const ErrorSilencer quiet;
  if (const auto keyword = findKeyword(moduleField, line)) return keyword;
  const auto rooted = tag_.categories.as<ICategories2>();
  int32_t category = 0;
  const bool isKnown = rooted && SUCCEEDED(rooted->findCreatedCategoryPath(line, rootOf(moduleField), &category,
                                                                           keepsNamesUnique(tag_.catalog)));
  return isKnown ? std::optional(category) : std::nullopt;
}

bool TagCategories::assignFromText(const GUID& moduleField, const CXString& text) {
  if (!tag_.categories) return fail(Error::kNotInitialized);
  for (const CXString& line : splitLines(text)) {
    // Some programs write a keyword with its accents apart. It is still the same one.
    const CXString composed = gui::composedText(line);
    auto category = findLine(moduleField, composed);
    // The catalog may hold the keyword as it was written, with "e" and a separate accent where the
    // composed text has a single "é". A category under either form is used before a new one is
    // made.
    if (!category && line != composed) category = findLine(moduleField, line);
    // Has to be asked before `addCategory`, after which the record would be in the category in any
    // case.
    const bool isNew = !category || !isInCategory(tag_.recordCategories, *category);
    // A keyword the record had before, but whose category it is no longer in, is noted without a
    // category. None is made for it either.
    if (isNew && isKnownKeyword_ && isKnownKeyword_(composed)) {
      keywordCategories_.push_back({KeywordCategory::kNone, tag_.module, composed, false});
      continue;
    }
    if (!category && !createFromLine(moduleField, composed, &category.emplace())) return false;
    // Two lines may lead to the same category. It is assigned and noted once in a step.
    if (std::ranges::count(keywordCategories_, *category, &KeywordCategory::id) > 0) continue;
    if (FAILED(addCategory(*category))) return false;
    keywordCategories_.push_back({*category, tag_.module, composed, isNew});
  }
  return true;
}

}  // namespace cataloging
