#include "services/users/catalog_bound.h"

#include "interfaces/database/database.h"
#include "model/catalog/catalog.h"
#include "operations/catalogs/database_groups.h"

CatalogBound::CatalogBound(const char* className) : CObjectHeap(className) {}

CatalogBound::~CatalogBound() = default;

bool CatalogBound::initialize(CPictaraSession* session, CCatalog* catalog) {
  ICatalog* const open = catalog ? catalog->peekICatalog() : nullptr;
  if (!open) return fail(ClassesError::kNotOpen);
  session_.reset(session);
  owner_ = catalog;
  catalog_.set(open);
  const auto onClosed = [](void* context) {
    if (const auto self = WeakSelf<CatalogBound>::from(context)) self->catalog_.take();
  };
  return closing_.listenTo(open, Delivery::kDirect, self_.context(), +onClosed);
}

void CatalogBound::reset() {
  closing_.reset();
  catalog_.take();
  owner_.release();
  session_.reset();
}

CInterfacePtr<ICatalog> CatalogBound::catalog() const {
  auto open = catalog_.get();
  if (!open) fail(ClassesError::kNotOpen);
  return open;
}

CInterfacePtr<IDatabase> CatalogBound::database() const {
  CInterfacePtr<IDatabase> result;
  if (const auto open = catalog()) open->getDatabase(result.out());
  return result;
}

CInterfacePtr<IPack> CatalogBound::readGroups() const {
  const auto open = database();
  CInterfacePtr<IPack> groups;
  return open && duGetDatabaseGroups(open, groups.out()) ? groups : nullptr;
}

bool CatalogBound::storeGroups(IPack* groups) const {
  const auto open = database();
  return open && duSetDatabaseGroups(open, groups);
}

CInterfacePtr<IPack> CatalogBound::readUsers() const {
  const auto open = catalog();
  CInterfacePtr<IPack> users;
  return open && SUCCEEDED(open->getUserPermissions(users.out())) ? users : nullptr;
}

bool CatalogBound::storeUsers(IPack* users) const {
  const auto open = catalog();
  return open && SUCCEEDED(open->setUserPermissions(users));
}
