// Who a logged-on user is and what that user may do. Read-only, and safe to call from any thread.
// The user information of a connection (IUserInfo) answers queries for both interfaces.
#pragma once

#include "platform/com/unknown.h"

class CPictaraSession;
class CXString;
struct IPack;
template <class T>
class CListOf;

inline constexpr uint32_t kUserIsAdministrator = 1;
inline constexpr uint32_t kUserIsGuest = 2;

/// What a user wants to do with a named set.
enum class SetOperation : uint32_t {
  kView = 0,
  kModifyShared = 0x02,
  kCreateShared = 0x04,
  kDeleteShared = 0x08,
  kSetDefault = 0x10,
  kManageOwn = 0x20,
};

/// Catalogs are given by name; a null one stands for what holds in all of them.
struct IUserContext : IUnknown {
  static constexpr IID kIID = "F7E57FF6-965B-4B26-80AA-59E7996E14C7"_guid;

  virtual HRESULT getLoginName(CXString* name) = 0;
  virtual HRESULT hasCatalogPermission(const CXString& permission, const CXString& catalog, bool* granted) = 0;
  virtual HRESULT hasServerPermission(const CXString& permission, bool* granted) = 0;

  // The fields of the user's own record.
  virtual HRESULT getFieldType(const GUID& field, int32_t* type) = 0;
  virtual HRESULT getFieldBoolValue(const GUID& field, bool* value) = 0;
  virtual HRESULT getFieldDoubleValue(const GUID& field, double* value) = 0;
  virtual HRESULT getFieldLongRaw(const GUID& field, int32_t* value) = 0;
  virtual HRESULT getFieldLongValue(const GUID& field, int32_t* value) = 0;
  virtual HRESULT getFieldStringValue(const GUID& field, uint8_t language, CXString* value) = 0;
  virtual HRESULT getFieldName(const GUID& field, uint8_t language, CXString* name) = 0;
  virtual HRESULT findFieldByName(const CXString& name, GUID* field) = 0;

  virtual HRESULT countConversions(int32_t* count, const CXString* catalog) = 0;
  virtual HRESULT getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameters,
                                   const CXString* catalog) = 0;

  /// Whether live queries restrict what the user sees.
  virtual HRESULT hasRecordPreselection(const CXString* catalog, bool* restricted) = 0;
  virtual HRESULT hasCategoryPreselection(const CXString* catalog, bool* restricted) = 0;

  /// `kUserIsAdministrator` and `kUserIsGuest`.
  virtual HRESULT getUserFlags(uint32_t* flags) = 0;
};

struct IUserContext2 : IUnknown {
  static constexpr IID kIID = "0FE1AE23-F862-42FD-B497-6BB15A29A9D3"_guid;

  /// Lists of permission names.
  virtual HRESULT getAllPermissions(const CXString& catalog, IPack** names) = 0;
  virtual HRESULT getAllServerPermissions(IPack** names) = 0;

  /// The form in which permission packs and the options name the user.
  virtual HRESULT getUniqueUserID(CXString* id) = 0;
  virtual HRESULT countRoles(int32_t* count) = 0;
  virtual HRESULT getIndRoleUniqueID(int32_t index, CXString* id) = 0;
  virtual HRESULT getIndRoleName(int32_t index, CXString* name) = 0;

  /// `categories` is a catalog's categories object, `record` an asset tag.
  virtual HRESULT hasCategoryPermission(const CXString& permission, IUnknown* categories, int32_t categoryID,
                                        bool* granted) = 0;
  virtual HRESULT hasRecordPermission(const CXString& permission, IUnknown* record, bool* granted) = 0;

  virtual HRESULT getSetNames(const CXString& catalog, CPictaraSession* session, FourCC kind, bool ownSets,
                              bool sharedSets, CListOf<CXString>* names) = 0;
  virtual HRESULT isSetAllowedOnServer(FourCC kind, const CXString& setName, bool* allowed) = 0;
  virtual HRESULT isSetAllowed(FourCC kind, const CXString& setName, bool* allowed) = 0;
  virtual HRESULT checkSetOperation(FourCC kind, const CXString& setName, SetOperation operation, bool* allowed) = 0;
};
