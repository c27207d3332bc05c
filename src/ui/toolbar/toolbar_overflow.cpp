#include "ui/toolbar/toolbar_overflow.h"

#include "framework/graphics/theme.h"
#include "platform/gui/menu.h"
#include "platform/gui/port.h"
#include "ui/toolbar/toolbar.h"
#include "ui/toolbar/toolbar_button.h"

ToolbarOverflow::ToolbarOverflow(CUI_Toolbar& toolbar) : toolbar_(toolbar), button_(toolbar.GetPlatformWindow()) {
  button_.setHandler(this);
}

void ToolbarOverflow::update() {
  const bool needed = toolbar_.IsDocked() && toolbar_.GetTotalButtonBounds().right() > toolbar_.Width();
  if (needed) {
    button_.move({toolbar_.Width() - kWidth, 0});
    // The line at the bottom goes through.
    button_.resize({kWidth, toolbar_.Height() - 1});
    button_.raise();
  }
  button_.setVisible(needed);
}

gui::Result ToolbarOverflow::handleMessage(const gui::Message& message) {
  if (message.code == gui::MessageCode::kPaint) {
    draw();
  } else if (message.code == gui::MessageCode::kLeftButtonDown) {
    openMenu();
  } else {
    return gui::kNotHandled;
  }
  return 0;
}

void ToolbarOverflow::draw() {
  const gui::Rect bounds = gui::Rect::at({}, button_.size());
  gui::Port& port = button_.port();
  const gui::PortStateGuard state(port);
  port.fill(bounds, {toolbar_.GetBackgroundColor()});
  port.state().textColor = theme::text();
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText(bounds, u"»", {.alignment = gui::Alignment::kCenter, .singleLine = true, .centerVertically = true});
}

void ToolbarOverflow::openMenu() {
  const auto menu = std::make_shared<gui::Menu>();
  for (int32_t index = 0; index < toolbar_.countButtons(); ++index) {
    CUI_AbstractToolbarButton* item = nullptr;
    if (!toolbar_.getButton(index, &item) || !item->getButton()->isButton()) continue;
    if (item->getTop().h() + item->getSize().Width() <= toolbar_.Width() - kWidth) continue;
    gui::MenuItem& entry = menu->items.emplace_back();
    entry.text = item->getPane().GetHelpString(ZT_ZERO_POINT).release();
    entry.command = item->getButton()->command;
    entry.enabled = item->getButton()->hasState(CUI_ToolbarButton::kEnabled);
    entry.checked = item->getButton()->hasState(CUI_ToolbarButton::kChecked);
  }
  const auto alive = button_.weak();
  const auto command = menu->popUp(button_.toScreen({0, button_.size().height}), nullptr);
  if (command && !alive.expired()) toolbar_.OnHandleToolbarCommand(*command);
}
