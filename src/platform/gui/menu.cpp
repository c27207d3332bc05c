/*
 * Makes Qt menus from Menu data and reports their use to a listener as Messages. A NativeMenu
 * fills itself whenever it is about to open, after kMenuPopup has given the listener a chance to
 * change the data, and its submenus do the same in their turn. A choice goes through the
 * audience's onChoice: popUp() returns it to its caller, while the menu bar posts it as kCommand.
 * Listeners and menus are held weakly here, since handlers may destroy them.
 */
#include "platform/gui/menu.h"

#include <QPixmap>
#include <QProxyStyle>
#include <QStyleOption>
#include <algorithm>

#include "platform/gui/application.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/image.h"
#include "platform/gui/native_menu.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

void tell(const std::weak_ptr<Widget>& listener, const Message& message) {
  // No strong pointer is kept, since the listener may go during the call.
  if (Widget* widget = listener.lock().get()) widget->send(message);
}

/// Lets the Alt key alone go to the menu bar, and shows which title the arrow keys start from.
class MenuBarStyle final : public QProxyStyle {
 public:
  MenuBarStyle() : QProxyStyle(QStringLiteral("fusion")) {}

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* data) const override {
    return hint == SH_MenuBar_AltKeyNavigation ? 1 : QProxyStyle::styleHint(hint, option, widget, data);
  }

  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    const auto* title = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    // A title is marked only while the bar itself has the keyboard focus. Other cases are drawn as
    // usual.
    if (element != CE_MenuBarItem || !title || !widget || !widget->hasFocus() || !(title->state & State_Selected)) {
      return QProxyStyle::drawControl(element, option, painter, widget);
    }
    QStyleOptionMenuItem marked(*title);
    marked.state |= State_Sunken;
    QProxyStyle::drawControl(element, &marked, painter, widget);
  }
};

// Compares what the bar's widgets are made from. `enabled` is left out because showMenus() applies
// it without a rebuild, and submenus count as the same when they are the same object, whatever
// their items.
bool isSameTitle(const MenuItem& a, const MenuItem& b) {
  return a.text == b.text && a.submenu == b.submenu && a.command == b.command;
}

}  // namespace

void Menu::insert(int32_t position, MenuItem item) {
  // at() is null for the position just behind the last item too, where appending is the same as
  // inserting.
  items.insert(at(position) ? items.begin() + position : items.end(), std::move(item));
}

void Menu::remove(int32_t position) {
  if (at(position)) items.erase(items.begin() + position);
}

// The pointer leads into `items` and is invalid once items are inserted or removed.
MenuItem* Menu::at(int32_t position) {
  return position >= 0 && position < std::ssize(items) ? &items[position] : nullptr;
}

// Empty when the menu is closed without a choice. The callback writes to a local variable, which
// works because exec() returns only after the menu has closed and the choice was reported.
std::optional<int32_t> Menu::popUp(Point where, Widget* listener) {
  ensureApplication();
  std::optional<int32_t> choice;
  const MenuAudience audience{listener ? listener->weak() : std::weak_ptr<Widget>(),
                              [&choice](int32_t command) { choice = command; }};
  NativeMenu native(weak_from_this(), audience, nullptr);
  tell(audience.listener, {.code = MessageCode::kEnterMenuLoop});
  native.exec(toQt(where));
  tell(audience.listener, {.code = MessageCode::kExitMenuLoop});
  return choice;
}

void postCommand(std::weak_ptr<Widget> listener, int32_t command) {
  post([listener, command] { tell(listener, {.code = MessageCode::kCommand, .value = command}); });
}

NativeMenu::NativeMenu(std::weak_ptr<Menu> menu, MenuAudience audience, QWidget* parent,
                       const std::function<void()>& beforeOpening)
    : QMenu(parent), menu_(std::move(menu)), audience_(std::move(audience)) {
  // Qt calls slots in the order of their connection, so `beforeOpening` must be connected first:
  // its messages have to precede the kMenuPopup from rebuild().
  if (beforeOpening) connect(this, &QMenu::aboutToShow, this, beforeOpening);
  connect(this, &QMenu::aboutToShow, this, &NativeMenu::rebuild);
}

void NativeMenu::rebuild() {
  // The strong pointer keeps the data alive while the listener handles kMenuPopup and the loop
  // reads the items.
  const std::shared_ptr<Menu> menu = menu_.lock();
  if (menu) tell(audience_.listener, {.code = MessageCode::kMenuPopup, .menu = menu.get()});
  // clear() removes the actions but not the submenu widgets that addItem() made as children of
  // this one. They would pile up with each opening.
  qDeleteAll(findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  clear();
  if (!menu) return;
  for (const MenuItem& item : menu->items) {
    if (item.separator) {
      addSeparator();
      continue;
    }
    QAction* action = addItem(item);
    action->setEnabled(item.enabled);
    action->setCheckable(item.checked);
    // Has an effect only on a checkable action, so it must come second.
    action->setChecked(item.checked);
    if (item.icon) action->setIcon(QPixmap::fromImage(item.icon->native()));
    // The value is copied, since the item may be changed or gone when the mouse reaches the
    // action.
    connect(action, &QAction::hovered, this, [this, value = item.submenu ? kSubmenuCommand : item.command] {
      tell(audience_.listener, {.code = MessageCode::kMenuSelect, .value = value});
    });
  }
}

QAction* NativeMenu::addItem(const MenuItem& item) {
  if (item.submenu) {
    // Stays empty until it opens and its own rebuild() runs. The shared audience brings its
    // choices to the same place.
    auto* submenu = new NativeMenu(item.submenu, audience_, this);
    submenu->setTitle(toQt(item.text));
    return addMenu(submenu);
  }
  QAction* action = addAction(toQt(item.text));
  connect(action, &QAction::triggered, this, [this, command = item.command] { audience_.onChoice(command); });
  return action;
}

NativeMenuBar::NativeMenuBar(std::weak_ptr<Widget> listener) {
  setNativeMenuBar(false);
  auto* style = new MenuBarStyle;
  // setStyle() doesn't take ownership, so the bar has to own the style as its child.
  style->setParent(this);
  setStyle(style);
  audience_.listener = listener;
  // Posted rather than sent, so that the command is handled after the menu has closed and
  // kExitMenuLoop has gone out.
  audience_.onChoice = [listener](int32_t command) { postCommand(listener, command); };
}

// Rebuilds the titles only when they differ, and tells whether it did. Otherwise the widgets stay,
// even if one of their menus is open.
bool NativeMenuBar::showMenus(const Menu& bar) {
  const bool changed = !std::ranges::equal(shown_, bar.items, isSameTitle);
  if (changed) {
    // Later, since one of them may be the menu that is opening.
    for (QAction* action : actions()) {
      if (action->menu()) action->menu()->deleteLater();
    }
    clear();
    shown_ = bar.items;
    for (const MenuItem& item : shown_) addTitle(item);
  }
  const QList<QAction*> titles = actions();
  // The indexes match because addTitle() adds exactly one action for an item, with or without a
  // submenu.
  for (qsizetype index = 0; index < titles.size(); ++index) titles[index]->setEnabled(bar.items[index].enabled);
  return changed;
}

void NativeMenuBar::addTitle(const MenuItem& item) {
  if (!item.submenu) {
    connect(addAction(toQt(item.text)), &QAction::triggered, this,
            [this, command = item.command] { audience_.onChoice(command); });
    return;
  }
  // Runs before the menu's kMenuPopup, so the listener gets kEnterMenuLoop, kInitMenu and
  // kMenuPopup in this order.
  const auto announce = [this] {
    tell(audience_.listener, {.code = MessageCode::kEnterMenuLoop});
    tell(audience_.listener, {.code = MessageCode::kInitMenu});
  };
  auto* menu = new NativeMenu(item.submenu, audience_, this, announce);
  menu->setTitle(toQt(item.text));
  connect(menu, &QMenu::aboutToHide, this, [this] { tell(audience_.listener, {.code = MessageCode::kExitMenuLoop}); });
  addMenu(menu);
}

}  // namespace gui
