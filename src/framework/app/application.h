// The one application object of a process: the top of the commander chain, the step of the event loop, and the orderly
// quit. A subclass supplies Run and the start-up hooks. Main thread only.
#pragma once

#include <cstdint>
#include <exception>
#include <vector>

#include "framework/commander/commander.h"
#include "framework/events/event_dispatcher.h"
#include "framework/geometry/rect.h"

class ZT_Icon;
class ZT_M_DeferredTask;
class ZT_Window;

enum tKindOfJavaDialog : int32_t {
  kJavaDialog_None = 0,
  kJavaDialog_Blocking = 1,  ///< refuses the quit command and disables every menu command
  kJavaDialog_Modal = 2,
};

class ZT_Process {};

class ZT_Application : public ZT_M_EventDispatcher, public ZT_M_Commander {
 public:
  static constexpr int16_t kDefaultIconNumber = 128;

  explicit ZT_Application(int16_t iconNumber = kDefaultIconNumber);
  ~ZT_Application() override;

  static ZT_Application* Instance() { return gInstance; }
  static void InitializeClass() {}
  using ZT_M_Commander::UpdateMenus;

  // ---- Start-up and the loop
  virtual void Run() {}
  virtual void ShowSplashScreen() {}
  virtual void RegisterClasses() {}
  /// Makes the menu bar and the clipboard.
  virtual void Initialize();
  virtual void BuildMenus() {}
  virtual void MakeMenuBar();
  virtual void MakeWindowsMenu();
  virtual void DoAppInit() {}
  virtual void OnUncaughtException(const std::exception&) {}
  virtual ZT_Rect GetInitialAppFrameRect();
  /// A new icon without references.
  virtual ZT_Icon* GetApplicationIcon();

  /// One step: handles what is pending, with `wait` after waiting for something, then gives idle time. Attachments of
  /// type kEvent_Event may swallow input and veto the idle time. Answers whether anything came. Steps may nest.
  bool HandleNextEvent(bool wait);
  static void ProcessNextEvent() {}

  // ---- Commands
  int16_t DoMenuCommand(int32_t command) override;
  int16_t DoMenuSelection(int16_t menuNumber, int16_t item) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool AllowSubcommanderRemoval(ZT_M_Commander* subcommander) override;
  virtual void HandleAboutCommand() {}
  virtual void HandlePreferenceCommand() {}
  virtual void HandleStartupAction() {}
  virtual void UpdateToolbarStatus() {}
  /// Called before and after each pass over the menus.
  virtual void UpdateMenusClear() {}

  /// While false, only the edit commands can be enabled. Returns the previous state.
  bool SetMenuBarEnablingState(bool enabled);
  bool MenuBarIsDisabled() const { return !menuBarEnabled_; }
  void SetModalJavaDialogState(tKindOfJavaDialog state);
  tKindOfJavaDialog GetModalJavaDialogState() const { return javaDialogState_; }
  bool GetDoAppInitRunning() const { return doAppInitRunning_; }

  // ---- Quitting
  /// Closes the regular windows and, if all agree, ends the loop once they are gone. Answers IsFinished.
  virtual bool HandleQuitCommand();
  void DoQuitLaterAction();
  /// For the desktop, when the last regular window has gone: a quit may have been waiting for that.
  void ContinueQuitting();
  bool IsQuitting() const { return quitting_; }
  bool IsQuittingLater() const { return quitting_ && !quitLater_; }
  /// Run repeats HandleNextEvent until this is true.
  bool IsFinished() const { return quitLater_; }

  // ---- Deferred tasks. Only DoDeferredTasks deletes them.
  void AddTask(ZT_M_DeferredTask* task);
  void RemoveTask(ZT_M_DeferredTask* task);
  void RemoveAllTasks() { tasks_.clear(); }
  int16_t GetNumberTasks() const { return static_cast<int16_t>(tasks_.size()); }
  /// Counted from 1; 0 when absent.
  int16_t GetTaskListIndex(const ZT_M_DeferredTask* task) const;
  virtual void DoDeferredTasks();

  ZT_Window* GetMainFrameWindow() const { return mainFrameWindow_; }
  /// In the MDI style the application deletes the frame.
  void SetMainFrameWindow(ZT_Window* frame) { mainFrameWindow_ = frame; }

  static ZT_Application* gInstance;

 protected:
  /// Handles what is pending, dispatching the input that the attachments let through. `event` becomes the last thing
  /// that happened.
  bool GetAnEvent(ZT_Event& event, bool wait);

  bool doAppInitRunning_ = false;

 private:
  bool hlpQuitDoCloseAllWindows();
  bool AttachmentsAllow(ZT_Event& event);
  int16_t DoWindowMenuCommand(int32_t command);

  bool menuBarEnabled_ = true;
  tKindOfJavaDialog javaDialogState_ = kJavaDialog_None;
  bool quitLater_ = false;
  bool quitting_ = false;
  bool lastEventAllowed_ = true;
  int16_t iconNumber_;
  std::vector<ZT_M_DeferredTask*> tasks_;
  ZT_Window* mainFrameWindow_ = nullptr;
};
