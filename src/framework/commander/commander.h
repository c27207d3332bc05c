// Keys and menu commands go to one commander at a time, the current target. What a commander does not handle goes to
// its super-commander, and so on up to the application. Commanders do not own each other. Main thread only.
#pragma once

#include <cstdint>

#include "framework/commander/commands.h"
#include "framework/events/attachment.h"

class ZT_Command;
class ZT_Event;
class ZT_Menu;

enum ZT_E_TARGET_STATUS : int32_t { kTargetStatus_Current = 0, kTargetStatus_NotTarget = 2 };

class ZT_M_Commander : public virtual ZT_M_EventHandlerAttachable {
 public:
  /// Takes the default commander as super-commander.
  ZT_M_Commander();
  explicit ZT_M_Commander(ZT_M_Commander* superCommander);
  ~ZT_M_Commander() override;

  /// Offers the command to the attachments (an undo manager takes it over), else runs it. A command that throws is
  /// deleted.
  virtual void PostCommand(ZT_Command* command);
  virtual bool CanBecomeTarget();
  virtual bool CanStopBeingTarget();

  /// Answers kCommandNotHandled when nobody up the chain knew the command.
  virtual int16_t DoMenuCommand(int32_t command);
  virtual int16_t DoMenuSelection(int16_t menuNumber, int16_t item);
  /// Enables the command through `enabler` when it can be carried out now; what nobody enables stays disabled.
  virtual void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler);
  virtual bool GetItemStatus(int32_t command, int32_t* enabled, int32_t* checked);

  /// The key operations answer true when the key was used.
  virtual bool DoKeyDown(uint16_t key, const ZT_Event& event);
  virtual bool OnKeyDown(uint16_t key, const ZT_Event& event);
  virtual bool OnTabKey(uint16_t key, const ZT_Event& event);
  bool DoKeyUp(uint16_t key, const ZT_Event& event);

  virtual bool AllowSubcommanderRemoval(ZT_M_Commander* subcommander);

  /// For members of a tab group that count as one stop, such as the radio buttons of a group: what they have in
  /// common (null for a stop of its own), and the commander that Tab lands on in place of this one.
  virtual const void* GetTabStopGroup() { return nullptr; }
  virtual ZT_M_Commander* GetTabStopTarget() { return this; }

  ZT_M_Commander* GetSuperCommander() const { return superCommander_; }
  void SetSuperCommander(ZT_M_Commander* superCommander) { superCommander_ = superCommander; }
  /// Null when the super-commander has been destroyed.
  ZT_M_Commander* GetSafeSuperCommander() const;
  ZT_E_TARGET_STATUS GetTargetStatus() const { return targetStatus_; }
  void SetTargetStatus(ZT_E_TARGET_STATUS status) { targetStatus_ = status; }
  bool IsCurrentTarget() const { return gCurrentTarget == this; }

  static void SwitchTarget(ZT_M_Commander* target);
  static void StopBeingTarget(ZT_M_Commander* target);
  static bool IsValidTarget(const ZT_M_Commander* commander);
  static ZT_M_Commander* GetCurrentTarget() { return gCurrentTarget; }
  static ZT_M_Commander* GetSafeCurrentTarget();
  static ZT_M_Commander* GetTopCommander() { return gTopCommander; }
  static ZT_M_Commander* GetDefaultCommander() { return gDefaultCommander; }
  static void SetDefaultCommander(ZT_M_Commander* commander) { gDefaultCommander = commander; }
  static void PushCurrentTarget();
  static void PopCurrentTarget();
  /// Forgets which commanders are alive, at the end of the program.
  static void ClearTargetList();

  /// Carries out a command that the user chose: the focused text field is asked first, then the current target.
  static int16_t SendMenuCommand(int32_t command);

  /// Asks the current target's chain for the status of every command of the menu bar, or of one menu.
  static void UpdateMenus();
  static void UpdateMenu(ZT_Menu* menu);
  static void UpdateQuitMenuStatus(bool enable);
  static void UpdatePreferencesMenuStatus(bool enable);
  static void enableCutCopyPasteCommands();
  static void updateMenusOptimized() {}
  /// Returns the previous setting.
  static bool SetIgnoreUpdateMenus(bool ignore);

  static ZT_M_Commander* gCurrentTarget;
  static ZT_M_Commander* gTopCommander;
  static ZT_M_Commander* gDefaultCommander;
  static bool gIgnoreUpdateMenus;
  static bool gUpdateMenusLoopActive;
  static bool gUpdateMenusOptimized;
  static bool gAnyMenuOpened;
  static bool gAdministrationMenuOpened;

 protected:
  virtual void SetTargetSelf() {}
  virtual void StopBeingTargetSelf() {}

 private:
  static void SetTarget(ZT_M_Commander* target);
  static bool commandIsCutCopyPaste(int32_t command);
  static void UpdateCommand(int32_t command, ZT_M_MenuEnabler* enabler);

  ZT_M_Commander* superCommander_;
  ZT_E_TARGET_STATUS targetStatus_ = kTargetStatus_NotTarget;
};

/// Suspends menu updating for its lifetime.
class ZT_M_Commander_IgnoreUpdateMenus {
 public:
  explicit ZT_M_Commander_IgnoreUpdateMenus(bool updateWhenDone = false);
  ZT_M_Commander_IgnoreUpdateMenus(const ZT_M_Commander_IgnoreUpdateMenus&) = delete;
  ZT_M_Commander_IgnoreUpdateMenus& operator=(const ZT_M_Commander_IgnoreUpdateMenus&) = delete;
  virtual ~ZT_M_Commander_IgnoreUpdateMenus();

 private:
  bool wasIgnoring_;
  bool updateWhenDone_;
};

/// Gives the target back to a commander (by default the current one) at the end of its lifetime.
class ZT_CommanderState {
 public:
  explicit ZT_CommanderState(ZT_M_Commander* commander = nullptr)
      : commander_(commander ? commander : ZT_M_Commander::gCurrentTarget) {}
  ZT_CommanderState(const ZT_CommanderState&) = delete;
  ZT_CommanderState& operator=(const ZT_CommanderState&) = delete;
  virtual ~ZT_CommanderState() { ZT_M_Commander::SwitchTarget(commander_); }

 private:
  ZT_M_Commander* commander_;
};
