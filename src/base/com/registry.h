// The process's own register of component classes: which module serves a class id, and which classes a category has.
//
// Safe to call from any thread between the first `comregInit` and the last `comregExit`. Components are constructed
// outside the registry's lock. Nothing here reports into the error state. Paths are the bytes of POSIX paths.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "interfaces/com/component_registry.h"
#include "platform/com/interface_ptr.h"

bool comregInit();
/// Drops the cached class factories. The last user also empties the registry and unloads the modules that agree.
void comregExit();

/// Loads a ".so" file and lets it register its classes. True also when the module is known.
bool comregRegisterModule(std::string_view path);
/// Registers the modules of a folder in sorted order, passing over those that fail.
bool comregRegisterModuleFolder(std::string_view folder);
/// Registers "Components" and "ServerModules" beside the base library.
bool comregRegisterModules();

/// The first registration of a class id holds.
bool comregRegister(std::string_view modulePath, const CLSID& id, std::span<const GUID> categories);
bool comregUnregister(const CLSID& id);

/// In the order of registration. The first question for filters or asset stores registers all plug-ins.
std::vector<CLSID> comregGetComponentsOfCategory(const GUID& category);

/// REGDB_E_CLASSNOTREG when the class is unknown or its module does not serve it.
HRESULT comregCreateInstance(const CLSID& id, const IID& iid, void** object);

/// Names the class that `comregSetCurrentClassValue` concerns on this thread; false when it is not registered.
bool comregSetCurrentClass(const CLSID& id);
/// "InprocServer32", "ThreadingModel", "Both" admits the class to free-threaded programs. The rest is ignored.
void comregSetCurrentClassValue(std::string_view key, std::string_view name, std::string_view data);

IComponentRegistry* com_getComponentRegistryInterface();

/// A new component; empty when the class is unknown or lacks the interface.
template <class I>
CInterfacePtr<I> createInstance(const CLSID& id) {
  void* object = nullptr;
  if (FAILED(comregCreateInstance(id, I::kIID, &object))) return nullptr;
  return CInterfacePtr<I>::adopt(static_cast<I*>(object));
}
