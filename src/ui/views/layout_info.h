// What must be known of a saved window before it is built. Plain values.
#pragma once

#include <cstdint>

#include "platform/gui/window_shell.h"

struct IPack;

struct CLayoutInfo {
  /// The alternative is a maximized window that shows records only.
  explicit CLayoutInfo(bool alternativeDefaults = false);

  /// Level 0 is a window's record, and the others are its panels'. What was read before a failure stays.
  bool fillFromLayout(IPack* record, int32_t level = 0);

  int16_t top = 10;
  int16_t left = 10;
  int16_t width = 800;
  int16_t height = 450;
  gui::WindowState windowState = gui::WindowState::kNormal;
  bool hasCategoryView = true;
  int32_t categoryViewWidth = 100;
  bool hasRecordView = true;
  int32_t recordViewWidth = 400;
  int32_t view = 2;
  int32_t viewSetting = 1;
  int32_t version = 0;

 private:
  bool readWindow(IPack* record);
  bool readPanel(IPack* record);
};
