// The indexes of integer, 64-bit and real values. The container's version decides how one is stored, so each pair of
// class names below is one class.
#pragma once

#include "engine/storage/index/index_base.h"

// Interface supplies the Entry type and the calls to override, and Value is the number that starts
// each key. The searching and reading that do not depend on the type come from the base class.
template <typename Interface, typename Value>
class NumberIndex final : public IndexObject<Interface> {
 public:
  using Entry = typename Interface::Entry;

  HRESULT findFirst(Value key, int32_t* position, bool* exact = nullptr) override;
  HRESULT findLast(Value key, int32_t* position, bool* exact = nullptr) override;
  HRESULT findEntry(Value key, int32_t recordID, int32_t* position, bool* found) override;
  HRESULT readKeys(int32_t position, int32_t* count, Value* keys) override;
  // Like readKeys(), but takes the record ID out of the same key too.
  HRESULT readEntries(int32_t position, int32_t* count, Entry* entries) override;
  HRESULT addValue(Value key, int32_t recordID, int32_t* position = nullptr) override;
  HRESULT removeValue(Value key, int32_t recordID, int32_t* position = nullptr) override;
  HRESULT addEntries(std::span<const Entry> entries) override;
  // Hands out the IDs it removes through `removed`, which may be null.
  HRESULT removeKey(Value key, IIDList* removed) override;
  HRESULT addForAll(IIDList* ids, Value key) override;
  HRESULT removeForAll(IIDList* ids, Value key) override;

 private:
  // Every change of a single entry must build its key here, or it would not match the stored one.
  static storage::Key keyOf(Value value, int32_t recordID);
  // Asked by onEmpty() and onOpen(), which have to agree.
  bool isFlat() const;
  // Shared by removeKey() and removeForAll(). All IDs go within one change.
  HRESULT removeAll(Value key, std::span<const int32_t> ids);
  void onEmpty() override;
  void onOpen() override;
  void adoptOrderOf(CIndexBase& source) override;
};

using CIntegerIndex = NumberIndex<IIntegerIndex, int32_t>;
using CBTreeIntegerIndex = CIntegerIndex;
using CLongIntegerIndex = NumberIndex<ILongIntegerIndex, int64_t>;
using CBTreeLongIntegerIndex = CLongIntegerIndex;
using CRealIndex = NumberIndex<IRealIndex, double>;

// Keeps other sources from instantiating these again.
extern template class NumberIndex<IIntegerIndex, int32_t>;
extern template class NumberIndex<ILongIntegerIndex, int64_t>;
extern template class NumberIndex<IRealIndex, double>;
