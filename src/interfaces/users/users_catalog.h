// The fields and values of a server's users catalog. They are stored.
#pragma once

#include "interfaces/users/authentication_manager.h"

namespace user_field_uid {

inline constexpr GUID kLoginName = "53C7A211-DAC4-11D6-B6BE-0050BAEBA6C7"_guid;
inline constexpr GUID kExpiryDate = "1832C66A-FFE0-44C7-B11E-10AE1EF991F2"_guid;
/// A string list. The default text of each value is the class id of a log-on provider.
inline constexpr GUID kProvider = "BCEC7B2A-62F6-44AF-9948-63B844EC686B"_guid;
/// The digest that `uscHashString` gives.
inline constexpr GUID kPassword = kUserPasswordField;
inline constexpr GUID kPasswordOptions = "6343BAFC-FB33-4D33-89B0-39C8AFB98EF5"_guid;
inline constexpr GUID kPasswordChanged = "1E4D263B-AD6D-4BDE-8C61-061BAE7593A5"_guid;
inline constexpr GUID kActive = "1212109F-727A-48B1-A470-ED4269F06DC9"_guid;
/// The login name that the user had at first.
inline constexpr GUID kUserID = "A6F22F86-3C92-4ACF-817A-03DCB39BE033"_guid;
/// The parts of the name to show, in their order.
inline constexpr GUID kNameParts[] = {"7C437141-DAA4-11D6-B6BE-0050BAEBA6C7"_guid,
                                      "7C437142-DAA4-11D6-B6BE-0050BAEBA6C7"_guid,
                                      "7C437143-DAA4-11D6-B6BE-0050BAEBA6C7"_guid};

}  // namespace user_field_uid

/// Of the category that stands for a catalog in a role: the queries that limit what the role sees of it.
namespace role_field_uid {

inline constexpr GUID kCategoryQuery = "7B955748-2795-455B-B48F-2FBB53B42BD4"_guid;
inline constexpr GUID kRecordQuery = "7B955749-2795-455B-B48F-2FBB53B42BD4"_guid;
inline constexpr GUID kQueryFlags = "84D3B047-6F1F-467C-BB22-C3BD968ED8A2"_guid;  ///< `live_filtering_flag`s
inline constexpr GUID kCategoryQueryFlags = "84D3B052-6F1F-467C-BB22-C3BD968ED8A2"_guid;
inline constexpr GUID kRecordQueryFlags = "84D3B051-6F1F-467C-BB22-C3BD968ED8A2"_guid;

// Of a conversion in a role. Old catalogs know these two by name alone.
inline constexpr GUID kConvertModule = "3E0B7C51-9A64-4D0F-8C1E-6B52F7A9D304"_guid;
inline constexpr GUID kConvertParameter = "3E0B7C52-9A64-4D0F-8C1E-6B52F7A9D304"_guid;

}  // namespace role_field_uid

namespace live_filtering_flag {

inline constexpr int32_t kHasCategoryQuery = 1;
inline constexpr int32_t kHasRecordQuery = 2;
/// The record query is made from the category query: the role sees the records of the categories that it sees.
inline constexpr int32_t kRecordsByCategory = 4;

}  // namespace live_filtering_flag

/// Of a user's password.
namespace password_option {

inline constexpr int32_t kMustChange = 1;  ///< At the next log-on.
inline constexpr int32_t kMayNotChange = 2;
inline constexpr int32_t kNeverExpires = 4;

}  // namespace password_option

/// Who checks a user's password.
struct LogOnProvider {
  int32_t valueID;
  CLSID classID;
};

inline constexpr LogOnProvider kBuiltInProvider{1, "98CA1422-0171-4D1D-8B84-8CDDA4AB70AE"_guid};
inline constexpr LogOnProvider kSystemAccountProvider{2, "98CA1423-0171-4D1D-8B84-8CDDA4AB70AE"_guid};

/// In place of a password: how catalogs without the provider field mark a user of `kSystemAccountProvider`.
inline constexpr char16_t kUseSystemAccount[] = u"$USE_SYSTEM$";

/// Makes users catalogs. Needs no server.
inline constexpr CLSID CLSID_UsersCatalogSetup = "7A41E0C2-5D3B-4C8E-9B16-2F0D8E6A7C31"_guid;

struct IUsersCatalogSetup : IUnknown {
  static constexpr IID kIID = "7A41E0C3-5D3B-4C8E-9B16-2F0D8E6A7C31"_guid;

  /// Without users, and with the roles `Managers`, `Editors` and `Viewers`. An existing file is left alone, with
  /// success; a new one is complete before it gets its name.
  virtual HRESULT createUsersCatalog(const CXString& path) = 0;
};
