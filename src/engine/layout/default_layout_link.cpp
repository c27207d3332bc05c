#include "engine/layout/default_layout_link.h"

#include "engine/catalog/catalog_error.h"
#include "engine/layout/default_layout.h"

namespace {

struct SharedLayout {
  std::mutex lock;
  int32_t users = 0;
  CInterfacePtr<IDatabasePrivate> layout;
};

/// Never destroyed: catalogs may be released while other statics are being taken down.
SharedLayout& shared() {
  static auto& instance = *new SharedLayout;
  return instance;
}

}  // namespace

CDefaultLayoutLink::CDefaultLayoutLink() {
  const std::scoped_lock guard(shared().lock);
  ++shared().users;
}

// The layout may be a catalog, and so a link itself: it is released outside the lock.
CDefaultLayoutLink::~CDefaultLayoutLink() {
  CInterfacePtr<IDatabasePrivate> released;
  const std::scoped_lock guard(shared().lock);
  if (--shared().users == 0) released = std::move(shared().layout);
}

bool setDefaultLayout(IDatabasePrivate* layout) {
  CInterfacePtr<IDatabasePrivate> released;
  const std::scoped_lock guard(shared().lock);
  released = std::exchange(shared().layout, layout);
  return true;
}

bool getDefaultLayout(IDatabasePrivate** layout) {
  const std::scoped_lock guard(shared().lock);
  if (!shared().layout) shared().layout = makeObject<CDefaultLayout>();
  return SUCCEEDED(shared().layout.handOut(layout));
}

bool getDefaultLayoutSetup(IDefaultLayoutSetup** setup) {
  CInterfacePtr<IDatabasePrivate> layout;
  return getDefaultLayout(layout.out()) &&
         (SUCCEEDED(layout.as<IDefaultLayoutSetup>().handOut(setup)) || reportError(CatalogError::kMissingInterface));
}

bool resetDefaultLayout() {
  CInterfacePtr<IDefaultLayoutSetup> setup;
  return getDefaultLayoutSetup(setup.out()) && SUCCEEDED(setup->resetToBuiltIn());
}

bool saveDefaultLayoutFrom(IDatabasePrivate* catalog) {
  CInterfacePtr<IDefaultLayoutSetup> setup;
  return getDefaultLayoutSetup(setup.out()) && SUCCEEDED(setup->saveLayoutOf(catalog));
}

bool isDefaultLayoutUserDefined(bool* userDefined) {
  CInterfacePtr<IDefaultLayoutSetup> setup;
  return getDefaultLayoutSetup(setup.out()) && SUCCEEDED(setup->isUserDefined(userDefined));
}
