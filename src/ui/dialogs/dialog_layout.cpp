/*
 * Turns a flat list of nested items into pixel positions and a window size. The first placing is a
 * recursion: LayoutDialog walks a row or a column, sizes plain controls itself and hands
 * containers to layOutContainer, which calls it again for their sub-items. Positions go down as
 * arguments, and sizes come back up in an Extent. layOut runs this between the matching of widths
 * and the later passes, which correct what the first placing could not know, such as the full
 * width.
 */
#include "ui/dialogs/dialog_layout.h"

#include <algorithm>
#include <numeric>

#include "ui/dialogs/dialog_metrics.h"

namespace dialogs {
namespace {

using enum DialogItemKind;
using Item = tDialogItemRec;

/// What a row or a column takes up.
struct Extent {
  int32_t width = 0;
  int32_t height = 0;
  /// The part of a row's width that lies behind its last item.
  int32_t trailingGap = 0;
  int32_t tabTitlesWidth = 0;
  // Points into the description's items, so none may be added or removed during the layout.
  const Item* lowest = nullptr;

  int32_t contentWidth() const { return width - trailingGap; }
  int32_t gapAtBottom() const { return lowest ? lowest->gapBelow : 0; }
};

// Joins items that refer to each other, directly or through others, into rings that share one
// number, then gives each the widest text of its ring. With widths 40, 70 and 55, and item 0
// referring to item 2, the rings are 2, 1, 2 and item 0 gets 55.
void AdjustSameWidthItems(DialogDescription& dialog) {
  std::vector<Item>& items = dialog.items;
  std::vector<size_t> ring(items.size());
  std::iota(ring.begin(), ring.end(), 0);
  for (size_t index = 0; index < items.size(); ++index) {
    if (const Item* other = dialog.find(items[index].sameWidth)) {
      // Both values are copied because replace takes references, and the entries behind them
      // change on the way.
      std::ranges::replace(ring, size_t{ring[index]}, size_t{ring[other - items.data()]});
    }
  }
  std::vector<int32_t> widest(items.size());
  for (size_t index = 0; index < items.size(); ++index) {
    widest[ring[index]] = std::max(widest[ring[index]], items[index].textWidth);
  }
  for (size_t index = 0; index < items.size(); ++index) items[index].textWidth = widest[ring[index]];
}

void setCell(Item& item, int32_t width, int32_t controlHeight, int32_t gapBelow) {
  item.width = width;
  // The gap is part of the height, so a column can simply add heights up. controlFrameOf takes it
  // off again.
  item.height = controlHeight + gapBelow;
  item.gapBelow = gapBelow;
}

void sizeButton(Item& item) {
  if (item.image != 0 || !item.imageFile.isEmpty()) {
    const int32_t edge = item.image == kSmallButtonImage ? dm.smallPictureButtonSize : dm.pictureButtonSize;
    return setCell(item, edge, edge, dm.gapButton);
  }
  const int32_t width = item.textWidth + 2 * dm.buttonTextPadding;
  // With a sample the button may be narrower than the standard width.
  setCell(item, item.hasSample ? width : std::max(width, dm.buttonWidth), dm.buttonHeight, dm.gapButton);
}

void sizeControl(Item& item) {
  const int32_t indented = item.indent * dm.indentStep + item.textWidth;
  const int32_t frame = item.frame ? dm.padding : 0;
  switch (item.type) {
    case kButton:
      return sizeButton(item);
    case kStatic:
      return setCell(item, indented + 2 * dm.padding + frame,
                     (item.lines == 1 ? dm.staticHeight : item.lines * dm.lineHeight) + frame, dm.gapStatic);
    case kEdit:
      if (item.lines == 1) return setCell(item, indented + 1, dm.editHeight, dm.gapEdit);
      return setCell(item, indented + 1, dm.padding + item.lines * (dm.lineHeight + 1) + 1, dm.gapStandard);
    case kRadio:
    case kCheckBox:
      return setCell(item, indented + dm.choiceBoxWidth,
                     item.lineCount == 1 ? dm.choiceHeight : item.lineCount * dm.lineHeight, dm.gapChoice);
    case kPopup:
      return setCell(item, indented + (item.smallFont ? dm.popupArrowSmall : dm.popupArrowLarge), dm.popupHeight,
                     dm.gapChoice);
    case kProgress:
      return setCell(item, std::max(indented, dm.progressHeight), dm.progressHeight, dm.gapChoice);
    case kColumn:
      item.width = indented + 2;
      item.gapBelow = dm.gapChoice;
      return;
    case kPicture:
    case kIcon:
      return setCell(item, item.imageWidth, item.imageHeight, dm.gapChoice);
    case kUpDownArrows:
      return setCell(item, item.textWidth + dm.upDownHeight - dm.upDownHeight * 15 / 100, dm.upDownHeight,
                     dm.gapStandard);
    case kItemSeparator:
      item.height = dm.gapStandard / 2;
      return;
    default:
      return;
  }
}

Extent LayoutDialog(Items run, gui::Point position, bool horizontal);

void layOutContainer(Item& item, Items subItems, Extent& outer) {
  gui::Point start{item.x, item.y};
  // A tab's items are placed from the corner of its page, so the tab's own position stays out of
  // it.
  if (item.type == kTab) start = {dm.gapStandard, dm.tabTop};
  if (item.type == kGroupBox) start = {item.x + dm.gapStandard, item.y + dm.groupBoxTop};
  const Extent inner = LayoutDialog(subItems, start, item.horizontal);
  // The gap below the lowest item gives way to a standard one inside the frame. A height of 100
  // with a gap of 5, and 14 for each of the other two, makes 123.
  const int32_t framedHeight = inner.height - inner.gapAtBottom() + dm.gapStandard + item.gapBelow;

  item.width = std::max(item.textWidth, inner.contentWidth());
  item.height = inner.height;
  switch (item.type) {
    case kTabGroup:
      item.width = std::max(inner.width, inner.tabTitlesWidth);
      outer.lowest = &item;
      break;
    case kTab:
      // Adds up in the extent of the tab group, which must be wide enough for its titles side by
      // side.
      outer.tabTitlesWidth += item.textWidth + dm.tabLabelPadding;
      item.width = std::max(item.textWidth, inner.contentWidth() + 2 * dm.gapStandard);
      item.height = dm.tabTop + framedHeight;
      break;
    case kGroupBox:
      if (item.checkbox) item.width = std::max(item.width, item.textWidth + dm.choiceBoxWidth);
      item.width += 2 * dm.gapStandard;
      item.height = dm.groupBoxTop + framedHeight;
      outer.lowest = &item;
      break;
    case kList:
      item.width += dm.scrollBarWidth + 2 * dm.listRowPadding + 3;
      item.height =
          (item.header ? dm.listHeaderHeight : 0) + (dm.lineHeight + dm.listRowPadding + 1) * item.lines + dm.padding;
      outer.lowest = &item;
      break;
    default:
      if (inner.lowest) outer.lowest = inner.lowest;
  }
}

void noteIfLowest(const Item& item, Extent& extent) {
  if (item.type == kItemSeparator || item.type == kRadioGroupEnd) return;
  const auto reach = [](const Item& of) { return of.y + of.height + of.gapBelow; };
  if (!extent.lowest || reach(item) > reach(*extent.lowest)) extent.lowest = &item;
}

void advance(const Item& item, bool horizontal, gui::Point& position, Extent& extent) {
  // Tabs share one place, so the position stays and the largest page sets the size.
  if (item.type == kTab) {
    extent.width = std::max(extent.width, item.width);
    extent.height = std::max(extent.height, item.height);
  } else if (horizontal) {
    // Overwritten by each item, so that only the gap behind the last one remains. Two buttons of
    // 75 with gaps of 14 give a width of 178 and a content width of 164.
    extent.trailingGap = item.type == kStatic || item.type == kColumn ? 0 : dm.gapStandard;
    position.x += item.width + extent.trailingGap;
    extent.width += item.width + extent.trailingGap;
    extent.height = std::max(extent.height, item.height);
  } else {
    position.y += item.height;
    extent.height += item.height;
    extent.width = std::max(extent.width, item.width);
  }
}

Extent LayoutDialog(Items run, gui::Point position, bool horizontal) {
  Extent extent;
  for (size_t index = 0; index < run.size(); ++index) {
    Item& item = run[index];
    if (item.type == kNone || item.type == kMenuItem) continue;
    item.x = position.x;
    item.y = position.y;
    item.gapBelow = dm.gapStandard;
    if (item.isContainer()) {
      const Items subItems = subItemsOf(run, index);
      layOutContainer(item, subItems, extent);
      // The container has placed these already.
      index += subItems.size();
    } else {
      sizeControl(item);
      noteIfLowest(item, extent);
      // So that the buttons of a radio group line up with the rest of the row that holds the group.
      if (item.type == kRadio && horizontal) item.layoutLevel = item.level - 1;
    }
    advance(item, horizontal, position, extent);
  }
  return extent;
}

}  // namespace

// Each item stands before its own sub-items, so these end at the first item that is no deeper. For
// levels 0, 1, 2, 1, 0 and index 0 there are three.
Items subItemsOf(Items items, size_t index) {
  const Items rest = items.subspan(index + 1);
  const int32_t level = items[index].level;
  return {rest.begin(), std::ranges::find_if(rest, [level](const Item& item) { return item.level <= level; })};
}

gui::Rect controlFrameOf(const Item& item) {
  return {item.x + item.indent * dm.indentStep, item.y, item.x + item.width, item.y + item.height - item.gapBelow};
}

void layOut(DialogDescription& dialog) {
  forceInitMetrics();
  const Items items = dialog.items;
  AdjustSameWidthItems(dialog);
  const Extent content = LayoutDialog(items, {dm.marginH, dm.marginV}, false);
  ResizeItems(items, false, content.width);
  const int32_t growth = Apply_YX_Refs(dialog);
  if (!items.empty()) ExpandGroupItems(items.front(), subItemsOf(items, 0));
  ApplyGlue(items);
  ApplySpecialAlignments(dialog);
  // The margin takes the place of the gap below the lowest item. A content height of 200 with
  // margins of 14, no growth and a gap of 6 gives 222.
  dialog.size = {content.width + 2 * dm.marginH, content.height + 2 * dm.marginV + growth - content.gapAtBottom()};
}

}  // namespace dialogs
