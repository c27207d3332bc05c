// One menu: items that stand for commands. Item numbers count from 1; an operation on an item or a command that the
// menu lacks does nothing. Item numbers are int16_t and commands int32_t, which is what tells the overloads apart.
// Shared by reference count. Main thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/text/cxstring.h"
#include "framework/core/reference_counted.h"
#include "framework/geometry/point.h"
#include "framework/menus/menu_enabler.h"
#include "platform/gui/menu.h"

class ZT_Icon;
class ZT_Window;

class ZT_Menu : public ZT_M_ReferenceCounted, public ZT_M_MenuEnabler {
 public:
  /// Has no items and takes none until CreateNewPlatformMenu.
  ZT_Menu() = default;
  /// Built from a menu of ZT_MenuResources. When there is none of that number, a pop-up starts empty and any other
  /// menu stays without a platform menu.
  ZT_Menu(int16_t menuNumber, const CXString& title, bool asPopup, bool hierarchical = false);
  ZT_Menu(int16_t menuNumber, const CXString& title, std::shared_ptr<gui::Menu> handle, bool hierarchical = false);
  ZT_Menu(const ZT_Menu&) = delete;
  ZT_Menu& operator=(const ZT_Menu&) = delete;
  ~ZT_Menu() override = default;

  void CreateNewPlatformMenu(int16_t menuNumber, const CXString& title, bool popup = true);
  /// Each menu frees its own title, so nothing is left for the end of the program.
  static void FreeAllMenuTitels() {}

  gui::Menu* GetMenuHandle() const { return menu_.get(); }
  int16_t GetMenuID() const { return number_; }
  CXString GetMenuTitle() const { return title_; }
  void SetMenuTitle(const CXString& title) { title_ = title; }
  int16_t GetNumberItems() const;
  int32_t GetCommand(int16_t item) const;
  /// The first item with the command, or 0.
  int16_t GetItemFromCommand(int32_t command) const;
  bool IsSeparator(int16_t item) const;
  bool IsSubmenu(int16_t item) const;
  bool IsItemEnabled(int16_t item) const;

  // ---- Enabling. The first two act on every item with the command and answer whether there was one.
  bool EnableCommand(int32_t command) { return SetCommandEnabled(command, true); }
  bool DisableCommand(int32_t command) { return SetCommandEnabled(command, false); }
  void EnableAllCommands();
  void DisableAllCommands();
  void EnableMenuItem(int16_t item);
  void DisableMenuItem(int16_t item);
  void Enable() {}
  void Disable() {}
  void EnableMenuCommand(int32_t command) override { EnableCommand(command); }
  void DisableMenuCommand(int32_t command) override { DisableCommand(command); }

  // ---- Adding and removing. An `afterItem` of 0 puts the item first, and one outside the menu appends it.
  void AppendItem(const std::string& text, int32_t command) { AppendItem_Unicode(text, command); }
  void AppendItem_Unicode(const CXString& text, int32_t command);
  void AppendSeperator();
  void InsertItem(const std::string& text, int32_t command, int16_t afterItem);
  /// The text "-" makes a separator.
  void InsertItem_Unicode(const CXString& text, int32_t command, int16_t afterItem);
  void InsertSeperator(int16_t afterItem);
  void InsertItemSorted(const CXString& text, int32_t command, tStringComparisonMode mode);
  /// An item that opens `submenu`, under its title. The menu bar must list the submenu for it to be kept up to date.
  void InsertSubmenu(const ZT_Menu& submenu, int32_t command, int16_t afterItem);
  void RemoveItem(int16_t item);
  void RemoveAllItems();

  // ---- Texts
  void GetItemTextIdx_Unicode(uint16_t item, CXString* text) const;
  void GetItemText(uint16_t item, char* buffer, uint16_t size) const;
  void GetItemText(int32_t command, std::string& text) override;
  virtual void GetItemText_Unicode(int32_t command, CXString& text);
  /// The 8-bit setters replace the whole text; the Unicode ones keep the shortcut text after a tab.
  void SetItemText(int16_t item, const std::string& text);
  void SetItemText(int32_t command, const std::string& text) override;
  void SetItemTextIdx_Unicode(int16_t item, const CXString& text);
  void SetItemText_Unicode(int32_t command, const CXString& text) override;

  // ---- Marks, commands and icons
  void SetItemMark(int16_t item, int16_t mark, bool on);
  void SetItemMark(int32_t command, int16_t mark, bool on) override;
  void SetItemCommand(int32_t command, int16_t item);
  void SetMenuItemIcon(int16_t item, ZT_Icon* icon);
  void SetMenuItemIcon(int32_t command, ZT_Icon* icon);
  // Shortcuts live in the menu bar's accelerator table, not in the items.
  void SetItemCommandKey(int32_t, uint16_t) {}
  void SetMenuItemModifiers(int32_t, int16_t) {}
  uint8_t GetMenuItemModifiers(int32_t) const { return 0; }

  // ---- Pop-ups, at a point of the screen
  /// The chosen command reaches the window like one of the menu bar.
  void DoContextPopup(ZT_Window* window, const ZT_Point& where);
  /// Answers the chosen item, or 0, and tells nobody else.
  int16_t DoPopup(ZT_Window* window, const ZT_Point& where);

  /// Turns each item "Text[HIERARCHICALnnn]" into one that opens resource menu nnn, which joins the menu bar's list.
  void ExpandHierarchicalItems();

  /// Whether items that are loaded from a description get shortcuts. Off while a context menu is open.
  static bool gCreateAcceleratorsWhileLoading;

 private:
  gui::MenuItem* ItemAt(int32_t item) const;
  bool SetCommandEnabled(int32_t command, bool enabled);

  std::shared_ptr<gui::Menu> menu_;
  int16_t number_ = 0;
  CXString title_;
  std::vector<ZT_Ref<ZT_M_ReferenceCounted>> icons_;
};
