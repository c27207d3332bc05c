// The calendar beside a window's records: a month as a grid of days, or a year as a grid of months. Cells are marked
// where records have their date in the chosen field, and a double click finds those records. Main thread only.
#pragma once

#include <map>
#include <set>

#include "apps/folionix/categories/calendar_page.h"
#include "apps/folionix/find/search_scope.h"
#include "apps/folionix/shell/generic_sub_view.h"
#include "framework/commander/commander.h"

class CCalenderSubView final : public CGenericSubView, public ZT_M_Commander {
 public:
  static constexpr FourCC kClass = "CLSV"_fcc;
  static constexpr GUID kViewID = "92570CC9-5E8C-4705-BD68-8838A3F3B90D"_guid;
  /// The cell that stands for the whole page. The others are those of CalendarPage.
  static constexpr int32_t kTitleCell = 0;

  CCalenderSubView(ZT_View* superview, const ZT_Size& size);
  CCalenderSubView(ZT_View* superview, IPack* layout);
  ~CCalenderSubView() override;

  bool initialize() override;
  bool GetLayout(IPack** layout) override;

  const CalendarPage& GetPage() const { return page_; }
  void ShowPage(const CalendarPage& page);
  /// Happens by itself, in idle time.
  void ReadCounts();
  int32_t GetCount(int32_t cell) const { return cell < std::ssize(counts_) ? counts_[cell] : 0; }
  ZT_Rect GetCellRect(int32_t cell) const;
  const std::set<int32_t>& GetSelection() const { return selection_; }
  bool SearchSelected();

  void FillViewSetMenu(ZT_Menu* menu) override;
  void OnViewSetChosen(int32_t item, int32_t previousItem, ZT_Menu* menu) override;
  void ListenForMessage(ZT_Message& message) override;
  void OnSetSize(const ZT_Size& size) override;
  ZT_Size GetMinSize() override;
  CXString GetHelpString(const ZT_Point& point) override;
  void OnDoubleClick(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  /// The mouse leaves the keyboard where it is.
  bool CanBecomeTarget() override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void OnMouseOn(ZT_Point& point) override { Hover(CellWithRecordsAt(point)); }
  void OnMouseOut() override { Hover(std::nullopt); }
  bool WantsWheelScrolling() override { return true; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void OnIdleSelf(ZT_Event& event) override;
  void SetTargetSelf() override { ShowFocus(true); }
  void StopBeingTargetSelf() override { ShowFocus(false); }

 private:
  enum Button : int32_t { kNextYear = 1, kNextMonth, kPreviousMonth, kPreviousYear, kCurrentMonth, kShowYear };

  // calendar_view.cpp
  void LoadPreferences();
  void CreateButtons();
  void EnableButtons();
  void Step(int32_t months);
  bool ChooseDateField();
  bool AddConditions(IQuery* query, int32_t fieldID) const;

  // calendar_view_grid.cpp
  ZT_Rect GridRect() const;
  /// Row 0 holds the title.
  ZT_Rect SlotRect(int32_t row, int32_t column, int32_t columns) const;
  std::optional<int32_t> CellWithRecordsAt(const ZT_Point& point) const;
  CXString TextOf(int32_t cell) const;
  void DrawCell(gui::Port& port, int32_t cell) const;
  void Hover(std::optional<int32_t> cell);
  void SelectCell(int32_t cell, int16_t keyState);
  void TrackRubberBand(ZT_Point start);
  void ShowFocus(bool focused);
  /// To screen readers.
  void SaySelection();
  CXString CountText(int32_t cell) const;

  CalendarPage page_;
  GUID dateField_;
  std::vector<finding::Field> dateFields_;
  /// By cell; empty until they have been read.
  std::vector<int32_t> counts_;
  std::set<int32_t> selection_;
  int32_t anchor_ = 1;
  std::optional<int32_t> hovered_;
  std::optional<int32_t> clicked_;
  std::map<Button, CUI_ImageButton*> buttons_;
  bool statsNeeded_ = true;
  /// Counts are read again when records have come or gone.
  int32_t totalRecords_ = 0;
  std::chrono::steady_clock::time_point lastLook_;
};
