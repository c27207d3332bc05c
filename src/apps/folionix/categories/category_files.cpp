#include "apps/folionix/categories/category_files.h"

#include <algorithm>
#include <map>

#include "apps/folionix/categories/texts.h"
#include "base/error/error.h"
#include "base/file/file_operations.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "framework/files/file_dialogs.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "operations/selection/selection_helper.h"

namespace categories {
namespace {

CXString inCapitals(CXString text) {
  text.toUpper();
  return text;
}

}  // namespace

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
    if (!row || row->isInaccessible()) return {};
    const CXString name = folderNameFor(row->name);
    folders.push_back({std::move(*row), name});
  }
  const ErrorSilencer silence;
  std::vector<int32_t> named;
  for (const CategoryFolder& folder : folders) named.push_back(folder.row.key.categoryID);
  for (bool hasNamesakes = true; std::exchange(hasNamesakes, false);) {
    // Some disks don't tell capitals from small letters.
    std::map<CXString, int32_t> counts;
    for (const CategoryFolder& folder : folders) ++counts[inCapitals(folder.name)];
    for (size_t index = 0; index < folders.size(); ++index) {
      auto& [row, name] = folders[index];
      ICategories& tree = *row.section->GetCategories();
      CXString above;
      if (counts[inCapitals(name)] == 1 || row.isRoot() || FAILED(tree.getParent(named[index], &named[index])) ||
          FAILED(tree.getCategoryName(named[index], &above))) {
        continue;
      }
      name = folderNameFor(above) + u' ' + name;
      hasNamesakes = true;
    }
  }
  return folders;
}

bool copySelectedAssets(CPictaraSession* session, const CategoryOutline& outline, const CXString& folder) {
  const auto folders = foldersOfSelection(outline);
  return !folders.empty() && std::ranges::all_of(folders, [&](const CategoryFolder& each) -> bool {
    const auto& [row, name] = each;
    const CXString target = ofiAppendFileOrFolder(folder, name);
    if (!ofiExistsFolder(target) && !ofiCreateFolder(target)) return fail(CategoryError::kCannotCreateFolder, target);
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
