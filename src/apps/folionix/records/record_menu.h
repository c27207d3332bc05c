// The context menu of selected records.
#pragma once

#include "ui/menus/menu.h"

class CCollectionData;
struct tValueListEntry;

/// Whether the label at that position is in every catalog's list.
bool isBuiltInLabel(size_t index);
/// Colours are named by their position in the field's list.
CXString labelName(const tValueListEntry& entry, size_t index);
std::vector<gui::MenuItem> labelMenuItems(const CCollectionData& data);

void addRatingAndLabelMenus(ZT_Menu& menu, const CCollectionData& data);

/// With the ratings and labels that the collection's catalogs have. The commanders enable its items.
/// Extensions may add to it.
CUI_MenuPtr makeRecordMenu(const CCollectionData& data);
