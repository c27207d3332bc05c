// Handing assets to the user and to other programs: showing, opening, printing and linking.
#include <algorithm>

#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/system/desktop.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/network/user_info.h"
#include "model/session/pictara_session.h"
#include "operations/saving/metadata_modules.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/linked_url.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"
#include "ui/helpers/file_dialog.h"

namespace {

// The program takes the file as its argument and prints it at once, so handToProgram starts it
// with the print flag off.
constexpr char kPrintProgram[] = "lp";

/// With its colour plates, all or nothing.
AssetPtr copyAssetToContainer(const SelectedRecord& record, IAssetAccess* container) {
  AssetCopy copy;
  copy.keepNamesOf({record.env, record.catalog, record.categories, record.superCollection});
  // The steps run left to right and stop at the first failure, so plates are tried only once the
  // asset's own data are there. An asset without plates passes, as all_of is true for an empty
  // range.
  if (!copy.create(record.env, container, record.asset, record.catalog) || !copy.copyData() ||
      !std::ranges::all_of(colorPlatesOf(record.env, record.asset),
                           [&copy](IAssetAccess* plate) { return copy.addCompanion(plate); })) {
    return nullptr;
  }
  // Has to follow the last plate: each failure returns before this call and so leaves the copy
  // unkept.
  copy.keep();
  return copy.asset();
}

// Nothing when the dialog ends in any way but confirmation. The caller takes that as a failure.
std::optional<CXString> chooseProgram() {
  const CXString filter = moduleString(SelectionText::kProgramFilter);
  CFileDialogUnicode dialog(true, nullptr, nullptr, 0, &filter);
  dialog.SetWindowTitle(moduleString(SelectionText::kChooseProgram));
  return dialog.DoModal() == CFileDialogUnicode::kConfirmed ? std::optional(dialog.GetPathName()) : std::nullopt;
}

// Whatever made the start fail, the report names the program and not the file.
bool startProgram(const CXString& program, const osFileSpec& file, bool print) {
  return CApplicationMgr::callApp(program, {file}, print) || reportError(Error::kFileNotFound, program);
}

}  // namespace

bool CSelectionHelper::RevealSelectedAssets() {
  return DoOnSelectionHelper({SelectionText::kRevealing,
                              run_flag::kNeedAsset | run_flag::kProcess | run_flag::kRelatedFiles,
                              [](const SelectedRecord& record) { return SUCCEEDED(record.asset->Reveal()); }});
}

bool CSelectionHelper::PreviewSelectedAssets(const PreviewProc& preview) {
  const auto PreviewAsset = [&](const SelectedRecord& record) {
    // Without a callback or a user interface the record still counts as done, so the run goes on
    // as if it had been previewed.
    if (preview && updGetProductHasUI()) preview(record.tag, record.asset, record.id);
    return true;
  };
  return DoOnSelectionHelper({SelectionText::kPreviewing, run_flag::kDeliverAsset, PreviewAsset});
}

bool CSelectionHelper::MakeSlidesOfSelectedAssets(const tSelectionRecordProc& addSlide) {
  // A record whose asset is missing gets its slide too: the pending error is dropped first, then
  // the same callback runs. So addSlide must cope with a record that has no asset.
  const auto withoutAsset = [&](const SelectedRecord& record) {
    uerIgnoreError();
    return addSlide(record);
  };
  return DoOnSelectionHelper({.title = SelectionText::kMakingSlides,
                              .flags = run_flag::kDeliverAsset,
                              .perRecord = addSlide,
                              .onMissingAsset = withoutAsset});
}

bool CSelectionHelper::ShowInfoForSelectedAssets() {
  // The callback only reports success; what the run does beyond that is up to DoOnSelectionHelper.
  return DoOnSelectionHelper({SelectionText::kShowingInfo, 0, [](const SelectedRecord&) { return true; }});
}

// A file that already has a local path is used where it lies. Otherwise the asset is checked out
// or copied to the local folder, and the path of that new asset is given. On failure `file` stays
// untouched.
bool CSelectionHelper::getFileSpec(const SelectedRecord& record, bool forEditing, osFileSpec* file) {
  if (!checkTransferPermission(session_, record.tag, record.asset)) return false;
  auto path = localFilePath(record.asset);
  if (!path) {
    // Printing never checks out: a versioned asset is then merely copied.
    const bool checksOut = forEditing && record.asset.as<IAssetAccessVersions>();
    // Editing takes the rights to modify and to transfer, and for a versioned asset the right to
    // check out as well. With the first two alone, an unversioned asset passes and a versioned one
    // ends in kMayNotEdit.
    if (forEditing &&
        (!selection::may(record, permission::kModifyRecords) || !selection::may(record, permission::kTransferAssets) ||
         (checksOut && !selection::may(record, permission::kCheckoutAssets)))) {
      return fail(SelectionError::kMayNotEdit);
    }
    // The destination comes last, so that it is settled only when nothing else stands in the way.
    // The copy or check-out below relies on destination_ being set by then.
    if (!isModuleEnabled(record.env->assetStoreMgr, CLSID_WindowsFileStore, ModuleRole::kStore) ||
        (checksOut &&
         !(checkCatalogSupportsVersioning(record.catalog) && isNotCheckedOut(record.catalog, record.tag, true))) ||
        !assureDestinationContainer(record.env, SelectionText::kChooseLocalFolder, FolderUse::kLocalCopies)) {
      return false;
    }
    path = localFilePath(checksOut ? checkOutAssetToContainer(record, destination_, true)
                                   : copyAssetToContainer(record, destination_));
  }
  if (path) *file = *path;
  return path.has_value();
}

// A given program is the only one tried. Without one, the system's default comes first, and the
// user is asked to choose only if that fails. Opening counts as editing, hence `!print`.
bool CSelectionHelper::handToProgram(const SelectedRecord& record, const osFileSpec* program, bool print) {
  osFileSpec file;
  if (!getFileSpec(record, !print, &file)) return false;
  if (program) return startProgram(*program, file, print);
  if (print ? CApplicationMgr::callApp(kPrintProgram, {file}, false) : ShellExecute_Unicode(file)) return true;
  const auto chosen = chooseProgram();
  return chosen && startProgram(*chosen, file, print);
}

bool CSelectionHelper::OpenSelectedAssetsWithApp(const osFileSpec* program) {
  return DoOnSelectionHelper({SelectionText::kOpening, run_flag::kNeedAsset | run_flag::kProcess,
                              [&](const SelectedRecord& record) { return handToProgram(record, program, false); }});
}

bool CSelectionHelper::PrintSelectedAssetsWithApp(const osFileSpec* program) {
  return DoOnSelectionHelper({SelectionText::kPrinting, run_flag::kDeliverAsset,
                              [&](const SelectedRecord& record) { return handToProgram(record, program, true); }});
}

bool CSelectionHelper::GetLinkedURLs(CListOf<CXString>* links) {
  const auto link = [&](const SelectedRecord& record) {
    IUserInfo* const user = session_->peekIUserInfo();
    CXString catalogName;
    CXString server;
    // The order matters: both names must be filled in before linkedURL reads them, and a failure
    // of either adds no link for this record.
    return user && SUCCEEDED(record.catalog->getCatalogName(&catalogName)) && SUCCEEDED(user->getServerName(&server)) &&
           links->append(linkedURL(server, catalogName, record.id.recordID));
  };
  return DoOnSelectionHelper({SelectionText::kLinking, 0, link});
}
