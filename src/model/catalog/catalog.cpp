// A catalog's life, its checks, and the objects that hang off it.
#include "model/catalog/catalog.h"

#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/users/permission_names.h"
#include "model/fields/layout.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/pack/orvid_package.h"
#include "services/permissions/permission_helper.h"
#include "services/sinks/catalog_sinks.h"
#include "services/users/groups.h"
#include "services/users/user_permissions.h"

namespace {

bool readCatalogID(ICatalog* catalog, int32_t* id) {
  CInterfacePtr<IDatabase> database;
  if (FAILED(catalog->getDatabase(database.out()))) return false;
  if (const auto remote = database.as<IRemoteDatabase>()) return SUCCEEDED(remote->getDatabaseID(id));
  if (const auto direct = database.as<IDirectDatabase>()) return SUCCEEDED(direct->getSerial(id));
  return fail(ClassesError::kDoesNotApply);
}

}  // namespace

bool CCatalog::createCatalog(IRef* parent, CPictaraSession* session, ICatalog* catalog, bool owner, CCatalog** result) {
  *result = nullptr;
  auto created = makeObject<CCatalog>();
  return created->initialize(parent, session, catalog, owner) && giveRef(std::move(created), result);
}

CCatalog::CCatalog() : CObjectHeap("Catalog") {}

CCatalog::~CCatalog() { reset(); }

bool CCatalog::initialize(IRef* parent, CPictaraSession* session, ICatalog* catalog, bool owner) {
  if (!catalog || catalog_) return fail(ClassesError::kDoesNotApply);
  session_.set(session);
  parent_.set(parent);
  catalog_ = catalog;
  serial_.bind(catalog);
  owner_ = owner;
  open_ = true;
  if (!readCatalogID(catalog, &id_)) return false;

  const auto listener = makeObject<CNotifyClosing>(Delivery::kDirect, self_.context(), [](void* context) {
    if (const auto self = WeakSelf<CCatalog>::from(context)) self->open_ = false;
  });
  if (FAILED(listener->registerTo(catalog))) return false;
  closingListener_.set(listener);
  return true;
}

void CCatalog::reset() {
  if (const auto listener = closingListener_.take()) listener->unregister();
  const bool owner = owner_.exchange(false);
  if (open_.exchange(false) && owner) catalog_->close();
  const auto session = session_.take();
  if (session && owner && !usedInSuperCollection_) session->reset();
  parent_.take();
}

CUserContext* CCatalog::peekUserContext() const {
  const auto session = session_.get();
  return session ? session->peekUserContext() : nullptr;
}

bool CCatalog::getPictaraSession(CPictaraSession** session) const {
  return checkConsistency() && giveRef(session_.get(), session);
}

bool CCatalog::getParent(IRef** parent) const {
  giveRef(parent_.get(), parent);
  return true;
}

bool CCatalog::getID(int32_t* id) const {
  *id = id_;
  return true;
}

uint32_t CCatalog::hashCode() const { return identityHash(open_ ? serial_.value() : 0); }

bool CCatalog::equals(const CCatalog* other) const { return other && other->peekICatalog() == peekICatalog(); }

bool CCatalog::checkConsistency(Access access) const {
  if (!open_) return fail(ClassesError::kNotOpen);
  if (access == Access::kOpen) return true;
  if (access == Access::kView) return checkPermission(permission::kViewCatalogSettings);

  bool administrator = false;
  if (FAILED(catalog_->getHasFullAccess(&administrator)) || !(administrator || getCanModifyPrefs())) {
    return fail(ClassesError::kMayNotChangeSettings);
  }
  return access == Access::kModify || checkPermission(permission::kModifyCentralAssetLocation);
}

bool CCatalog::checkPermission(const CXString& permission) const {
  const auto session = session_.get();
  if (!session) return fail(ClassesError::kNotOpen);
  return CPermissionHelper::checkPermission(session, catalog_, permission);
}

bool CCatalog::getCanModifyPrefs() const {
  const auto session = session_.get();
  return session && CPermissionHelper::hasPermission(session, catalog_, permission::kModifyCatalogSettings);
}

CInterfacePtr<IDatabase> CCatalog::database(Access access) const {
  CInterfacePtr<IDatabase> database;
  return checkConsistency(access) && SUCCEEDED(catalog_->getDatabase(database.out())) ? database : nullptr;
}

CInterfacePtr<ICatalogProperties> CCatalog::properties(Access access) const {
  CInterfacePtr<ICatalogProperties> properties;
  return checkConsistency(access) && SUCCEEDED(catalog_->getPropertiesObject(properties.out())) ? properties : nullptr;
}

bool CCatalog::getLayout(LayoutKind kind, CLayout** layout) {
  *layout = nullptr;
  auto created = makeObject<CLayout>();
  return checkConsistency() && created->initialize(this, session_.get(), this, kind) &&
         giveRef(std::move(created), layout);
}

bool CCatalog::getRecordLayout(CLayout** layout) { return getLayout(LayoutKind::kRecords, layout); }

bool CCatalog::getCategoryLayout(CLayout** layout) { return getLayout(LayoutKind::kCategories, layout); }

bool CCatalog::getGroups(CGroups** groups) {
  *groups = nullptr;
  auto created = makeObject<CGroups>();
  return checkConsistency(Access::kView) && created->initialize(session_.get(), this) &&
         giveRef(std::move(created), groups);
}

bool CCatalog::getUserPermissions(CUserPermissions** permissions) {
  *permissions = nullptr;
  auto created = makeObject<CUserPermissions>();
  return checkConsistency(Access::kModify) && created->initialize(session_.get(), this) &&
         giveRef(std::move(created), permissions);
}

bool CCatalog::getCatalogReference(COrvidPackage** reference) {
  *reference = nullptr;
  const auto persistence = database(Access::kOpen).as<IPersistence>();
  CInterfacePtr<IPack> location;
  auto created = makeObject<COrvidPackage>();
  return persistence && SUCCEEDED(persistence->saveLocation(location.out())) && created->initializeFromPack(location) &&
         giveRef(std::move(created), reference);
}
