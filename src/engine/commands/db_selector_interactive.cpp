// The commands that ask the user for a file.
#include <cerrno>

#include "base/com/registry.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/values/value_objects.h"
#include "engine/catalog/backup_files.h"
#include "engine/commands/commands_error.h"
#include "engine/commands/db_selector.h"
#include "framework/files/file_dialogs.h"
#include "framework/mouse/cursor.h"
#include "interfaces/database/database.h"
#include "interfaces/values/progress.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/helpers/windows.h"

namespace {

// Holds the last confirmed choice of window. Until there is one, the current window is
// preselected.
constexpr char kNewWindowPreference[] = "kOpenDatabaseInNewCollectionWindow";
/// Followed by the path of the catalog.
constexpr char kLastBackupPreference[] = "LastBackupOf:";
constexpr char16_t kDefaultExtension[] = u"kcf";
// The button numbers are positions in the list given to SetChoice, so the order of the labels
// there and these two values must change together.
constexpr int32_t kCurrentWindowButton = 0;
constexpr int32_t kNewWindowButton = 1;

/// Runs `ask`, with the choice of a window in the dialog when `window` is given.
bool askWithWindowChoice(ZT_FileDialog& dialog, WindowChoice* window, const std::function<bool()>& ask) {
  // The caller wants no choice, so the dialog is left as it is and the preference stays untouched.
  if (!window) return ask();
  dialog.SetChoice({moduleString(CommandText::kInCurrentWindow), moduleString(CommandText::kInNewWindow)},
                   CPrefs().getPrefBool(kNewWindowPreference, false) ? kNewWindowButton : kCurrentWindowButton);
  // A cancel leaves here, before the preference and the caller's window are written.
  if (!ask()) return false;
  const bool inNewWindow = dialog.GetChoice() == kNewWindowButton;
  CPrefs().setPrefBool(kNewWindowPreference, inNewWindow);
  *window = inNewWindow ? WindowChoice::kNewWindow : WindowChoice::kCurrentWindow;
  return true;
}

/// Empty for a cancel. Only a file about which the dialog has asked is replaced. It proposes `former` if that is given
/// and its folder is there, else a new file.
CInterfacePtr<IFileRef> askForNewFile(const CXString& newName, CommandText prompt, WindowChoice* window = nullptr,
                                      CommandText filter = CommandText::kSaveFilter, const std::string& former = {}) {
  ZT_FileSaveAs_Dialog dialog;
  const std::string formerFolder = platform::parentPath(former);
  // An empty former path ends the test at once. A former path whose folder is gone, say on a drive
  // that is not connected, also counts as new, so the dialog does not start in a place that is not
  // there.
  const bool isNew = former.empty() || !platform::isFolder(formerFolder);
  const CXString name = isNew ? newName : CXString(platform::fileName(former));
  isNew ? dialog.SetForNewFile() : dialog.SetDefaultLocation(ZT_FileSpec(formerFolder, true));
  // The extension follows the filter, so a caller that picks the backup filter need not pass the
  // extension too.
  const CXString extension = filter == CommandText::kBackupFilter ? kBackupExtension : kDefaultExtension;
  const bool confirmed = askWithWindowChoice(dialog, window, [&] {
    return dialog.AskForFileName(moduleString(prompt), name, 0, nullptr, libAfxGetMainWnd(), extension,
                                 kFileDialog_OverwritePrompt, moduleString(filter));
  });
  if (!confirmed) return nullptr;
  const CXString path = dialog.GetFileSpec().GetFullPath();
  // Something can be at the path although the dialog did not ask about it, for example a file made
  // by another program in the meantime. It is then refused, not replaced. errno is read right
  // after the check, before other calls can change it.
  if (!dialog.IsReplacing() && !platform::isMissing(path.toUtf8(), platform::Links::kKeep)) {
    reportError(Error::kFileExists, path, SystemError{errno});
    return nullptr;
  }
  return newFileRef(path);
}

// Null for a cancel, as in askForNewFile. The file is not opened or checked here.
CInterfacePtr<IFileRef> askForCatalogFile(WindowChoice* window) {
  ZT_SelectFile_Dialog dialog;
  const bool confirmed = askWithWindowChoice(dialog, window, [&] {
    return dialog.AskForFile(moduleString(CommandText::kOpenPrompt), libAfxGetMainWnd(), kDefaultExtension,
                             kFileDialog_HideReadOnly, moduleString(CommandText::kOpenFilter));
  });
  return confirmed ? newFileRef(dialog.GetNthFileSpec(1)->GetFullPath()) : nullptr;
}

// Proposes a name made from the catalog's own: for a catalog "Trips" it is the copy prefix
// followed by "Trips", and for a backup also a dot and the backup extension. A null source is
// reported here, so callers may pass theirs on unchecked. The result is null for that, for a
// failed name and for a cancel.
CInterfacePtr<IFileRef> askForCopyOf(IDatabase* source, CommandText prompt,
                                     CommandText filter = CommandText::kSaveFilter, const std::string& former = {}) {
  CXString name;
  if (!source) reportError(CatalogError::kNullPointer);
  if (!source || FAILED(source->getCatalogName(&name))) return nullptr;
  // The dialog exchanges the extension, and so needs one, when the user picks the other type.
  if (filter == CommandText::kBackupFilter) name += CXString(u".") + kBackupExtension;
  return askForNewFile(moduleString(CatalogText::kCopyPrefix) + name, prompt, nullptr, filter, former);
}

CInterfacePtr<IProgress> newProgressDialog() { return createInstance<IProgress>(CLSID_ProgressDialog); }

// Must be a named local: an unnamed temporary would be destroyed at the end of its own statement,
// before the work starts.
struct WaitCursor : ZT_Cursor {
  WaitCursor() : ZT_Cursor(gui::Cursor::kWait, true) {}
};

}  // namespace

HRESULT CDBSelector::newCatalog(IDatabase** catalog, WindowChoice* window) {
  *catalog = nullptr;
  // The result was set to null first, so the caller finds null after a cancel as well.
  const auto file = askForNewFile(moduleString(CommandText::kNewCatalogName), CommandText::kNewPrompt, window);
  if (!file) return E_FAIL;
  // Created only after the file dialog has closed, so that the user does not choose a file under
  // the wait cursor. The other commands keep the same order.
  const WaitCursor wait;
  return createCatalog(nullptr, file, catalog);
}

HRESULT CDBSelector::openCatalog(IDatabase** catalog, WindowChoice* window) {
  *catalog = nullptr;
  const auto file = askForCatalogFile(window);
  if (!file) return E_FAIL;
  const WaitCursor wait;
  return openCatalogFile(file, catalog);
}

HRESULT CDBSelector::restoreCatalog(IDatabase** catalog) {
  *catalog = nullptr;
  return E_FAIL;
}

HRESULT CDBSelector::cloneCatalog(IDatabase* source, IDatabase** catalog) {
  *catalog = nullptr;
  // A null source gives no file, so cloneCatalogRef is not reached with one.
  const auto file = askForCopyOf(source, CommandText::kClonePrompt);
  if (!file) return E_FAIL;
  const WaitCursor wait;
  return cloneCatalogRef(source, file, catalog);
}

HRESULT CDBSelector::backupCatalog(IDatabase* source) {
  // People replace the former backup week after week. Another catalog may have the same name.
  CXString location;
  // A null source is only skipped here. askForCopyOf reports it below.
  if (source) source->getFilePath(&location);
  // The key holds the whole path, so "/Data/Trips.kcf" and "/Old/Trips.kcf" each remember a backup
  // of their own.
  const std::string preference = kLastBackupPreference + location.toUtf8();
  const auto file = askForCopyOf(source, CommandText::kBackupPrompt, CommandText::kBackupFilter,
                                 CPrefs().getPrefString(preference).toUtf8());
  // The progress dialog is created only when there is a file, so a cancel creates none.
  const HRESULT result = file ? fullBackup(source, file, newProgressDialog()) : E_FAIL;
  // The path is remembered only after a successful backup, so a failure or a cancel keeps the
  // former proposal. Success also implies that the file is not null, which makes the call on it
  // valid; the order of the two conditions matters.
  if (CXString path; SUCCEEDED(result) && SUCCEEDED(file->getPath(&path))) CPrefs().setPrefString(preference, path);
  return result;
}

HRESULT CDBSelector::copyCatalog(IDatabase* source) {
  // Unlike a backup, a copy remembers no former place, so the dialog proposes a new file each
  // time.
  const auto file = askForCopyOf(source, CommandText::kCopyPrompt);
  return file ? copyCatalogRef(source, file, newProgressDialog()) : E_FAIL;
}

HRESULT CDBSelector::offerConversion(IFileRef* file, IDatabase** catalog) {
  CXString name;
  if (FAILED(file->getFileName(&name))) return E_FAIL;
  // The wait cursor may be on at this point, as openCatalog sets it before it opens the file. The
  // question and the file dialog need the arrow.
  const ZT_Cursor arrow(gui::Cursor::kArrow, true);
  const CXString title = moduleString(CommandText::kConvertTitle);
  const CXString question = CXString::formatted(moduleString(CommandText::kConvertQuestion), name);
  // Any answer but OK ends the command before a target file is asked for.
  if (dlgShowDialog(kDlgIconQuestion, question, kDlgOK, kDlgCancel, {}, {}, &title) != kDlgOK) return E_FAIL;
  // No name is proposed and no window is offered. The source file itself is only passed on as the
  // one to read.
  const auto target = askForNewFile({}, CommandText::kNewPrompt);
  return target ? convertCatalog(file, target, newProgressDialog(), catalog) : E_FAIL;
}
