// Record IDs in an order of the user's choice, as an array in a logical file, in this machine's byte order.
// Safe to call from any thread.
#pragma once

#include "engine/storage/index/file_id_list.h"

class CUnsortedFileIDList final : public ListFileObject<IUnsortedIDList> {
 public:
  HRESULT markForDeletion() override;

  HRESULT getCount(int32_t* count) override;
  HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override;
  HRESULT insertAt(int32_t id, int32_t position) override;
  HRESULT appendIDs(const int32_t* ids, int32_t count) override;
  HRESULT removeAt(int32_t index) override;
  HRESULT moveTo(int32_t from, int32_t to) override;
  HRESULT clear() override { return emptyFile(); }
  HRESULT copyFrom(IUnknown* source) override;
  HRESULT findID(int32_t id, bool* found, int32_t* index) override;

 private:
  void onEmpty() override { setCount(0); }
  void onOpen() override;
  void setCount(int32_t count);
  void read(int32_t start, std::span<int32_t> ids) const;
  void write(int32_t start, std::span<const int32_t> ids) const;
  /// Moves the IDs from `start` to before `end` by one place, up or down.
  void shift(int32_t start, int32_t end, int32_t places) const;
  template <typename List>
  void replaceBy(List* source);

  int32_t count_ = 0;
  bool deleteOnRelease_ = false;
};
