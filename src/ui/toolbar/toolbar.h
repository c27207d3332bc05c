// A strip of buttons, separators and edit fields, loaded from an XML resource, that send menu commands. A dockable one
// can be dragged off into a window of its own. It owns its items and that window. Main thread only.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "ui/toolbar/toolbar_button.h"

class CUI_ToolbarButtonPane;
class CUI_ToolbarWindow;

/// Broadcast as kMessageType_Toolbar.
inline constexpr int32_t kToolbarMessage_Undocked = -21;
inline constexpr int32_t kToolbarMessage_Docked = -22;

class ToolbarOverflow;

namespace gui {
class DragOutline;
}

class CUI_Toolbar : public ZT_View, public ZT_M_Commander, public ZT_M_Broadcaster {
 public:
  /// Loads "<name>.xml" of the module's resources. `title` is that of the floating window.
  CUI_Toolbar(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, CXString name,
              CXString title, const osFileSpec* module, bool dockable);
  ~CUI_Toolbar() override;

  // ---- Items, counted from 0

  /// Replaces all items. Those that were read before a failure stay.
  bool LoadButtons();
  int32_t countButtons() const { return static_cast<int32_t>(items_.size()); }
  bool getButton(int32_t index, CUI_AbstractToolbarButton** item) const;
  /// The first item with that command.
  bool getButtonByID(int32_t command, CUI_AbstractToolbarButton** item) const;
  /// These take the button over, unless they fail.
  bool appendButton(CUI_ToolbarButton* button) { return addButton(countButtons(), button); }
  bool addButton(int32_t index, CUI_ToolbarButton* button);
  bool removeButtonAt(int32_t index);
  bool setDefaultTooltip(CUI_ToolbarButtonPane* pane);
  void ButtonsMouseOut();
  ZT_Rect GetTotalButtonBounds() const;
  int32_t getContentWidth() const;

  void setBackgroundColor(const ZT_RGBColor& color);
  void setDefaultBackgroundColor();

  // ---- Commands go to the handler, or without one to the current target.

  void SetCommandHandler(ZT_M_Commander* handler) { commandHandler_ = handler; }
  virtual int16_t OnHandleToolbarCommand(int32_t command);

  // ---- Docking. Points are on the screen.

  bool IsDockable() const { return dockable_; }
  bool IsDocked() const { return floatingWindow_ == nullptr; }
  CUI_ToolbarWindow* GetFloatingWindow() const { return floatingWindow_; }
  ZT_Size GetToolbarPreviousSize() const { return previousSize_; }
  /// A height of 0 is that of the items.
  void CreateToolbarWindow(const ZT_Point& where, int32_t height = 0);
  void DestroyToolbarWindow();
  void TrackDockingToolbar(const ZT_Point& press);
  void TrackToolbarOutline(const ZT_Point& point);
  static void AdaptMDIClientWinToMainframe();

  /// The release that leaves no reference deletes the tool bar. Most have an owner and are never counted.
  int32_t AddRef() { return ++referenceCount_; }
  int32_t Release();

  /// These two act on the floating window while there is one.
  void Show() override;
  void Hide() override;
  bool CanBecomeTarget() override { return false; }
  void OnSetSize(const ZT_Size& size) override;
  ZT_Size GetBestSize() override { return {10, 10}; }
  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_WM_COMMAND(const gui::Message& message) override;

 protected:
  void ShowSelf() override;
  void OnDrawSelf(ZT_Region& region) override;
  void drawToolbarBackground();
  void drawDragger();

 private:
  friend class CUI_AbstractToolbarButton;
  friend class CUI_ToolbarWindow;

  /// The floating window has no dragger.
  static constexpr ZT_Point kFloatingOffset{-10, 1};

  ZT_View* itemView();
  /// These two are as in the docked tool bar.
  int32_t rightEdgeOf(CUI_AbstractToolbarButton& item) const;
  int32_t leftEdgeFor(int32_t index) const;
  void placeItemsFrom(int32_t index);
  /// Answers the window, if there is one, which is then empty and no longer the tool bar's.
  CUI_ToolbarWindow* leaveFloatingWindow();

  const CXString name_;
  const CXString title_;
  const osFileSpec module_;
  const bool dockable_;
  std::vector<CUI_AbstractToolbarButton*> items_;
  ZT_M_Commander* commandHandler_ = nullptr;
  CUI_ToolbarWindow* floatingWindow_ = nullptr;
  ZT_Size previousSize_;
  ZT_Point pressPoint_;
  std::unique_ptr<gui::DragOutline> outline_;
  std::unique_ptr<ToolbarOverflow> overflow_;
  std::atomic<int32_t> referenceCount_ = 0;
};
