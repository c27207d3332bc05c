// One of each control, in a window that owns them, and a record of what they broadcast.
#pragma once

#include "framework/controls/check_box.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/controls/group_box.h"
#include "framework/controls/image_button.h"
#include "framework/controls/push_button.h"
#include "framework/controls/radio_button.h"
#include "framework/controls/tabbed_view.h"
#include "framework/controls/up_down_arrows.h"
#include "framework/text/multi_line_field.h"
#include "framework/text/password_field.h"
#include "framework/toolbar/toolbar.h"
#include "framework/windows/window.h"

// Has no destructor and deletes nothing: the pointers are for finding the controls, and one is
// stale once its control has been deleted.
struct Gallery : ZT_M_Listener {
  static constexpr int32_t kOkMessage = 1;
  using Heard = std::vector<std::pair<int32_t, int32_t>>;

  explicit Gallery(ZT_M_Commander* application);
  // Keeps the type and the number of a message and not the message itself, so nothing in heard
  // depends on it later.
  void ListenForMessage(ZT_Message& message) override { heard.emplace_back(message.GetType(), message.GetMessage()); }

  // In order of arrival; it grows until a test clears it.
  Heard heard;
  ZT_Window* window;
  ZT_Toolbar* toolbar;
  ZT_TextField_SingleLine* name;
  ZT_TextField_Password* password;
  ZT_TextField_MultiLine* notes;
  ZT_ComboPopupMenu* combo;
  ZT_CheckBox* check;
  // The radio buttons hold its address.
  ZT_RadioButtonGroup sizes;
  ZT_RadioButton* radios[3];
  ZT_UpDownArrows* arrows;
  ZT_Button* latch;
  ZT_PrimaryGroupBox* box;
  ZT_TabbedView* tabs;
  ZT_PushButton* ok;

 private:
  // These four are called once, by the constructor, after window is set.
  void addTextControls();
  void addButtons();
  void addContainers();
  void addBars();
};
