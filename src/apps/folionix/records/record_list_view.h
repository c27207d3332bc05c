// The records themselves, as tiles or as rows. It reads only those in sight, and shares the collection's selection.
// The collection data must outlive it. Main thread only.
#pragma once

#include <chrono>

#include "apps/folionix/records/drawn_items.h"
#include "apps/folionix/records/shown_record_cache.h"
#include "apps/folionix/records/shown_selection.h"
#include "ui/list/list_view.h"

class CCollectionWindow;
class ExtendedContextMenu;

class CRecordListView final : public CUI_Listview {
 public:
  using ColumnHandler = std::function<void(const GUID& field)>;

  CRecordListView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, CCollectionData& data,
                  ColumnHandler onColumnClicked);

  const CViewFields& GetViewFields() const { return view_; }
  void SetViewFields(CViewFields view, tListviewMode mode);
  /// Those of the details, also while thumbnails are shown. Widths for another number of columns are ignored.
  std::vector<int32_t> GetColumnWidths() const;
  void SetColumnWidths(std::vector<int32_t> widths);
  /// Nothing marks no column.
  void MarkSortColumn(const std::optional<GUID>& field, SortDirection direction);
  /// What the list says while its catalogs have records but none is found.
  void SetNothingFoundHint(const CXString& title, const CXString& advice) { nothingFound_ = {title, advice}; }

  void CatchUp(const RecordChanges& changes);
  /// The collection has been given a new connection, with a selection of its own.
  void GoOn();
  /// To where it was before it lost its records.
  void ScrollBack() { VScrollTo(lastTop_, true); }
  /// The list has been searched or sorted by its user, and is shown from the top when it catches up.
  void BeginAnew() { beginsAnew_ = true; }
  void Reload() {
    cache_.clear();
    readAhead_.clear();
    DoRefresh();
  }
  /// Whether the user moves the mouse over the list, or on the way there, and may be about to click.
  bool IsPointedAt() const;
  /// Whether records have other places by now than the list shows.
  bool HaveRowsMoved() const;
  /// Selects those of the records that are there, and scrolls to the first.
  void SelectRecords(std::span<const tRecordRec> records);
  /// Scrolls to what is selected, and tells of it.
  void ShowSelection();
  /// Null when the record cannot be read; valid until the next call.
  const ShownRecord* GetShownRecord(int32_t index, bool isDrawn = false);
  /// What the user sees at the place of a row, though the list may have moved or scrolled since.
  std::optional<tRecordRec> GetDrawnRecord(int32_t row) const;
  std::optional<tRecordRec> GetFocusedRecord() const {
    return data_.GetRecordOf(shownSelection_->state, GetFocusedItem());
  }
  size_t CountCachedRecords() const { return cache_.size(); }

  /// Records of its catalogs join the found ones, those of other catalogs are imported, and files are cataloged.
  void Paste();
  bool CanPaste();

  bool isInMainRecordView() override { return true; }
  bool FindClickedItem(const ZT_Point& point, int32_t* index) override;
  void SelectClickedRange(int32_t begun, int32_t clicked) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void OnMouseOn(ZT_Point& point) override;
  bool HandleDeleteKey(bool control) override;
  CXString GetSpokenText(int32_t index) override;
  bool DoContextMenu(const ZT_Point& point, bool fromKeyboard) override;
  ZT_Menu* GetContextMenu(const ZT_Point& point) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void OnSetSize(const ZT_Size& size) override;
  bool CanDrop(IDataObject* data, const ZT_Point& point, uint32_t* effect) override;
  void Drop(IDataObject* data, const ZT_Point& point) override;
  HRESULT OnQueryGetData(gui::DataFormat format) override;
  HRESULT OnGetData(gui::DataFormat format, gui::DataBytes* bytes) override;

 private:
  struct Hint {
    CXString title;
    CXString advice;
  };

  void BuildColumns();
  void DrawTile(int32_t index, const ZT_Rect& area);
  void DrawCell(int32_t index, int32_t column, const ZT_Rect& area);
  void OnColumnClicked(int32_t column);
  /// Brings the focus along with its record. It asks nothing that takes long, and goes before each key and click.
  /// Answers the changes that the list has followed.
  std::optional<RowChanges> FollowRows();
  void FollowSelection();
  CInterfacePtr<IAssetTag> ReadTag(int32_t index, const tRecordRec& record);

  // record_list_view_transfer.cpp
  static std::vector<gui::DataFormat> DragFormats();
  /// Null unless the list shows a collection window's own collection.
  CCollectionWindow* ReceivingWindow();
  /// The record that is drawn there, if others can be put beside it. Its row may be another by now.
  std::optional<tRecordRec> FindRecordToMoveTo(const ZT_Point& point, std::span<const tRecordRec> moved, int32_t* row);
  void Receive(const std::function<gui::DataBytes(gui::DataFormat)>& read);
  void ShowArrived(std::span<const tRecordRec> records);

  CCollectionData& data_;
  const ColumnHandler onColumnClicked_;
  Hint nothingFound_;
  CViewFields view_;
  ShownRecordCache cache_;
  /// By the rows of the list.
  CInterfacePtr<ShownSelection> shownSelection_;
  bool beginsAnew_ = false;
  /// The first row in view while there were any.
  int32_t lastTop_ = 0;
  std::chrono::steady_clock::time_point lastPointed_{};
  DrawnItems<tRecordRec> drawn_;  ///< By the distance from the first visible row.
  /// Read together with one that was to be drawn, and not drawn yet.
  std::vector<tInfoItemRec> readAhead_;
  std::vector<int32_t> columnWidths_;
  std::shared_ptr<ExtendedContextMenu> extendedMenu_;
};
