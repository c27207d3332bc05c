// The numbers of the commands that print. Whichever pane has the keyboard prints what it shows.
#pragma once

#include <cstdint>

inline constexpr int32_t kCmd_PageSetup = 45;
inline constexpr int32_t kCmd_PrintSelection = 2021;
inline constexpr int32_t kCmd_Print = 2022;
inline constexpr int32_t kCmd_PreviewSelection = 2023;
inline constexpr int32_t kCmd_PrintPreview = 2024;

constexpr bool isPrintCommand(int32_t command) {
  return command >= kCmd_PrintSelection && command <= kCmd_PrintPreview;
}
constexpr bool previewsPrint(int32_t command) {
  return command == kCmd_PreviewSelection || command == kCmd_PrintPreview;
}
constexpr bool printsSelection(int32_t command) {
  return command == kCmd_PrintSelection || command == kCmd_PreviewSelection;
}
