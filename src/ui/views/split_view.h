// A panel that holds other panels, stacked or side by side, with a bar to drag between neighbours. The panels are its
// sub-panes. When it is resized, the top panel of a stack or the right one of a row takes up the change, as far as
// minimum sizes allow. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "ui/views/base_view.h"

/// What the containing window's GenericDoThis gets after a bar has been dragged.
inline constexpr tDoThis kDoThis_LayoutChanged = 1;

class CUI_SplitView : public CUI_BaseView {
 public:
  static constexpr FourCC kClass = "Splt"_fcc;
  static constexpr int16_t kBarThickness = 7;

  /// `vertical` stacks the panels from top to bottom.
  CUI_SplitView(ZT_View* superview, const ZT_Size& size, bool vertical);
  /// Makes the panels too, up to the first that no factory knows, but does not arrange them.
  CUI_SplitView(ZT_View* superview, IPack* layout);

  bool isVertical() const { return vertical_; }
  bool AddSubView(CUI_BaseView* panel, bool rearrange);
  /// An index beyond the end appends.
  bool InsertSubView(CUI_BaseView* panel, int32_t index, bool rearrange);
  /// A nested split view that becomes empty is removed in the same way, so this may delete the object itself.
  void RemoveSubView(CUI_BaseView* panel, bool deleteIt);
  bool IsSubView(const CUI_BaseView* panel) const { return getIndex(panel) >= 0; }
  int32_t getIndex(const CUI_BaseView* panel) const;
  /// Searches nested split views too, but never finds one of those. `found` may be null.
  bool FindSubViewByID(const GUID& id, CUI_BaseView** found) const;
  const std::vector<CUI_BaseView*>& GetListOfSubViews() const { return panels_; }

  void RearrangeSubViews();
  /// For the first panel, collapses all the others, or expands them when they all are collapsed. With `keepOthers` the
  /// first panel takes up the difference, else the one above.
  void collapseOrExpand(CUI_BaseView* panel, int16_t collapsedHeight, bool keepOthers);
  bool applySizesFromLayout(IPack* layout);

  bool initialize() override;
  void finalize() override;
  bool GetLayout(IPack** layout) override;
  ZT_Size GetMinSize() override;
  void OnSetSize(const ZT_Size& size) override;
  void HandleMouseDown(ZT_Event& event, ZT_Point& point) override { ZT_Pane::HandleMouseDown(event, point); }

 protected:
  /// The width that a panel's layout gets.
  virtual int32_t SavedWidth(CUI_BaseView& panel) const { return panel.Width(); }

  void ShowSelf() override;
  void OnDrawSelf(ZT_Region& region) override;
  void OnSetCursor(const ZT_Point& point) override;
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;

 private:
  int32_t along(const ZT_Size& size) const { return vertical_ ? size.Height() : size.Width(); }
  int32_t along(const ZT_Point& point) const { return vertical_ ? point.v() : point.h(); }
  ZT_Point pointAlong(int32_t position) const { return vertical_ ? ZT_Point(0, position) : ZT_Point(position, 0); }
  ZT_Size sizeAlong(int32_t length) const { return vertical_ ? ZT_Size(Width(), length) : ZT_Size(length, Height()); }

  std::vector<int32_t> shareSpace() const;
  std::optional<int32_t> demandedLength(CUI_BaseView& panel, int32_t share) const;
  void toggleCollapsed(size_t index, int16_t collapsedHeight, bool keepOthers);
  bool applySize(CUI_BaseView& panel, IPack* record);
  /// The index of the panel after the bar.
  std::optional<size_t> barAt(const ZT_Point& point) const;
  /// Answers how far the bar went.
  int32_t moveBar(size_t first, size_t second, int32_t wanted);
  void drawBarEdge(const CUI_BaseView& neighbour, int32_t position);

  std::vector<CUI_BaseView*> panels_;
  bool vertical_ = false;
  bool rearrangePending_ = false;
};
