#include "engine/indexers/descriptor_decoding.h"

#include <dlfcn.h>

#include <atomic>

#include "base/resources/module_resources.h"

namespace indexers {
namespace {

/// The library lies beside the base library. No search path is consulted.
void* loadLibrary() {
  static std::atomic<void*> library = nullptr;
  osFileSpec base;
  if (!library && SUCCEEDED(GetModuleFileSpec(&base, "Orvid_Lib"))) {
    const std::string path = base.toUtf8();
    library = dlopen((path.substr(0, path.rfind('/') + 1) + kDescriptorLibraryName + ".so").c_str(), RTLD_NOW);
  }
  return library;
}

}  // namespace

void* findDescriptorFunction(std::string_view prefix, std::string_view name) {
  void* library = loadLibrary();
  return library ? dlsym(library, std::string(prefix).append(name).c_str()) : nullptr;
}

}  // namespace indexers
