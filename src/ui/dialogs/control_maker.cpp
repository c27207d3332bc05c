/*
 * Turns laid-out items into live controls and ties them to the dialog. CreateDialogItems takes the
 * items in order: MakeControl builds the pane, Prepare attaches it, and its keyboard target joins
 * the tab order. Tab groups go on to MakeTabs, which calls CreateDialogItems again for the items
 * of each page. Numbered links a control's messages to the dialog, and openGroups_ carries the
 * current radio group from one item to the next. NameControls reads the panes stored in the items,
 * so it has to come after their creation.
 */
#include "ui/dialogs/control_maker.h"

#include "base/resources/module_resources.h"
#include "framework/controls/icon_pane.h"
#include "framework/controls/image_button.h"
#include "framework/controls/progress_indicator.h"
#include "framework/controls/radio_button.h"
#include "framework/controls/radio_button_group.h"
#include "framework/controls/tabbed_view.h"
#include "framework/graphics/icon.h"
#include "framework/graphics/numbered_resource.h"
#include "framework/text/multi_line_field.h"
#include "framework/windows/tab_group.h"
#include "platform/gui/accessibility.h"
#include "ui/buttons/image_button.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog_metrics.h"
#include "ui/helpers/drawing.h"
#include "ui/helpers/labels.h"
#include "ui/images/image_well.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"
#include "ui/ui_error.h"

namespace dialogs {
namespace {

using enum DialogItemKind;

/// The arrows lie beside the room that the layout gave the field.
constexpr int32_t kArrowsWidth = 18;

ZT_S_PaneInfo paneInfoOf(const tDialogItemRec& item) {
  gui::Rect frame = controlFrameOf(item);
  if (item.type == kUpDownArrows) frame.right += kArrowsWidth;
  // A tab page has a colour of its own, which must show through.
  const bool transparent = item.type == kStatic || item.type == kGroupBox || item.type == kIcon;
  return {frame.left, frame.top, frame.right, frame.bottom, true, transparent};
}

}  // namespace

// An item without a pane gives null, as dynamic_cast passes null through. Lists and group boxes
// are tried first because the keys go to the control inside them.
ZT_M_Commander* keyboardTargetOf(const tDialogItemRec& item) {
  if (auto* list = dynamic_cast<CUI_ListControl*>(item.pane)) return list->GetListview();
  if (auto* box = dynamic_cast<CUI_PrimaryGroupBox*>(item.pane)) return box->GetCheckbox();
  return dynamic_cast<ZT_M_Commander*>(item.pane);
}

// Keeps references, so both modules and the radio groups must outlive the maker.
ControlMaker::ControlMaker(CUI_Dialog& dialog, const osFileSpec& module, const osFileSpec& pictureModule,
                           RadioGroups& radioGroups)
    : dialog_(dialog),
      module_(module),
      pictureModule_(pictureModule),
      radioGroups_(radioGroups),
      tabOrder_(new ZT_TabGroup(dialog.GetWindow())) {}

// In item order, so that a group box comes to lie beneath its items.
void ControlMaker::CreateDialogItems(Items items, ZT_TabbedView* view, int32_t page) {
  for (size_t index = 0; index < items.size(); ++index) {
    Item& item = items[index];
    const Items subItems = subItemsOf(items, index);
    item.parentView = view;
    item.page = page;
    item.pane = MakeControl(item, subItems);
    if (item.pane) Prepare(item, *item.pane);
    if (ZT_M_Commander* target = keyboardTargetOf(item)) tabOrder_->AddSubcommander(target);
    if (item.type == kTabGroup) MakeTabs(static_cast<ZT_TabbedView&>(*item.pane), subItems);
    // MakeTabs has already dealt with everything below a tab group, so that is skipped: a group at
    // index 3 with 7 sub-items continues at 11. The items of a group box are not skipped; this
    // same loop makes them, with the same parent as the box.
    if (item.type == kTabGroup || item.type == kTab) index += subItems.size();
  }
}

void ControlMaker::NameControls(Items items) {
  const auto name = [](const Item& item, CXString text) {
    RemoveFirstAmpersandPrefix(text);
    ZT_M_Commander* target = keyboardTargetOf(item);
    auto* pane = target ? dynamic_cast<ZT_Pane*>(target) : item.pane;
    if (pane && pane->GetPlatformWindow()) gui::setAccessibleName(*pane->GetPlatformWindow(), text.view());
  };
  CXString caption;
  for (const Item& item : items) {
    if (item.type == kStatic || item.type == kRadio || item.type == kCheckBox || item.type == kGroupBox) {
      caption = item.text;
    } else if (item.type == kButton || item.type == kTab) {
      // A button or a tab ends the reach of a caption, so that a later field does not inherit it.
      caption = {};
    } else if (item.type == kEdit || item.type == kPopup || item.type == kList) {
      // One without a label of its own belongs to what stands before it, as a unit does to its number.
      const auto label = std::ranges::find(items, item.id, &Item::keyItem);
      if (item.id != 0 && label != items.end()) caption = label->text;
      if (!caption.isEmpty()) name(item, caption);
    }
  }
  for (size_t index = 0; index < items.size(); ++index) {
    if (items[index].type != kGroupBox) continue;
    // Taken from the item and not from the box, which holds only a blank if it has a check box.
    CXString title = items[index].text;
    RemoveFirstAmpersandPrefix(title);
    for (const Item& choice : subItemsOf(items, index)) {
      if (choice.type == kRadio) gui::setAccessibleHint(*choice.pane->GetPlatformWindow(), title);
    }
  }
}

void ControlMaker::MakeTabs(ZT_TabbedView& view, Items tabs) {
  int16_t page = 0;
  // Steps from tab to tab: with 3 and 2 items below two tabs, the tabs are at 0 and 4, and the
  // loop ends at 7.
  for (size_t index = 0; index < tabs.size(); index += 1 + subItemsOf(tabs, index).size()) {
    if (tabs[index].type != kTab) continue;
    view.InsertTab(++page, ZT_S_TabInfo(tabs[index].text));
    CreateDialogItems(subItemsOf(tabs, index), &view, page);
    // The pages share the same room, so each is hidden once it is filled, and the first is shown
    // at the end. Page numbers count from 1, and Prepare hands the same number to AddSubPane
    // through item.page.
    view.HideSubPanes(page);
  }
  view.SelectTab(1, true, false);
  view.ShowSubPanes(1);
}

ZT_View* ControlMaker::ParentOf(const Item& item) const {
  return item.parentView ? static_cast<ZT_View*>(item.parentView) : dialog_.GetWindow();
}

// MakeGroupBox calls this too, for its check box, which is not the item's own pane and so is not
// prepared by CreateDialogItems.
void ControlMaker::Prepare(const Item& item, ZT_Pane& pane) {
  if (item.disabled) pane.Disable();
  if (item.parentView) item.parentView->AddSubPane(static_cast<int16_t>(item.page), &pane);
  if (auto* commander = dynamic_cast<ZT_M_Commander*>(&pane)) commander->SetSuperCommander(&dialog_);
}

// An id of 0 leaves the control unconnected, with no listener and no message set. Returning the
// control lets a call wrap the `new` expression.
template <class Control>
Control* ControlMaker::Numbered(const Item& item, Control* control) {
  if (item.id == 0) return control;
  control->AddListener(&dialog_);
  control->SetMessage(item.id);
  return control;
}

ZT_Pane* ControlMaker::MakeControl(Item& item, Items subItems) {
  ZT_View* parent = ParentOf(item);
  const ZT_S_PaneInfo info = paneInfoOf(item);
  switch (item.type) {
    case kButton:
      return MakeButton(item);
    case kGroupBox:
      return MakeGroupBox(item);
    case kRadioGroup:
      // radioGroups_ owns the groups, and openGroups_ only points to them; as each is held by a
      // unique_ptr, the pointers stay valid when the vector grows. If A is opened, then B opened
      // and ended, the next radio button belongs to A again.
      openGroups_.push_back(radioGroups_.emplace_back(std::make_unique<ZT_RadioButtonGroup>()).get());
      return nullptr;
    case kRadioGroupEnd:
      if (!openGroups_.empty()) openGroups_.pop_back();
      return nullptr;
    case kStatic:
      return new CUI_StaticText(parent, info, item.text, item.frame, item.lines);
    case kEdit:
      return MakeEdit(item);
    case kRadio:
      return Numbered(item,
                      new ZT_RadioButton(parent, info, item.text, openGroups_.empty() ? nullptr : openGroups_.back()));
    case kCheckBox:
      return Numbered(item, new ZT_CheckBox(parent, info, item.text));
    case kTabGroup:
      return new ZT_TabbedView(parent, ZT_S_TabbedViewProperty(info));
    case kPopup:
      return MakePopup(item, subItems);
    case kPicture:
      return new CUI_ImageWell(parent, info, item.text, item.frame, &module_);
    case kProgress:
      return new ZT_ProgressIndicator(parent, info);
    case kUpDownArrows:
      return new CUI_UpDownArrows(parent, &dialog_, info);
    case kList:
      return MakeList(item, subItems);
    case kIcon:
      return MakeIcon(item);
    default:
      return nullptr;
  }
}

ZT_Pane* ControlMaker::MakeButton(const Item& item) {
  const ZT_S_PaneInfo info = paneInfoOf(item);
  if (item.image != 0) {
    std::string module = pictureModule_.toUtf8();
    // The module of the resource file is the second choice. If neither has the bitmap, the error
    // is reported and the item still becomes a push button with its text.
    if (graphics::loadBitmap(item.image, module).isNull()) module = GetModuleRsrcFile()->module.toUtf8();
    if (!graphics::loadBitmap(item.image, module).isNull()) {
      return Numbered(item, new ZT_PictureButton(ParentOf(item), info, {}, module, static_cast<int16_t>(item.image),
                                                 kJustify_Center, kAlign_Center, 0, kImageAlign_Center,
                                                 kImageAlign_Center, 0, 0, 1));
    }
    reportError(UIError::kResourceMissing, CXString::formatted("Bitmap %d.png", item.image));
  } else if (!item.imageFile.isEmpty()) {
    return Numbered(item, new CUI_ImageButton(ParentOf(item), info.location, item.imageFile, &module_));
  }
  return Numbered(item, new CUI_PushButton(ParentOf(item), info, item.text, item.id == kDialogOK));
}

ZT_Pane* ControlMaker::MakeEdit(const Item& item) {
  // The wrapper is a local that only builds and fills the field; the field itself was made with
  // `new` and stays when the wrapper goes.
  CUI_EditText edit(ParentOf(item), &dialog_, paneInfoOf(item), item.lines > 1, item.password, item.keyFilter,
                    item.hScroll);
  ZT_TextField_SingleLine* field = edit.GetTextField();
  if (auto* multiLine = dynamic_cast<ZT_TextField_MultiLine*>(field)) multiLine->SetInfoItemNumberOfLines(item.lines);
  edit.SetText(item.text);
  field->SetReadOnly(item.readOnly);
  return field;
}

ZT_Pane* ControlMaker::MakePopup(const Item& item, Items entries) {
  auto* popup = new CUI_PopupMenu(ParentOf(item), &dialog_, paneInfoOf(item), item.editable, item.sorted);
  for (const Item& entry : entries) {
    if (entry.type != kMenuItem) continue;
    if (entry.text == u"-") {
      popup->AppendSeparator();
    } else {
      popup->AppendMenuItem_Unicode(entry.text);
    }
  }
  return Numbered(item, popup);
}

ZT_Pane* ControlMaker::MakeList(const Item& item, Items columns) {
  auto* control = new CUI_ListControl(ParentOf(item), &dialog_, paneInfoOf(item), item.header);
  CUI_Listview* list = control->GetListview();
  const auto addColumn = [list](const CXString& title, int32_t width) {
    list->InsertColumn(list->GetColumnCount(), {.title = title, .width = static_cast<int16_t>(width)});
  };
  for (const Item& column : columns) addColumn(column.text, column.textWidth);
  // Without columns the list gets a single untitled one. In a list 200 wide with a scroll bar of
  // 17, a text width of 120 gives 183, while one of 250 gives 250.
  if (columns.empty()) addColumn({}, std::max(item.textWidth, list->Width() - dm.scrollBarWidth));
  if (item.id != 0) {
    control->AddListener(&dialog_);
    list->AddListener(&dialog_);
  }
  return control;
}

ZT_Pane* ControlMaker::MakeIcon(const Item& item) {
  ZT_Icon* icon = nullptr;
  // Null if the icon cannot be loaded; CreateDialogItems then passes over Prepare.
  return Load_ZT_Icon(item.icon, module_, &icon) ? new ZT_IconPane(ParentOf(item), paneInfoOf(item), icon) : nullptr;
}

ZT_Pane* ControlMaker::MakeGroupBox(const Item& item) {
  const ZT_S_PaneInfo info = paneInfoOf(item);
  // The blank keeps the title from being empty, so that CUI_PrimaryGroupBox::OnDrawSelf still
  // breaks the frame line, here for the check box.
  auto* box = new CUI_PrimaryGroupBox(ParentOf(item), info, item.checkbox ? CXString(u" ") : item.text);
  // Puts the frame line at half the height of the title: with a line height of 16 it is drawn at
  // 8.
  box->SetDrawingMetrics(dm.lineHeight / 2, 0);
  if (item.checkbox) {
    const ZT_S_PaneInfo title(info.location + ZT_Point(dm.gapStandard, 0),
                              {item.textWidth + dm.choiceBoxWidth, dm.lineHeight});
    // The item's id goes to the check box, so the dialog hears from that and not from the box
    // around it.
    box->SetCheckboxForDrawing(Numbered(item, new ZT_CheckBox(ParentOf(item), title, item.text)));
    Prepare(item, *box->GetCheckbox());
  }
  return box;
}

}  // namespace dialogs
