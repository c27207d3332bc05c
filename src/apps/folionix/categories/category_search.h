// Questions about the categories of an outline and their records. Main thread only.
#pragma once

#include "apps/folionix/categories/category_outline.h"

class CPictaraSession;

namespace categories {

/// The user's `search_flag`s.
int32_t searchFlagsOf(CPictaraSession* session);
/// One query for each catalog, for the records of the selected categories.
std::optional<CListOf<tQueryRec>> queriesForSelection(const CategoryOutline& outline, int32_t searchFlags);

/// What the selected related categories stand for; one whose original is not in the outline stands for itself.
std::vector<CategoryKey> originalsOfSelection(const CategoryOutline& outline);
/// The related categories of the selected ones, with those that are selected themselves; empty when there are none.
std::vector<CategoryKey> relatedOfSelection(const CategoryOutline& outline);
/// The categories and catalogs whose names contain the text, in any case.
std::vector<CategoryKey> findContaining(const CategoryOutline& outline, const CXString& text);

}  // namespace categories
