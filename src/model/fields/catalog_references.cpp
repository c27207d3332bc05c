#include "model/fields/catalog_references.h"

#include "model/fields/field_error.h"
#include "services/permissions/permission_helper.h"

CatalogReferences CatalogReferences::of(IRef* parent, CPictaraSession* session, CCatalog* wrapper) {
  CatalogReferences references;
  references.parent = parent;
  references.session = session;
  references.catalogWrapper = wrapper;
  if (wrapper) references.catalog = wrapper->peekICatalog();
  return references;
}

CatalogReferences CatalogReferences::of(IRef* parent, CPictaraSession* session, CCatalogCollection* collection) {
  CatalogReferences references;
  references.parent = parent;
  references.session = session;
  references.collection = collection;
  if (collection) {
    references.catalog = collection->peekICatalog();
    references.tree = collection->peekICategories();
  }
  return references;
}

bool CatalogReferences::checkAdminPermission() const {
  bool fullAccess = false;
  const bool allowed =
      SUCCEEDED(catalog->getHasFullAccess(&fullAccess)) &&
      (fullAccess || CPermissionHelper::hasPermission(session, catalog, permission::kModifyCatalogSettings));
  return allowed || reportError(FieldError::kMayNotChangeSettings);
}
