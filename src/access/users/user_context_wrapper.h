// The user context of a logged-on user, in the server and in its clients. Safe to call from any thread.
#pragma once

#include <functional>

#include "access/remote/rights.h"
#include "access/users/user_rights.h"
#include "interfaces/users/user_context.h"
#include "platform/com/com_object.h"

class CPermissions;

class CUserContextWrapper final : public ComObject<IUserContext, IUserContext2, IPresentRights> {
 public:
  /// Answers the user's present rights; never null. Called for every question, with no lock held.
  using Source = std::function<std::shared_ptr<const UserRights>()>;

  CUserContextWrapper() : source_(UserRights::nobody) {}
  /// Of a connection to this server, whose user's rights change while it lasts.
  explicit CUserContextWrapper(Source source) : source_(std::move(source)) {}

  /// From the pack that the server sends. Before anything else, and once.
  bool initialize(IPack* pack);

  HRESULT getLoginName(CXString* name) override;
  HRESULT hasCatalogPermission(const CXString& permission, const CXString& catalog, bool* granted) override;
  HRESULT hasServerPermission(const CXString& permission, bool* granted) override;
  HRESULT getFieldType(const GUID& field, int32_t* type) override;
  HRESULT getFieldBoolValue(const GUID& field, bool* value) override;
  HRESULT getFieldDoubleValue(const GUID& field, double* value) override;
  HRESULT getFieldLongRaw(const GUID& field, int32_t* value) override;
  HRESULT getFieldLongValue(const GUID& field, int32_t* value) override;
  HRESULT getFieldStringValue(const GUID& field, uint8_t language, CXString* value) override;
  HRESULT getFieldName(const GUID& field, uint8_t language, CXString* name) override;
  HRESULT findFieldByName(const CXString& name, GUID* field) override;
  HRESULT countConversions(int32_t* count, const CXString* catalog) override;
  HRESULT getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameters,
                           const CXString* catalog) override;
  HRESULT hasRecordPreselection(const CXString* catalog, bool* restricted) override;
  HRESULT hasCategoryPreselection(const CXString* catalog, bool* restricted) override;
  HRESULT getUserFlags(uint32_t* flags) override;

  HRESULT getAllPermissions(const CXString& catalog, IPack** names) override;
  HRESULT getAllServerPermissions(IPack** names) override;
  HRESULT getUniqueUserID(CXString* id) override;
  HRESULT countRoles(int32_t* count) override;
  HRESULT getIndRoleUniqueID(int32_t index, CXString* id) override;
  HRESULT getIndRoleName(int32_t index, CXString* name) override;
  HRESULT hasCategoryPermission(const CXString& permission, IUnknown* categories, int32_t categoryID,
                                bool* granted) override;
  HRESULT hasRecordPermission(const CXString& permission, IUnknown* record, bool* granted) override;
  HRESULT getSetNames(const CXString& catalog, CPictaraSession* session, FourCC kind, bool ownSets, bool sharedSets,
                      CListOf<CXString>* names) override;
  HRESULT isSetAllowedOnServer(FourCC kind, const CXString& setName, bool* allowed) override;
  HRESULT isSetAllowed(FourCC kind, const CXString& setName, bool* allowed) override;
  HRESULT checkSetOperation(FourCC kind, const CXString& setName, SetOperation operation, bool* allowed) override;

  std::shared_ptr<const UserRights> presentRights() override { return source_(); }

 private:
  std::shared_ptr<const UserRights> rights() const { return source_(); }
  /// By the catalog, or by what the object itself says.
  HRESULT hasPermissionFor(const CXString& permission, const std::optional<CXString>& catalog,
                           const std::function<HRESULT(CPermissions*)>& readOwn, bool* granted);

  Source source_;
};
