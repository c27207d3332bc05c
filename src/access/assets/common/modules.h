// The plug-in modules that the two managers keep, and how they are called.
#pragma once

#include <vector>

#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/interface_ptr.h"

/// The filter manager does not use the roles.
struct tModuleDesc {
  CLSID id;
  CInterfacePtr<IPlugInModule> module;
  bool isStore = false;
  bool isProcessor = false;
  bool isBridge = false;

  /// Null for a number that is no role.
  bool* flagOf(ModuleRole role);
};

namespace assets {

using ModuleList = std::vector<tModuleDesc>;

/// Every module of the category that can be created and initialised, in the registry's order.
ModuleList discoverModules(const GUID& category, IUnknown* host, IOptions* options);

/// A new module for a proxy, whose server's modules never cross the network.
HRESULT createLocalModule(const GUID& category, const CLSID& id, IUnknown* host, IOptions* options,
                          IPlugInModule** module);

tModuleDesc* findModule(ModuleList& modules, const CLSID& id);

/// A module that throws costs only this call.
template <class Call>
HRESULT callGuarded(Call call) {
  try {
    return call();
  } catch (...) {
    return E_FAIL;
  }
}

/// Records the user's cancel.
HRESULT cancelled();

}  // namespace assets
