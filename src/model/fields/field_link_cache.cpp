#include "model/fields/field_link_cache.h"

#include <map>
#include <mutex>

#include "base/error/error.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/common_fields.h"
#include "platform/com/com_object.h"

namespace {

/// The answers for one layout. It holds the layout, whose address therefore stays a sound key.
class CCatalogFieldMapCache final : public ComObject<INotifyTableLayout, INotifyClosing> {
 public:
  CCatalogFieldMapCache(ITableLayout* layout, ICatalog* catalog)
      : layout_(layout),
        layoutEvents_(queryInterface<IUpdateSource>(layout)),
        catalogEvents_(queryInterface<IUpdateSource>(catalog)) {}

  bool listen() {
    return layoutEvents_ && catalogEvents_ &&
           SUCCEEDED(layoutEvents_->addListener(INotifyTableLayout::kIID, static_cast<INotifyTableLayout*>(this))) &&
           SUCCEEDED(catalogEvents_->addListener(INotifyClosing::kIID, static_cast<INotifyClosing*>(this)));
  }

  HRESULT fieldAdded(int32_t) override { return drop(); }
  HRESULT fieldUpdated(int32_t) override { return drop(); }
  HRESULT fieldDeleted(int32_t) override { return drop(); }
  HRESULT hasClosed() override { return drop(); }
  HRESULT drop();

  /// By catalog field and module. Guarded by the lock of `Caches`.
  std::map<std::pair<GUID, CLSID>, CListOf<GUID>> entries;

 private:
  const CInterfacePtr<ITableLayout> layout_;
  const CInterfacePtr<IUpdateSource> layoutEvents_;
  const CInterfacePtr<IUpdateSource> catalogEvents_;
};

struct Caches {
  std::mutex lock;
  std::map<ITableLayout*, CInterfacePtr<CCatalogFieldMapCache>> byLayout;
};

/// Never destroyed: the modules whose objects it holds may have ended by then.
Caches& caches() {
  static auto* instance = new Caches;
  return *instance;
}

HRESULT CCatalogFieldMapCache::drop() {
  const CInterfacePtr<CCatalogFieldMapCache> alive(this);
  {
    const std::scoped_lock guard(caches().lock);
    const auto found = caches().byLayout.find(layout_);
    if (found != caches().byLayout.end() && found->second == this) caches().byLayout.erase(found);
  }
  const ErrorSilencer silence;
  if (layoutEvents_) layoutEvents_->removeListener(static_cast<INotifyTableLayout*>(this));
  if (catalogEvents_) catalogEvents_->removeListener(static_cast<INotifyClosing*>(this));
  return S_OK;
}

}  // namespace

bool getCachedFieldLinks(CListOf<GUID>& moduleFields, ITableLayout* layout, const GUID& catalogField,
                         const CLSID& module) {
  moduleFields.removeAll();
  const std::scoped_lock guard(caches().lock);
  const auto cache = caches().byLayout.find(layout);
  if (cache == caches().byLayout.end()) return false;
  const auto entry = cache->second->entries.find({catalogField, module});
  if (entry == cache->second->entries.end()) return false;
  moduleFields = entry->second;
  return true;
}

bool cacheFieldLinks(ITableLayout* layout, const GUID& catalogField, ICatalog* catalog, const CLSID& module,
                     const CListOf<GUID>& moduleFields) {
  if (catalogField == record_field_uid::kCategories) return true;

  CInterfacePtr<CCatalogFieldMapCache> newCache;
  {
    const std::scoped_lock guard(caches().lock);
    auto& cache = caches().byLayout[layout];
    if (!cache) cache = newCache = makeObject<CCatalogFieldMapCache>(layout, catalog);
    cache->entries[{catalogField, module}] = moduleFields;
  }
  // A cache that hears of no change would go stale.
  const ErrorSilencer silence;
  if (newCache && !newCache->listen()) newCache->drop();
  return true;
}
