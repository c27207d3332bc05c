/*
 * Presents the asset store modules and the filters of one handling set as a single list, stores
 * first. An index is split between the two managers by the number of stores, while an ID is
 * searched for in one and then the other. Either way `wrapModule` fetches the plug-in and makes a
 * new `CNativeModule` around it.
 */
#include "cataloging/modules/native_modules.h"

#include "cataloging/assets/asset_error.h"
#include "cataloging/modules/native_module.h"
#include "model/record/new_object.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"

namespace {

// A template because both managers offer the same calls.
template <class Manager>
bool wrapModule(CPictaraSession* session, Manager* manager, int32_t index, CNativeModule** result) {
  CLSID id{};
  CInterfacePtr<IPlugInModule> module;
  return SUCCEEDED(manager->GetModuleClassID(index, &id)) && SUCCEEDED(manager->GetModule(id, module.out())) &&
         newInitialized(result, session, module, id);
}

template <class Manager>
std::optional<int32_t> indexOf(Manager* manager, const CLSID& id) {
  int32_t count = 0;
  manager->GetModuleCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    CLSID candidate{};
    // An entry whose ID cannot be read is skipped and does not end the search.
    if (SUCCEEDED(manager->GetModuleClassID(index, &candidate)) && candidate == id) return index;
  }
  return std::nullopt;
}

}  // namespace

bool CNativeModules::countNativeModules(int32_t* count) const {
  int32_t filterCount = 0;
  // On failure `count` may already hold the number of stores alone.
  if (!stores() || !filters() || FAILED(stores()->GetModuleCount(count)) ||
      FAILED(filters()->GetModuleCount(&filterCount))) {
    return false;
  }
  *count += filterCount;
  return true;
}

bool CNativeModules::getNativeModule(int32_t index, CNativeModule** module) const {
  int32_t count = 0;
  int32_t storeCount = 0;
  if (!countNativeModules(&count) || FAILED(stores()->GetModuleCount(&storeCount))) return false;
  if (index < 0 || index >= count) return fail(AssetError::kBadIndex);
  // With 5 stores and 3 filters, index 6 becomes filter 1.
  return index < storeCount ? wrapModule(session_, stores(), index, module)
                            : wrapModule(session_, filters(), index - storeCount, module);
}

bool CNativeModules::getNativeModule(const CLSID& id, CNativeModule** module) const {
  if (!stores() || !filters()) return false;
  // An ID known to both managers gives the store's module.
  if (const auto index = indexOf(stores(), id)) return wrapModule(session_, stores(), *index, module);
  if (const auto index = indexOf(filters(), id)) return wrapModule(session_, filters(), *index, module);
  return fail(AssetError::kModuleNotFound, id.toString());
}
