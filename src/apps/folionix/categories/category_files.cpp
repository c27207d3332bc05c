/*
 * Copies the assets of the selected categories into one folder per category, and writes category
 * lists to files. For copying, each selected row first gets a folder name that is unique within
 * the selection. A target on disk is then chosen by a mark that tells which category a folder
 * belongs to, so that a repeated copy finds its earlier folder. The mark is kept as a file
 * attribute, or in the preferences where the disk refuses it. The export functions share one
 * helper and differ in how they get their path and options.
 */
#include "apps/folionix/categories/category_files.h"

#include <algorithm>
#include <map>
#include <set>

#include "apps/folionix/categories/texts.h"
#include "base/error/error.h"
#include "base/file/file_operations.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/security/md5.h"
#include "base/settings/prefs.h"
#include "framework/files/file_dialogs.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_names.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_attributes.h"
#include "platform/system/mounts.h"

namespace categories {
namespace {

// Folders already marked are found by this name, so changing it would make them look unmarked.
constexpr const char* kCategoryMark = "user.folionix.category";

CXString inCapitals(CXString text) {
  text.toUpper();
  return text;
}

/// Puts the name of the next category above in front, and at last that of the catalog. False when nothing is left.
bool addNameAbove(CategoryFolder& folder) {
  // The field named holds the category whose name was added last, and kRootCategory once the
  // catalog's name is in front. "Birds" below "Animals" in the catalog "Home" becomes "Animals
  // Birds", then "Home Animals Birds", and the third call returns false. A failed lookup on the
  // way up goes straight to the catalog's name.
  if (folder.row.isRoot() || folder.named == kRootCategory) return false;
  const ErrorSilencer silence;
  ICategories& tree = *folder.row.section->GetCategories();
  CXString above;
  if (FAILED(tree.getParent(folder.named, &folder.named)) || folder.named == kTopLevelCategory ||
      FAILED(tree.getCategoryName(folder.named, &above))) {
    folder.named = kRootCategory;
    above = folder.row.section->GetName();
  }
  folder.name = folderNameFor(above) + u' ' + folder.name;
  return true;
}

/// Tells whose assets were copied into a folder. The same for a category and those that stand for it.
std::string markOf(const CategoryRow& row) {
  const ErrorSilencer silence;
  ICatalog* const catalog = row.section->GetCatalog();
  int32_t categoryID = row.key.categoryID;
  int32_t originalID = 0;
  bool related = false;
  if (!row.isRoot() && SUCCEEDED(row.section->GetCategories()->getAliasOriginal(categoryID, &originalID, &related)) &&
      related) {
    categoryID = originalID;
  }
  // The catalog's place and the category ID together identify the owner, as IDs alone repeat
  // between catalogs. A local catalog counts by its path, so after it is moved its former folders
  // look like those of another.
  const CXString place = placeOnServer(catalog);
  const std::string text =
      (place.isEmpty() ? catalogPathOf(catalog) : place).toUtf8() + '\n' + std::to_string(categoryID);
  char digest[kMD5TextSize];
  MD5String(digest, text.data(), text.size());
  return digest;
}

/// Holds the mark of a folder on a disk that takes no attributes, as most sticks do. Many of them appear at one place.
std::string preferenceFor(const CXString& folder) {
  const auto disk = platform::mountOf(nativePath(folder));
  return "CategoryFolder" + (disk ? disk->uuid() : std::string()) + ':' + inCapitals(folder).toUtf8();
}

// A folder that doesn't exist has no mark, even if the preferences still hold one from before it
// was deleted. An existing folder without a mark gives the same empty result, so targetFor()
// treats both as free.
std::string markAt(const CXString& folder) {
  if (!ofiExistsFolder(folder)) return {};
  const auto mark = platform::readAttribute(nativePath(folder), kCategoryMark);
  return mark ? *mark : CPrefs().getPrefString(preferenceFor(folder)).toUtf8();
}

/// The folder in which the category's assets are, or else the first one that has none of another category.
CXString targetFor(CategoryFolder folder, const CXString& parent) {
  // Tries the name, then the longer ones from addNameAbove(), which alters the local copy of the
  // folder. A folder with the category's own mark wins at once, even if a free one came earlier.
  // If "Birds" is free but "Animals Birds" has the mark, the latter is taken.
  const std::string mark = markOf(folder.row);
  std::optional<CXString> free;
  const auto isOwn = [&](const CXString& path) {
    const std::string present = markAt(path);
    if (present.empty() && !free) free = path;
    return present == mark;
  };
  CXString path;
  do {
    path = ofiAppendFileOrFolder(parent, folder.name);
    if (isOwn(path)) return path;
  } while (addNameAbove(folder));
  // Reached with no free path only if all names belong to other categories. Numbers are then added
  // to the longest name, as in "Home Animals Birds 2", until a folder is its own or free.
  for (int32_t number = 2; !free; ++number) {
    path = ofiAppendFileOrFolder(parent, CXString::formatted(u"%s %d", folder.name, number));
    if (isOwn(path)) return path;
  }
  return *free;
}

// Tries the attribute first and the preferences second, the same order in which markAt() reads
// them.
void noteCategory(const CategoryRow& row, const CXString& folder) {
  const std::string mark = markOf(row);
  if (!platform::writeAttribute(nativePath(folder), kCategoryMark, mark)) {
    CPrefs().setPrefString(preferenceFor(folder), mark);
  }
}

}  // namespace

// Replaces one character by one, so "A/B: C?" becomes "A_B_ C_". The null character is tested
// separately because the view of the literal doesn't contain it. Names that would mean a directory
// itself are replaced as a whole: "." gives "_", ".." gives "__", and an empty name gives "_".
CXString folderNameFor(const CXString& categoryName) {
  constexpr std::u16string_view kUnsafe = u":|*/\\><?\"";
  std::u16string name(categoryName.view());
  const auto isUnsafe = [&](char16_t character) { return character == 0 || kUnsafe.find(character) != kUnsafe.npos; };
  std::ranges::replace_if(name, isUnsafe, u'_');
  if (name.empty() || name == u"." || name == u"..") name.assign(std::max<size_t>(name.size(), 1), u'_');
  return name;
}

std::vector<CategoryFolder> foldersOfSelection(const CategoryOutline& outline) {
  std::vector<CategoryFolder> folders;
  for (const CategoryKey& key : outline.selection().keys()) {
    auto row = outline.Describe(key);
    // One row that is missing or inaccessible empties the whole result, so nothing is copied for
    // only a part of the selection.
    if (!row || row->isInaccessible()) return {};
    const CXString name = folderNameFor(row->name);
    folders.push_back({std::move(*row), name, key.categoryID});
  }
  // Each pass counts all names first and then lengthens those that occur more than once. Two
  // categories "Birds" below "Animals" and "Photos" thus both grow, to "Animals Birds" and "Photos
  // Birds". A longer name may collide anew, hence another pass, and the loop ends when no name can
  // grow or none needs to.
  for (bool hasNamesakes = true; std::exchange(hasNamesakes, false);) {
    // Some disks don't tell capitals from small letters.
    std::map<CXString, int32_t> counts;
    for (const CategoryFolder& folder : folders) ++counts[inCapitals(folder.name)];
    for (CategoryFolder& folder : folders) {
      if (counts[inCapitals(folder.name)] > 1 && addNameAbove(folder)) hasNamesakes = true;
    }
  }
  // Names that are still equal when nothing is left to add get numbers: "Birds", "Birds 2", "Birds
  // 3". The set compares capitals, while the folder keeps its own spelling.
  std::set<CXString> names;
  for (CategoryFolder& folder : folders) {
    const CXString name = folder.name;
    for (int32_t number = 2; !names.insert(inCapitals(folder.name)).second; ++number) {
      folder.name = CXString::formatted(u"%s %d", name, number);
    }
  }
  return folders;
}

// Handles the folders in order and stops at the first failure; those finished before it stay. An
// empty list of folders counts as a failure.
bool copySelectedAssets(CPictaraSession* session, const CategoryOutline& outline, const CXString& folder) {
  const auto folders = foldersOfSelection(outline);
  return !folders.empty() && std::ranges::all_of(folders, [&](const CategoryFolder& each) -> bool {
    const CategoryRow& row = each.row;
    const CXString target = targetFor(each, folder);
    if (!ofiExistsFolder(target) && !ofiCreateFolder(target)) return fail(CategoryError::kCannotCreateFolder, target);
    // The mark is set before the copying, so a copy that breaks off finds its folder again next
    // time. It also keeps the next category of the selection from taking this folder as free.
    noteCategory(row, target);
    ICatalog* catalog = row.section->GetCatalog();
    CAppEnv* environment = nullptr;
    return session->getDefaultAppEnvByICatalog(catalog, &environment) &&
           CopyCategoryAssetsToFolder(environment, catalog, row.section->GetCategories(),
                                      row.isRoot() ? kTopLevelCategory : row.key.categoryID, target);
  });
}

void askAndCopyAssets(CPictaraSession* session, const CategoryOutline& outline, ZT_Window* owner) {
  ZT_FileSpec folder;
  if (ZT_SelectDirectory_Dialog().SelectDirectory(folder, moduleString(Text::kChooseCopyFolder), owner)) {
    copySelectedAssets(session, outline, folder.GetFullPath());
  }
}

// The sections and the selected keys live in local lists that are passed by address, so they must
// last until the export returns. A null list of keys stands for an export that isn't limited to
// the selection.
static bool writeCategories(CMultiCatalogCollection* collection, const CategoryOutline& outline, const CXString& path,
                            bool interactive, bool utf8, bool selectedOnly) {
  CAppEnv* environment = nullptr;
  if (!collection->peekPictaraSession()->getDefaultAppEnvByCatalogName({}, &environment)) return false;
  CListOf<tSimpleCategoryRec> sections;
  for (const auto& section : outline.GetSections()) {
    sections.append(
        {section->GetCategories(), section->GetCatalog(), section->GetCatalogID(), section->CountVisibleRows() - 1});
  }
  std::vector<tCategoryRec> selected;
  for (const CategoryKey& key : outline.selection().keys()) selected.push_back({key.categoryID, key.catalogID});
  return CSelectionHelper(collection, &sections, /*showProgress=*/true, nullptr)
      .ExportSelectedCategoriesSC(environment, path, selectedOnly ? &selected : nullptr, interactive, utf8,
                                  /*visibleOnly=*/false);
}

bool exportCategories(CMultiCatalogCollection* collection, const CategoryOutline& outline, const CXString& path,
                      bool utf8, bool selectedOnly) {
  return writeCategories(collection, outline, path, /*interactive=*/false, utf8, selectedOnly);
}

// Writes only after a file name has been confirmed, and then just the selected categories in
// UTF-8. It differs from exportCategories() in its capital letter and in running interactively.
void ExportCategories(CMultiCatalogCollection* collection, const CategoryOutline& outline, ZT_Window* owner) {
  ZT_FileSaveAs_Dialog dialog;
  dialog.SetForNewFile();
  if (dialog.AskForFileName(moduleString(Text::kExportSelected), moduleString(Text::kExportFileName), 0, nullptr, owner,
                            u"kce", kFileDialog_HideReadOnly | kFileDialog_OverwritePrompt,
                            moduleString(Text::kExportFilter))) {
    writeCategories(collection, outline, dialog.GetFileSpec().GetFullPath(), /*interactive=*/true, /*utf8=*/true,
                    /*selectedOnly=*/true);
  }
}

}  // namespace categories
