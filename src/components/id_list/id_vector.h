// What the two ID lists in memory share: the IDs, the reading of ranges, and the pack form under the key `kPackKey`.
#pragma once

#include <algorithm>
#include <new>
#include <vector>

#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "components/pack/pack.h"
#include "interfaces/values/object_pack.h"

template <class Interface, FourCC kPackKey>
class IDVector : public ComObject<Interface, IObjectPack> {
 public:
  HRESULT getCount(int32_t* count) override {
    *count = size();
    return S_OK;
  }

  HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override {
    if (copied) *copied = 0;
    if (start < 0 || maximum < 0) return fail(ComponentError::kBadIndex);
    if (start >= size()) return S_OK;

    const int32_t count = std::min(maximum, size() - start);
    std::copy_n(ids_.begin() + start, count, ids);
    if (copied) *copied = count;
    return S_OK;
  }

  HRESULT clear() override {
    ids_ = std::vector<int32_t>();
    return S_OK;
  }

  HRESULT saveToPack(IPack** pack) override {
    *pack = nullptr;
    auto saved = makeObject<CPack>();
    if (FAILED(saved->initRecord())) return E_FAIL;
    if (!ids_.empty() && !packs::put(saved, kPackKey, ids_)) return E_FAIL;
    return saved.handOut(pack);
  }

  HRESULT loadFromPack(IPack* pack) override {
    clear();
    if (!pack) return fail(Error::kBadArgument);
    bool present = false;
    if (FAILED(pack->recHasKey(kPackKey, &present))) return E_FAIL;
    return toResult(!present || packs::read(pack, kPackKey, &ids_));
  }

 protected:
  int32_t size() const { return static_cast<int32_t>(ids_.size()); }

  /// Runs a change that may need much memory, and turns a lack of it into an error.
  template <class Change>
  static HRESULT allocating(Change change) {
    try {
      return change();
    } catch (const std::bad_alloc&) {
      return fail(Error::kOutOfMemory);
    }
  }

  HRESULT insert(int32_t position, std::span<const int32_t> ids) {
    return allocating([&] {
      ids_.insert(ids_.begin() + position, ids.begin(), ids.end());
      return S_OK;
    });
  }

  std::vector<int32_t> ids_;
};
