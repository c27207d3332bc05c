// The commands that hand assets to something that the user picks from a list: one of the programs that were last used
// for opening or for printing, a converter, or an asset action. Main thread only.
#pragma once

#include <vector>

#include "platform/gui/menu.h"

class CCollectionData;
class CSelectionHelper;

namespace asset_menus {

std::vector<gui::MenuItem> openWithItems(const CCollectionData& data);
std::vector<gui::MenuItem> printWithItems(const CCollectionData& data);
std::vector<gui::MenuItem> actionItems(const CCollectionData& data);

/// Of their items, and of the entries that open them.
bool isCommand(int32_t command);
/// Whether it opens or prints with a chosen program.
bool startsPrograms(int32_t command);
bool hasChoices(int32_t command, const CCollectionData& data);
void run(int32_t command, const CCollectionData& data, CSelectionHelper& helper);

}  // namespace asset_menus
