#include "base/com/registry.h"

#include <algorithm>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

#include "base/product/product_info.h"
#include "platform/com/module_file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"

namespace {

using platform::ModuleFile;

constexpr std::string_view kModuleExtension = ".so";

struct ClassRecord {
  std::string modulePath;
  std::vector<GUID> categories;
  bool usableOnAnyThread = false;
  CInterfacePtr<IClassFactory> factory;
};

struct ModuleRecord {
  std::string path;
  ModuleFile file;
};

/// The plug-ins are loaded only when one of their categories is asked for, and then all of them: one plug-in may hold
/// classes of both.
constexpr GUID kPlugInCategories[] = {CATID_AssetStore, CATID_Filter};
constexpr const char* kPlugInFolders[] = {"AssetStores", "Filters"};

struct Registry {
  /// Held while modules are loaded and register, which may call back. Taken before `classesLock`.
  std::recursive_mutex modulesLock;
  std::vector<ModuleRecord> modules;
  bool havePlugIns = false;

  /// Never held while a module's code runs, except for counting references.
  std::shared_mutex classesLock;
  int users = 0;
  std::unordered_map<CLSID, ClassRecord> classes;
  std::vector<CLSID> order;

  ClassRecord* find(const CLSID& id) {
    const auto found = classes.find(id);
    return found == classes.end() ? nullptr : &found->second;
  }
};

/// Never destroyed, because the destructors of other static objects may still use components.
Registry& registry() {
  static Registry* const instance = new Registry;
  return *instance;
}

thread_local CLSID currentClass;

std::string besideLibrary(std::string_view name) {
  return platform::joinPath(platform::parentPath(platform::modulePathOf(&kModuleExtension)), name);
}

std::optional<ModuleFile> findModule(const std::string& path) {
  const auto& modules = registry().modules;
  const auto found = std::ranges::find(modules, path, &ModuleRecord::path);
  return found == modules.end() ? std::nullopt : std::optional(found->file);
}

std::optional<ModuleFile> loadModule(const std::string& path) {
  const auto file = ModuleFile::load(path);
  if (file) registry().modules.push_back({path, *file});
  return file;
}

CInterfacePtr<IClassFactory> loadFactory(const CLSID& id, const std::string& modulePath) {
  const std::scoped_lock loading(registry().modulesLock);
  auto file = findModule(modulePath);
  if (!file) file = loadModule(modulePath);
  if (!file) return nullptr;

  auto factory = file->classFactory(id);
  const std::scoped_lock guard(registry().classesLock);
  if (ClassRecord* record = registry().find(id)) record->factory = factory;
  return factory;
}

bool isFreeThreaded() { return productInfo().freeThreaded; }

CInterfacePtr<IClassFactory> factoryOf(const CLSID& id) {
  std::shared_lock guard(registry().classesLock);
  const ClassRecord* record = registry().find(id);
  if (!record || (!record->usableOnAnyThread && isFreeThreaded())) return nullptr;
  if (record->factory) return record->factory;

  const std::string modulePath = record->modulePath;
  guard.unlock();
  return loadFactory(id, modulePath);
}

void registerPlugIns() {
  const std::scoped_lock loading(registry().modulesLock);
  if (std::exchange(registry().havePlugIns, true)) return;
  for (const char* folder : kPlugInFolders) comregRegisterModuleFolder(besideLibrary(folder));
}

/// Counts one user less, and answers whether it was the last.
bool leaveClassTable() {
  Registry& self = registry();
  std::vector<CInterfacePtr<IClassFactory>> releasedOutsideTheLock;
  const std::scoped_lock guard(self.classesLock);
  for (auto& [id, record] : self.classes) releasedOutsideTheLock.push_back(std::move(record.factory));
  if (self.users == 0 || --self.users > 0) return false;
  self.classes.clear();
  self.order.clear();
  return true;
}

}  // namespace

bool comregInit() {
  const std::scoped_lock guard(registry().classesLock);
  ++registry().users;
  return true;
}

void comregExit() {
  const std::scoped_lock loading(registry().modulesLock);
  if (!leaveClassTable()) return;
  registry().havePlugIns = false;
  const auto modules = std::exchange(registry().modules, {});
  for (auto module = modules.rbegin(); module != modules.rend(); ++module) module->file.unloadIfIdle();
}

bool comregRegisterModule(std::string_view path) {
  const std::string fullPath = platform::absolutePath(path);
  if (!fullPath.ends_with(kModuleExtension) || !platform::exists(fullPath)) return false;

  const std::scoped_lock loading(registry().modulesLock);
  if (findModule(fullPath)) return true;
  const auto file = loadModule(fullPath);
  return file && file->registerServer();
}

bool comregRegisterModuleFolder(std::string_view folder) {
  if (const auto names = platform::listFolder(std::string(folder))) {
    for (const std::string& name : *names) comregRegisterModule(platform::joinPath(folder, name));
  }
  return true;
}

bool comregRegisterModules() {
  for (const char* folder : {"Components", "ServerModules"}) comregRegisterModuleFolder(besideLibrary(folder));
  return true;
}

bool comregRegister(std::string_view modulePath, const CLSID& id, std::span<const GUID> categories) {
  Registry& self = registry();
  const std::scoped_lock guard(self.classesLock);
  if (self.users == 0) return false;
  ClassRecord record{std::string(modulePath), {categories.begin(), categories.end()}};
  if (self.classes.try_emplace(id, std::move(record)).second) self.order.push_back(id);
  return true;
}

bool comregUnregister(const CLSID& id) {
  std::unique_lock guard(registry().classesLock);
  const auto removed = registry().classes.extract(id);
  std::erase(registry().order, id);
  guard.unlock();
  return !removed.empty();
}

std::vector<CLSID> comregGetComponentsOfCategory(const GUID& category) {
  if (std::ranges::count(kPlugInCategories, category) > 0) registerPlugIns();

  std::vector<CLSID> ids;
  const std::shared_lock guard(registry().classesLock);
  for (const CLSID& id : registry().order) {
    if (std::ranges::count(registry().find(id)->categories, category) > 0) ids.push_back(id);
  }
  return ids;
}

HRESULT comregCreateInstance(const CLSID& id, const IID& iid, void** object) {
  const auto factory = factoryOf(id);
  return factory ? factory->CreateInstance(iid, object) : REGDB_E_CLASSNOTREG;
}

bool comregSetCurrentClass(const CLSID& id) {
  currentClass = id;
  const std::shared_lock guard(registry().classesLock);
  return registry().find(id) != nullptr;
}

void comregSetCurrentClassValue(std::string_view key, std::string_view name, std::string_view data) {
  if (key != "InprocServer32" || name != "ThreadingModel" || data != "Both") return;
  const std::scoped_lock guard(registry().classesLock);
  if (ClassRecord* record = registry().find(currentClass)) record->usableOnAnyThread = true;
}
