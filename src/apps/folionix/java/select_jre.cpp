/*
 * Finds a shared library that exports JNI_CreateJavaVM and remembers the choice. chooseJava tries
 * the path from the preferences first and lets askForRuntime ask the user only when that one
 * fails. askForRuntime offers what installedRuntimes finds in a CSelectJRE dialog, or a plain file
 * dialog when nothing is found. Whatever comes back must pass canLoadJava before it is stored. An
 * empty optional means no library throughout, whether the user cancelled or could not be asked.
 */
#include "apps/folionix/java/select_jre.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstdlib>

#include "apps/folionix/java/java_texts.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "framework/files/file_request.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr char kChosenLibrary[] = "com.orvid.pictara.application.javavm.path";
constexpr char kRuntimeFolder[] = "/usr/lib/jvm";
constexpr char kLibraryInRuntime[] = "lib/server/libjvm.so";

struct Runtime {
  std::string name;
  std::string library;
};

/// Links to the same library count once, under the last of their names.
std::vector<Runtime> installedRuntimes() {
  // JAVA_HOME goes first, so its runtime heads the list and is the one preselected in the dialog.
  // If it points to a folder "default" and "java-17" leads to the same library, one entry remains:
  // still in first place, but now named "java-17".
  std::vector<std::string> folders;
  if (const char* home = std::getenv("JAVA_HOME")) folders.emplace_back(home);
  // A folder that cannot be listed counts as empty, which leaves JAVA_HOME as the only candidate.
  for (const std::string& name : platform::listFolder(kRuntimeFolder).value_or(std::vector<std::string>())) {
    folders.push_back(platform::joinPath(kRuntimeFolder, name));
  }
  std::vector<Runtime> runtimes;
  for (const std::string& folder : folders) {
    const auto library = platform::realPath(platform::joinPath(folder, kLibraryInRuntime));
    if (!library) continue;
    const auto known = std::ranges::find(runtimes, *library, &Runtime::library);
    if (known == runtimes.end()) {
      runtimes.push_back({std::string(platform::fileName(folder)), *library});
    } else {
      known->name = platform::fileName(folder);
    }
  }
  return runtimes;
}

std::optional<std::string> askForLibrary() {
  const FileAnswer answer = askForFiles({.title = moduleString(JavaText::kChooseLibrary),
                                         .folder = kRuntimeFolder,
                                         .types = {{moduleString(JavaText::kLibraryFiles), {"*.so"}}},
                                         .owner = ZT_MDIMainWindow::GetMDIFrameWindow()});
  return answer.paths.empty() ? std::nullopt : std::optional(answer.paths.front().toUtf8());
}

// Needs at least one runtime, because InitDialog reads the front of the list; askForRuntime
// handles the empty case before it makes the dialog.
class CSelectJRE final : public CUI_Dialog {
 public:
  explicit CSelectJRE(std::vector<Runtime> runtimes)
      : CUI_Dialog(nullptr, u"Dlg SelectJRE", &GetModuleRsrcFile()->module), runtimes_(std::move(runtimes)) {}

  const std::string& GetLibrary() const { return library_; }

  bool InitDialog() override {
    menu_ = GetItemPane<CUI_PopupMenu>(kRuntimeMenu);
    if (!menu_) return false;
    // The order of these items fixes their numbers: 1 is the other library, 2 is runtimes_[0].
    // kFirstRuntime must change if an item is added in front.
    menu_->AppendMenuItem_Unicode(moduleString(JavaText::kOtherLibrary));
    for (const Runtime& runtime : runtimes_) menu_->AppendMenuItem_Unicode(runtime.name);
    // No message is sent for this change, so the library is shown by hand below.
    menu_->SetControlVal(kFirstRuntime, /*broadcast=*/false);
    ShowLibrary(runtimes_.front().library);
    return true;
  }

  void ListenForMessage(ZT_Message& message) override {
    if (message.GetMessage() != kComboMessage_Changed) return CUI_Dialog::ListenForMessage(message);
    const int32_t chosen = menu_->GetControlVal();
    // Item 3 gives runtimes_.at(1). Item 1 opens the file dialog; if that is cancelled, library_
    // stays as it was.
    if (chosen >= kFirstRuntime) {
      ShowLibrary(runtimes_.at(chosen - kFirstRuntime).library);
    } else if (const auto other = askForLibrary()) {
      ShowLibrary(*other);
    }
  }

 private:
  enum Item : int32_t { kRuntimeMenu = 11, kLibraryText = 12 };
  /// Of the menu's items, after the one for another library.
  static constexpr int16_t kFirstRuntime = 2;

  void ShowLibrary(const std::string& library) {
    library_ = library;
    SetItemText(kLibraryText, library);
    // Checks only that the file exists. Whether it loads is tested in chooseJava, after the
    // dialog.
    EnableItem(kDialogOK, platform::exists(library));
  }

  const std::vector<Runtime> runtimes_;
  CUI_PopupMenu* menu_ = nullptr;
  std::string library_;
};

std::optional<std::string> askForRuntime() {
  if (!CUI_Dialog::CanAskUser()) return {};
  auto runtimes = installedRuntimes();
  if (runtimes.empty()) {
    const bool look = dlgShowDialog(kDlgIconQuestion, moduleString(JavaText::kNoneFound), kDlgOK, kDlgCancel) == kDlgOK;
    return look ? askForLibrary() : std::nullopt;
  }
  CSelectJRE dialog(std::move(runtimes));
  return dialog.DoModalDialog() == kDialogOK ? std::optional(dialog.GetLibrary()) : std::nullopt;
}

}  // namespace

bool canLoadJava(const std::string& library) {
  // RTLD_NOW resolves undefined symbols at once, so a library with missing dependencies fails here
  // and not at a later call.
  void* const module = dlopen(library.c_str(), RTLD_NOW);
  return module && dlsym(module, "JNI_CreateJavaVM");
}

std::optional<std::string> chooseJava() {
  const std::string earlier = CPrefs().getPrefString(kChosenLibrary).toUtf8();
  // Tested again each time, since the runtime may have been removed after it was stored.
  if (!earlier.empty() && canLoadJava(earlier)) return earlier;
  std::optional<std::string> chosen;
  whereWindowsAre([&] { chosen = askForRuntime(); });
  if (!chosen || !canLoadJava(*chosen)) return {};
  // Reached only by a library that has loaded, so a failed choice leaves the earlier preference in
  // place.
  CPrefs().setPrefString(kChosenLibrary, *chosen);
  return chosen;
}
