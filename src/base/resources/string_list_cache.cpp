// The process's cache of loaded string lists.
#include <map>
#include <memory>
#include <mutex>
#include <tuple>

#include "base/com/orvid_com.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/resource_strings.h"

namespace {

/// Loaded outside the cache's lock, so that reading one list holds up only those who wait for it.
struct CachedList {
  std::once_flag loading;
  std::optional<CResourceStrings> strings;
};

struct Cache {
  std::mutex lock;
  std::map<std::tuple<CXString, CXString, uint8_t>, std::shared_ptr<CachedList>> lists;
};

/// Never destroyed, because the destructors of other static objects may still report errors.
Cache& cache() {
  static Cache* const instance = new Cache;
  return *instance;
}

std::shared_ptr<CachedList> slotFor(const tRsrcFileRec& list, uint8_t language) {
  // Without the component layer nothing can be parsed, and that emptiness must not last.
  if (!comGetFramework()) return std::make_shared<CachedList>();

  const std::scoped_lock guard(cache().lock);
  auto& slot = cache().lists[{list.module, list.listName, language}];
  if (!slot) slot = std::make_shared<CachedList>();
  return slot;
}

}  // namespace

bool rsrcLoadString(const tRsrcFileRec* list, uint8_t language, int32_t id, CXString* text) {
  if (!list) return CResourceStrings(nullptr, language).loadRawString(id, text);
  if (language == kLanguageNone) language = uiuGetModuleDefaultLanguage();

  const auto slot = slotFor(*list, language);
  std::call_once(slot->loading, [&] {
    const ErrorSilencer silent;  // a report could ask for this very list
    slot->strings.emplace(list, language);
  });
  return slot->strings->loadRawString(id, text);
}

bool rsrcInitStringListCache() {
  rsrcDisposeStringListCache();
  return true;
}

void rsrcDisposeStringListCache() {
  const std::scoped_lock guard(cache().lock);
  cache().lists.clear();
}
