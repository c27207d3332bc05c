// The widgets that show a gui::Menu and report its use to a listening Widget. For this folder only.
#pragma once

#include <QMenu>
#include <QMenuBar>
#include <functional>
#include <memory>
#include <vector>

#include "platform/gui/menu.h"

namespace gui {

/// Who hears about a menu and its submenus.
struct MenuAudience {
  std::weak_ptr<Widget> listener;
  std::function<void(int32_t command)> onChoice;
};

/// Fills itself from its menu each time that it opens.
class NativeMenu final : public QMenu {
 public:
  NativeMenu(std::weak_ptr<Menu> menu, MenuAudience audience, QWidget* parent,
             const std::function<void()>& beforeOpening = {});

 private:
  void rebuild();
  QAction* addItem(const MenuItem& item);

  std::weak_ptr<Menu> menu_;
  MenuAudience audience_;
};

/// Sends the chosen commands to the listener as kCommand, once the menu has closed.
class NativeMenuBar final : public QMenuBar {
 public:
  explicit NativeMenuBar(std::weak_ptr<Widget> listener);

  /// Answers whether the titles have changed; costs next to nothing when they have not.
  bool showMenus(const Menu& bar);

 private:
  void addTitle(const MenuItem& item);

  MenuAudience audience_;
  std::vector<MenuItem> shown_;
};

}  // namespace gui
