// Answers about the system and the application. The name and the menu-bar style are set once, at start-up.
#pragma once

#include <cstdint>
#include <string>

#include "platform/gui/system_colors.h"

class CXString;
class ZT_FileSpec;
class ZT_RGBColor;
namespace gui {
class Widget;
}

enum ZT_E_MENU_BAR_STYLE : int32_t {
  kMenuBarStyle_MDI = 0,          ///< on the frame that holds the document windows
  kMenuBarStyle_OwnWindow = 1,    ///< in a window of its own across the top of the screen
  kMenuBarStyle_OwnerWindow = 2,  ///< on the window that the program names; there is no window menu
};

class ZT_Environment {
 public:
  static ZT_E_MENU_BAR_STYLE GetMenuBarStyle() { return fMenuBarStyle; }
  static void SetMenuBarStyle(ZT_E_MENU_BAR_STYLE style) { fMenuBarStyle = style; }
  /// The window that shows the menu bar, or null.
  static gui::Widget* GetMenubarPlatformWindow();

  static std::string GetAppName() { return fsAppName; }
  static CXString GetAppName_Unicode();
  /// The program's folder, without and with a trailing separator.
  static ZT_FileSpec GetAppDirectory();
  static ZT_FileSpec GetAppSpec();
  static uint32_t GetAppSignature() { return 0; }

  /// The kernel's major version in the upper half and its minor version in the lower.
  static uint32_t GetOSVersion();
  static std::string GetUserNameA();
  static ZT_RGBColor GetSystemColor(gui::SystemColor role);
  static bool HasColor(const gui::Widget* window = nullptr);

  // Callers ask these to choose between Unicode and 8-bit text, or for services of other systems.
  static bool HasUnicode() { return true; }
  static bool IsNT() { return true; }
  static bool IsWin32() { return true; }
  static bool IsNT40() { return false; }
  static bool IsWin32s() { return false; }
  static bool IsWin98() { return false; }
  static bool IsQTInstalled() { return false; }
  static bool IsQTCFMInstalled() { return false; }
  static bool HasOSFloatingWindowSupport() { return false; }
  static bool HasAppearance_Mac() { return false; }
  static bool HasAppearanceVersion_Mac(int32_t) { return false; }
  static bool HasAppearanceVersionOrGreater_Mac(int32_t) { return false; }

  static ZT_E_MENU_BAR_STYLE fMenuBarStyle;
  static std::string fsAppName;
};
