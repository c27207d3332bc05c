#include "access/database/installed_selectors.h"

#include <algorithm>

#include "access/database/database_error.h"
#include "base/com/registry.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"

namespace {

using Engines = std::vector<InstalledEngine>;

/// Empty on failure. All engines are given the first one's default layout.
Engines loadSelectors() {
  Engines engines;
  CInterfacePtr<IDatabasePrivate> layout;
  for (const CLSID& id : comregGetComponentsOfCategory(CATID_DatabaseEngine)) {
    const auto selector = createInstance<IDBSelector>(id);
    if (!selector) continue;
    CXString name;
    if (FAILED(selector->getSelectorName(&name)) ||
        FAILED(layout ? selector->setDefaultLayout(layout) : selector->getDefaultLayout(layout.out()))) {
      return {};
    }
    std::erase_if(engines, [&](const auto& engine) { return engine.name.equals(name, kCompareIgnoreCase); });
    engines.push_back({id, name});
  }
  if (engines.empty()) reportError(DatabaseError::kNoEngine);
  std::ranges::sort(engines, [](auto& a, auto& b) { return a.name.compareTo(b.name, kCompareIgnoreCase) < 0; });
  return engines;
}

CInterfacePtr<IDBCmdsSilentSpecific> createSelector(const CLSID& engine, CLSID* id) {
  auto selector = createInstance<IDBCmdsSilentSpecific>(engine);
  if (!selector) reportError(DatabaseError::kComponentNotCreated);
  if (id) *id = engine;
  return selector;
}

}  // namespace

const Engines* CInstalledSelectors::engines() {
  const ErrorKeeper keep;
  const std::scoped_lock guard(lock_);
  if (engines_.empty()) engines_ = loadSelectors();
  return engines_.empty() ? nullptr : &engines_;
}

bool CInstalledSelectors::getNameByCLSID(const CLSID& id, CXString* name) {
  const Engines* all = engines();
  if (!all) return false;
  const auto found = std::ranges::find(*all, id, &InstalledEngine::id);
  if (found == all->end()) return fail(DatabaseError::kEngineNotInstalled);
  *name = found->name;
  return true;
}

CInterfacePtr<IDBCommands> CInstalledSelectors::getDBCommandsByCLSID(const CLSID& id) {
  CXString name;
  const auto selector = getNameByCLSID(id, &name) ? createSelector(id, nullptr) : nullptr;
  auto commands = selector.as<IDBCommands>();
  if (selector && !commands) reportError(DatabaseError::kMissingInterface);
  return commands;
}

CInterfacePtr<IDBCmdsSilentSpecific> CInstalledSelectors::createSelectorByName(const CXString& name, CLSID* id) {
  const Engines* all = engines();
  if (!all) return nullptr;
  for (const InstalledEngine& engine : *all) {
    if (engine.name.equals(name, kCompareIgnoreCase)) return createSelector(engine.id, id);
  }
  reportError(DatabaseError::kNoEngineOfThatName, name);
  return nullptr;
}

CInterfacePtr<IDBCmdsSilentSpecific> CInstalledSelectors::createDefaultSelector(CLSID* id) {
  const Engines* all = engines();
  if (!all) return nullptr;
  const bool hasBuiltIn = std::ranges::count(*all, CLSID_DBSelector, &InstalledEngine::id) > 0;
  return createSelector(hasBuiltIn ? CLSID_DBSelector : all->front().id, id);
}
