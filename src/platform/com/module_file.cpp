/*
 * Loads component servers through the dynamic linker and looks their entry points up by name at
 * each call. `load` accepts only a module with the registration function, so `registerServer`
 * calls it without a check, while the other entry points may be absent. Copies share one handle,
 * so none may be used after `unloadIfIdle` has closed it.
 */
#include "platform/com/module_file.h"

#include <dlfcn.h>
#include <link.h>

#include <cstdio>

namespace platform {
namespace {

constexpr char kRegisterServer[] = "DllRegisterServer";

}  // namespace

template <class Function>
Function* ModuleFile::entryPoint(const char* name) const {
  return reinterpret_cast<Function*>(dlsym(handle_, name));
}

std::optional<ModuleFile> ModuleFile::load(const std::string& path) {
  const ModuleFile module(dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL));
  if (!module.handle_) {
    std::fprintf(stderr, "Cannot load a module: %s\n", dlerror());
    return std::nullopt;
  }
  if (module.entryPoint<HRESULT()>(kRegisterServer)) return module;
  // No destructor closes the handle, so a refused module is closed here.
  dlclose(module.handle_);
  return std::nullopt;
}

bool ModuleFile::registerServer() const { return SUCCEEDED(entryPoint<HRESULT()>(kRegisterServer)()); }

CInterfacePtr<IClassFactory> ModuleFile::classFactory(const CLSID& id) const {
  const auto getClassObject = entryPoint<HRESULT(const CLSID&, const IID&, void**)>("DllGetClassObject");
  void* factory = nullptr;
  if (!getClassObject || FAILED(getClassObject(id, IClassFactory::kIID, &factory))) return nullptr;
  // The module has already counted this reference for the caller, so a second one would never be
  // released.
  return CInterfacePtr<IClassFactory>::adopt(static_cast<IClassFactory*>(factory));
}

void ModuleFile::unloadIfIdle() const {
  const auto canUnloadNow = entryPoint<HRESULT()>("DllCanUnloadNow");
  // A module that cannot say whether it is idle is closed too.
  if (!canUnloadNow || canUnloadNow() == S_OK) dlclose(handle_);
}

std::optional<std::string> findLoadedModule(std::string_view name) {
  // The leading slash makes the whole file name count: `foo` does not find `libfoo.so`.
  struct Search {
    std::string ending;
    std::optional<std::string> path;
  } search{"/" + std::string(name) + ".so"};

  const auto visit = [](dl_phdr_info* object, size_t, void* context) -> int {
    auto& state = *static_cast<Search*>(context);
    if (std::string_view(object->dlpi_name).ends_with(state.ending)) state.path = object->dlpi_name;
    // Any value but zero ends the iteration, so the first match wins.
    return state.path.has_value();
  };
  dl_iterate_phdr(visit, &search);
  return search.path;
}

}  // namespace platform
