// The program's main window: the MDI frame, with a tool bar above and a status bar below its client area. It passes its
// messages on to the application, which deletes it. Main thread only, except IsMenuOpen.
#pragma once

#include "framework/windows/mdi_main_window.h"
#include "platform/gui/idle_timer.h"
#include "platform/system/file.h"

class CUI_Application;
class CUI_Statusbar;
class CUI_Toolbar;

/// Sent in place of maximizing while the application is in palette mode.
inline constexpr int32_t kCmd_LeavePaletteMode = 282;
/// Its commands are costly to check, so they are brought up to date only when it opens.
inline constexpr int16_t kAdministrationMenuID = 73;

class CUI_MDIMainWindow : public ZT_MDIMainWindow {
 public:
  CUI_MDIMainWindow(ZT_M_Commander* superCommander, const ZT_Point& location, const ZT_Size& size,
                    const CXString& title, CUI_Application* application);
  ~CUI_MDIMainWindow() override;

  /// Neither is owned, and either may be null.
  void SetBars(CUI_Toolbar* toolbar, CUI_Statusbar* statusbar);
  /// A bar that is missing, hidden or floating has no height.
  void GetEffectiveBarHeights(int32_t* toolbar, int32_t* statusbar) const;
  /// Call it whenever a bar has come, gone or changed its height.
  void AdaptMDIClientWinToMainframe();

  /// For other threads, which hold back work that would disturb an open menu. Always false on the main thread.
  static bool IsMenuOpen();
  /// Has the main thread call the application's DoOpenDocumentsViaIPC. Any thread.
  static bool PostOpenDocuments(int32_t key);

  gui::Result HandleMDIFrameWinProcMessage(const gui::Message& message) override;
  gui::Result HandleMDIClientWinProcMessage(const gui::Message& message) override;

  // Views read these to do less while the user resizes the window, and clear the "force" flags once they have drawn.
  static inline bool m_bMainframeResizing = false;
  static inline bool m_bMainframeGettingSmaller = false;
  static inline bool m_bMainframeGettingSmallerX = false;
  static inline bool m_bForceNextDrawTreeView = false;
  static inline bool m_bForceNextDrawListView = false;
  static inline bool m_bAdaptedMDIClientWinToMainframe = false;

  /// A locked file that makes a second instance wait. The first main window closes it.
  static inline platform::File g_hStartupMutex;

 private:
  void OnFrameSized();
  void OnColorsChanged();
  void OnMenuPopup(const gui::Menu* handle);
  bool HasDockedToolbar() const;

  CUI_Application* application_;
  CUI_Statusbar* statusbar_ = nullptr;
  CUI_Toolbar* toolbar_ = nullptr;
  ZT_Size previousSize_;
  gui::Point clientPosition_;
  gui::IdleTimer ticks_;
};
