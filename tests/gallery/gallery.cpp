/*
 * Builds a document window full of controls at fixed places and records what they broadcast. The
 * constructor makes the window first, because the four add functions use it as the parent of what
 * they create. They also fill the pointers that the tab order and the listener list need, so both
 * are set up after them. The window is shown and selected last, and then the first stop, name,
 * gets the keyboard. Controls that no test reaches for are created without keeping a pointer.
 */
#include "tests/gallery/gallery.h"

#include "framework/controls/icon_pane.h"
#include "framework/controls/popup_menu.h"
#include "framework/controls/progress_indicator.h"
#include "framework/controls/slider.h"
#include "framework/controls/static_text.h"
#include "framework/controls/status_bar.h"
#include "framework/menus/menu.h"
#include "framework/windows/tab_group.h"
#include "platform/gui/system_colors.h"

namespace {

// Places count from the corner of the parent pane: at(12, 34) in a box at (320, 32) is 12 to the
// right of the box's edge.
ZT_S_PaneInfo at(int left, int top, int width, int height = 22) { return {{left, top}, {width, height}}; }

// Makes a new menu for each call, so that the popup and the button do not share one.
ZT_Menu* unitsMenu() {
  auto* menu = new ZT_Menu(1000, u"Units", true);
  // The count is taken before the item is added, so the commands become 1, 2 and 3.
  for (const char* unit : {"Inches", "Centimetres", "Pixels"}) menu->AppendItem(unit, menu->GetNumberItems() + 1);
  return menu;
}

}  // namespace

Gallery::Gallery(ZT_M_Commander* application) {
  ZT_S_WindowProperty property({{60, 60}, {640, 400}}, kWindowLayer_Regular);
  property.SetType(kWindowKind_TopLevelDocument);
  window = new ZT_Window(application, property, u"Controls");
  window->SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  addTextControls();
  addButtons();
  addContainers();
  addBars();
  auto* order = new ZT_TabGroup(window);
  // The order of this list is the order of Tab. One radio button stands for its whole group;
  // latch, box and tabs are no stops.
  for (ZT_M_Commander* stop :
       std::initializer_list<ZT_M_Commander*>{name, password, notes, combo, check, radios[0], arrows, ok}) {
    order->AddSubcommander(stop);
  }
  // What is not in this list, such as the text fields and the radio buttons, leaves nothing in
  // heard.
  for (ZT_M_Broadcaster* source :
       std::initializer_list<ZT_M_Broadcaster*>{toolbar, combo, check, arrows, latch, box, tabs, ok}) {
    source->AddListener(this);
  }
  window->Show();
  window->Select();
  order->SwitchToFirstTarget();
}

void Gallery::addTextControls() {
  new ZT_StaticText(window, at(12, 43, 76, 18), u"&Name:");
  name = new ZT_TextField_SingleLine(window, window, at(90, 40, 210));
  new ZT_StaticText(window, at(12, 73, 76, 18), u"&Password:");
  password = new ZT_TextField_Password(window, window, at(90, 70, 210));
  // The tests expect to find this text unchanged after they try to copy and cut it.
  password->SetPasswordText(u"secret");
  notes = new ZT_TextField_MultiLine(window, window, at(12, 100, 288, 70));
  // "\r" is the line break of the field. The second line is longer than the field is wide, so that
  // there is one to wrap.
  notes->SetText_Unicode(u"Ärger Ë 日本\rA second line that is long enough to be wrapped at the edge.");
  combo = new ZT_ComboPopupMenu(window, window, at(12, 180, 130), kComboPopup_Editable, true);
  // Out of order and in mixed case on purpose, as the combo is created to sort them: alps, Forest,
  // Sea.
  for (const char* keyword : {"Sea", "alps", "Forest"}) combo->AppendMenuItem(keyword);
  new ZT_PopupMenu(window, at(150, 180, 150), u"Units:", unitsMenu(), 42);
}

void Gallery::addButtons() {
  check = new ZT_CheckBox(window, at(12, 212, 200), u"Include sub&folders");
  const char* const titles[] = {"Small", "Medium", "Large"};
  // The buttons start at 12, 102 and 192, which leaves 5 between them. Sharing one group is what
  // lets turning one on turn another off.
  for (int i = 0; i < 3; ++i) radios[i] = new ZT_RadioButton(window, at(12 + 90 * i, 238, 85), titles[i], &sizes);
  // Runs from 1 to 10 and starts at 9, one step before the end, so that two steps show the wrap.
  arrows = new ZT_UpDownArrows(window, window, at(12, 270, 70), 1, 10, 9, true, 0, true);
  new ZT_Slider(window, at(95, 268, 205, 25), 100, 40, true);
  latch = new ZT_Button(window, at(12, 305, 70, 24), u"Latch");
  latch->SetButtonStyle(kButtonStyle_Latching);
  (new ZT_Button(window, at(90, 305, 80, 24), u"Menu"))->AttachPopupMenu(unitsMenu());
  new ZT_IconButton(window, at(178, 303, 28, 28), u"", new ZT_Icon(kIcon_Question));
  new ZT_IconPane(window, at(268, 301, 32, 32), new ZT_Icon(kIcon_Information));
  new ZT_PushButton(window, at(460, 342, 80, 24), u"Cancel");
  ok = new ZT_PushButton(window, at(548, 342, 80, 24), u"OK", true);
  // This number is what listeners receive when the button is pressed, also by Return in a field.
  ok->SetMessage(kOkMessage);
}

void Gallery::addContainers() {
  box = new ZT_PrimaryGroupBox(window, at(320, 32, 308, 66), u"Make previews", kGroupBox_CheckBoxTitle);
  // The first child of the box, by which a test sees whether the check in the title makes the
  // contents active.
  new ZT_StaticText(box, at(12, 34, 280), u"Active while the box is checked");
  auto* plain = new ZT_PrimaryGroupBox(window, at(320, 104, 308, 66), u"Progress");
  auto* progress = new ZT_ProgressIndicator(plain, at(12, 32, 284, 18));
  progress->SetRange(0, 100);
  progress->SetCurrentPosition(60);
  const ZT_S_TabInfo titles[] = {ZT_S_TabInfo(u"General"), ZT_S_TabInfo(u"Display"), ZT_S_TabInfo(u"Server")};
  tabs = new ZT_TabbedView(window, ZT_S_TabbedViewProperty(at(320, 182, 308, 148), 3), titles);
  // Tabs count from 1 and the titles from 0. The panes are added in tab order, and the tests index
  // them by it.
  for (int16_t n = 1; n <= 3; ++n) tabs->AddSubPane(n, new ZT_StaticText(tabs, at(12, 38, 200), titles[n - 1].title));
}

void Gallery::addBars() {
  toolbar = new ZT_Toolbar(window, window, at(0, 0, 640, 26), kToolTip_OwnText, false, true, false);
  // The separator takes a place in the count, so the check button with command 101 is number 3.
  const ZT_S_TBar_ButtonInfo buttons[] = {{1, 100, kToolState_Enabled},
                                          {.style = kToolStyle_Separator},
                                          {1, 101, kToolState_Enabled, kToolStyle_Check},
                                          {1, 102}};
  toolbar->AddButtons(std::size(buttons), buttons);
  toolbar->SetBitmap(gui::Image::standardIcon(gui::StandardIcon::kFolder, 16));
  auto* status = new ZT_StatusBar(window, at(0, 0, 0), true, true, true);
  // The first part ends at 200 and the second takes the rest. Parts count from 1, so the text
  // given for 2 goes there.
  const int32_t edges[] = {200, ZT_StatusBar::kToEnd};
  status->SetParts(edges, std::size(edges));
  status->SetText(u"Ready");
  status->SetText(u"1,000,000 records", 2);
}
