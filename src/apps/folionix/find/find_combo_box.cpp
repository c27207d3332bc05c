#include "apps/folionix/find/find_combo_box.h"

#include "apps/folionix/find/find_condition.h"
#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/view_fields.h"
#include "base/text/number_text.h"
#include "framework/graphics/theme.h"
#include "framework/windows/window.h"
#include "platform/gui/port.h"

namespace {

constexpr int32_t kInset = 3;
constexpr int32_t kStarWidth = 15;
constexpr int32_t kFaintPercent = 20;

}  // namespace

CFindComboBox::CFindComboBox(ZT_Window& window, CFindCondition& row, const ZT_Rect& frame)
    : ZT_ComboPopupMenu(&window, &window, {frame.GetLeftTop(), frame.GetSize()}, kComboPopup_List, false, true),
      row_(row) {
  AddListener(&row);
}

void CFindComboBox::SetEntries(const std::vector<CXString>& texts, tComboPopupStyle style) {
  SetStyle(style);
  RemoveAllMenuItems();
  for (const CXString& text : texts) AppendMenuItem_Unicode(text);
}

void CFindComboBox::SetListEntries(const std::vector<CXString>& texts, ValueInterpretation interpretation) {
  drawsStars_ = interpretation == ValueInterpretation::kRating;
  const bool isDrawn = drawsStars_ || interpretation == ValueInterpretation::kLabel;
  SetEntries(texts, isDrawn ? kComboPopup_OwnerDrawn : kComboPopup_List);
}

gui::Result CFindComboBox::On_WM_DRAWITEM(const gui::Message& message) {
  if (message.item < 0 || message.item >= CountItemsInMenu()) return 0;
  gui::Port& port = *message.port;
  const gui::Rect& area = message.area;
  const gui::Rect inside{area.left + kInset, area.top + kInset, area.right - kInset, area.bottom - kInset};
  const bool selected = message.value != 0;
  if (selected) port.fill(area, {theme::accent()});
  if (!drawsStars_) {
    const CXString color = GetMenuItemText_Unicode(static_cast<int16_t>(message.item + 1));
    port.fill(inside, {colorFromRGB(text::parseInteger(color.toUtf8()))});
    return 0;
  }
  const gui::Color background = selected ? theme::accent() : theme::list();
  std::vector<tValueListEntry> entries(CountItemsInMenu());
  for (size_t index = 0; index < entries.size(); ++index) {
    entries[index].text = GetMenuItemText_Unicode(static_cast<int16_t>(index + 1));
  }
  rating::drawStars(port, {inside.left, area.top, inside.right, area.bottom}, rating::starsOf(entries, message.item),
                    rating::mostStarsOf(entries),
                    {.width = kStarWidth, .empty = theme::mixed(background, theme::inkOn(background), kFaintPercent)});
  return 0;
}

bool CFindComboBox::OnCanAcceptDrag(IDataObject* data, uint16_t, gui::Point, uint32_t*) {
  return row_.AcceptsDrop(data);
}

void CFindComboBox::OnDragOver(uint16_t, gui::Point, uint32_t* effect) {
  // Never a move, after which the source would give up what was dragged.
  *effect = GetDropTarget()->GetDataSource() ? gui::kDropCopy : gui::kDropNone;
}

void CFindComboBox::OnDrop(IDataObject* data, uint16_t, gui::Point, uint32_t* effect) {
  *effect = gui::kDropCopy;
  row_.Drop(data);
}
