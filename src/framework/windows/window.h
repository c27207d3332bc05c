// A window: a view with a frame around it, and a commander. It is made with `new`. Closing only hides it; it deletes
// itself later, from the event loop, once nobody holds a reference. It deletes its sub-panes and its tab group.
//
// Main thread only, except AddRef and Release, with which other threads keep it alive.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "framework/commander/commander.h"
#include "framework/panes/view.h"
#include "framework/windows/window_property.h"

class ZT_FileSpec;
class ZT_TabGroup;

class ZT_Window : public ZT_View, public ZT_M_Commander {
 public:
  /// Without `createNow` the subclass calls CreatePlatformWindow itself. A dialog stays in front of `parent`.
  ZT_Window(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const CXString& title,
            bool createNow = true, ZT_Window* parent = nullptr);
  ZT_Window(ZT_M_Commander* superCommander, const ZT_Point& location, const ZT_Size& size, const CXString& title,
            bool createNow = true, ZT_Window* parent = nullptr);
  ZT_Window();
  ~ZT_Window() override;

  ZT_Window* GetContainingWindow() override { return this; }
  ZT_S_WindowProperty& GetWindowProperty() { return property_; }
  const ZT_S_WindowProperty& GetWindowProperty() const { return property_; }
  /// The frame around the pane's widget; null until the platform window is made.
  gui::WindowShell* GetShell() const { return shell_.get(); }
  ZT_Window* GetParentWindow() const;
  void SetParentWindow(ZT_Window* parent);
  intptr_t GetData() const { return data_; }
  void SetData(intptr_t data) { data_ = data; }

  // ---- Title
  std::string GetTitle() const;
  CXString GetTitle_Unicode() const;
  void SetTitle(const std::string& title);
  void SetTitle_Unicode(const CXString& title);

  // ---- Geometry. A location is on the screen, or in the frame's client area for an MDI child.
  /// These two include the frame.
  int16_t Width() const { return GetStructureBounds().Width(); }
  int16_t Height() const { return GetStructureBounds().Height(); }
  int16_t FrameWidth() const;
  int16_t TitleBarHeight() const;
  ZT_Rect GetContentBounds() const override { return GetVisibleBounds(); }
  ZT_Rect GetGlobalBounds() const;
  ZT_Point GetSavableLocation() const { return savableLocation_; }
  ZT_Point GetWindowLocation() const { return savableLocation_; }

  void SetLocation(const ZT_Point& location, bool redraw) override { DoMoveTo(location, redraw); }
  void OnSetLocation(const ZT_Point& location, bool redraw) override { DoMoveTo(location, redraw); }
  void DoMove(const ZT_Point& delta, bool redraw) override { DoMoveTo(savableLocation_ + delta, redraw); }
  void DoMoveTo(const ZT_Point& location, bool redraw = true);
  virtual void OnMoveTo(const ZT_Point& location, bool redraw);
  /// Of the content, kept within the limits.
  virtual void SetSize(const ZT_Size& size, bool redraw = true);
  void OnSetSize(const ZT_Size& size) override;
  void SetMinMaxSize(const ZT_Size& minimum, const ZT_Size& maximum, bool redraw = true);
  virtual void OnSetMinMaxSize(const ZT_Size& minimum, const ZT_Size& maximum, bool redraw);
  void SetGlobalBounds(const ZT_Rect& bounds);
  /// May correct the content size that the user drags the window to; the correction is made when the drag ends.
  virtual void OnSizing(ZT_Size&) {}

  /// Let views do less work while the user resizes the window.
  bool IsLiveResizing() const { return liveResizing_; }
  bool IsShrinkingWidth() const { return shrinkingWidth_; }
  /// Window managers show the content while a border is dragged.
  static bool GetDragFullWindows() { return true; }
  void InitGrip();
  /// While a window's panels are being rebuilt, its split views do not arrange them on every change of size.
  bool IsLayoutSuspended() const { return layoutSuspended_; }
  void SetLayoutSuspended(bool suspended) { layoutSuspended_ = suspended; }
  /// Makes split views arrange their panels even for the size that they have already.
  bool IsResizeForced() const { return resizeForced_; }
  void SetResizeForced(bool forced) { resizeForced_ = forced; }

  // ---- Showing and activating
  void Show() override;
  void Hide() override;
  bool IsVisible() const override;
  virtual void Select();
  void BringToTop();
  void Suspend();
  void Resume();
  void Activate() override;
  void Deactivate() override;
  void DeactivateView() { ZT_View::Deactivate(); }
  virtual void DlgActivate() {}
  virtual void DlgDeactivate() {}
  static void ActivateTopRegularWindow();
  virtual gui::WindowState GetWindowState() const;
  virtual bool IsWindowMinimized() const { return GetWindowState() == gui::WindowState::kMinimized; }
  virtual bool IsWindowMaximized() const { return GetWindowState() == gui::WindowState::kMaximized; }
  void SetWindowState(gui::WindowState state);
  /// A blocked window looks as usual but hears neither keys nor mouse.
  void SetInputBlocked(bool blocked);
  bool IsInputBlocked() const;
  /// Grows each time that a window comes to the front.
  uint64_t GetFrontOrder() const { return frontOrder_; }
  /// A palette in the regular layer, which can be active beside a document window.
  bool IsRegularFloatWindow() const;

  // ---- Target and commands
  bool CanBecomeTarget() override { return visibleState_ == kTriState_On && !closing_; }
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  /// The commander that gets the target when the window is activated.
  ZT_M_Commander* GetLatentTarget() const { return latentTarget_; }
  void SetLatentTarget(ZT_M_Commander* target) { latentTarget_ = target; }
  /// For a commander that is being destroyed.
  static void ForgetLatentTarget(const ZT_M_Commander* commander);
  ZT_TabGroup* GetTabGroup() const { return tabGroup_; }
  void AttachTabGroup(ZT_TabGroup* group);
  void SetClearTargetOnDestroy(bool clear) { clearTargetOnDestroy_ = clear; }

  // ---- Closing
  /// False when the window refuses.
  virtual bool DoClose();
  virtual bool OKToCloseWindow() { return true; }
  /// A subclass that cleans up in the background overrides the first and calls the second, from any thread, when done.
  virtual void CleanupWindowContent() { CleanupWindowContentFinished(); }
  void CleanupWindowContentFinished();
  void DoCloseLaterAction();
  bool IsCloseInProgress() const { return closeInProgress_; }
  bool IsClosing() const { return closing_; }
  /// Makes a window that has closed without deleting itself fit to be shown again.
  void ForgetClosing() { closing_ = closeInProgress_ = false; }
  bool GetDeleteOnClose() const { return deleteOnClose_; }
  void SetDeleteOnClose(bool deleteOnClose) { deleteOnClose_ = deleteOnClose; }
  int32_t AddRef();
  int32_t Release();
  /// Expires when the window is destroyed.
  std::weak_ptr<ZT_Window> GetWeakPointer() const { return self_; }

  /// Marks a modal window that only shows a wait, under which the other windows stay usable.
  void SetWaitDialogThreadAction() { waitDialogThreadAction_ = true; }
  bool GetWaitDialogThreadAction() const { return waitDialogThreadAction_; }

  static bool CalledFrom_dtor() { return gCalledFromDestructor; }
  static bool CalledFrom_kEventWindowClickContentRgn() { return false; }
  static bool CalledFrom_kEventWindowActivated() { return false; }
  static bool CalledFrom_kEventWindowDeactivated() { return false; }

  // ---- Tool tips and dropped files
  /// The pane shows its GetHelpString for the point at which the mouse rests.
  void AddToolTipPane(ZT_Pane* pane);
  void RemoveToolTipPane(ZT_Pane*) {}
  void EnableToolTips(bool enable) { toolTipsEnabled_ = enable; }
  void SetWindowCanAcceptDraggedFiles(bool accept);
  virtual void OnDroppedFile(ZT_FileSpec& file);

  // ---- Drawing
  virtual void UpdateWindow() { DoPortUpdate(); }
  void InvalPortRegion(const ZT_Region& region) override;
  void InvalPortRect(const ZT_Rect& rect) override;
  void Erase(ZT_Region& region);
  virtual gui::Result DrawWindow(const gui::Message& message);
  /// For a frameless window that paints a caption of its own.
  virtual void HandlePaintTitleBar();
  virtual ZT_Rect CalculateCaptionTextRect();
  void DrawWindowContents() {}
  void Flush() {}
  void DoDrawGrowBox() {}
  void DoSetCursor(const ZT_Point& point);

  // ---- Messages. handleMessage picks one of the first three, which share the fourth.
  gui::Result handleMessage(const gui::Message& message) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result HandleMDIChildWinProcMessage(const gui::Message& message) override;
  virtual gui::Result HandleDialogWinProcMessage(const gui::Message& message);
  virtual gui::Result HandleCommonWinProcMessages(const gui::Message& message);
  virtual gui::Result On_WM_SIZE(int16_t width, int16_t height);
  gui::Result On_WM_SIZE_public(int16_t width, int16_t height) { return On_WM_SIZE(width, height); }
  virtual gui::Result On_WM_SIZING(const gui::Message& message);
  virtual gui::Result On_WM_DROPFILES(const gui::Message& message);
  gui::Result On_WM_COMMAND(const gui::Message& message) override;
  /// One that is too high for the screen scrolls as a whole.
  bool WantsWheelScrolling() override { return shell_ && shell_->canScroll(); }

 protected:
  virtual void CreatePlatformWindow(const ZT_S_WindowProperty& property, const CXString& title, ZT_Window* parent);
  /// Puts a frame around the pane's widget and gives it the title and the window's place, size and limits.
  void AdoptShell(std::unique_ptr<gui::WindowShell> shell, const CXString& title);
  /// Gives the target to the latent target, as part of Activate.
  virtual void RestoreTarget();

  void SetTargetSelf() override;
  void ShowSelf() override;
  void HideSelf() override;
  void OnDrawSelf(ZT_Region& region) override;

  bool notInWindowMenu_ = false;

 private:
  friend class ZT_TabGroup;

  void Init(const CXString& title, bool createNow, ZT_Window* parent);
  ZT_Rect GetStructureBounds() const;
  ZT_Size ClampToLimits(const ZT_Size& size) const;
  bool HoldsCurrentTarget() const;
  bool OfferKeyToButtons(uint16_t key);
  void HandOverTarget();
  void LeaveDesktop();
  void OnActivatedByUser();
  void OnSizeMessage();
  void OnExitSizeMove();

  static bool gCalledFromDestructor;

  ZT_S_WindowProperty property_;
  std::unique_ptr<gui::WindowShell> shell_;
  std::shared_ptr<ZT_Window> self_{this, [](ZT_Window*) {}};
  std::weak_ptr<ZT_Window> parentWindow_;
  ZT_Point savableLocation_;
  std::optional<ZT_Size> correctedSize_;
  ZT_M_Commander* latentTarget_ = nullptr;
  ZT_TabGroup* tabGroup_ = nullptr;
  intptr_t data_ = 0;
  uint64_t frontOrder_ = 0;
  bool deleteOnClose_ = true;
  bool clearTargetOnDestroy_ = false;
  bool closeInProgress_ = false;
  bool closing_ = false;
  bool beingDestroyed_ = false;
  bool shrinkingWidth_ = false;
  bool liveResizing_ = false;
  bool layoutSuspended_ = false;
  bool resizeForced_ = false;
  bool waitDialogThreadAction_ = false;
  bool toolTipsEnabled_ = true;

  std::mutex lock_;
  int32_t refCount_ = 0;  // Guarded by lock_, like the next one.
  bool closeAwaitsRelease_ = false;
};
