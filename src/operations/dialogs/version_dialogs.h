// The dialogs of version control. Their `ask` may be called from any thread, and changes nothing after a cancel.
#pragma once

#include <array>
#include <vector>

#include "operations/dialogs/operation_dialog.h"
#include "operations/selection/versions.h"

struct IAssetAccessVersions;

/// Lists the versions of an asset, the newest first.
class CAssetVersionDlg final : public OperationDialog {
 public:
  struct Row {
    int32_t version;
    /// Number, date, user and comment.
    std::array<CXString, 4> cells;
  };

  /// "Delete All" gives `kCurrentVersion`.
  static bool ask(const CXString& assetName, IAssetAccessVersions* versions, VersionPurpose purpose, bool mayDeleteAll,
                  int32_t* version);

  CAssetVersionDlg(const CXString& assetName, const std::vector<Row>& rows, VersionPurpose purpose, bool mayDeleteAll,
                   int32_t* version);
  bool InitDialog() override;
  void EnableButtons() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  const std::vector<Row>& rows_;
  const VersionPurpose purpose_;
  int32_t* const version_;
  CUI_Listview* list_ = nullptr;
  bool all_ = false;
};

/// Asks for the comment of a new version.
class CVersionCommentDlg final : public OperationDialog {
 public:
  static bool ask(const CXString& assetName, CheckInNote* note, bool* sameForAll);

  CVersionCommentDlg(const CXString& assetName, CheckInNote* note, bool* sameForAll);
  void ExitDialog(bool ok) override;

 private:
  CheckInNote* const note_;
  bool* const sameForAll_;
};
