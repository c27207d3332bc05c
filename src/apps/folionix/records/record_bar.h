// The controls above the records: the search field with its live-filter switch, the order, and the kind of view. It
// tells the record view what the user has chosen, and is told what holds. Main thread only.
#pragma once

#include "apps/folionix/controls/text_room.h"
#include "apps/folionix/records/search_field.h"
#include "framework/messages/listener.h"
#include "interfaces/database/collection.h"

class CRecordView;
enum class tPreferredView : int32_t;
class ZT_CheckBox;
class ZT_PopupMenu;

class CRecordBar final : public ZT_View, public ZT_M_Listener {
 public:
  static int16_t UsualHeight() { return roomForText(36); }

  explicit CRecordBar(CRecordView& view);
  ~CRecordBar() override { DeleteSubPanes(); }

  CSearchField* GetSearchField() const { return search_; }
  bool IsLive() const;
  /// Also searches anew.
  void SetLive(bool live);
  /// Reads which fields the records can be sorted by.
  void ListSortFields();
  void ShowSorting(const std::optional<GUID>& field, SortDirection direction);
  void ShowViewKind(tPreferredView kind);

  void OnSetSize(const ZT_Size& size) override;
  void ListenForMessage(ZT_Message& message) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  void OnSearchEvent(CSearchField::Event event);
  void OnLiveSwitched();
  void RecallWords();
  void OnSortFieldChosen();
  void PlaceControls();

  CRecordView& view_;
  CSearchField* search_;
  ZT_CheckBox* live_;
  ZT_PopupMenu* sortField_;
  ZT_PopupMenu* direction_;
  ZT_PopupMenu* viewKind_;
  /// Those of the pop-up, after its entry for no order.
  std::vector<GUID> sortFields_;
};
