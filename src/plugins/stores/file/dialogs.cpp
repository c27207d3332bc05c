/*
 * Asks the user for paths, for a missing medium or for the store's options. The first two
 * questions go through one helper, which puts them on the main thread and answers false without a
 * user interface, so callers there get no paths or no retry. The folder of the last answer is kept
 * in the preferences and is where the next request starts.
 */
#include "plugins/stores/file/dialogs.h"

#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/settings/prefs.h"
#include "base/thread/thread_action.h"
#include "framework/files/file_request.h"
#include "platform/gui/message_box.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/stores/file/store_context.h"

namespace {

constexpr char kLastChosenFolder[] = "LastSelectedFolderWFA";
constexpr char kLastBrowsedFolder[] = "LastSelectedFolderMEFOD";

// The product check comes first and short-circuits, so without a user interface the question is
// never run and the result is false.
bool askUser(std::function<bool()> question) { return updGetProductHasUI() && callInMainThread(std::move(question)); }

struct FileStoreOptions {
  bool labelCheck = false;
};

constexpr OptionTable kOptions(Option(file_option::kCDROMLabelCheck, &FileStoreOptions::labelCheck));

class CWinFileSetupDlg final : public PlugInDialog {
 public:
  explicit CWinFileSetupDlg(FileStoreOptions& options) : PlugInDialog("DlgSetupWindowsFileStore"), options_(options) {}

  bool InitDialog() override {
    SetCheckValue(kLabelCheckBox, options_.labelCheck);
    return true;
  }
  void ExitDialog(bool) override { options_.labelCheck = GetCheckValue(kLabelCheckBox) == kCheckOn; }

 private:
  static constexpr int32_t kLabelCheckBox = 3;

  // Belongs to the caller and is written on exit, so it must outlive the dialog.
  FileStoreOptions& options_;
};

}  // namespace

std::vector<CXString> askForPaths(Wanted wanted, const CXString& title) {
  // Choosing a folder and browsing for files each remember a place of their own.
  const char* const lastFolder = wanted == Wanted::kFolder ? kLastChosenFolder : kLastBrowsedFolder;
  FileRequest request{.title = title.isEmpty() ? plug_in::string(plug_in::kNameString) : title,
                      .folder = CPrefs().getPrefString(lastFolder)};
  if (wanted == Wanted::kFolder) {
    request.kind = FileRequestKind::kFolder;
  } else {
    request.kind = wanted == Wanted::kFilesOrFolder ? FileRequestKind::kOpenMany : FileRequestKind::kOpen;
    request.types = {{plug_in::string(kStringFileFilter), {"*"}}};
    if (wanted != Wanted::kFile) request.folderButton = plug_in::string(kStringSelectFolder);
  }

  std::vector<CXString> paths;
  // The question fills `paths` by reference. If it is never run, the vector stays empty and the
  // remembered folder is left alone.
  askUser([&] {
    paths = askForFiles(request).paths;
    return true;
  });
  if (!paths.empty()) {
    // A chosen folder is remembered itself, a file by its directory: "/a/b.tif" leaves "/a".
    CPrefs().setPrefString(lastFolder, platform::isFolder(nativePath(paths[0])) ? paths[0] : ofiGetDirName(paths[0]));
  }
  return paths;
}

bool askToInsertMedium(const CXString& label) {
  const CXString title = plug_in::string(plug_in::kNameString);
  std::u16string text(plug_in::string(label.isEmpty() ? kStringInsertMedium : kStringInsertLabelled).view());
  // The label replaces just the two characters of the placeholder; a text without one is shown as
  // it is.
  if (const size_t place = text.find(u"%s"); place != text.npos) text.replace(place, 2, label.view());
  return askUser([&] {
    return gui::showMessageBox({title.view(), text, gui::BoxIcon::kError, gui::BoxButtons::kRetryCancel}) ==
           gui::BoxAnswer::kRetry;
  });
}

HRESULT setUpFileStore(IOptions* options, bool* changed) {
  return editOptions<CWinFileSetupDlg>(kOptions, options, changed);
}
