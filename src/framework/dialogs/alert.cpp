#include "framework/dialogs/alert.h"

#include "framework/app/environment.h"
#include "framework/events/main_loop.h"
#include "framework/windows/desktop.h"
#include "framework/windows/window.h"
#include "platform/gui/application.h"
#include "platform/gui/message_box.h"

namespace {

constexpr int16_t kButtonBits = 0x0F;
constexpr int16_t kIconBits = 0x70;

gui::BoxButtons buttonsOf(int16_t style) {
  const int buttons = style & kButtonBits;
  return buttons <= kAlert_RetryCancel ? static_cast<gui::BoxButtons>(buttons) : gui::BoxButtons::kOk;
}

gui::BoxIcon iconOf(int16_t style) {
  const int icon = style & kIconBits;
  return icon <= kAlert_IconInformation ? static_cast<gui::BoxIcon>(icon / kAlert_IconError) : gui::BoxIcon::kNone;
}

}  // namespace

gui::BoxAnswer ZT_Alert::Ask(const CXString& text, const CXString& title, int16_t style, ZT_Window* owner) {
  if (gui::isInteractive()) framework::connectMainLoop();
  const ZT_ModalScope modal;
  return gui::showMessageBox(
      {title.view(), text.view(), iconOf(style), buttonsOf(style), owner ? owner->GetPlatformWindow() : nullptr});
}

int16_t ZT_Alert::Alert_One_Title(const CXString& text, const CXString& title, int16_t style, int16_t,
                                  ZT_Window* owner) {
  Ask(text, title, style, owner);
  return 1;
}

int16_t ZT_Alert::Alert_One(const CXString& text, int16_t style, int16_t unused, ZT_Window* owner) {
  return Alert_One_Title(text, ZT_Environment::GetAppName_Unicode(), style, unused, owner);
}

int16_t ZT_Alert::Alert_Two(const std::string& first, const std::string& second, int16_t style, int16_t unused,
                            ZT_Window* owner) {
  return Alert_One(first + "\r" + second, style, unused, owner);
}

int16_t ZT_Alert::Alert_Three(const std::string& first, const std::string& second, const std::string& third,
                              int16_t style, int16_t unused, ZT_Window* owner) {
  return Alert_One(first + "\r\n" + second + "\r\n" + third, style, unused, owner);
}

int16_t ZT_Alert::Alert_Four(const std::string& first, const std::string& second, const std::string& third,
                             const std::string& fourth, int16_t style, int16_t unused, ZT_Window* owner) {
  return Alert_Three(first, second, third + "\r\n" + fourth, style, unused, owner);
}
