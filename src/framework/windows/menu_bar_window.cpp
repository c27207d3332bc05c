#include "framework/windows/menu_bar_window.h"

#include "framework/app/startup.h"
#include "framework/documents/doc_application.h"
#include "framework/events/main_loop.h"
#include "framework/files/file_spec.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_messages.h"
#include "platform/gui/screen.h"

namespace {

constexpr int32_t kDropStripHeight = 6;

void openDroppedFiles(std::span<const std::string> paths) {
  auto* application = dynamic_cast<ZT_DocApplication*>(ZT_Application::Instance());
  if (!application) return;
  for (const std::string& path : paths) {
    ZT_FileSpec file(path);
    application->OpenDocumentFile(file);
  }
}

}  // namespace

ZT_MenuBarWindow_Win::ZT_MenuBarWindow_Win(const std::string& title) {
  framework::connectMainLoop();
  content_ = std::make_unique<gui::Widget>(nullptr);
  shell_ = gui::WindowShell::makeTopLevel(*content_, {.minimizeBox = false, .maximizeBox = false, .resizable = false},
                                          nullptr);
  const gui::Rect area = gui::workArea();
  gui::showMenuBar(*content_, ZT_MenuBar::gMenuBarH);
  shell_->setTitle(CXString(title).view());
  shell_->setContentSize({area.width(), kDropStripHeight});
  shell_->move({area.left, area.top});
  shell_->setState(ZT_Startup::GetCommandShow());
  content_->setAcceptsFiles(true);
  content_->setHandler(this);
  shell_->setVisible(true);
}

ZT_MenuBarWindow_Win::~ZT_MenuBarWindow_Win() { content_->setHandler(nullptr); }

int16_t ZT_MenuBarWindow_Win::Height() const { return static_cast<int16_t>(shell_->frame().height()); }

gui::Result ZT_MenuBarWindow_Win::handleMessage(const gui::Message& message) {
  switch (message.code) {
    case gui::MessageCode::kCommand:
      return ZT_M_Commander::SendMenuCommand(message.value);
    case gui::MessageCode::kClose:
      return ZT_M_Commander::SendMenuCommand(kCmd_Quit);
    case gui::MessageCode::kActivateApp:
      if (message.value) shell_->raise();
      return 0;
    case gui::MessageCode::kDropFiles:
      openDroppedFiles(message.files);
      return 0;
    default:
      return framework::handleMenuMessage(message, framework::MenuUpdates::kForEachMenu) ? 0 : gui::kNotHandled;
  }
}
