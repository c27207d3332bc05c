// Lets the user choose a file or a folder on a server, and make, rename and delete folders there. A menu offers the
// server's volumes, and below the one at hand the folders that lead to the listed one. Main thread only, except for the
// static functions.
#pragma once

#include "interfaces/database/remote_file_manager.h"
#include "operations/server_files/server_paths.h"
#include "platform/com/interface_ptr.h"
#include "ui/dialogs/dialog.h"
#include "ui/images/image.h"

class CUI_Listview;
class ZT_ComboPopupMenu;
class ZT_TextField_SingleLine;

class CFileChooserDialog final : public CUI_Dialog {
 public:
  /// `kinds` are the `remote_file` kinds to list. False for a cancel, and when the server does not answer.
  static bool dlgChooseFile(ZT_M_Commander* commander, IRemoteFileManager* files, const CXString& title, int32_t kinds,
                            const CXString& startPath, CXString* chosen);
  /// Logs on to the server.
  static bool getRemoteFileManager(const CXString& address, const CXString& userName, const CXString& password,
                                   IRemoteFileManager** files);

  /// `*chosen` changes only with `kDialogOK`.
  CFileChooserDialog(ZT_M_Commander* commander, IRemoteFileManager* files, const CXString& title, int32_t kinds,
                     const CXString& startPath, CXString* chosen);

  /// What the list and the name field stand for together.
  CXString getPath();
  const CXString& getCurrentFolder() const { return folder_; }

  bool InitDialog() override;
  void ExitDialog(bool ok) override;
  void EnableButtons() override;
  void ListenForMessage(ZT_Message& message) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;

 private:
  struct Volume {
    CXString path;
    CXString label;
  };
  /// A folder, by its volume and the names that lead down to it.
  struct Place {
    size_t volume = 0;
    std::vector<CXString> names{};
  };
  struct Entry {
    CXString name;
    int32_t kinds;

    bool isFolder() const { return kinds & remote_file::kFolder; }
  };

  // Opening
  bool findItems();
  void initList();
  void initEdit();
  bool askForVolumes();
  std::optional<CXString> startFolder();
  Place placeOf(const CXString& folder) const;

  // Moving about
  bool setCurrentFolder(Place place);
  bool listFolder(const CXString& path);
  void listFavorites();
  bool canGoUp() const { return !place_.names.empty(); }
  Entry* selectedEntry();
  Entry* selectedFolder();
  void onFavoriteChanged();
  void onUpFolder();
  void onDblClickFile();
  void onSelectFile();

  // Changing folders
  void onNewFolder();
  void onDeleteFolder();
  void StartEditing();
  void StopEditing(bool keepName);

  const CInterfacePtr<IRemoteFileManager> files_;
  const int32_t kinds_;
  CXString* const chosen_;
  ServerPaths paths_{remote_file::kWindowsPlatform};
  std::vector<Volume> volumes_;
  Place place_;
  CXString folder_;
  std::vector<Entry> entries_;
  std::optional<int32_t> editedRow_;

  CUI_Image folderImage_;
  CUI_Image fileImage_;
  CUI_Listview* list_ = nullptr;
  ZT_ComboPopupMenu* favorites_ = nullptr;
  ZT_TextField_SingleLine* editor_ = nullptr;
};
