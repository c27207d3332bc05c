// The numbers of the program's commands, beside those that the framework reserves. Menus and tool bars name them.
#pragma once

#include <cstdint>

#include "framework/commander/commands.h"

// ---- Of the application
inline constexpr int32_t kCmd_OpenRecent = 40;
// The groups go by who a command belongs to, not by its number. A new command therefore needs a
// number that is free in the whole list, not just in its group.
inline constexpr int32_t kCmd_OpenCollection = 42;
inline constexpr int32_t kCmd_ShowToolbar = 43;
inline constexpr int32_t kCmd_ConvertOldCatalog = 324;
// Lies between 611 and 613, which belong to a collection window. A gap in one group may be taken
// by another.
inline constexpr int32_t kCmd_AskForHandlingSet = 612;
inline constexpr int32_t kCmd_PlugInSettings = 616;
inline constexpr int32_t kCmd_OpenFromServer = 617;
// Ten numbers with both ends included, one for each entry: the first is 1100, the fourth 1103.
inline constexpr int32_t kCmd_RecentFirst = 1100;
inline constexpr int32_t kCmd_RecentLast = 1109;

// ---- Of a collection window
inline constexpr int32_t kCmd_CloseWindow = 41;
inline constexpr int32_t kCmd_ToggleCategoryPane = 60;
inline constexpr int32_t kCmd_CatalogFiles = 600;
inline constexpr int32_t kCmd_CatalogFolder = 601;
inline constexpr int32_t kCmd_SaveCollection = 602;
inline constexpr int32_t kCmd_CatalogProperties = 603;
inline constexpr int32_t kCmd_BackupCatalog = 604;
inline constexpr int32_t kCmd_RepairCatalog = 605;
// The window takes no input while this runs, and takes it again by the time the command returns.
inline constexpr int32_t kCmd_CompactCatalog = 606;
inline constexpr int32_t kCmd_ImportRecords = 607;
inline constexpr int32_t kCmd_ImportCategories = 608;
inline constexpr int32_t kCmd_ExportFoundRecords = 609;
// Stands apart from its neighbours in number. Its counterpart for the selected categories is 523,
// in the group of the category tree.
inline constexpr int32_t kCmd_ExportAllCategories = 524;
inline constexpr int32_t kCmd_AddCatalog = 610;
inline constexpr int32_t kCmd_DuplicateWindow = 611;
inline constexpr int32_t kCmd_CopyCatalog = 613;
inline constexpr int32_t kCmd_CloneCatalog = 614;
inline constexpr int32_t kCmd_RecoverRecords = 615;
// One number for both ways: it shows the related records, or removes their view if there is one.
// Their selection then no longer counts, and that of the record view does.
inline constexpr int32_t kCmd_ToggleRelatedRecords = 620;

// ---- Of a record view. kCmd_Clear deletes the selected records.
inline constexpr int32_t kCmd_OpenAssets = 4;
inline constexpr int32_t kCmd_OpenAssetsWith = 5;
inline constexpr int32_t kCmd_PrintAssets = 7;
inline constexpr int32_t kCmd_PrintAssetsWith = 8;
inline constexpr int32_t kCmd_UpdateRecords = 35;
inline constexpr int32_t kCmd_RecatalogRecords = 36;
inline constexpr int32_t kCmd_DeselectAll = 55;
inline constexpr int32_t kCmd_OptimizeThumbnails = 57;
inline constexpr int32_t kCmd_UpdateAssetReferences = 77;
inline constexpr int32_t kCmd_RevealAssets = 93;
inline constexpr int32_t kCmd_OpenWithMenu = 94;
inline constexpr int32_t kCmd_PrintWithMenu = 95;
inline constexpr int32_t kCmd_CopyAssets = 96;
inline constexpr int32_t kCmd_MoveAssets = 97;
inline constexpr int32_t kCmd_MailAssets = 98;
inline constexpr int32_t kCmd_ConvertAssets = 99;
/// As 35 and 36, also for assets that have not changed.
inline constexpr int32_t kCmd_ForceUpdateRecords = 370;
inline constexpr int32_t kCmd_ForceRecatalogRecords = 371;
inline constexpr int32_t kCmd_RotateRight = 514;
inline constexpr int32_t kCmd_RotateLeft = 515;
inline constexpr int32_t kCmd_Rotate180 = 516;
inline constexpr int32_t kCmd_ShowThumbnails = 700;
inline constexpr int32_t kCmd_ShowDetails = 701;
// The number 703 is not used in this list.
inline constexpr int32_t kCmd_QuickSearch = 702;
inline constexpr int32_t kCmd_LiveFilter = 704;
inline constexpr int32_t kCmd_SortAscending = 705;
inline constexpr int32_t kCmd_SortDescending = 706;
// An extension may take this over through JavaHost::HandleCommand, and then the records stay where
// they are.
inline constexpr int32_t kCmd_RemoveFromCollection = 707;
inline constexpr int32_t kCmd_ExportSelectedRecords = 708;
inline constexpr int32_t kCmd_AssetActionMenu = 709;
inline constexpr int32_t kCmd_ShowInformationView = 710;
// Left comes before right here, unlike in 514 to 516. A fixed offset therefore does not lead from
// one set to the other: 514 turns right, but 514 + 197 is 711, which turns left.
inline constexpr int32_t kCmd_RotateFilesLeft = 711;
inline constexpr int32_t kCmd_RotateFilesRight = 712;
inline constexpr int32_t kCmd_RotateFiles180 = 713;
inline constexpr int32_t kCmd_FlipFilesHorizontally = 714;
inline constexpr int32_t kCmd_FlipFilesVertically = 715;
// This range has no constant for its end. The next one begins at 1210, so there is room for ten
// numbers, 1200 to 1209.
inline constexpr int32_t kCmd_OpenWithFirst = 1200;
// Ten numbers here as well, up to 1219, before the asset actions begin.
inline constexpr int32_t kCmd_PrintWithFirst = 1210;
// A hundred numbers, 1220 to 1319, with both ends included.
inline constexpr int32_t kCmd_AssetActionFirst = 1220;
inline constexpr int32_t kCmd_AssetActionLast = 1319;
/// The first of each range clears the value; the n-th after it sets the n-th label, or n stars.
inline constexpr int32_t kCmd_LabelFirst = 1731;
inline constexpr int32_t kCmd_LabelLast = 1781;
// Follows directly on the labels, so that range cannot grow without running into this one. 1782
// clears the rating and 1785 gives three stars.
inline constexpr int32_t kCmd_RatingFirst = 1782;
inline constexpr int32_t kCmd_RatingLast = 1832;

// ---- Of finding
inline constexpr int32_t kCmd_FindCategories = 124;
inline constexpr int32_t kCmd_FindRecords = 127;
inline constexpr int32_t kCmd_ShowAllRecords = 129;
inline constexpr int32_t kCmd_InsertConditionAbove = 131;
inline constexpr int32_t kCmd_InsertConditionBelow = 132;
inline constexpr int32_t kCmd_RemoveCondition = 134;
inline constexpr int32_t kCmd_SynchroniseCategory = 318;
inline constexpr int32_t kCmd_ToggleCalendar = 640;
inline constexpr int32_t kCmd_RunQueryFile = 641;

// ---- Of the category tree
inline constexpr int32_t kCmd_NewCategory = 107;
inline constexpr int32_t kCmd_DuplicateCategories = 108;
inline constexpr int32_t kCmd_ShowOriginalCategories = 109;
inline constexpr int32_t kCmd_ShowRelatedCategories = 110;
inline constexpr int32_t kCmd_ShowCategoriesContaining = 111;
// Works on the categories selected in the tree and replaces the list of the window's records with
// theirs.
inline constexpr int32_t kCmd_FindCategoryRecords = 112;
inline constexpr int32_t kCmd_CopyCategoryAssets = 113;
inline constexpr int32_t kCmd_ExpandCategories = 114;
inline constexpr int32_t kCmd_ExpandAllCategories = 115;
inline constexpr int32_t kCmd_CollapseCategories = 116;
inline constexpr int32_t kCmd_CollapseAllCategories = 117;
inline constexpr int32_t kCmd_RemoveCategories = 126;
inline constexpr int32_t kCmd_RenameCategory = 648;
inline constexpr int32_t kCmd_DeleteCategories = 649;
// The numbers 125 and 126 lie between those of finding, 124 and 127, though both belong to the
// tree.
inline constexpr int32_t kCmd_ShowAllCategories = 125;
inline constexpr int32_t kCmd_PreviousCategory = 328;
inline constexpr int32_t kCmd_NextCategory = 329;
inline constexpr int32_t kCmd_ParentCategory = 330;
inline constexpr int32_t kCmd_SubCategory = 331;
// Closes one catalog, while 41 is for the whole window.
inline constexpr int32_t kCmd_CloseCatalog = 343;
// For all categories there is 524, which belongs to the collection window.
inline constexpr int32_t kCmd_ExportSelectedCategories = 523;
