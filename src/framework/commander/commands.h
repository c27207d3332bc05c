// The menu command numbers that the framework reserves, and the answers of DoMenuCommand.
#pragma once

#include <cstdint>

inline constexpr int32_t kCmd_None = 0;
inline constexpr int32_t kCmd_New = 1;
inline constexpr int32_t kCmd_Open = 2;
inline constexpr int32_t kCmd_Close = 3;
inline constexpr int32_t kCmd_Quit = 9;
inline constexpr int32_t kCmd_Undo = 10;
inline constexpr int32_t kCmd_Cut = 11;
inline constexpr int32_t kCmd_Copy = 12;
inline constexpr int32_t kCmd_Paste = 13;
inline constexpr int32_t kCmd_Clear = 14;
inline constexpr int32_t kCmd_SelectAll = 15;
inline constexpr int32_t kCmd_Redo = 16;
inline constexpr int32_t kCmd_Preferences = 17;
inline constexpr int32_t kCmd_About = 18;
inline constexpr int32_t kCmd_StackWindows = 19;
inline constexpr int32_t kCmd_TileHorizontally = 20;
inline constexpr int32_t kCmd_TileVertically = 21;
inline constexpr int32_t kCmd_CloseAllWindows = 22;
inline constexpr int32_t kCmd_ArrangeWindows = 23;
inline constexpr int32_t kCmd_Help = 26;
inline constexpr int32_t kCmd_StartupAction = 30;
/// The n-th window of the window menu has the command kCmd_WindowListBase + n.
inline constexpr int32_t kCmd_WindowListBase = 900;
inline constexpr int32_t kCmd_WindowListLast = 999;

inline constexpr int16_t kCommandNotHandled = -1;
inline constexpr int16_t kCommandHandled = 0;
inline constexpr int16_t kCommandTakenByAttachment = 1;
