// Frames a run of the framework: made before the application object and destroyed after it, on the main thread.
#pragma once

#include <functional>
#include <string>

#include "platform/com/hresult.h"
#include "platform/gui/window_shell.h"

class ZT_Startup {
 public:
  /// For a module that only shows dialogs: there are no start data.
  ZT_Startup();
  /// `instance` is any address in the program. The command line has its names separated by blanks, in double quotes
  /// where they hold blanks.
  ZT_Startup(const void* instance, std::u16string commandLine, gui::WindowState show, bool initializeOLE);
  ZT_Startup(const ZT_Startup&) = delete;
  ZT_Startup& operator=(const ZT_Startup&) = delete;
  /// Deletes the framework's singletons.
  ~ZT_Startup();

  /// Makes the clipboard and drag and drop available.
  static void InitOLE();
  /// For singletons that are made on demand: `cleanUp` runs once, when the start-up object is destroyed.
  static void AtShutdown(std::function<void()> cleanUp);

  static const void* GetInstance() { return fhInst; }
  static const void* GetPrevInstance() { return fhPrevInst; }
  static const char16_t* GetCommandLineA() { return fzCmdLine.c_str(); }
  static gui::WindowState GetCommandShow() { return fsCmdShow; }
  static bool IsValid() { return fIsValid; }
  static bool IsOLEInited() { return fsOLEInstalled; }

  static const void* fhInst;
  static const void* fhPrevInst;  ///< Always null: a process knows of no earlier instance.
  static std::u16string fzCmdLine;
  static gui::WindowState fsCmdShow;
  static bool fIsValid;
  static bool fsOLEInstalled;
  static HRESULT fhr;
  static bool fsQTInstalled;
  static bool fQTMLInited;
};
