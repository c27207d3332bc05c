// The dialog that lists the versions of an asset. `ask` may be called from any thread.
#pragma once

#include <vector>

#include "operations/dialogs/operation_dialog.h"
#include "operations/selection/versions.h"

struct IAssetAccessVersions;
struct IPixmap;

/// Lists the versions of `record.asset`, the newest first. Its history lets the user delete versions, edit their
/// comments and roll back; that takes effect at once, whichever button ends the dialog.
class CAssetVersionDlg final : public OperationDialog {
 public:
  struct Offer {
    VersionPurpose purpose;
    bool mayDelete = false;
    bool mayRollBack = false;
    /// Goes with the version that a rollback makes.
    CXString rollbackText{};
  };
  struct Outcome {
    /// "Delete All" gives `kCurrentVersion`.
    int32_t selectedVersion = kCurrentVersion;
    bool didModifySomeVersion = false;
    bool didDeleteAllVersions = false;
  };

  /// True for OK.
  static bool ask(const SelectedRecord& record, const Offer& offer, Outcome* outcome);

  CAssetVersionDlg(const SelectedRecord& record, const Offer& offer, Outcome* outcome);
  ~CAssetVersionDlg() override;

  bool InitDialog() override;
  void EnableButtons() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  struct Row {
    int32_t version = 0;
    uint32_t date = 0;
    CXString user;
    CXString comment;
  };

  bool readVersions();
  CXString cellText(int32_t row, int32_t column) const;
  /// `kNoItem` when there is none.
  int32_t firstSelectedRow() const;
  void showSelection();
  CInterfacePtr<IPixmap> thumbnailOf(int32_t row) const;
  bool deleteRow(int32_t row);
  void editComment(Row& row);

  void OnDelete();
  void OnEdit();
  void OnDeleteAll();
  void OnRollback();

  const SelectedRecord& record_;
  const CInterfacePtr<IAssetAccessVersions> versions_;
  Offer offer_;
  Outcome& outcome_;
  std::vector<Row> rows_;
  CUI_Listview* list_ = nullptr;
  DeletionRun deletions_;
  bool all_ = false;
};
