/*
 * Finds the file behind a module's name and keeps one record for each name in a map guarded by a
 * mutex. Records are neither changed nor removed, and a map leaves its nodes in place, so the
 * pointers handed out can be used without the lock.
 */
#include "base/resources/module_resources.h"

#include <map>
#include <mutex>

#include "platform/com/module_file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"

namespace {

struct Records {
  std::mutex lock;
  std::map<std::string, tRsrcFileRec, std::less<>> byModule;
};

std::string fileOf(std::string_view module) {
  if (const auto loaded = platform::findLoadedModule(module)) return platform::absolutePath(*loaded);
  // Only its address matters: it lies in this library, and so leads to the library's own path.
  static constexpr char kInThisLibrary = 0;
  return platform::joinPath(platform::parentPath(platform::modulePathOf(&kInThisLibrary)), module);
}

}  // namespace

const tRsrcFileRec* GetModuleRsrcFile(std::string_view module) {
  static Records& records = *new Records;
  std::unique_lock guard(records.lock);
  if (const auto found = records.byModule.find(module); found != records.byModule.end()) return &found->second;

  // Asking the dynamic loader takes its lock, under which another thread may be on its way here.
  guard.unlock();
  tRsrcFileRec record{.module = CXString(fileOf(module))};
  guard.lock();
  // Another thread may have added the same module while the lock was free. `emplace` then keeps
  // that record and drops this one, so both callers get the same pointer.
  return &records.byModule.emplace(module, std::move(record)).first->second;
}

HRESULT GetModuleFileSpec(osFileSpec* file, std::string_view module) {
  if (!file) return E_POINTER;
  *file = GetModuleRsrcFile(module)->module;
  return S_OK;
}
