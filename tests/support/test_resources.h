// A module that consists of nothing but the resource files that a test writes, and a user who works through dialogs.
#pragma once

#include <filesystem>
#include <fstream>

#include "framework/windows/desktop.h"
#include "tests/support/gui_input.h"
#include "tests/support/temp_folder.h"
#include "ui/dialogs/dialog.h"

class TestResources {
 public:
  TestResources() { std::filesystem::create_directories(pathOf("")); }

  const osFileSpec* module() const { return &module_; }
  std::filesystem::path pathOf(const std::string& name) const { return folder_ / ("Sample.lproj/en/" + name); }

  /// Dated back, since a cache must be newer and the file system's clock is coarse.
  void write(const std::string& name, const std::string& content) const {
    std::ofstream(pathOf(name)) << content;
    std::filesystem::last_write_time(pathOf(name),
                                     std::filesystem::last_write_time(pathOf(name)) - std::chrono::hours(1));
  }
  void writeDialog(const std::string& name, const std::string& items) const {
    write(name + ".xml", "<!DOCTYPE dialog><dialog><title>Sample</title>" + items + "</dialog>");
  }

 private:
  TempFolder folder_;
  osFileSpec module_{folder_ / "Sample.so"};
};

/// The dialog that was opened last, or null.
inline CUI_Dialog* frontDialog() {
  const auto& windows = ZT_Desktop::Instance()->GetModalLayerList();
  auto* window = windows.empty() ? nullptr : dynamic_cast<ZT_DialogWindow*>(windows.back());
  return window ? dynamic_cast<CUI_Dialog*>(window->GetDialog()) : nullptr;
}

/// Runs `step` from the event loop as soon as a dialog is on screen. The object must live until then. One that is made
/// while another's dialog is still open, which may take a while to close, is for the next dialog.
class WhenDialogShows {
 public:
  explicit WhenDialogShows(std::function<void(CUI_Dialog&)> step) : step_(std::move(step)) {
    // One that is hidden may be shown again.
    CUI_Dialog* const dialog = frontDialog();
    if (dialog && dialog->GetWindow()->IsVisible() && isLast(*dialog)) before_ = last_;
    timer_.start(std::chrono::milliseconds(20));
  }

 private:
  static bool isLast(const CUI_Dialog& dialog) { return dialog.GetWindow() == last_.lock().get(); }

  /// Of the dialog that came to a step last.
  static inline std::weak_ptr<ZT_Window> last_;
  std::weak_ptr<ZT_Window> before_;
  std::function<void(CUI_Dialog&)> step_;
  gui::Timer timer_{[this] {
    CUI_Dialog* dialog = frontDialog();
    if (!dialog || !dialog->GetWindow()->IsVisible() || dialog->GetWindow() == before_.lock().get()) return;
    timer_.stop();
    last_ = dialog->GetWindow()->GetWeakPointer();
    step_(*dialog);
  }};
};

inline void clickItem(CUI_Dialog& dialog, int32_t id) { click(*dialog.GetItemPane(id)->GetPlatformWindow(), {8, 8}); }
