// What the rows of categories and of relations share: a list below a strip of tabs, which say what it shows.
// Main thread only.
#pragma once

#include "apps/folionix/info/info_item.h"

class CUI_ListControl;
class CUI_Listview;
class ZT_TabbedView;
struct IDataObject;

namespace info {

class TabbedListItem : public CInfoItem {
 public:
  virtual bool CanDrop(IDataObject*) const { return false; }
  virtual void Drop(IDataObject*) {}

  bool CanDo(int32_t command) const override;
  void Do(int32_t command) override;
  void ListenForMessage(ZT_Message& message) override;
  std::vector<ZT_M_Commander*> GetTabStops() override;

 protected:
  struct Row {
    CXString text;
    int32_t key = 0;
  };

  TabbedListItem(CInfoContents& contents, const tViewFieldInfo& field);

  /// Keeps the selected tab, if there still is one at its place.
  void SetTabs(const std::vector<CXString>& titles);
  /// Tabs count from 0.
  size_t SelectedTab() const;
  void SelectTab(size_t tab);
  /// Lists the rows of the selected tab anew.
  void FillList();
  CUI_Listview& List() const;

  virtual std::vector<Row> Rows() const = 0;
  virtual bool RowsAreRemovable() const { return !IsReadOnly(); }
  virtual void RemoveRows(std::vector<int32_t> keys) = 0;
  virtual void OpenRows(const std::vector<int32_t>& keys) = 0;

  void ShowAccess() override;
  void PlaceEditor(const ZT_Rect& area) override;
  void SetTargetSelf() override;
  CXString PrintText() const override;

 private:
  void ResetColumn();
  std::vector<int32_t> SelectedKeys() const;

  ZT_TabbedView* tabs_;
  CUI_ListControl* list_;
  std::vector<CXString> titles_;
};

int32_t tabStripHeight();
/// A strip of tabs whose super-commander and listener the row is.
ZT_TabbedView* makeTabStrip(CInfoItem& row, const ZT_S_PaneInfo& place);

}  // namespace info
