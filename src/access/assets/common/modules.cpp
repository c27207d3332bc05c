#include "access/assets/common/modules.h"

#include "base/com/registry.h"
#include "base/error/error.h"
#include "services/options/options_wrapper.h"

bool* tModuleDesc::flagOf(ModuleRole role) {
  switch (role) {
    case ModuleRole::kStore:
      return &isStore;
    case ModuleRole::kProcessor:
      return &isProcessor;
    case ModuleRole::kBridge:
      return &isBridge;
  }
  return nullptr;
}

namespace assets {

ModuleList discoverModules(const GUID& category, IUnknown* host, IOptions* options) {
  const ErrorSilencer silence;
  ModuleList modules;
  for (const CLSID& id : comregGetComponentsOfCategory(category)) {
    const auto module = createInstance<IPlugInModule>(id);
    CInterfacePtr<IOptions> own;
    if (module &&
        COptionsWrapper::createOptionsWrapper(options, id.toString(), OptionsModuleType::kPlugIn, own.out()) &&
        SUCCEEDED(callGuarded([&] { return module->Initialize(host, own); }))) {
      modules.push_back({id, module});
    }
  }
  return modules;
}

HRESULT createLocalModule(const GUID& category, const CLSID& id, IUnknown* host, IOptions* options,
                          IPlugInModule** module) {
  comregGetComponentsOfCategory(category);  // Registers the category's folder.
  const auto created = createInstance<IPlugInModule>(id);
  if (!created || FAILED(created->Initialize(host, options))) return E_FAIL;
  return created.handOut(module);
}

tModuleDesc* findModule(ModuleList& modules, const CLSID& id) {
  const auto found = std::ranges::find(modules, id, &tModuleDesc::id);
  return found == modules.end() ? nullptr : &*found;
}

HRESULT cancelled() {
  reportError(Error::kUserCancel);
  return E_ABORT;
}

}  // namespace assets
