// The process's cache of loaded string lists.
#include <memory>
#include <mutex>
#include <unordered_map>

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

struct ListKey {
  CXString module;
  CXString name;
  uint8_t language;

  bool operator==(const ListKey&) const = default;
};

struct HashListKey {
  size_t operator()(const ListKey& key) const {
    constexpr size_t kMultiplier = 31;
    const std::hash<CXString> hash;
    return (hash(key.module) * kMultiplier + hash(key.name)) * kMultiplier + key.language;
  }
};

struct Cache {
  std::mutex lock;
  std::unordered_map<ListKey, std::shared_ptr<CachedList>, HashListKey> lists;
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
