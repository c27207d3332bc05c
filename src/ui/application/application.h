// The application object of a program: it adds the module's resources, the main window and the run loop to the
// framework's. Making one needs no display; only Run does. Main thread only, except inMainThread.
#pragma once

#include "base/text/cxstring.h"
#include "framework/app/application.h"
#include "interfaces/values/components_factory.h"
#include "platform/com/interface_ptr.h"
#include "platform/gui/message.h"

class CUI_MDIMainWindow;
class CUI_Statusbar;
class CUI_Toolbar;

class CUI_Application : public ZT_Application {
 public:
  /// `module` is the file whose resource folder holds the program's dialogs, menus and numbered pictures.
  explicit CUI_Application(const osFileSpec* module, int16_t iconNumber = kDefaultIconNumber);
  ~CUI_Application() override;

  /// Null in a process whose application object is of another kind, or that has none.
  static CUI_Application* Instance() { return dynamic_cast<CUI_Application*>(gInstance); }
  static bool inMainThread();

  /// Starts up, and returns when a quit has been carried out.
  void Run() override;
  /// The program loads its menus itself, with loadMenuBarFromXML in BuildMenus.
  void MakeMenuBar() override {}
  /// Where the main window first appears: the whole work area.
  ZT_Rect GetInitialAppFrameRect() override;

  /// Runs a command of a Java plug-in.
  virtual bool CallPLX(const CXString& /*plugInClass*/, const CXString& /*command*/, CXString* /*result*/,
                       CXString* /*errorText*/) {
    return true;
  }
  /// Whether there is a Java plug-in of that class.
  virtual bool HasPLX(const CXString& /*plugInClass*/) { return false; }
  /// Sees every message of the main window before the framework does.
  virtual void HandleMDIFrameWinProcMessage(const gui::Message&) {}
  /// A second instance of the program has handed over its command line.
  virtual void DoOpenDocumentsViaIPC(int32_t /*key*/) {}
  /// About twice a second while the main window exists.
  virtual void OnIdle() {}
  virtual bool IsPaletteMode() { return false; }
  virtual void SetInitialMainframeWindowPlacement(ZT_Window* /*frame*/) {}

  void EnableMainframe();
  void DisableMainframe();

  const osFileSpec* GetModuleSpec() const { return &module_; }
  const osFileSpec* GetNativeRsrcFile() const { return &module_; }
  /// Null when the components module could not be loaded.
  IComponentsFactory* GetComFac() const { return factory_.get(); }
  CUI_MDIMainWindow* GetMDIFrameWindow() const;
  CUI_Toolbar* GetToolbar() const { return toolbar_; }

  /// Asked before an error with this code is shown. False when the user hears of the matter in another way.
  virtual bool WantsErrorShown(int32_t /*code*/) { return true; }
  /// True while an error dialog is up, so that the program can hold back its own work.
  bool IsShowingError() const { return showingError_; }
  /// Answers the previous state.
  bool SetShowingError(bool showing) { return std::exchange(showingError_, showing); }

  static uint32_t g_mainThreadID;

 protected:
  /// Shows the thread's collected errors, or else its pending one, and resets its error state.
  void ShowLastError();

  /// Neither is owned. A subclass makes them in DoAppInit.
  CUI_Statusbar* statusbar_ = nullptr;
  CUI_Toolbar* toolbar_ = nullptr;

 private:
  void MakeMainWindow();

  osFileSpec module_;
  CInterfacePtr<IComponentsFactory> factory_;
  bool showingError_ = false;
};

/// Takes the whole user interface from the user and gives it back.
class CUI_Desktop {
 public:
  static void Activate(CUI_Application* application);
  static void Deactivate(CUI_Application* application);
  static ZT_Window* GetTopRegularWindow();
};
