// The column titles of a list view. It marks the column that the list is sorted by, and broadcasts clicks and dragged
// dividers (see list_types.h). Columns count from 1; the `data` of each holds its ColumnFlag bits. Main thread only.
#pragma once

#include "framework/panes/window_list_header.h"
#include "ui/list/list_types.h"

class CUI_WindowListHeader : public ZT_WindowListHeader {
 public:
  enum ColumnFlag : intptr_t { kEnabled = 1, kActive = 2, kAscending = 4 };
  static constexpr int32_t kSortAscending = 0;
  static constexpr int32_t kSortDescending = 1;

  using ZT_WindowListHeader::ZT_WindowListHeader;

  int32_t getSortDirection() const { return sortDirection_; }
  void setSortDirection(int32_t direction);
  /// While this is off, clicks on titles are not broadcast.
  void SetSortingHeaderMode(bool on) { sortingMode_ = on; }
  /// Columns always follow their divider while it is dragged.
  static bool GetDragFullWindows() { return true; }
  bool GetLiveColumnResizingWanted() const { return GetDragFullWindows(); }

  int32_t GetColumnWidth(int32_t column) const;
  void SetEnablingState(int32_t column, bool on) { SetMaskValue(column, kEnabled, on); }
  bool GetEnablingState(int32_t column) const { return HasFlag(column, kEnabled); }
  void SetAscending(int32_t column, bool on) { SetMaskValue(column, kAscending, on); }
  bool GetAscending(int32_t column) const { return HasFlag(column, kAscending); }
  void SetUnderlinedColumn(int32_t column);
  void SetAllHeaderColumnsToNonActive() { SetUnderlinedColumn(0); }

  /// For a column with kHeaderFormat_OwnerDraw.
  void DrawItem(gui::Port& port, int32_t column, const ZT_Rect& area);
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_WM_NOTIFY(const gui::Message& message) override;
  gui::Result On_WM_DRAWITEM(const gui::Message& message) override;

 protected:
  virtual void DrawTriangle(gui::Port& port, const ZT_S_WindoListItemInfo& info, const ZT_Rect& area,
                            int32_t textWidth);

 private:
  bool HasFlag(int32_t column, ColumnFlag flag) const { return (GetItem(column).data & flag) != 0; }
  void SetMaskValue(int32_t column, ColumnFlag flag, bool on);

  int32_t sortDirection_ = kSortAscending;
  bool sortingMode_ = true;
};
