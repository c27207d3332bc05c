// Takes the categories of an outline, or their assets, out into files. Main thread only.
#pragma once

#include "apps/folionix/categories/category_outline.h"

class CMultiCatalogCollection;
class CPictaraSession;
class ZT_Window;

namespace categories {

/// A name for one folder, which cannot lead out of its parent.
CXString folderNameFor(const CXString& categoryName);
struct CategoryFolder {
  CategoryRow row;
  CXString name;
  /// The highest category whose name is in it, or `kRootCategory` for that of the catalog.
  int32_t named = kRootCategory;
};
/// For each selected row. Namesakes have the categories above them in their names, so that each gets a folder of its
/// own. Empty when one of them cannot be had.
std::vector<CategoryFolder> foldersOfSelection(const CategoryOutline& outline);
/// Makes a folder for each selected row in `folder`, and copies the row's assets there. They join what was copied of
/// the same category before, but not what was copied of a namesake. Stops at the first failure.
bool copySelectedAssets(CPictaraSession* session, const CategoryOutline& outline, const CXString& folder);

/// Without `selectedOnly`, all categories.
bool exportCategories(CMultiCatalogCollection* collection, const CategoryOutline& outline, const CXString& path,
                      bool utf8, bool selectedOnly);

/// These two ask where to, and take what is selected.
void askAndCopyAssets(CPictaraSession* session, const CategoryOutline& outline, ZT_Window* owner);
void ExportCategories(CMultiCatalogCollection* collection, const CategoryOutline& outline, ZT_Window* owner);

}  // namespace categories
