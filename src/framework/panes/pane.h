// The base of everything visible: a rectangle in a superview, with its own window and canvas.
// Main thread only. A pane is made with `new` and belongs to its superview, which deletes it in
// DeleteSubPanes; deleting it earlier takes it out of the superview.
//
// Port coordinates are those of the superview's window, where the frame lies. Local coordinates
// are port coordinates plus the origin: a plain pane's top left corner is (0, 0), and a view's
// is its scroll position.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "framework/core/reference_counted.h"
#include "framework/events/attachment.h"
#include "framework/geometry/region.h"
#include "framework/graphics/rgb_color.h"
#include "framework/panes/pane_info.h"
#include "platform/gui/widget.h"

class ZT_Adorner;
class ZT_Canvas;
class ZT_CanvasEnvironment;
class ZT_Event;
class ZT_Menu;
class ZT_Picture;
class ZT_Printer;
class ZT_TextTrait;
class ZT_View;
class ZT_Window;

/// Latent: switched on, but waiting for the superview.
enum kZT_E_TRI_STATE_FLAG : int32_t { kTriState_Off = 0, kTriState_On = 1, kTriState_Latent = 2 };

enum ZT_E_HELP_STRING_ACTION : int32_t { kHelpString_Store = 0, kHelpString_ShowToolTip = 1 };

/// A request to GenericDoThis; its meaning is agreed between the caller and a subclass.
using tDoThis = int32_t;

/// What GetBestSize and its like answer for "no preference".
inline constexpr ZT_Size kZT_AnySize(-1, -1);

class ZT_Pane : public virtual ZT_M_EventHandlerAttachable, public gui::MessageHandler {
 public:
  /// Sees every message first; an answer ends its handling.
  using MessageCallback = std::function<std::optional<gui::Result>(const gui::Message&)>;
  /// Makes the attachment that shows a pane's help text, or null while tool tips are off.
  using ToolTipFactory = std::unique_ptr<ZT_EventHandlerAttachment> (*)(ZT_Pane& pane);

  ~ZT_Pane() override;
  ZT_Pane(const ZT_Pane&) = delete;
  ZT_Pane& operator=(const ZT_Pane&) = delete;

  // ---- Place in the tree
  ZT_View* GetSuperview() const { return superview_; }
  virtual void SetSuperview(ZT_View* view, bool = true);
  /// Forgets the superview and hides the window, without touching the superview's list.
  void SetNULLSuperview();
  virtual ZT_Window* GetContainingWindow();
  int32_t GetPaneID() const { return paneID_; }
  void SetPaneID(int32_t id) { paneID_ = id; }
  virtual void FinishStreamIn() { OnFinishStreamIn(); }

  // ---- States
  virtual void Activate();
  virtual void Deactivate();
  virtual void SuperviewActivate();
  virtual void SuperviewDeactivate();
  virtual void Show();
  virtual void Hide();
  virtual void SuperviewShow();
  virtual void SuperviewHide();
  virtual void Enable();
  virtual void Disable();
  virtual void SuperviewEnable();
  virtual void SuperviewDisable();
  kZT_E_TRI_STATE_FLAG GetVisibleState() const { return visibleState_; }
  kZT_E_TRI_STATE_FLAG GetActiveState() const { return activeState_; }
  kZT_E_TRI_STATE_FLAG GetEnableState() const { return enableState_; }
  /// The state is on, and the window is really on screen.
  virtual bool IsVisible() const;
  bool IsActive() const { return activeState_ == kTriState_On; }
  bool IsEnabled() const { return enableState_ == kTriState_On; }
  virtual bool HasFocus() const { return hasFocus_; }
  virtual void SetFocus(bool focus) { hasFocus_ = focus; }
  void SetCanBecomeTarget(bool can) { canBecomeTarget_ = can; }

  // ---- Coordinates
  /// These four convert between the pane's own window and the screen.
  virtual void PortToGlobal(ZT_Point& point) const;
  virtual void PortToGlobal(ZT_Rect& rect) const;
  virtual void GlobalToPort(ZT_Point& point) const;
  virtual void GlobalToPort(ZT_Rect& rect) const;
  void PortToLocal(ZT_Point& point) const { point += origin_; }
  void PortToLocal(ZT_LongPoint& point) const { point.Offset(origin_.h(), origin_.v()); }
  void PortToLocal(ZT_Rect& rect) const { rect += origin_; }
  void LocalToPort(ZT_Point& point) const { point -= origin_; }
  void LocalToPort(ZT_LongPoint& point) const { point.Offset(-origin_.h(), -origin_.v()); }
  void LocalToPort(ZT_Rect& rect) const { rect -= origin_; }
  void LocalToGlobalPoint(ZT_Point& point) const { PortToGlobal(point); }
  void LocalToGlobalRect(ZT_Rect& rect) const;
  virtual void AdjustToSuperview(ZT_View*) { origin_ = -location_; }
  ZT_Point GetOrigin() const { return origin_; }
  void SetOrigin(const ZT_Point& origin) { origin_ = origin; }
  /// The point that a drawing pass puts at the window's top left corner.
  virtual ZT_Point GetDrawingOrigin() const { return ZT_ZERO_POINT; }

  // ---- Geometry
  virtual ZT_Point GetLocation() const { return location_; }
  virtual ZT_Point GetLocalLocation() const { return location_; }
  virtual ZT_Point GetPortLocation() const { return location_; }
  ZT_Size GetSize() const { return size_; }
  int16_t Width() const { return size_.Width(); }
  int16_t Height() const { return size_.Height(); }
  virtual int16_t ContentWidth() const { return Width(); }
  virtual int16_t ContentHeight() const { return Height(); }
  virtual ZT_Rect GetContentBounds() const { return GetLocalBounds(); }
  ZT_Rect GetLocalBounds() const { return {location_ + origin_, size_}; }
  ZT_Rect GetPortBoundsRect() const { return {location_, size_}; }
  ZT_Rect GetVisibleBounds() const { return {ZT_ZERO_POINT, size_}; }
  bool ContainsPoint(const ZT_Point& portPoint) const { return GetPortBoundsRect().Contains(portPoint); }
  /// Whether the rectangle (null: the frame) reaches outside this frame or that of any superview.
  bool clippedByAnySuperview(const ZT_Rect* rect = nullptr) const;
  virtual int16_t GetNumberSelections() { return 0; }
  virtual ZT_Rect GetSelectedItemBounds(int16_t /*index*/) { return ZT_ZERO_RECT; }
  virtual ZT_Size GetMinSize() { return kZT_AnySize; }
  virtual ZT_Size GetBestSize() { return kZT_AnySize; }
  virtual ZT_Size GetMaxSize() { return kZT_AnySize; }
  virtual ZT_Size GetBestSpaceBetween() { return kZT_AnySize; }
  virtual ZT_Rect GetContentInsets() { return ZT_ZERO_RECT; }

  // ---- Placement
  virtual void SetLocation(const ZT_Point& location, bool refresh) { OnSetLocation(location, refresh); }
  virtual void DoMove(const ZT_Point& delta, bool refresh);
  void SetSize(const ZT_Size& size) { OnSetSize(size); }
  virtual void ResizeBy(const ZT_Size& delta) { OnSetSize(size_ + delta); }
  virtual void SetPortBoundsRect(const ZT_Rect& frame, bool refresh);
  virtual void OnSetSize(const ZT_Size& size);
  virtual void OnSetLocation(const ZT_Point& location, bool refresh);
  virtual void SetBindings(const ZT_S_BoolRect& bindings) { bindings_ = bindings; }
  const ZT_S_BoolRect& GetBindings() const { return bindings_; }
  virtual void OnSuperviewSizeChange(int16_t dh, int16_t dv);
  /// Only views follow their superview's scrolling.
  virtual void HandleSuperviewScrolled(int16_t /*dh*/, int16_t /*dv*/, bool /*refresh*/) {}

  // ---- Drawing
  ZT_Canvas* GetCanvas() const { return canvas_.get(); }
  /// Answers the canvas it had.
  std::unique_ptr<ZT_Canvas> SetCanvas(std::unique_ptr<ZT_Canvas> canvas);
  ZT_Canvas* GetTopviewCanvas() const;
  virtual void PrepareDraw(ZT_Canvas* /*printerCanvas*/ = nullptr) {}
  /// The region is in the coordinates of the pane's own window.
  virtual void OnDraw(ZT_Region& region);
  virtual void DoRefresh();
  /// Paints what is invalid now, or marks everything invalid while a drawing is under way.
  virtual void DoPortUpdate();
  virtual void InvalPortRegion(const ZT_Region& region);
  /// These three take the coordinates of the pane's own window.
  virtual void InvalPortRect(const ZT_Rect& rect) { InvalLocalRect(rect); }
  void InvalLocalRect(const ZT_Rect& rect);
  void InvalLocalRegion(const ZT_Region& region);

  // ---- Look
  virtual ZT_RGBColor GetBackgroundColor() const { return backgroundColor_; }
  void SetBackgroundColor(const ZT_RGBColor& color, bool refresh = false);
  bool UseBackgroundColor() const { return useBackgroundColor_; }
  void SetUseBackgroundColor(bool use) { useBackgroundColor_ = use; }
  /// The colour that the pane is erased with: its environment's, its own or a superview's.
  ZT_RGBColor GetEffectiveBackgroundColor() const;
  void SetBackgroundImage(ZT_Picture* picture);
  ZT_Picture* GetBackgroundImage() const { return backgroundImage_.get(); }
  void AttachEnvironment(ZT_CanvasEnvironment* environment);
  void DetachEnvironment() { AttachEnvironment(nullptr); }
  ZT_CanvasEnvironment* GetEnvironment() const { return environment_.get(); }
  virtual void AttachTextTrait(ZT_TextTrait* trait);
  ZT_TextTrait* GetTextTrait() const { return textTrait_.get(); }
  /// Null stands for the pane's own canvas.
  virtual void SetForeBackColors(ZT_Canvas* canvas = nullptr);
  virtual void GetForeBackColors(ZT_RGBColor& fore, ZT_RGBColor& back) const;
  void GetPaneColorInfo(int16_t& depth, bool& color) const;

  // ---- Adorners, counted from 1. The pane holds a reference to each.
  void AddPreDrawAdorner(ZT_Adorner* adorner) { AddAdorner(preDrawAdorners_, adorner); }
  void AddPostDrawAdorner(ZT_Adorner* adorner) { AddAdorner(postDrawAdorners_, adorner); }
  void RemovePreDrawAdorner(ZT_Adorner* adorner) { RemoveAdorner(preDrawAdorners_, adorner); }
  void RemovePostDrawAdorner(ZT_Adorner* adorner) { RemoveAdorner(postDrawAdorners_, adorner); }
  int16_t GetNumberPreDrawAdorners() const { return static_cast<int16_t>(preDrawAdorners_.size()); }
  int16_t GetNumberPostDrawAdorners() const { return static_cast<int16_t>(postDrawAdorners_.size()); }
  ZT_Adorner* GetNthPreDrawAdorner(int16_t n) const { return NthAdorner(preDrawAdorners_, n); }
  ZT_Adorner* GetNthPostDrawAdorner(int16_t n) const { return NthAdorner(postDrawAdorners_, n); }
  void RefreshAdorners();

  // ---- Mouse. Points are in the coordinates of the pane's own window.
  virtual void HandleMouseDown(ZT_Event& event, ZT_Point& point);
  virtual void HandleMouseUp(ZT_Event& event) { HandleMouseUpSelf(event); }
  virtual void HandleMouseMove(const ZT_Event& event, ZT_Point& point);
  /// `keyState` holds gui::KeyState bits.
  virtual void OnDoubleClick(ZT_Event&, ZT_Point&, int16_t /*keyState*/) {}
  virtual void OnMouseIn() {}
  virtual void OnMouseOut() {}
  virtual void OnMouseOn(ZT_Point&) {}
  void DoSetCursor(const ZT_Point& point) { OnSetCursor(point); }
  virtual bool WantsWheelScrolling() { return false; }
  uint32_t GetLastClickTime() const { return lastClickTime_; }
  ZT_Point GetLastClickPoint() const { return lastClickPoint_; }

  // ---- Help text and context menu
  void SetHelpString(const CXString& text, ZT_E_HELP_STRING_ACTION action = kHelpString_Store);
  virtual CXString GetHelpString(const ZT_Point& point = {});
  virtual void ShowHelpString();
  static void SetToolTipFactory(ToolTipFactory factory);
  void SetMoveHidesTooltip(bool hides) { moveHidesTooltip_ = hides; }
  bool GetMoveHidesTooltip() const { return moveHidesTooltip_; }
  virtual void AttachContextMenu(ZT_Menu* menu);
  virtual ZT_Menu* GetContextMenu(const ZT_Point&) { return contextMenu_.get(); }
  virtual bool DoContextMenu(const ZT_Point& point, bool fromKeyboard);

  // ---- Printing
  void SetPrintLocation(const ZT_Point& location) { printLocation_ = location; }
  void SetPrintSize(const ZT_Size& size) { printSize_ = size; }
  virtual void CountTiles(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down);
  virtual void OnBeginPrinting(ZT_Printer* printer);
  virtual void OnPrint(ZT_Region& region, ZT_Canvas* printerCanvas, uint16_t page);
  virtual void OnEndPrinting(ZT_Printer* printer);

  // ---- For the owner
  void SetData(void* data, bool refresh = false);
  void* GetData() const { return data_; }
  virtual void GenericDoThis(tDoThis) {}

  // ---- The window and its messages
  gui::Widget* GetPlatformWindow() const { return window_.get(); }
  static ZT_Pane* FromWindow(const gui::Widget* window);
  /// Answers the callback it had.
  MessageCallback SetWindowMessageCallback(MessageCallback callback);
  /// Answers gui::kNotHandled for a message that it neither handled nor passed on.
  virtual gui::Result HandleWinProcMessage(const gui::Message& message);
  virtual gui::Result HandleMDIChildWinProcMessage(const gui::Message& message) {
    return HandleWinProcMessage(message);
  }
  gui::Result handleMessage(const gui::Message& message) override { return HandleWinProcMessage(message); }

  virtual gui::Result On_WM_PAINT(const gui::Message& message);
  virtual gui::Result On_WM_ERASEBKGND(const gui::Message& message);
  virtual gui::Result On_WM_COMMAND(const gui::Message& message);
  /// Gives an adopted control the pane's colours. Runs whenever they change.
  virtual void On_WM_CTLCOLOR();
  /// What the pane's own control told the superview comes back to it through these.
  virtual gui::Result Handle_WM_COMMAND(const gui::Message&) { return kNoAnswer; }
  virtual gui::Result On_WM_NOTIFY(const gui::Message&) { return kNoAnswer; }
  virtual gui::Result On_WM_DRAWITEM(const gui::Message&) { return kNoAnswer; }
  virtual gui::Result On_HSCROLL(const gui::Message&) { return kNoAnswer; }
  virtual gui::Result On_VSCROLL(const gui::Message&) { return kNoAnswer; }

  static ZT_Pane* GetLastPrepareDrawPane() { return sfLastPanePrepared; }
  static void SetLastPrepareDrawPane(ZT_Pane* pane) { sfLastPanePrepared = pane; }
  static void ClearLastPrepareDrawPane() { sfLastPanePrepared = nullptr; }
  static ZT_Pane* GetLastPaneWithMouse() { return sfLastPaneWithMouse; }
  static void ClearLastPaneWithMouse() { sfLastPaneWithMouse = nullptr; }

  static ZT_Pane* sfLastPaneClicked;
  static ZT_Pane* sfLastPanePrepared;
  static ZT_Pane* sfLastPaneWithMouse;

 protected:
  static constexpr gui::Result kNoAnswer = -1;

  /// None of these makes the window: the subclass does.
  ZT_Pane(ZT_View* superview, const ZT_S_PaneInfo& info);
  ZT_Pane(ZT_View* superview, const ZT_Point& location, const ZT_Size& size) : ZT_Pane(superview, {location, size}) {}
  ZT_Pane(const ZT_Point& location, const ZT_Size& size) : ZT_Pane(nullptr, location, size) {}
  explicit ZT_Pane(const ZT_Rect& frame) : ZT_Pane(frame.GetLeftTop(), frame.GetSize()) {}

  /// Makes a self-drawn window in the superview's, or a top-level one without a superview.
  void CreatePaneChildWindow(ZT_View* superview, const ZT_Point& location, const ZT_Size& size);
  void CreatePaneChildWindow() { CreatePaneChildWindow(superview_, location_, size_); }
  /// Makes `window` the pane's window in place of any other: puts it into the superview's at the
  /// pane's frame, and gives it the pane's states and look.
  void AdoptWindow(std::unique_ptr<gui::Widget> window);
  /// The same for a Qt control.
  void CreateChildWindow(std::unique_ptr<QWidget> control);

  virtual void ActivateSelf() {}
  virtual void DeactivateSelf() {}
  virtual void ShowSelf();
  virtual void HideSelf();
  virtual void EnableSelf();
  virtual void DisableSelf();
  virtual void OnSetCursor(const ZT_Point& point);
  virtual void OnDrawSelf(ZT_Region&) {}
  virtual void OnEraseSelf(ZT_Region& region);
  virtual void HandleClickSelf(ZT_Event&, ZT_Point&, int16_t /*keyState*/) {}
  virtual void HandleMouseUpSelf(ZT_Event&) {}
  virtual void OnPrintSelf(ZT_Region& region, uint16_t /*page*/) { OnDrawSelf(region); }
  virtual void OnSuperviewScrolled(int16_t /*dh*/, int16_t /*dv*/, bool /*refresh*/) {}
  virtual void OnFinishStreamIn() {}
  /// Whether the superviews hear of plain key presses, and not only of those with Alt.
  virtual bool NotifiesSuperviewsOfKeys() const { return true; }

  /// Pre-draw adorners, OnDrawSelf and post-draw adorners, in one drawing pass.
  void DrawWithAdorners(ZT_Region& region);
  void RefreshIf(bool refresh);
  std::optional<gui::Result> CallWindowMessageCallback(const gui::Message& message);
  void NotifySuperviewAltKey(const gui::Message& message);
  /// The pane's handling of a message that the callback has already seen.
  gui::Result RouteMessage(const gui::Message& message);
  /// Offers a key to the current target, and passes it on when that does not take it.
  gui::Result OfferKeyToTarget(const gui::Message& message);

  ZT_Point location_;
  ZT_Point origin_;
  ZT_Size size_;
  kZT_E_TRI_STATE_FLAG visibleState_ = kTriState_Latent;
  kZT_E_TRI_STATE_FLAG activeState_ = kTriState_Latent;
  kZT_E_TRI_STATE_FLAG enableState_ = kTriState_On;
  bool eraseOnPaint_ = true;
  /// Key presses go straight to the adopted control.
  bool keysGoToControl_ = false;
  bool canBecomeTarget_ = false;

 private:
  using Adorners = std::vector<ZT_Ref<ZT_Adorner>>;

  bool IsSuperviewVisible() const;
  std::optional<ZT_RGBColor> ChosenBackgroundColor() const;
  std::optional<ZT_RGBColor> ChosenForegroundColor() const;
  void ApplyTextTrait();

  void AddAdorner(Adorners& adorners, ZT_Adorner* adorner);
  void RemoveAdorner(Adorners& adorners, ZT_Adorner* adorner);
  static ZT_Adorner* NthAdorner(const Adorners& adorners, int16_t n);
  void VisitAdorners(Adorners adorners, const std::function<void(ZT_Adorner&)>& visit);

  gui::Result OnMouseMessage(const gui::Message& message);
  gui::Result OnWheelMessage(const gui::Message& message);
  gui::Result OnContextMenuMessage(const gui::Message& message);
  void OnMouseLeftWindow();
  void BecomeTargetIfCommander();
  void RecordClick(const ZT_Event& event, const ZT_Point& point);

  ZT_View* superview_ = nullptr;
  std::unique_ptr<gui::Widget> window_;
  std::unique_ptr<ZT_Canvas> canvas_;
  ZT_Ref<ZT_CanvasEnvironment> environment_;
  ZT_Ref<ZT_Picture> backgroundImage_;
  ZT_Ref<ZT_TextTrait> textTrait_;
  ZT_Ref<ZT_Menu> contextMenu_;
  Adorners preDrawAdorners_;
  Adorners postDrawAdorners_;
  std::optional<CXString> helpString_;
  std::unique_ptr<ZT_EventHandlerAttachment> toolTip_;
  MessageCallback messageCallback_;
  void* data_ = nullptr;

  int32_t paneID_;
  ZT_S_BoolRect bindings_;
  ZT_RGBColor backgroundColor_ = ZT_RGB_WHITE_COLOR;
  ZT_Point printLocation_;
  ZT_Size printSize_;
  ZT_Point originBeforePrinting_;
  uint32_t lastClickTime_ = 0;
  ZT_Point lastClickPoint_;
  bool transparent_;
  bool clipSiblings_;
  bool useBackgroundColor_ = false;
  bool moveHidesTooltip_ = false;
  bool hasFocus_ = false;
  bool swallowNextCharacter_ = false;
};
