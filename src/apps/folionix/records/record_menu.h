// The context menu of selected records.
#pragma once

#include "apps/folionix/records/collection_data.h"
#include "ui/menus/menu.h"

/// Whether it is one of the colours that every catalog begins with. These have the same IDs everywhere, wherever they
/// stand in the list.
bool isBuiltInLabel(const tValueListEntry& entry);
/// Other colours than these are named by their position in the field's list.
CXString labelName(const tValueListEntry& entry, size_t index);
std::vector<gui::MenuItem> labelMenuItems(const CCollectionData& data);

struct OfferedLabels {
  /// Whose list it is, or 0 when no catalog has any.
  int32_t catalogID = 0;
  std::vector<tValueListEntry> entries;
};
/// Those of the latest menu for this collection, which numbers them, or else the present ones. Others may add and
/// delete some while the menu is open.
OfferedLabels offeredLabels(const CCollectionData& data);

void addRatingAndLabelMenus(ZT_Menu& menu, const CCollectionData& data);

/// With the ratings and labels that the collection's catalogs have. The commanders enable its items.
/// Extensions may add to it.
CUI_MenuPtr makeRecordMenu(const CCollectionData& data);
