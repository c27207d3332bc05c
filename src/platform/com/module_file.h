// A loaded component server and its entry points. A copyable handle: nothing unloads the module but `unloadIfIdle`.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/com/class_factory.h"

namespace platform {

class ModuleFile {
 public:
  /// Nothing when the file cannot be loaded, which is explained on standard error, or is no component server.
  static std::optional<ModuleFile> load(const std::string& path);

  bool registerServer() const;
  CInterfacePtr<IClassFactory> classFactory(const CLSID& id) const;
  /// A module that still has objects stays, since their code must outlive them.
  void unloadIfIdle() const;

 private:
  explicit ModuleFile(void* handle) : handle_(handle) {}

  template <class Function>
  Function* entryPoint(const char* name) const;

  void* handle_;
};

/// The file of the loaded shared object `name`.so.
std::optional<std::string> findLoadedModule(std::string_view name);

}  // namespace platform
