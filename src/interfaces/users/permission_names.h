// The names of the permissions that a server grants. They are stored, and sent to clients.
#pragma once

namespace permission {

// The dollar sign belongs to the name, so a lookup must pass the whole text. Changing a text cuts
// it off from the grants already stored under it and from clients that still send the old one,
// while the constant's identifier can be renamed freely.
inline constexpr char16_t kOpenCatalog[] = u"$OpenCatalog";
inline constexpr char16_t kUserAdmin[] = u"$UserAdmin";
inline constexpr char16_t kBrowseUsers[] = u"$BrowseUsers";
// Differs from `kAllCatalogs` at the end of the list: this is a permission to be granted, while
// that one stands where a role would otherwise name a catalog.
inline constexpr char16_t kCanAccessAllCatalogs[] = u"$CanAccessAllCatalogs";
// Records and categories have separate names, matching `hasRecordPermission` and
// `hasCategoryPermission` in user_context.h, which test a permission on a single object.
inline constexpr char16_t kViewRecords[] = u"$ViewRecords";
inline constexpr char16_t kViewCategories[] = u"$ViewCategories";
// A text of its own, not a prefix of the `Manage...Triggers` names, so comparing names does not
// make it cover them.
inline constexpr char16_t kTriggerAdmin[] = u"$TriggerAdmin";
inline constexpr char16_t kManageCatalogMirroring[] = u"$ManageCatalogMirroring";
inline constexpr char16_t kManageCatalogTriggers[] = u"$ManageCatalogTriggers";
inline constexpr char16_t kManageRecordTriggers[] = u"$ManageRecordTriggers";
inline constexpr char16_t kManageCategoryTriggers[] = u"$ManageCategoryTriggers";
inline constexpr char16_t kCreateRecords[] = u"$CreateRecords";
inline constexpr char16_t kModifyRecords[] = u"$ModifyRecords";
inline constexpr char16_t kDeleteRecords[] = u"$DeleteRecords";
inline constexpr char16_t kModifyRecordAssetReference[] = u"$ModifyRecordAssetReference";
inline constexpr char16_t kModifyRecordPermissions[] = u"$ModifyRecordPermissions";
inline constexpr char16_t kCheckoutAssets[] = u"$CheckoutAssets";
inline constexpr char16_t kTransferAssets[] = u"$TransferAssets";
inline constexpr char16_t kDeleteAssets[] = u"$DeleteAssets";
inline constexpr char16_t kCreateCategories[] = u"$CreateCategories";
inline constexpr char16_t kModifyCategories[] = u"$ModifyCategories";
inline constexpr char16_t kDeleteCategories[] = u"$DeleteCategories";
inline constexpr char16_t kModifyCategoryPermissions[] = u"$ModifyCategoryPermissions";
inline constexpr char16_t kViewCatalogSettings[] = u"$ViewCatalogSettings";
inline constexpr char16_t kModifyCatalogSettings[] = u"$ModifyCatalogSettings";
inline constexpr char16_t kModifyCentralAssetLocation[] = u"$ModifyCentralAssetLocation";
inline constexpr char16_t kBackupAdmin[] = u"$BackupAdmin";
inline constexpr char16_t kMonitorAdmin[] = u"$MonitorAdmin";
// From here on sets and templates come in pairs, one name for viewing the shared ones and one for
// managing the user's. `SetOperation` in user_context.h is finer: `kModifyShared` and
// `kSetDefault`, for example, have no name of their own here.
inline constexpr char16_t kViewSharedAssetHandlingSet[] = u"$ViewSharedAssetHandlingSet";
inline constexpr char16_t kManageUserAssetHandlingSet[] = u"$ManageUserAssetHandlingSet";
inline constexpr char16_t kViewSharedRecordViewSet[] = u"$ViewSharedRecordViewSet";
inline constexpr char16_t kManageUserRecordViewSet[] = u"$ManageUserRecordViewSet";
inline constexpr char16_t kViewSharedCategoryViewSet[] = u"$ViewSharedCategoryViewSet";
inline constexpr char16_t kManageUserCategoryViewSet[] = u"$ManageUserCategoryViewSet";
inline constexpr char16_t kViewSharedPermissionTemplate[] = u"$ViewSharedPermissionTemplate";
// Ends in a plural "s", unlike `kViewSharedPermissionTemplate`. Keep both spellings, since the
// stored texts have to match exactly.
inline constexpr char16_t kManageUserPermissionTemplates[] = u"$ManageUserPermissionTemplates";
// The user settings are split into five areas, and no name here stands for all of them together.
inline constexpr char16_t kModifyUserSettingsDisplay[] = u"$ModifyUserSettingsDisplay";
inline constexpr char16_t kModifyUserSettingsAssetHandling[] = u"$ModifyUserSettingsAssetHandling";
inline constexpr char16_t kModifyUserSettingsPrint[] = u"$ModifyUserSettingsPrint";
inline constexpr char16_t kModifyUserSettingsGeneral[] = u"$ModifyUserSettingsGeneral";
inline constexpr char16_t kModifyUserSettingsSearch[] = u"$ModifyUserSettingsSearch";

/// The name under which a role lists what it grants in every catalog.
inline constexpr char16_t kAllCatalogs[] = u"$ACCESS_ALL_CATALOGS{40AFC8FD-1962-4705-A66C-9C0C3947C0DA}";

}  // namespace permission
