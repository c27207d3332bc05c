/*
 * Builds the context menu for records, along with the rating and label choices in it. A choice is
 * told by its command number alone, counted from kCmd_RatingFirst or kCmd_LabelFirst, where the
 * first number means none. As such a number says only at which position a label stood,
 * labelMenuItems keeps the labels it offered last, and offeredLabels gives them back for the same
 * collection. The menu is put together as a platform menu, from which withEntries makes the
 * CUI_Menu that the caller gets.
 */
#include "apps/folionix/records/record_menu.h"

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/records/asset_menus.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/records/shown_record.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/slideshow/texts.h"
#include "model/collection/multi_catalog_collection.h"
#include "services/databases/list_entries.h"

namespace {

constexpr gui::Size kSwatchSize{14, 14};

gui::MenuItem itemOf(const CXString& text, int32_t command) {
  gui::MenuItem item;
  item.text = text.view();
  item.command = command;
  return item;
}

std::vector<gui::MenuItem> ratingItems(const CCollectionData& data) {
  std::vector items{itemOf(moduleString(RecordText::kNone), kCmd_RatingFirst)};
  // Limited by the commands there are, so that no item runs into numbers beyond kCmd_RatingLast. A
  // maximum of 5 gives six items, None included.
  const int32_t most = std::min(data.GetRatingMaximum(record_field_uid::kRating), kCmd_RatingLast - kCmd_RatingFirst);
  for (int32_t stars = 1; stars <= most; ++stars) {
    items.push_back(itemOf(std::u16string(stars, u'\u2605'), kCmd_RatingFirst + stars));
  }
  return items;
}

OfferedLabels presentLabels(const CCollectionData& data) {
  // Only one catalog's labels are offered, those of the first that has any. Its ID goes along to
  // tell whose entries they are.
  for (const int32_t id : data.GetCatalogIDs()) {
    if (auto entries = data.GetValueList(record_field_uid::kLabel, id); !entries.empty()) return {id, entries};
  }
  return {};
}

struct LabelMenu {
  uint32_t collectionID = 0;
  OfferedLabels labels;
};

LabelMenu& latestLabelMenu() {
  // Allocated and not destroyed, so that it can still be used while other static objects are torn
  // down. There is one for the whole program, and a newer menu replaces what an older one left.
  static auto& menu = *new LabelMenu;
  return menu;
}

/// The submenu is as enabled as its first item.
void addSubmenu(ZT_Menu& menu, RecordText title, std::vector<gui::MenuItem> items) {
  // The items must not be empty, as the first one is read here. Ratings and labels meet this by
  // beginning with None, and makeRecordMenu checks the asset actions beforehand.
  gui::MenuItem opener = itemOf(moduleString(title), items.front().command);
  opener.submenu = std::make_shared<gui::Menu>();
  opener.submenu->items = std::move(items);
  menu.GetMenuHandle()->items.push_back(std::move(opener));
}

/// The same menu, with an object for each entry.
CUI_MenuPtr withEntries(const ZT_Menu& menu) {
  const CUI_MenuPtr result = new CUI_Menu;
  result->initialize(CUI_Menu::kNoID, {}, /*popup=*/true);
  for (const gui::MenuItem& item : menu.GetMenuHandle()->items) {
    const CUI_MenuItemPtr entry = new CUI_MenuItem;
    // A separator gets an entry too, though one without command or text, so that the entries stand
    // at the same positions as the platform's items.
    if (!item.separator) entry->initialize(item.command, item.text);
    result->addMenuItem(entry);
  }
  // With the submenus and pictures, which have no objects.
  result->getZTMenu()->GetMenuHandle()->items = menu.GetMenuHandle()->items;
  return result;
}

}  // namespace

bool isBuiltInLabel(const tValueListEntry& entry) { return !duBuiltInLabelName(entry.id, entry.text).isEmpty(); }

// A label without a color keeps its own text. One with a color gets its built-in name or else a
// number counted from 1, so index 2 is shown as 3.
CXString labelName(const tValueListEntry& entry, size_t index) {
  if (!labelColorOf(entry)) return entry.text;
  if (CXString name = duBuiltInLabelName(entry.id, entry.text); !name.isEmpty()) return name;
  return CXString::formatted(moduleString(RecordText::kNumberedLabel), index + 1);
}

std::vector<gui::MenuItem> labelMenuItems(const CCollectionData& data) {
  std::vector items{itemOf(moduleString(RecordText::kNone), kCmd_LabelFirst)};
  latestLabelMenu() = {data.GetCollection()->getID(), presentLabels(data)};
  const std::vector<tValueListEntry>& labels = latestLabelMenu().labels.entries;
  // None has kCmd_LabelFirst itself, so the label at index 0 gets the number after it. If the
  // range spans 10 numbers beyond the first, index 9 is the last to fit and gets kCmd_LabelLast.
  for (int32_t index = 0; index < std::ssize(labels) && index < kCmd_LabelLast - kCmd_LabelFirst; ++index) {
    items.push_back(itemOf(labelName(labels[index], index), kCmd_LabelFirst + index + 1));
    if (const auto color = labelColorOf(labels[index])) {
      items.back().icon = std::make_shared<gui::Image>(kSwatchSize, *color);
    }
  }
  return items;
}

OfferedLabels offeredLabels(const CCollectionData& data) {
  const LabelMenu& menu = latestLabelMenu();
  // If the latest menu belonged to another collection, its positions mean nothing here, and the
  // labels are read afresh.
  return menu.collectionID == data.GetCollection()->getID() ? menu.labels : presentLabels(data);
}

void addRatingAndLabelMenus(ZT_Menu& menu, const CCollectionData& data) {
  addSubmenu(menu, RecordText::kRating, ratingItems(data));
  addSubmenu(menu, RecordText::kLabel, labelMenuItems(data));
}

CUI_MenuPtr makeRecordMenu(const CCollectionData& data) {
  // Needed only while the menu is being built, since withEntries copies the items out of it.
  ZT_Ref<ZT_Menu> menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(0, {});
  const auto add = [&](RecordText text, int32_t command) { menu->AppendItem_Unicode(moduleString(text), command); };
  menu->AppendItem_Unicode(moduleString(PreviewText::kPreview), kCmd_OpenPreviewWindow);
  add(RecordText::kOpen, kCmd_OpenAssets);
  addSubmenu(*menu, RecordText::kOpenWith, asset_menus::openWithItems(data));
  menu->AppendItem_Unicode(moduleString(slideshow::Text::kStartSlideShow), kCmd_SlideShow);
  add(RecordText::kReveal, kCmd_RevealAssets);
  menu->AppendItem_Unicode(moduleString(info::Text::kInformation), kCmd_OpenRecordInfo);
  menu->AppendSeperator();
  addRatingAndLabelMenus(*menu, data);
  add(RecordText::kRotateLeft, kCmd_RotateLeft);
  add(RecordText::kRotateRight, kCmd_RotateRight);
  add(RecordText::kUpdate, kCmd_UpdateRecords);
  menu->AppendSeperator();
  add(RecordText::kCopyTo, kCmd_CopyAssets);
  add(RecordText::kMoveTo, kCmd_MoveAssets);
  if (auto actions = asset_menus::actionItems(data); !actions.empty()) {
    addSubmenu(*menu, RecordText::kAssetActions, std::move(actions));
  }
  add(RecordText::kMail, kCmd_MailAssets);
  add(RecordText::kExport, kCmd_ExportSelectedRecords);
  menu->AppendSeperator();
  add(RecordText::kRemove, kCmd_RemoveFromCollection);
  add(RecordText::kDelete, kCmd_Clear);
  return withEntries(*menu.get());
}
