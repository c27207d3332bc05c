// The dialogs in which the user types a catalog's path, or browses for it on a server.
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "engine/commands/commands_error.h"
#include "engine/commands/db_selector.h"
#include "engine/commands/trim_string.h"
#include "framework/text/text_field.h"
#include "interfaces/database/remote_file_manager.h"
#include "interfaces/values/pack.h"
#include "services/databases/process_databases.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

// Describes one use of the shared path dialog. The texts choose the resource, the remembered path
// and the help; the two flags decide what runPathDialog does with the path after the dialog has
// closed.
struct PathQuestion {
  const char16_t* dialog;
  // The start of the preference key. The path of the source catalog is appended when the question
  // can replace a file.
  const char* lastPathPreference;
  const char16_t* helpTopic;
  /// Whether a catalog is made at the path, which then gets the extension of catalogs.
  bool makesCatalog = false;
  /// Whether the server puts a new file in the place of one that is there.
  bool replaces = false;
};

// Has the dot, unlike the extension given to the file dialogs, because it is compared with and
// appended to a whole path.
constexpr char16_t kCatalogExtension[] = u".kcf";

// The only question that makes a catalog but does not ask about replacing one. These constants
// live as long as the program, which the dialog needs because it keeps a reference to its
// question.
constexpr PathQuestion kNew{u"Dlg New Catalog", "{3AC99CE1-3C34-4f91-B9B7-E7412CE546A7}", u"d_NewCat", true};
constexpr PathQuestion kOpen{u"Dlg Open Catalog", "{3AC99CE0-3C34-4f91-B9B7-E7412CE546A7}", u"d_AddCat"};
constexpr PathQuestion kClone{u"Dlg Clone Catalog", "{3AC99CE2-3C34-4f91-B9B7-E7412CE546A7}", u"d_NewEmptyCat", true,
                              true};
constexpr PathQuestion kCopy{u"Dlg Copy Catalog", "{3AC99CE3-3C34-4f91-B9B7-E7412CE546A7}", u"d_ConvertToCat", true,
                             true};
// A backup is not made a catalog by its name, so the typed extension is kept as it is.
constexpr PathQuestion kBackup{u"Dlg Backup Catalog", "{3AC99CE4-3C34-4f91-B9B7-E7412CE546A7}", u"d_BackupCat", false,
                               true};

// Serves all five questions. It gives back the text as typed; trimming, the extension and the
// question about replacing are left to runPathDialog.
class CQorDBSelectorGenericDlg final : public CUI_Dialog {
 public:
  CQorDBSelectorGenericDlg(const PathQuestion& question, const CXString& catalog, IUnknown* fileManager)
      : CUI_Dialog(nullptr, question.dialog, &GetModuleRsrcFile()->module),
        question_(question),
        lastPathPreference_(question.lastPathPreference + catalog.toUtf8()),
        fileManager_(fileManager) {}

  const CXString& path() const { return path_; }

  bool InitDialog() override {
    SetHelpID(question_.helpTopic);
    // Shows the last confirmed path selected, so that typing replaces it and OK accepts it.
    ShowPath(CPrefs().getPrefString(lastPathPreference_));
    FocusItem(kPathField);
    // Browsing needs both a file manager from the caller and a chooser in this process. Without
    // either the user can still type.
    ShowHideItem(kBrowseButton, fileManager_ && chooseFile_);
    return true;
  }

  void ExitDialog(bool ok) override {
    // Only OK fills the path. After a cancel it stays empty, and runPathDialog relies on that.
    // What is remembered is the raw text, before trimming and before an extension is added.
    if (ok && GetItemText(kPathField, path_)) CPrefs().setPrefString(lastPathPreference_, path_);
  }

  void ListenForMessage(ZT_Message& message) override {
    const bool fromControl = message.GetType() == kMessageType_Control;
    // The dialog's own two buttons are handled here and do not reach the base class; every other
    // message does.
    if (fromControl && message.GetMessage() == kHelpButton) return ShowDialogHelp();
    if (fromControl && message.GetMessage() == kBrowseButton) return Browse();
    CUI_Dialog::ListenForMessage(message);
  }

 private:
  // These numbers must match the items in each of the five dialog resources.
  enum Item : int32_t { kHelpButton = 3, kPathField = 4, kBrowseButton = 6 };

  void ShowPath(const CXString& path) {
    SetItemText(kPathField, path);
    if (auto* field = GetItemPane<ZT_TextField_SingleLine>(kPathField)) field->SelectAll();
  }

  void Browse() {
    // The chooser starts from what is in the field now. The field changes only when the chooser
    // succeeds, so cancelling it keeps the typed text.
    CXString path = GetItemText(kPathField);
    if (chooseFile_ && chooseFile_(fileManager_, moduleString(CommandText::kServerFilePrompt), &path)) ShowPath(path);
  }

  const PathQuestion& question_;
  const std::string lastPathPreference_;
  IUnknown* const fileManager_;
  const ServerFileChooser chooseFile_ = serverFileChooser();
  CXString path_;
};

// True if the path is known to be free or the user agrees. There are three cases: a file that is
// there gets the plain question, a file reported as not found gets none, and anything else, such
// as no file manager or a failed connection, gets the question that a file may be there.
bool mayReplace(IUnknown* fileManager, const CXString& path) {
  const auto files = queryInterface<IRemoteFileManager>(fileManager);
  CXString question;
  {
    const ErrorKeeper keepTheReason;
    // Clears what was pending before the test. Otherwise an older "file not found" could pass for
    // the answer about this path.
    uerIgnoreError();
    CInterfacePtr<IPack> information;
    const bool isThere = files && SUCCEEDED(files->getFileInfo(path, information.out()));
    // The reason must be read before the next line discards it.
    const bool isMissing = !isThere && isPendingError(Error::kFileNotFound);
    uerIgnoreError();
    if (isMissing) return true;
    question = CXString::formatted(
        moduleString(isThere ? CommandText::kReplaceQuestion : CommandText::kMayReplaceQuestion), path);
  }
  const CXString replace = moduleString(CommandText::kReplace);
  // The answer is compared by address, not by text: the dialog returns the very label it was given
  // for the button.
  return dlgShowDialog2(kDlgIconWarning, question, &replace, kDlgCancel, {}, {}, kDlgCancel) == &replace;
}

HRESULT runPathDialog(const PathQuestion& question, IUnknown* owner, CXString* path) {
  if (!path) return fail(CommandError::kNoPlaceForPath);
  // Else the copy of one catalog would be proposed, week after week, for the place of another one's.
  const CXString catalog = question.replaces ? *path : CXString();
  // Cleared only after the line above has read the source catalog's path from it. For the
  // questions that replace, this argument is input as well as output.
  path->clear();
  CQorDBSelectorGenericDlg dialog(question, catalog, owner);
  const int32_t result = dialog.DoModalDialog();
  // Neither OK nor Cancel means that the dialog did not run properly, which is not the same as a
  // user who cancels.
  if (result != kDialogOK && result != kDialogCancel) return fail(CommandError::kDialogFailed);
  *path = dialog.path();
  trimString(*path);
  // Covers both a cancel and an OK with nothing but blanks. The result of the dialog tells them
  // apart, so the user hears of a missing path only after OK.
  if (path->isEmpty()) {
    return result == kDialogOK ? fail(CommandError::kNoPathTyped) : toResult(reportError(Error::kUserCancel));
  }
  // "Trips" becomes "Trips.kcf", while "Trips.KCF" stays as it is. This comes before the question
  // about replacing, so that the server is asked about the final name.
  if (question.makesCatalog && !path->endsWith(kCatalogExtension, kCompareIgnoreCase)) *path += kCatalogExtension;
  return toResult(!question.replaces || mayReplace(owner, *path) || reportError(Error::kUserCancel));
}

}  // namespace

HRESULT CDBSelector::askNewPath(IUnknown* owner, CXString* path) { return runPathDialog(kNew, owner, path); }
HRESULT CDBSelector::askOpenPath(IUnknown* owner, CXString* path) { return runPathDialog(kOpen, owner, path); }
HRESULT CDBSelector::askCopyPath(IUnknown* owner, CXString* path) { return runPathDialog(kCopy, owner, path); }
HRESULT CDBSelector::askClonePath(IUnknown* owner, CXString* path) { return runPathDialog(kClone, owner, path); }

HRESULT CDBSelector::askBackupPath(IUnknown* owner, CXString* path, CXString* options, bool* minimal) {
  // Set before the dialog runs, so both hold these values after a cancel too. Either pointer may
  // be null.
  if (options) *options = u"full";
  if (minimal) *minimal = false;
  return runPathDialog(kBackup, owner, path);
}
