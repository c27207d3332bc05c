#include "operations/server_files/file_chooser_dialog.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/text/text_field.h"
#include "framework/tooltips/tool_tip_attachment.h"
#include "framework/windows/window.h"
#include "interfaces/database/server_databases.h"
#include "model/server/server.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/list/list_control.h"

namespace {

enum Item : int32_t {
  kList = 3,
  kLabel = 4,
  kNameField = 5,
  kUpButton = 8,
  kNewFolderButton = 9,
  kFavorites = 11,
  kRenameButton = 12,
  kHelpButton = 103,
};

enum Text : int32_t {
  kNewFolderName = 1118,
  kReallyDelete = 1119,
  kCannotList = 45252,
  kUpTip = 52014,
  kNewFolderTip = 52015,
  kRenameTip = 52016,
  kFolderLabel = 52017,
};

constexpr std::pair<Item, Text> kToolTips[] = {
    {kUpButton, kUpTip}, {kNewFolderButton, kNewFolderTip}, {kRenameButton, kRenameTip}};

constexpr uint16_t kRenameKey = gui::kKeyF1 + 1;
constexpr int16_t kImageMargin = 3;
constexpr int16_t kRowPadding = 2;

CXString labelOfVolume(IPack* volume, const CXString& path) {
  if (const auto name = packs::find<CXString>(volume, remote_file::kVolumeName)) return *name;
  return CXString("(") + path + ") " + packs::find<CXString>(volume, remote_file::kVolumeDescription).value_or("Disk");
}

}  // namespace

bool CFileChooserDialog::dlgChooseFile(ZT_M_Commander* commander, IRemoteFileManager* files, const CXString& title,
                                       int32_t kinds, const CXString& startPath, CXString* chosen) {
  return files && runModally<CFileChooserDialog>(commander, files, title, kinds, startPath, chosen) == kDialogOK;
}

bool CFileChooserDialog::getRemoteFileManager(const CXString& address, const CXString& userName,
                                              const CXString& password, IRemoteFileManager** files) {
  CInterfacePtr<IServerDatabases> connection;
  const auto server = makeObject<CServer>(address, userName, password, nullptr);
  if (!server->createNewConnection(connection.out(), nullptr, nullptr)) return false;
  const auto managers = connection.as<IServerDatabases5>();
  return managers && SUCCEEDED(managers->getRemoteFileManager(files));
}

CFileChooserDialog::CFileChooserDialog(ZT_M_Commander* commander, IRemoteFileManager* files, const CXString& title,
                                       int32_t kinds, const CXString& startPath, CXString* chosen)
    : CUI_Dialog(commander, "Dlg FileChooser", &GetModuleRsrcFile()->module),
      files_(files),
      kinds_(kinds),
      chosen_(chosen),
      folder_(startPath) {
  if (IsBuilt()) GetWindow()->SetTitle_Unicode(title);
  folderImage_.initialize("W_FolderImage.png", &GetModuleRsrcFile()->module);
  fileImage_.initialize("W_FileImage.png", &GetModuleRsrcFile()->module);
}

// ---- Opening

bool CFileChooserDialog::InitDialog() {
  if (!findItems()) return false;
  SetHelpID("d_RemoteFB");
  if ((kinds_ & remote_file::kFolder) && !(kinds_ & remote_file::kFile))
    SetItemText(kLabel, moduleString(kFolderLabel));
  initList();
  initEdit();
  FocusItem(kNameField);
  const auto start = askForVolumes() ? startFolder() : std::nullopt;
  return start && setCurrentFolder(placeOf(*start));
}

bool CFileChooserDialog::findItems() {
  for (const auto& [item, tip] : kToolTips) {
    if (ZT_Pane* button = GetItemPane(item)) button->AddAttachment(new ZT_ToolTipAttachment(moduleString(tip), button));
  }
  const auto* const control = GetItemPane<CUI_ListControl>(kList);
  list_ = control ? control->GetListview() : nullptr;
  favorites_ = GetItemPane<ZT_ComboPopupMenu>(kFavorites);
  return list_ && favorites_;
}

void CFileChooserDialog::initList() {
  const auto name = [this](int32_t row, int32_t, tListItemRec*, CXString& text, tItemInfo*, bool, void*) {
    text = entries_[row].name;
  };
  // The list draws the name in what is left of the field.
  const auto picture = [this](int32_t row, int32_t, tListItemRec*, ZT_Rect& field, bool, bool, int32_t, int32_t,
                              ZT_Canvas* canvas, void*) {
    const CUI_Image& image = entries_[row].isFolder() ? folderImage_ : fileImage_;
    image.DrawAt(canvas, {field.left() + kImageMargin, field.top() + kRowPadding / 2});
    field.SetLeft(field.left() + kImageMargin + image.getSize().Width());
    return false;
  };
  list_->SetSingleSelect();
  list_->SetItemInfoFuncs(name, picture);
  const int32_t imageHeight = std::max(folderImage_.getSize().Height(), fileImage_.getSize().Height()) + kRowPadding;
  list_->SetTextHeight(std::max(list_->GetTextHeight(), imageHeight));
  list_->SetViewMode(kListviewMode_Report, true);
}

void CFileChooserDialog::initEdit() {
  editor_ = new ZT_TextField_SingleLine(list_, this, ZT_S_PaneInfo({}, {1, 1}, /*visible=*/false));
}

bool CFileChooserDialog::askForVolumes() {
  const ErrorSilencer quiet;
  int32_t platform = 0;
  CInterfacePtr<IPack> list;
  if (FAILED(files_->getPlatform(&platform)) || FAILED(files_->listVolumes(list.out()))) return false;
  paths_ = ServerPaths(platform);
  const auto volumes = packs::listPacks(list);
  if (!volumes) return false;
  volumes_.clear();
  for (IPack* volume : *volumes) {
    const auto path = packs::find<CXString>(volume, remote_file::kVolumePath);
    if (path) volumes_.push_back({*path, labelOfVolume(volume, *path)});
  }
  return !volumes_.empty();
}

std::optional<CXString> CFileChooserDialog::startFolder() {
  const ErrorSilencer quiet;
  const CXString path = paths_.normalizeFolderName(folder_);
  if (CInterfacePtr<IPack> information; !path.isEmpty() && SUCCEEDED(files_->getFileInfo(path, information.out()))) {
    if (!(packs::find<int32_t>(information, remote_file::kKinds).value_or(0) & remote_file::kFile)) return path;
    if (const auto parent = paths_.getParentFolder(path)) return parent;
  }
  CXString current;
  return SUCCEEDED(files_->getCurrentFolder(&current)) ? std::optional(current) : std::nullopt;
}

/// The first volume itself for a folder that lies on none.
CFileChooserDialog::Place CFileChooserDialog::placeOf(const CXString& folder) const {
  for (size_t volume = 0; volume < volumes_.size(); ++volume) {
    if (const auto names = paths_.namesBelow(volumes_[volume].path, folder)) return {volume, *names};
  }
  return {};
}

// ---- Moving about

/// A folder that cannot be listed leaves all as it was.
bool CFileChooserDialog::setCurrentFolder(Place place) {
  StopEditing(true);
  CXString path = volumes_[place.volume].path;
  for (const CXString& name : place.names) path = paths_.makePath(path, name);
  const bool listed = listFolder(path);
  if (listed) {
    place_ = std::move(place);
    folder_ = path;
  }
  listFavorites();
  return listed;
}

bool CFileChooserDialog::listFolder(const CXString& path) {
  const ErrorSilencer quiet;
  CInterfacePtr<IPack> list;
  if (FAILED(files_->listFolder(path, remote_file::kAll, kinds_, {}, list.out()))) {
    dlgShowDialog(kDlgIconWarning, path + ": " + moduleString(kCannotList), kDlgOK);
    return false;
  }
  list_->DeleteAllItems();
  entries_.clear();
  const packs::LockedBytes locked(list);
  for (const PackItem& item : locked.view()) {
    entries_.push_back(
        {item.value.getString(remote_file::kName).value_or(u""), item.value.getLong(remote_file::kKinds).value_or(0)});
  }
  return list_->InsertItems(0, static_cast<int32_t>(entries_.size()));
}

void CFileChooserDialog::listFavorites() {
  favorites_->RemoveAllMenuItems();
  for (size_t volume = 0; volume < volumes_.size(); ++volume) {
    favorites_->AppendMenuItem_Unicode(volumes_[volume].label);
    if (volume != place_.volume) continue;
    CXString indent;
    for (const CXString& name : place_.names) {
      indent += u' ';
      favorites_->AppendMenuItem_Unicode(indent + name);
    }
    favorites_->SetControlVal(favorites_->CountItemsInMenu(), /*broadcast=*/false);
  }
}

CFileChooserDialog::Entry* CFileChooserDialog::selectedEntry() {
  return list_->CountSelected() == 1 ? &entries_[list_->GetTheOnlySelectedItem()] : nullptr;
}

CFileChooserDialog::Entry* CFileChooserDialog::selectedFolder() {
  Entry* const entry = selectedEntry();
  return entry && entry->isFolder() ? entry : nullptr;
}

void CFileChooserDialog::onFavoriteChanged() {
  if (favorites_->GetControlVal() == 0) return;
  const size_t index = favorites_->GetControlVal() - 1;
  const size_t depth = place_.names.size();
  if (index < place_.volume || index > place_.volume + depth) {
    setCurrentFolder({index < place_.volume ? index : index - depth});
    return;
  }
  Place above = place_;
  above.names.resize(index - place_.volume);
  setCurrentFolder(std::move(above));
}

void CFileChooserDialog::onUpFolder() {
  if (!canGoUp()) return;
  Place parent = place_;
  parent.names.pop_back();
  setCurrentFolder(std::move(parent));
}

void CFileChooserDialog::onDblClickFile() {
  const Entry* const folder = selectedFolder();
  if (!folder || editedRow_) return;
  Place child = place_;
  child.names.push_back(folder->name);
  setCurrentFolder(std::move(child));
}

void CFileChooserDialog::onSelectFile() {
  if (editedRow_ && !list_->IsSelected(*editedRow_)) StopEditing(true);
  if (const Entry* entry = selectedEntry(); entry && !entry->isFolder()) SetItemText(kNameField, entry->name);
}

// ---- Changing folders. What the server refuses leaves the list as it is.

void CFileChooserDialog::onNewFolder() {
  StopEditing(true);
  const ErrorSilencer quiet;
  const CXString wanted = paths_.makePath(folder_, moduleString(kNewFolderName));
  CXString created = wanted;
  if (FAILED(files_->createFolder(wanted, remote_file::kFolder, remote_file::kAll, &created))) return;
  const int32_t row = list_->GetItemCount();
  entries_.push_back({paths_.getFileName(created), remote_file::kFolder});
  list_->InsertItems(row, 1);
  list_->SelectOne(row);
  list_->SetFocusedItem(row);
  list_->AssureFocusedItemIsVisible();
}

void CFileChooserDialog::onDeleteFolder() {
  if (!selectedFolder()) return;
  const int32_t row = list_->GetTheOnlySelectedItem();
  const CXString name = entries_[row].name;
  const CXString question = CXString::formatted(moduleString(kReallyDelete), name);
  // Backspace asks too, which others use to go up.
  if (dlgShowDialog2(kDlgIconError, question, kDlgOK, kDlgCancel, {}, {}, kDlgCancel) != kDlgOK) return;
  const ErrorSilencer quiet;
  if (FAILED(files_->deleteFolder(paths_.makePath(folder_, name)))) return;
  entries_.erase(entries_.begin() + row);
  list_->DeleteItem(row);
}

void CFileChooserDialog::StartEditing() {
  if (editedRow_ || !selectedFolder()) return;
  const int32_t row = list_->GetTheOnlySelectedItem();
  list_->SetFocusedItem(row);
  list_->AssureFocusedItemIsVisible();
  ZT_Rect place;
  if (!list_->GetItemRect(row, place)) return;
  editedRow_ = row;
  const int32_t left = place.left() + kImageMargin + folderImage_.getSize().Width();
  editor_->SetLocation({left, place.top() - 1}, false);
  editor_->SetSize({list_->GetContentBounds().right() - left, place.bottom() - place.top() + kRowPadding});
  editor_->SetText_Unicode(entries_[row].name);
  editor_->Show();
  SwitchTarget(editor_);
  editor_->SelectAll();
}

void CFileChooserDialog::StopEditing(bool keepName) {
  const auto row = std::exchange(editedRow_, std::nullopt);
  if (!row) return;
  const CXString newName = editor_->GetTextAsString_Unicode();
  if (editor_->IsCurrentTarget()) SwitchTarget(list_);
  editor_->Hide();
  list_->InvalItem(*row);

  CXString& name = entries_[*row].name;
  // A separator would move the folder elsewhere.
  if (!keepName || newName == name || newName.isEmpty() || paths_.getFileName(newName) != newName) return;
  const ErrorSilencer quiet;
  if (SUCCEEDED(files_->renameFolder(paths_.makePath(folder_, name), paths_.makePath(folder_, newName))))
    name = newName;
}

// ---- The user's input

void CFileChooserDialog::EnableButtons() {
  EnableItem(kUpButton, canGoUp());
  EnableItem(kRenameButton, selectedFolder() != nullptr);
}

void CFileChooserDialog::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_Selection) return onSelectFile();
  if (message.GetType() == kMessageType_ListClick && message.GetMessage() == kListMessage_DoubleClick) {
    return onDblClickFile();
  }
  switch (clickedItem(message)) {
    case kComboMessage_Changed:
    case kFavorites:
      return onFavoriteChanged();
    case kUpButton:
      return onUpFolder();
    case kNewFolderButton:
      return onNewFolder();
    case kRenameButton:
      return StartEditing();
    case kHelpButton:
      return ShowDialogHelp();
    default:
      CUI_Dialog::ListenForMessage(message);
  }
}

bool CFileChooserDialog::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (editedRow_) {
    if (key != gui::kKeyReturn && key != gui::kKeyEscape) return true;
    StopEditing(key == gui::kKeyReturn);
    SwitchTarget(list_);
    return true;
  }
  if (key == kRenameKey && !event.IsCharacter()) {
    StartEditing();
    return true;
  }
  if (list_->IsCurrentTarget() && selectedFolder()) {
    if (key == gui::kKeyReturn) {
      onDblClickFile();
      return true;
    }
    if (key == gui::kKeyBackspace || (key == gui::kKeyDelete && !event.IsCharacter())) onDeleteFolder();
  }
  return CUI_Dialog::OnKeyDown(key, event);
}

// ---- The result

CXString CFileChooserDialog::getPath() {
  const CXString typed = GetItemText(kNameField);
  const Entry* const entry = selectedEntry();
  const bool entryCounts = entry && (entry->isFolder() || typed.isEmpty());
  const CXString path = entryCounts ? paths_.makePath(folder_, entry->name) : folder_;
  return paths_.normalizeFolderName(typed.isEmpty() ? path : paths_.makePath(path, typed));
}

void CFileChooserDialog::ExitDialog(bool ok) {
  StopEditing(ok);
  if (ok) *chosen_ = getPath();
}
