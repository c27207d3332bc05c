// A record view of the records that a record filter relates to those selected in another view, its master. It has a
// collection of its own, over the same catalogs. Main thread only.
#pragma once

#include "apps/folionix/records/record_view.h"

class CServer;

class CRelatedRecordsView final : public CRecordView {
 public:
  static constexpr FourCC kClass = "RRVC"_fcc;

  /// The master must be there for as long as the view is initialised. `layout` may be null.
  CRelatedRecordsView(ZT_View* superview, ZT_M_Commander* superCommander, CRecordView& master, IPack* layout = nullptr);
  ~CRelatedRecordsView() override;

  bool initialize() override;
  void finalize() override;

  CRecordView& GetMasterView() const { return master_; }
  /// Also shows what it finds.
  void SetRecordFilter(const CXString& name);
  /// The view does this by itself a moment after the master's selection has changed.
  void FindRelatedRecords();

  /// The master has been given a new connection to the server of its catalogs.
  void GoOnWith(CServer& server, const std::vector<int32_t>& databaseIDs);

  ZT_Size GetMinSize() override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  bool IsMainView() const override { return false; }
  CXString DescribeCounts(const CXString& counts) const override;
  void close() override;

  CRecordView& master_;
  ZT_PopupMenu* filterPopup_ = nullptr;
  std::vector<CXString> filterNames_;
  /// Or only the first of the master's selected records.
  bool followsAll_ = true;
  gui::Timer followTimer_;
};
