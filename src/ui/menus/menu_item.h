// An entry of a menu: a command, a separator, or the entry that opens a sub-menu. Its state shows once its menu is
// attached. See CUI_MenuNode for ownership and threads.
#pragma once

#include <memory>

#include "base/text/cxstring.h"
#include "platform/gui/image.h"
#include "platform/gui/menu.h"
#include "ui/menus/menu_node.h"

class CUI_MenuItem final : public CUI_MenuNode {
 public:
  static constexpr int32_t kSeparator = -1;
  static constexpr int32_t kNoIcon = -1;

  CUI_MenuItem();
  ~CUI_MenuItem() override;

  /// A command for an item that is made at run time. Any thread.
  static int32_t getNextMenuItemID();

  bool initialize(int32_t command = kSeparator, const CXString& name = {});
  void invalidate() { valid_ = false; }
  /// Lets go of the sub-menu and of the shortcut.
  void finalize();

  int32_t getCommand() const { return command_; }
  const CXString& getName() const { return name_; }
  /// Shown with the text of the item's shortcut behind it.
  bool setName(const CXString& name);
  bool isSeparator() const { return command_ == kSeparator && !hasSubMenu(); }
  /// Free text for the program.
  const CXString& getActionCommand() const { return actionCommand_; }
  bool setActionCommand(const CXString& text);

  /// The menus are handed out without a reference.
  bool hasSubMenu() const { return subMenu_.get() != nullptr; }
  bool getSubMenu(CUI_Menu** menu) const;
  bool getParentMenu(CUI_Menu** menu) const;
  /// Null outside a menu. Also of an item that has been invalidated.
  CUI_Menu* peekParentMenu() const { return parent_; }
  bool isAttached() const;

  /// Also of the sub-menu.
  bool setEnabled(bool enabled) override;
  /// These two ask the entry on screen, which the commanders change too.
  bool isUIEnabled() const;
  bool isUIChecked();
  /// What isUIChecked answered last.
  bool isChecked() const { return checked_; }

  /// Without `besideText` the picture stands in place of the text.
  bool setImage(const gui::Image& image, bool besideText = true);
  /// The module's "Bitmap <number>.png"; null stands for the program.
  bool setItemIcon(int32_t number, const osFileSpec* module = nullptr);
  /// `key` is a gui::VirtualKey and `modifiers` holds ShortcutModifier bits.
  bool setCmdModifier(uint16_t key, uint32_t modifiers);
  uint16_t getShortcutKey() const { return key_; }
  uint32_t getShortcutModifiers() const { return modifiers_; }

 private:
  friend class CUI_Menu;

  /// For the parent, once it has made the entry.
  void attachToMenu(CUI_Menu* menu);
  void detach();
  gui::MenuItem* entry() const;
  void showName();
  void showIcon();
  void addShortcut();
  void removeShortcut();
  void showEnabled(bool enabled);

  CUI_Menu* parent_ = nullptr;
  CUI_MenuPtr subMenu_;
  CXString actionCommand_;
  CXString name_;
  int32_t command_ = kSeparator;
  bool checked_ = false;
  bool shown_ = false;
  bool hasShortcut_ = false;
  int32_t iconNumber_ = kNoIcon;
  osFileSpec iconModule_;
  uint32_t modifiers_ = 0;
  uint16_t key_ = 0;
};
