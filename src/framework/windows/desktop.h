// Knows every framework window by layer, makes their frames, places and arranges them, and keeps the others from the
// user while one is modal. It owns no window. There is one, made on first use. Main thread only.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "framework/windows/window_property.h"

class ZT_ModalScope;
class ZT_Window;

class ZT_Desktop {
 public:
  using WindowList = std::vector<ZT_Window*>;

  ZT_Desktop();
  ZT_Desktop(const ZT_Desktop&) = delete;
  ZT_Desktop& operator=(const ZT_Desktop&) = delete;
  virtual ~ZT_Desktop();

  static void Init();
  static ZT_Desktop* Instance();
  static ZT_Desktop* PeekInstance() { return gInstance; }

  // ---- The windows, in the order of their making
  /// Also puts the window into the list of its layer.
  void AddZTWindowMapping(ZT_Window* window, const gui::Widget* handle);
  void RemoveZTWindowMapping(const gui::Widget* handle) { windowMap_.erase(handle); }
  ZT_Window* GetZTWinFromPlfrmWin(const gui::Widget* handle) const;
  const WindowList& GetRegularLayerList() const { return regularList_; }
  const WindowList& GetModalLayerList() const { return modalList_; }
  const WindowList& GetFloatingLayerList() const { return floatingList_; }
  void AddRegularWindowToList(ZT_Window* window) { regularList_.push_back(window); }
  void AddModalWindowToList(ZT_Window* window) { modalList_.push_back(window); }
  void AddFloatingWindowToList(ZT_Window* window) { floatingList_.push_back(window); }
  void RemoveRegularWindowFromList(ZT_Window* window);
  void RemoveModalWindowFromList(ZT_Window* window) { std::erase(modalList_, window); }
  void RemoveFloatingWindowFromList(ZT_Window* window) { std::erase(floatingList_, window); }
  bool ModalWindowOpen() const { return !modalList_.empty(); }
  /// The frontmost visible one; in an MDI program, of the frame's children.
  ZT_Window* GetTopRegularWindow() const;
  /// The frontmost visible palette of the regular layer; only an MDI program has one.
  ZT_Window* GetTopRegularFloatWindow() const;

  // ---- Making and showing
  /// The frame for the window's widget: an MDI child or a top-level window, as its kind and layer ask.
  std::unique_ptr<gui::WindowShell> CreatePlatformWindow(ZT_Window* window, const ZT_S_WindowProperty& property,
                                                         ZT_Window* parent);
  virtual void ShowZTWindow(ZT_Window* window);
  void HideZTWindow(ZT_Window* window);

  // ---- Placing. A maximized or minimized window stays as it is.
  void PosWindow(ZT_Window* window, ZT_E_WINDOW_POSITIONING positioning);
  void PosWindow_Stagger(ZT_Window* window);
  void PosWindow_Dialog(ZT_Window* window);
  void PosWindow_Center(ZT_Window* window);
  void PosWindow_Fill(ZT_Window* window, const ZT_Point& inset);
  ZT_Point GetStackOffset() const;
  /// Of the screen's work area.
  int16_t Width() const;
  int16_t Height() const;

  // ---- All windows at once. `layers` holds kWindowLayer_Regular and kWindowLayer_Floating as bits.
  void DoStackWindows();
  void DoTileWindowsHorizontally();
  void DoTileWindowsVertically();
  /// False when a window refuses, or while a modal one is open.
  bool DoCloseAllWindows(int16_t layers);
  void DoHideAllWindows(int16_t layers);
  void DoShowAllWindows(int16_t layers);

  // ---- Modality and activation
  /// Blocks or frees the regular and floating windows. They stay blocked while there is a ZT_ModalScope.
  void EnableWindowsForDialog(bool enable);
  /// Frees the regular windows, unless a modal window other than a wait dialog is open.
  void SyncEnableState();
  bool HasModalScope() const { return !modalScopes_.empty(); }
  /// Brings the window of the innermost ZT_ModalScope to the front.
  void SelectModalWindow();
  void ActivateFloatingWindows(bool activate);
  bool GetHideFloatersOnDeactivate() const { return hideFloatersOnDeactivate_; }
  void SetHideFloatersOnDeactivate(bool hide) { hideFloatersOnDeactivate_ = hide; }
  bool GetDisableFloaters() const { return disableFloaters_; }
  void DisableFloaters(bool disable) { disableFloaters_ = disable; }
  /// The program has come to the front, or has left it.
  void Activate();
  void Deactivate();
  void Suspend() {}
  void Resume() {}

  static ZT_Desktop* gInstance;

 protected:
  /// `grid` has the columns as h and the rows as v.
  ZT_Size GetTiledWindowSize(const ZT_Rect& area, const ZT_Point& grid) const;

 private:
  friend class ZT_ModalScope;

  std::unique_ptr<gui::WindowShell> CreateWindow_Win(ZT_Window* window, const ZT_S_WindowProperty& property,
                                                     ZT_Window* parent);
  std::unique_ptr<gui::WindowShell> CreateMDIChildWindow_Win(ZT_Window* window, const ZT_S_WindowProperty& property);
  void VisitLayers(int16_t layers, void (ZT_Window::*visit)());
  void ApplyModalScopes();

  std::unordered_map<const gui::Widget*, ZT_Window*> windowMap_;
  ZT_Point staggerPoint_;
  WindowList regularList_;
  WindowList modalList_;
  WindowList floatingList_;
  std::vector<const ZT_ModalScope*> modalScopes_;
  bool hideFloatersOnDeactivate_ = false;
  bool disableFloaters_ = false;
};

/// For its lifetime the user can work only in `window` (null for a box of the platform's own) and in the menu bar.
/// Scopes nest.
class ZT_ModalScope {
 public:
  explicit ZT_ModalScope(ZT_Window* window = nullptr);
  ZT_ModalScope(const ZT_ModalScope&) = delete;
  ZT_ModalScope& operator=(const ZT_ModalScope&) = delete;
  ~ZT_ModalScope();

  ZT_Window* GetWindow() const { return window_.lock().get(); }

 private:
  std::weak_ptr<ZT_Window> window_;
};
