// A row of image buttons that send their commands to the current target. A dockable one can be dragged off into a
// floating window and back, and broadcasts kMessageType_Toolbar when it is. Indexes are int16_t and count from 1;
// commands are int32_t, and one that is on no button is ignored. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "framework/tooltips/tool_tip.h"
#include "platform/gui/image.h"

class ZT_ToolbarWindow;

inline constexpr int32_t kToolbarMessage_Floating = -21;
inline constexpr int32_t kToolbarMessage_Docked = -22;

enum ZT_E_TOOL_STATE : int16_t {
  kToolState_Checked = 0x01,
  kToolState_Pressed = 0x02,
  kToolState_Enabled = 0x04,
  kToolState_Hidden = 0x08,
  kToolState_Indeterminate = 0x10,
};

enum ZT_E_TOOL_STYLE : int16_t {
  kToolStyle_Button = 0,
  kToolStyle_Separator = 0x01,
  kToolStyle_Check = 0x02,
  kToolStyle_Group = 0x04,  ///< One of its neighbours in the group is checked at a time.
};

struct ZT_S_TBar_ButtonInfo {
  int16_t image = -1;  ///< In the bitmap strip, counted from 1.
  int32_t command = 0;
  int16_t state = 0;
  int16_t style = kToolStyle_Button;
  int16_t stringIndex = -1;
  const char** data = nullptr;
};

struct ZT_S_TBar_ButtonProperty {
  int16_t image = -1;
  int32_t command = 0;
  int16_t state = 0;
  int16_t style = kToolStyle_Button;
  int16_t stringIndex = -1;
  bool checked = false;

  /// Leaves `checked` out.
  bool operator==(const ZT_S_TBar_ButtonProperty& other) const;
};

class ZT_Toolbar : public ZT_View, public ZT_M_Commander, public ZT_M_Broadcaster {
 public:
  ZT_Toolbar(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, int32_t toolTipStringResID,
             bool useLiveTracking, bool dockable, bool withDivider);
  ~ZT_Toolbar() override;

  // ---- Buttons
  void AddBitmap(int16_t bitmapNumber, int16_t imageCount);
  void SetBitmap(const gui::Image& strip);
  void AddButtons(int16_t count, const ZT_S_TBar_ButtonInfo* infos);
  void SetButtonSize(int16_t buttonWidth, int16_t buttonHeight, int16_t bitmapWidth, int16_t bitmapHeight);
  int16_t GetButtonCount() const { return static_cast<int16_t>(buttons_.size()); }
  ZT_Rect GetButtonBounds(int16_t index) const;
  /// Opens a menu in which the user shows or hides a button.
  void Customize();
  ZT_S_TBar_ButtonProperty GetButtonInfo(int16_t index) const;
  ZT_S_TBar_ButtonProperty GetButtonInfo(int32_t command) const {
    return GetButtonInfo(FindButtonIndexFromCommand(command));
  }
  /// Changes the record, but not the state that the button is in.
  void SetButtonInfo(const ZT_S_TBar_ButtonProperty& record, int16_t index);
  /// These two answer 0 when there is none.
  int16_t FindButtonIndexFromCommand(int32_t command) const;
  int16_t FindButtonIndexFromButtonProperty(const ZT_S_TBar_ButtonProperty& record) const;

  // ---- Their states
  void EnableButton(int16_t index) { SetState(index, kToolState_Enabled, true); }
  void EnableButton(int32_t command) { EnableButton(FindButtonIndexFromCommand(command)); }
  void DisableButton(int16_t index) { SetState(index, kToolState_Enabled, false); }
  void DisableButton(int32_t command) { DisableButton(FindButtonIndexFromCommand(command)); }
  void CheckButton(int32_t command, bool on) { PushButton(command, kToolState_Checked, on); }
  void PressButton(int32_t command, bool on) { PushButton(command, kToolState_Pressed, on); }
  void SetButtonIndeterminate(int32_t command, bool on);
  bool IsButtonChecked(int32_t command) const { return CommandHas(command, kToolState_Checked); }
  bool IsButtonEnabled(int32_t command) const { return CommandHas(command, kToolState_Enabled); }
  bool IsButtonHidden(int32_t command) const { return CommandHas(command, kToolState_Hidden); }
  bool IsButtonIndeterminate(int32_t command) const { return CommandHas(command, kToolState_Indeterminate); }
  bool IsButtonPressed(int32_t command) const { return CommandHas(command, kToolState_Pressed); }

  gui::Result HandleToolbarCommand(int32_t command) { return OnHandleToolbarCommand(command); }
  int32_t GetToolTipStringResID() const { return toolTipStringResID_; }
  /// With it, only the button under the mouse has a frame.
  bool GetUseLiveTracking() const { return liveTracking_; }
  void SetUseLiveTracking(bool use);

  // ---- Floating. `where` is on the screen.
  bool IsDockable() const { return dockable_; }
  ZT_ToolbarWindow* GetToolbarWindow() const;
  ZT_Size GetToolbarPreviousSize() const { return previousFrame_.GetSize(); }
  virtual void CreateToolbarWindow(const ZT_Point& where);
  void DestroyToolbarWindow();
  bool AllowSubcommanderRemoval(ZT_M_Commander* subcommander) override;

  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  /// Called after every docking and undocking.
  virtual void AdaptMDIClientWinToMainframe() {}
  virtual gui::Result OnHandleToolbarCommand(int32_t command);
  void OnDrawSelf(ZT_Region& region) override;

 private:
  struct Button {
    ZT_S_TBar_ButtonProperty record;
    int16_t state;
  };

  bool Exists(int16_t index) const { return index >= 1 && index <= GetButtonCount(); }
  bool Has(int16_t index, int16_t bits) const { return Exists(index) && (buttons_[index - 1].state & bits); }
  bool CommandHas(int32_t command, int16_t bit) const { return Has(FindButtonIndexFromCommand(command), bit); }
  void SetState(int16_t index, int16_t bit, bool on);
  void PushButton(int32_t command, int16_t bit, bool on);
  int16_t WidthOf(int16_t index) const;
  /// 0 where there is no enabled button.
  int16_t ButtonAt(const ZT_Point& point) const;
  ZT_Rect GetTotalButtonBounds() const;
  void DrawButton(gui::Port& port, int16_t index);
  void SetHotButton(int16_t index);
  void OnButtonDown(const ZT_Point& point);
  void Click(int16_t index);
  void TrackDockingToolbar(const ZT_Point& start);
  void ReturnToSuperview();

  std::vector<Button> buttons_;
  std::unique_ptr<ZT_ToolTip> toolTip_;
  const int32_t toolTipStringResID_;
  gui::Image strip_;
  ZT_Size buttonSize_{23, 21};
  ZT_Size bitmapSize_{16, 15};
  int16_t hotButton_ = 0;
  int16_t heldButton_ = 0;
  bool liveTracking_;
  const bool dockable_;
  const bool withDivider_;
  std::weak_ptr<ZT_Window> floatingWindow_;
  ZT_Rect previousFrame_;
};
