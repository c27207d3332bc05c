// Record IDs in memory, in the caller's order. A failed operation leaves the list unchanged.
#pragma once

#include "components/id_list/id_vector.h"
#include "interfaces/values/id_list.h"

class CMemUnsortedIDList final : public IDVector<IUnsortedIDList, "UIDL"_fcc> {
 public:
  HRESULT insertAt(int32_t id, int32_t position) override;
  HRESULT appendIDs(const int32_t* ids, int32_t count) override;
  HRESULT removeAt(int32_t index) override;
  HRESULT moveTo(int32_t from, int32_t to) override;
  HRESULT copyFrom(IUnknown* source) override;
  HRESULT findID(int32_t id, bool* found, int32_t* index) override;

 private:
  bool holds(int32_t index) const { return index >= 0 && index < size(); }
};
