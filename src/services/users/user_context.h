// The user of a session: who that is, and what the user may do. Without a server everything is allowed but writing to
// a read-only catalog, and what only a server knows fails with `ClassesError::kNoUserContext`. Any thread may ask.
//
// A null catalog stands for the server as a whole. A question about a permission that cannot be answered denies it.
#pragma once

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/users/user_context.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"
#include "services/preferences/session_ref.h"

struct IAssetTag;
struct ICatalog;
struct ICategories;

class CUserContext final : public CObjectHeap {
 public:
  using Names = CListOf<CXString>;

  CUserContext() : CObjectHeap("UserContext") {}
  /// `serverUser` is null without a server.
  bool initialize(CPictaraSession* session, bool child, IUserContext* serverUser);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const { return session_.handOut(session); }
  bool getLoginName(CXString* name) const;
  bool getUniqueUserID(CXString* id) const;
  bool isGuest(bool* guest) const;
  bool countRoles(int32_t* count) const;
  bool getIndRoleUniqueID(int32_t index, CXString* id) const;
  bool getIndRoleName(int32_t index, CXString* name) const;

  bool hasPermission(const CXString& permission, ICatalog* catalog = nullptr) const;
  bool hasPermission(const CXString& permission, std::nullptr_t) const { return hasPermission(permission); }
  /// What the server says, even for an administrator or a read-only catalog.
  bool hasPermission(const CXString& permission, const CXString* catalogName) const;
  bool hasPermission(const CXString& permission, IAssetTag* record) const;
  bool hasPermission(const CXString& permission, ICategories* categories, int32_t categoryID) const;
  bool getAllPermissions(ICatalog* catalog, IPack** names) const;
  bool getAllServerPermissions(IPack** names) const;

  bool hasRecordPreselection(bool* restricted, ICatalog* catalog) const;
  bool hasCategoryPreselection(bool* restricted, ICatalog* catalog) const;
  bool countConversions(int32_t* count, ICatalog* catalog) const;
  bool getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameters, ICatalog* catalog) const;

  // ---- The fields of the user's own record
  bool findFieldByName(const CXString& name, GUID* field) const;
  bool getFieldType(const GUID& field, int32_t* type) const;
  bool getFieldName(const GUID& field, uint8_t language, CXString* name) const;
  bool getFieldValue(const GUID& field, uint8_t language, CXString* value) const;
  bool getFieldValue(const GUID& field, int32_t* value) const;
  bool getFieldValue(const GUID& field, uint32_t* value) const;
  bool getFieldValue(const GUID& field, double* value) const;
  bool getFieldValue(const GUID& field, bool* value) const;

  // ---- The named sets that the user may use with a catalog
  bool getSetNames(ICatalog* catalog, CPictaraSession* session, FourCC kind, Names* names) const;
  bool getRecordViewSetNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kRecordView, names);
  }
  bool getCategoryViewSetNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kCategoryView, names);
  }
  bool getAssetHandlingSetNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kAssetHandling, names);
  }
  bool getAssetActionNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kAssetAction, names);
  }
  bool getRecordQueryNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kRecordQuery, names);
  }
  bool getCategoryQueryNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kCategoryQuery, names);
  }
  bool getMetadataTemplateNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kMetadataTemplate, names);
  }
  bool getPrintSetNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kPrint, names);
  }
  bool getPermissionTemplateNames(ICatalog* catalog, CPictaraSession* session, Names* names) const {
    return getSetNames(catalog, session, set_kind::kPermissionTemplate, names);
  }

 private:
  template <class Context, class... Parameters, class... Args>
  bool ask(HRESULT (Context::*question)(Parameters...), const Args&... args) const;
  bool isLocal() const { return serverUser_.peek() == nullptr; }

  SessionRef session_;
  SharedRef<IUserContext> serverUser_;
  CXString loginName_;
  bool isAdministrator_ = false;
};
