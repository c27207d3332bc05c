// A dialog listens to its controls and runs modally one step at a time: its owner calls DoDialog until the result's
// message number is not ZT_Message::kNoMessage. It owns its window. Main thread only.
#pragma once

#include <deque>
#include <memory>
#include <string>

#include "framework/events/event_dispatcher.h"
#include "framework/messages/listener.h"
#include "framework/windows/window.h"
#include "platform/gui/idle_timer.h"

class ZT_Dialog;
class ZT_ModalScope;
class ZT_UndoManager;

/// The results that come from no control.
inline constexpr int32_t kDialogResult_Closed = 1;
inline constexpr int32_t kDialogResult_NoWindow = 2;

class ZT_DialogWindow : public ZT_Window {
 public:
  ZT_DialogWindow(ZT_Dialog* dialog, const ZT_S_WindowProperty& property, const CXString& title, ZT_Window* parent);

  ZT_Dialog* GetDialog() const { return dialog_; }
  bool OKToCloseWindow() override;
  void Activate() override { DlgActivate(); }
  void Deactivate() override { DlgDeactivate(); }
  void DlgActivate() override;
  void DlgDeactivate() override;
  ZT_E_KEY_NOTICE OnAltKeyPressedWnd(const gui::Message& message) override;

 protected:
  /// From the event loop, once the owner has finished setting the dialog up.
  void RestoreTarget() override;

 private:
  ZT_Dialog* dialog_;
  bool altKeySeen_ = false;
};

class ZT_Dialog : public ZT_M_Listener, public ZT_M_EventDispatcher, public ZT_M_Commander {
 public:
  /// Remembers the current target, which the destructor restores. A dialog has no super-commander.
  explicit ZT_Dialog(ZT_M_Commander* = nullptr);
  ~ZT_Dialog() override;

  using ZT_M_Commander::UpdateMenus;

  /// Makes the window, hidden and without controls; after a failure, which is shown, there is none.
  virtual void Create(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const std::string& title,
                      ZT_Window* parent);
  /// For subclasses that build the window from a numbered description.
  virtual void Create(ZT_M_Commander*, int16_t, ZT_Window*) {}
  virtual void CreateXML(ZT_M_Commander*, int16_t, ZT_Window*) {}

  /// One step; the first shows the dialog. Returns at least every 10 ms. When several events of one step each give a
  /// result, the next steps hand them out in order. Messages sent between steps are not results.
  virtual void DoDialog(ZT_Message& result);
  void ListenForMessage(ZT_Message& message) override;

  ZT_DialogWindow* GetWindow() const { return window_; }
  ZT_UndoManager* GetUndoManager() const { return window_ ? undoManager_ : nullptr; }
  void Hide();
  /// Hides the dialog and frees the other windows. The next DoDialog is a first step again.
  void EndModalRun();
  /// Whether the other windows are blocked while the dialog runs.
  void SetActivateAndEnable(bool block) { activateAndEnable_ = block; }

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool AllowSubcommanderRemoval(ZT_M_Commander* subcommander) override;

  virtual void DlgActivate() {}
  virtual void DlgDeactivate() {}
  /// False keeps the window open when the user closes it.
  virtual bool OKToCloseDialog() { return true; }
  virtual void OnOKButton() {}
  virtual void OnCancelButton() {}
  virtual void OnMessage(int32_t) {}
  virtual void OnDialogShow() {}
  virtual void RedrawAllUserDrawnTextItems() {}
  virtual ZT_E_KEY_NOTICE OnAltKeyPressed(uint16_t /*key*/) { return ZT_E_KEY_NOTICE::kIgnored; }

  /// True while Create, and while the destructor, switches the target.
  static bool CalledFrom_Create() { return gCalledFromCreate; }
  static bool CalledFrom_dtor() { return gCalledFromDestructor; }

  /// While set, dialogs neither remember nor restore the target.
  static bool g_bDenyPushPopTarget;

 protected:
  void SetHelpID(const CXString& topic) { helpID_ = topic; }
  void ShowDialogHelp();
  /// Whether something has been pressed that the next steps will tell.
  bool HasResult() const { return !results_.empty(); }
  /// Whether the widget is the dialog's window or lies inside it.
  bool IsChildWindow(const gui::Widget* widget) const;

  /// What the event in hand has yielded so far.
  ZT_Message endMessage_;

 private:
  enum class Phase { kBetweenSteps, kInStep, kInInput };

  void Open();
  ZT_Event HandlePendingEvents();
  void DispatchInput(const gui::Message& message);
  void QueueEndMessage();
  void GiveIdleTime(ZT_Event& event);
  bool TakesMenuCommands() const;

  static bool gCalledFromCreate;
  static bool gCalledFromDestructor;

  ZT_DialogWindow* window_ = nullptr;
  ZT_UndoManager* undoManager_ = nullptr;  // Belongs to the window.
  std::deque<ZT_Message> results_;
  Phase phase_ = Phase::kBetweenSteps;
  bool firstStep_ = true;
  bool activateAndEnable_;
  std::unique_ptr<ZT_ModalScope> modalScope_;
  gui::IdleTimer heartbeat_{[] {}};
  uint32_t lastIdleTime_ = 0;
  CXString helpID_;
};
