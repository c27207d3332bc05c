// The passes of the layout that stretch and move items once each has a first place.
#include <algorithm>

#include "ui/dialogs/dialog_layout.h"
#include "ui/dialogs/dialog_metrics.h"

namespace dialogs {
namespace {

using enum DialogItemKind;
using Item = tDialogItemRec;

/// The item's sub-items go along, except those on tab pages, whose places are relative to the page.
void moveSideways(Items items, size_t index, int32_t x) {
  const int32_t distance = x - items[index].x;
  const size_t last = index + subItemsOf(items, index).size();
  for (; index <= last; ++index) {
    items[index].x += distance;
    if (items[index].type == kTabGroup) index += subItemsOf(items, index).size();
  }
}

bool isStretched(const Item& item) {
  if (item.sameWidth != 0 || item.hasSample || item.xCenter != 0) return false;
  switch (item.type) {
    case kRadio:
    case kCheckBox:
    case kPicture:
    case kUpDownArrows:
    case kIcon:
    case kMenuItem:
    case kNone:
      return false;
    case kPopup:
      return item.editable;
    case kButton:
      return item.image == 0 && item.imageFile.isEmpty();
    default:
      return true;
  }
}

/// Centres the controls of a row on each other, and lets its groups reach down to its bottom.
void alignRow(const Item& row, Items subItems) {
  const auto isMember = [&row](const Item& item) { return item.layoutLevel == row.layoutLevel + 1; };
  const auto isControl = [&](const Item& item) { return isMember(item) && !item.isContainer(); };
  int32_t top = INT32_MAX;
  int32_t bottom = INT32_MIN;
  for (const Item& item : subItems) {
    if (!isControl(item)) continue;
    top = std::min(top, item.y);
    bottom = std::max(bottom, item.y + item.height - item.gapBelow);
  }
  const int32_t rowBottom = row.y + row.height - (row.type == kGroupBox ? dm.gapStandard : 0);
  for (Item& item : subItems) {
    if (isControl(item)) item.y = top + (item.gapBelow + bottom - item.height - top) / 2;
    if (isMember(item) && item.isGroupOrBox()) item.height = rowBottom - item.y;
  }
}

int32_t topFor(const Item& item, const Item& reference) {
  return reference.y + (item.type == kPicture && reference.type == kGroupBox ? dm.pictureRefOffset + 1 : 0);
}

/// The first group box with a y reference, or picture on one, takes everything below it along.
int32_t makeRoomForReference(DialogDescription& dialog) {
  for (auto item = dialog.items.begin(); item != dialog.items.end(); ++item) {
    const Item* reference = dialog.find(item->yRef);
    if (!reference || !(item->type == kGroupBox || (item->type == kPicture && reference->type == kGroupBox))) continue;
    const int32_t oldTop = item->y;
    const int32_t distance = topFor(*item, *reference) - oldTop;
    for (Item& later : Items(item, dialog.items.end())) {
      if (later.y >= oldTop) later.y += distance;
    }
    return distance;
  }
  return 0;
}

void expand(Item& item, const Item& container) {
  // The items of a tab count from the page's corner.
  const int32_t right = (container.type == kTab ? 0 : container.x) + container.width;
  const int32_t margin = container.type == kGroupBox || container.type == kTab ? dm.gapStandard : 0;
  const int32_t free = std::max(right - margin - item.x - item.width, 0);
  const bool showsText =
      item.type == kStatic || item.type == kEdit || item.type == kList || (item.type == kPopup && item.editable);
  if (item.isGroupOrBox() && container.type != kTab) item.width += free;
  if (showsText && !item.hasSample) {
    item.width += free;
    item.extraWidth = free;
  }
}

void glueToRight(Items items, size_t index, int32_t& right) {
  Item& item = items[index];
  if (item.type == kProgress) {
    item.width = right - item.x;
    return;
  }
  if (!item.glue) return;
  moveSideways(items, index, right - item.width);
  right = item.x - dm.gapStandard;
  for (Item& follower : items) {
    if (item.id == 0 || follower.leftAlign != item.id) continue;
    follower.x = item.x;
    follower.width -= follower.extraWidth;
  }
}

void glueToBottom(Items items, size_t index, int32_t& bottom) {
  Item& item = items[index];
  if (!item.glue || item.type != kButton) return;
  bottom -= item.height;
  // Never up, into the item above, where the column has no room to spare.
  item.y = std::max(item.y, bottom - dm.gapButton);
  for (Item& follower : items) {
    if (item.id != 0 && follower.yRef == item.id) follower.y = item.y;
  }
}

void widenGroupBox(Item& box, Items subItems, const Item& reference) {
  const int32_t growth = reference.width - box.width;
  if (growth <= 0) return;
  box.width += growth;
  for (Item& item : subItems) {
    if (item.type != kStatic && item.type != kRadio && item.type != kCheckBox) item.width += growth;
  }
}

void alignEdges(DialogDescription& dialog, Item& item) {
  if (const Item* other = dialog.find(item.rightAlign)) {
    const int32_t right = other->x + other->width;
    const bool keepsWidth = item.type == kButton || item.type == kPicture || item.type == kIcon;
    if (keepsWidth) item.x = right - item.width;
    item.width = right - item.x;
  }
  if (const Item* popup = dialog.find(item.sameWidthAsPopupEditPart)) {
    item.width += 2 - (popup->smallFont ? dm.popupArrowSmall : dm.popupArrowLarge);
  }
  if (const Item* other = dialog.find(item.bottomRef)) {
    item.height = other->y + other->height - item.y;
    if (item.type == kGroupBox && other->type == kPicture) item.height += item.gapBelow - other->gapBelow;
  }
}

}  // namespace

void ResizeItems(Items run, bool horizontal, int32_t width) {
  for (size_t index = 0; index < run.size(); ++index) {
    Item& item = run[index];
    if (!horizontal && isStretched(item)) item.width = width;
    if (!item.isContainer()) continue;
    const Items subItems = subItemsOf(run, index);
    const int32_t insets = item.type == kGroupBox || item.type == kTab ? 2 * dm.gapStandard : 0;
    ResizeItems(subItems, item.horizontal, item.width - insets);
    if (item.horizontal && item.isGroupOrBox()) alignRow(item, subItems);
    index += subItems.size();
  }
}

int32_t Apply_YX_Refs(DialogDescription& dialog) {
  const int32_t growth = makeRoomForReference(dialog);
  for (size_t index = 0; index < dialog.items.size(); ++index) {
    Item& item = dialog.items[index];
    if (const Item* other = dialog.find(item.yRef); other && item.type != kGroupBox) item.y = topFor(item, *other);
    if (const Item* other = dialog.find(item.leftAlign)) moveSideways(dialog.items, index, other->x);
  }
  return growth;
}

void ExpandGroupItems(const Item& container, Items subItems) {
  for (size_t index = 0; index < subItems.size();) {
    Item& item = subItems[index];
    const Items ownItems = subItemsOf(subItems, index);
    index += 1 + ownItems.size();
    if (!container.horizontal || index == subItems.size()) expand(item, container);
    if (item.isContainer()) ExpandGroupItems(item, ownItems);
  }
}

void ApplyGlue(Items items) {
  for (size_t index = 0; index < items.size(); ++index) {
    const Item& group = items[index];
    if (!group.isGroupOrBox()) continue;
    const int32_t margin = group.type == kGroupBox ? group.gapBelow : 0;
    int32_t edge = (group.horizontal ? group.x + group.width : group.y + group.height) - margin;
    for (size_t member = index + subItemsOf(items, index).size(); member > index; --member) {
      if (items[member].layoutLevel != group.layoutLevel + 1) continue;
      (group.horizontal ? glueToRight : glueToBottom)(items, member, edge);
    }
  }
}

void ApplySpecialAlignments(DialogDescription& dialog) {
  const Items items = dialog.items;
  for (size_t index = 0; index < items.size(); ++index) {
    const Item* other = dialog.find(items[index].sameWidth);
    if (other && items[index].type == kGroupBox) widenGroupBox(items[index], subItemsOf(items, index), *other);
  }
  for (size_t index = 0; index < items.size(); ++index) {
    Item& item = items[index];
    if (const Item* other = dialog.find(item.yCenter)) {
      item.y = other->y - (other->gapBelow + item.height - other->height - item.gapBelow) / 2;
    }
    if (const Item* other = dialog.find(item.xCenter)) {
      moveSideways(items, index, other->x - (item.width - other->width) / 2);
    }
  }
  for (Item& item : items) alignEdges(dialog, item);
}

}  // namespace dialogs
