// A pane that holds other panes and shows a part of a larger image, which can scroll. Its local
// coordinates are those of the image. Main thread only.
//
// The destructor only lets go of the sub-panes: an owner that wants them gone calls DeleteSubPanes.
#pragma once

#include "framework/panes/pane.h"

class ZT_M_Commander;

/// What a superview says about a key pressed in one of its panes.
enum class ZT_E_KEY_NOTICE { kIgnored, kNoticed, kSwallowCharacter };

class ZT_View : public ZT_Pane {
 public:
  ZT_View(ZT_View* superview, const ZT_S_PaneInfo& info, bool createWindow = true);
  ~ZT_View() override;

  // ---- Sub-panes, in the order added
  const std::vector<ZT_Pane*>& GetSubPaneList() const { return subPanes_; }
  bool IsAContainer() const { return isAContainer_; }
  /// Called by ZT_Pane::SetSuperview.
  void AddSubPane(ZT_Pane* pane);
  void RemoveSubPane(ZT_Pane* pane);
  /// Deletes the whole tree below the view.
  void DeleteSubPanes();
  virtual void DeleteSubPane(ZT_Pane* pane, bool deleteItsSubPanes = true, bool deletePane = true);
  /// The topmost visible pane at that point.
  ZT_Pane* FindSubPane(const ZT_Point& point, bool deep) const;
  ZT_Pane* FindSubPane(int32_t paneID, bool deep) const;
  virtual void DoPostCreate(ZT_M_Commander* commander);
  /// The image size or the scroll position of a sub-view has changed.
  virtual void SubImageChanged(ZT_View*) {}
  virtual ZT_E_KEY_NOTICE OnAltKeyPressedWnd(const gui::Message&) { return ZT_E_KEY_NOTICE::kIgnored; }

  // ---- The image
  virtual void SetImageSize(const ZT_Size& size) { SetImageSizeLarge({size.Width(), size.Height()}); }
  virtual void SetImageSizeLarge(const ZT_LongSize& size);
  ZT_Size GetImageSize() const { return {imageSize_.Width(), imageSize_.Height()}; }
  int16_t GetImageWidth() const { return GetImageSize().Width(); }
  int16_t GetImageHeight() const { return GetImageSize().Height(); }
  ZT_Rect GetImageBounds() const { return {ZT_ZERO_POINT, GetImageSize()}; }
  ZT_LongSize GetImageSizeLarge() const { return imageSize_; }
  int32_t GetImageWidthLarge() const { return imageSize_.Width(); }
  int32_t GetImageHeightLarge() const { return imageSize_.Height(); }
  ZT_LongRect GetImageBoundsLarge() const { return {ZT_ZERO_LONG_POINT, imageSize_}; }
  /// Where the image's top left corner lies in port coordinates.
  void Set_LargeImageLocation(const ZT_Point& location) { imageLocation_.Set(location.h(), location.v()); }
  ZT_Point ImagePointToLocalPoint(const ZT_LongPoint& point) const;
  ZT_LongPoint LocalPointToImagePoint(const ZT_Point& point) const;

  // ---- Scrolling. The position stays between 0 and the image's size less the frame's.
  virtual void SetScrollUnit(const ZT_Size& unit) { scrollUnit_ = unit; }
  ZT_Size GetScrollUnit() const { return scrollUnit_; }
  ZT_Point GetScrolledAmt() const { return {scrolled_.h(), scrolled_.v()}; }
  ZT_LongPoint GetScrolledAmtLong() const { return scrolled_; }
  /// Only stores.
  void SetScrolledAmtLong(const ZT_LongPoint& amount) { scrolled_ = amount; }
  virtual int32_t GetHorzScrolledAmt() const { return scrolled_.h(); }
  virtual void ScrollViewTo(int16_t h, int16_t v, bool refresh) { ScrollViewToLong(h, v, refresh); }
  virtual void ScrollViewToLong(int32_t h, int32_t v, bool refresh);
  virtual void ScrollViewBy(int16_t dh, int16_t dv, bool refresh) { ScrollViewByLong(dh, dv, refresh); }
  virtual void ScrollViewByLong(int32_t dh, int32_t dv, bool refresh);
  /// Scrolls back when blank space shows beyond the image's end.
  virtual void HandleScrollOverhang(bool refresh);
  void SetScrollOverhang(bool handle) { scrollOverhang_ = handle; }

  // ---- ZT_Pane
  void Activate() override;
  void Deactivate() override;
  void SuperviewActivate() override;
  void SuperviewDeactivate() override;
  void Show() override;
  void Hide() override;
  void SuperviewShow() override;
  void SuperviewHide() override;
  void Enable() override;
  void Disable() override;
  void SuperviewEnable() override;
  void SuperviewDisable() override;
  void FinishStreamIn() override;
  void AdjustToSuperview(ZT_View* superview) override;
  /// The scroll position; for an image beyond 16 bits, the origin.
  ZT_Point GetDrawingOrigin() const override;
  void OnSetSize(const ZT_Size& size) override;
  void HandleSuperviewScrolled(int16_t dh, int16_t dv, bool refresh) override;
  void OnDraw(ZT_Region& region) override;
  void OnPrint(ZT_Region& region, ZT_Canvas* printerCanvas, uint16_t page) override;
  void HandleMouseDown(ZT_Event& event, ZT_Point& point) override;

 protected:
  ZT_View(const ZT_Point& location, const ZT_Size& size) : ZT_View(nullptr, {location, size}, false) {}
  explicit ZT_View(const ZT_Rect& frame) : ZT_View(frame.GetLeftTop(), frame.GetSize()) {}

  virtual void AdjustImageSize() {}
  /// The pane may be half destroyed: it is only good for comparing.
  virtual void OnSubPaneRemoved(ZT_Pane*) {}
  /// Moves the pixels on screen.
  virtual void ScrollViewSelf(int16_t dh, int16_t dv);
  void OnSuperviewScrolled(int16_t dh, int16_t dv, bool refresh) override { DoMove({-dh, -dv}, refresh); }
  void UpdatePortOrigin() { origin_.Set(-int64_t{imageLocation_.h()}, -int64_t{imageLocation_.v()}); }
  ZT_M_Commander* FindCurrentTargetPane() const;
  /// In list order; `visit` may add and delete sub-panes.
  void ForEachSubPane(const std::function<void(ZT_Pane&)>& visit);

  bool isAContainer_ = true;

 private:
  ZT_LongPoint ClampedScrollPosition(int64_t h, int64_t v) const;

  std::vector<ZT_Pane*> subPanes_;
  ZT_LongSize imageSize_;
  ZT_LongPoint imageLocation_;
  ZT_LongPoint scrolled_;
  ZT_Size scrollUnit_{1, 1};
  bool scrollOverhang_ = true;
};
