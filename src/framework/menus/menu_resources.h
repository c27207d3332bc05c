// The numbered menus and menu bars that a program brings along, for ZT_Menu and ZT_MenuBar to load. The framework
// itself brings the window menu. Main thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/gui/accelerators.h"

struct ZT_S_MenuItemResource {
  std::u16string text;  ///< Empty for a separator.
  int32_t command = 0;
};

using ZT_MenuResource = std::vector<ZT_S_MenuItemResource>;

struct ZT_S_MenuBarResource {
  struct Menu {
    std::u16string title;
    ZT_MenuResource items;
  };

  std::vector<Menu> menus;
  /// The number of each menu. Menus beyond the list take the last number.
  std::vector<int16_t> menuNumbers;
  gui::AcceleratorTable accelerators;
};

class ZT_MenuResources {
 public:
  static constexpr int16_t kWindowMenu = 127;
  static constexpr int16_t kMainMenuBar = 128;

  static void AddMenu(int16_t number, ZT_MenuResource menu);
  static void AddMenuBar(int32_t number, ZT_S_MenuBarResource bar);
  static const ZT_MenuResource* FindMenu(int16_t number);
  static const ZT_S_MenuBarResource* FindMenuBar(int32_t number);
  static std::shared_ptr<gui::Menu> MakePlatformMenu(const ZT_MenuResource& resource);
};
