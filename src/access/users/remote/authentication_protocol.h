// The requests with which a client administers the users of a server, the notices that it gets, and the keys of their
// packs.
#pragma once

#include "platform/com/four_cc.h"

namespace authentication_message {

inline constexpr int32_t kRegister = "AUTL"_fcc;

inline constexpr int32_t kGetUsersFieldValues = "Aguf"_fcc;
inline constexpr int32_t kGetFieldDefinitionGUIDs = "Afdg"_fcc;
inline constexpr int32_t kGetFieldDefinition = "Agfd"_fcc;
inline constexpr int32_t kGetFieldDefinitions = "Afds"_fcc;
inline constexpr int32_t kGetUserNames = "Auns"_fcc;
inline constexpr int32_t kGetRoleNames = "Aros"_fcc;
inline constexpr int32_t kGetServerSettings = "Asvs"_fcc;
inline constexpr int32_t kGetUsers = "Agus"_fcc;
inline constexpr int32_t kGetUser = "Agup"_fcc;
inline constexpr int32_t kGetRoles = "Agro"_fcc;
inline constexpr int32_t kGetRole = "Agrp"_fcc;
inline constexpr int32_t kIsSimpleMode = "Aism"_fcc;
inline constexpr int32_t kIsUserAdmin = "Aiua"_fcc;
inline constexpr int32_t kHasPermission = "Ahpe"_fcc;

// Only for those who may administer users.
inline constexpr int32_t kCreateFieldDefinition = "Acfd"_fcc;
inline constexpr int32_t kSaveFieldDefinition = "Asfd"_fcc;
inline constexpr int32_t kDeleteFieldDefinition = "Adlf"_fcc;
inline constexpr int32_t kCreateUser = "Acus"_fcc;
inline constexpr int32_t kSaveUser = "Asus"_fcc;
inline constexpr int32_t kDeleteUser = "Adus"_fcc;
inline constexpr int32_t kDuplicateUser = "AdUs"_fcc;
inline constexpr int32_t kCreateRole = "Acro"_fcc;
inline constexpr int32_t kSaveRole = "Asro"_fcc;
inline constexpr int32_t kRenameRole = "Arro"_fcc;
inline constexpr int32_t kDeleteRole = "Adro"_fcc;
inline constexpr int32_t kDuplicateRole = "AdRo"_fcc;
inline constexpr int32_t kSetAdvancedMode = "Asam"_fcc;

// Notices
inline constexpr int32_t kFieldAdded = "AUFA"_fcc;
inline constexpr int32_t kFieldUpdated = "AUFU"_fcc;
inline constexpr int32_t kFieldDeleted = "AUFD"_fcc;
inline constexpr int32_t kUserAdded = "AUUA"_fcc;
inline constexpr int32_t kUserUpdated = "AUUU"_fcc;
inline constexpr int32_t kUserDeleted = "AUUD"_fcc;
inline constexpr int32_t kRoleAdded = "AURA"_fcc;
inline constexpr int32_t kRoleUpdated = "AURU"_fcc;
inline constexpr int32_t kRoleDeleted = "AURD"_fcc;
inline constexpr int32_t kRoleRenamed = "AURR"_fcc;

}  // namespace authentication_message

namespace authentication_key {

inline constexpr FourCC kField = "FGUI"_fcc;
inline constexpr FourCC kFieldName = "FiNa"_fcc;
inline constexpr FourCC kFieldType = "FiTy"_fcc;
inline constexpr FourCC kFieldDefinition = "Fidf"_fcc;
inline constexpr FourCC kUserName = "UsrN"_fcc;
inline constexpr FourCC kNewUserName = "NUsN"_fcc;
inline constexpr FourCC kUser = "User"_fcc;
inline constexpr FourCC kRoleName = "RolN"_fcc;
inline constexpr FourCC kNewRoleName = "NRoN"_fcc;
inline constexpr FourCC kRole = "Role"_fcc;
inline constexpr FourCC kCatalogName = "CatN"_fcc;  ///< Empty for a server permission.
inline constexpr FourCC kPermissionName = "PerN"_fcc;

// In replies, as numbers
inline constexpr FourCC kIsSimple = "IsSi"_fcc;
inline constexpr FourCC kIsAdministrator = "IsAD"_fcc;
inline constexpr FourCC kHasPermission = "HasP"_fcc;

}  // namespace authentication_key
