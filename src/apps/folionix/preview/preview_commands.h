// The numbers of the commands of previews. Those for turning a picture are the record view's.
#pragma once

#include "apps/folionix/shell/commands.h"

// ---- Of a collection window
inline constexpr int32_t kCmd_OpenPreviewWindow = 92;
inline constexpr int32_t kCmd_FullScreen = 297;
inline constexpr int32_t kCmd_ShowPreviewView = 730;
inline constexpr int32_t kCmd_TogglePreviewPane = 731;
inline constexpr int32_t kCmd_ToggleThumbnailPane = 732;

/// Both belong to extensions. Preview and information windows hand them to their collection window.
inline constexpr int32_t kCmd_ExtensionAction = 58;
inline constexpr int32_t kCmd_CollectionAction = 75;
inline constexpr int32_t kCmd_OpenRecordInfo = 90;

// ---- Of a preview
inline constexpr int32_t kCmd_LargePreview = 62;
inline constexpr int32_t kCmd_MediumPreview = 63;
inline constexpr int32_t kCmd_SmallPreview = 64;
inline constexpr int32_t kCmd_FitPicture = 71;
inline constexpr int32_t kCmd_CloseFullScreenToolbar = 260;
inline constexpr int32_t kCmd_Loop = 298;
inline constexpr int32_t kCmd_PreviewHelp = 301;
inline constexpr int32_t kCmd_PreviewFirstRecord = 307;
inline constexpr int32_t kCmd_PreviewPreviousRecord = 308;
inline constexpr int32_t kCmd_PreviewNextRecord = 309;
inline constexpr int32_t kCmd_PreviewLastRecord = 310;
inline constexpr int32_t kCmd_PreviewFirstPage = 312;
inline constexpr int32_t kCmd_PreviewPreviousPage = 313;
inline constexpr int32_t kCmd_PreviewNextPage = 314;
inline constexpr int32_t kCmd_PreviewLastPage = 315;
inline constexpr int32_t kCmd_ZoomIn = 316;
inline constexpr int32_t kCmd_ZoomOut = 317;
inline constexpr int32_t kCmd_LoopInterval = 341;
inline constexpr int32_t kCmd_ActualSize = 342;
inline constexpr int32_t kCmd_FitWidth = 344;
inline constexpr int32_t kCmd_FitHeight = 345;
