// Lists the records whose assets have gone, and asks whether to delete them.
#pragma once

#include <span>
#include <vector>

#include "interfaces/catalog/catalog.h"
#include "operations/dialogs/operation_dialog.h"
#include "platform/com/interface_ptr.h"

class CRecordList;

class CDeleteRecordsDlg final : public OperationDialog {
 public:
  struct Row {
    CXString record;
    CXString catalog;
  };

  /// From any thread. False with nobody to ask, and when none of the records belongs to the catalogs.
  static bool confirm(const CRecordList& records, std::span<const CInterfacePtr<ICatalog>> catalogs);

  explicit CDeleteRecordsDlg(const std::vector<Row>& rows) : OperationDialog("Dlg DeleteRecords"), rows_(rows) {}
  bool InitDialog() override;

 private:
  const std::vector<Row>& rows_;
};
