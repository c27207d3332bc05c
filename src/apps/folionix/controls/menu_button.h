// A push button that opens a menu below it, and the items of such menus. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "framework/controls/push_button.h"
#include "platform/gui/menu.h"

/// For names, in which "&" marks no access key.
CXString literalMenuText(CXString name);
gui::MenuItem menuItem(const CXString& text, bool enabled = true);
gui::MenuItem menuSeparator();

class CMenuButton : public ZT_PushButton {
 public:
  CMenuButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title);

  void OnControlClicked(int16_t /*part*/) override { DoPopupMenuClick(); }

 protected:
  virtual void DoPopupMenuClick() = 0;
  /// Answers the index of the chosen item.
  std::optional<int32_t> Choose(std::vector<gui::MenuItem> items);
};
