#include <algorithm>
#include <atomic>

#include "base/com/registry.h"

namespace {

class CComponentRegistry final : public IComponentRegistry {
 public:
  HRESULT QueryInterface(const IID&, void**) override { return E_NOINTERFACE; }
  uint32_t AddRef() override { return ++references_; }
  uint32_t Release() override { return --references_; }

  bool StringToGUID(std::string_view text, GUID* id) override {
    const auto parsed = text.starts_with('{') ? GUID::parse(text) : std::nullopt;
    if (parsed) *id = *parsed;
    return parsed.has_value();
  }

  std::string GUIDToString(const GUID& id) override { return id.toString(); }

  HRESULT Register(std::string_view modulePath, const CLSID& id, const char*, const char*,
                   std::span<const GUID> categories) override {
    return toResult(comregRegister(modulePath, id, categories));
  }

  HRESULT Unregister(const CLSID& id, const char*) override { return toResult(comregUnregister(id)); }

  HRESULT GetComponentsOfCategory(const GUID& category, std::span<CLSID> ids, uint32_t* returned,
                                  uint32_t* total) override {
    const std::vector<CLSID> all = comregGetComponentsOfCategory(category);
    const size_t count = std::min(all.size(), ids.size());
    std::copy_n(all.begin(), count, ids.begin());
    if (returned) *returned = static_cast<uint32_t>(count);
    if (total) *total = static_cast<uint32_t>(all.size());
    return S_OK;
  }

 private:
  std::atomic<uint32_t> references_ = 1;
};

}  // namespace

IComponentRegistry* com_getComponentRegistryInterface() {
  static CComponentRegistry instance;
  return &instance;
}
