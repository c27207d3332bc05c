/*
 * Adds, reads, deletes and enumerates items by their position in a list. Methods that add items
 * call `prepareList` first, which gives a pack without data an empty list; the others fail on such
 * a pack through `requireData`. Nested packs reach the list as bytes that `storeNested` passes to
 * a callback.
 */
#include "base/values/pack_access.h"
#include "components/pack/pack.h"

HRESULT CPack::listInsertData(int32_t index, FourCC type, const void* data, int32_t length) {
  return toResult(prepareList() && upkListInsertPtr(data_, index, type, data, length));
}

HRESULT CPack::listAppendData(FourCC type, const void* data, int32_t length) {
  return toResult(prepareList() && upkListAppendPtr(data_, type, data, length));
}

HRESULT CPack::listAppendIsoStringList(const uisString255* const* texts, int32_t count) {
  return toResult(prepareList() && upkListAppendIsoStringList(data_, texts, count));
}

HRESULT CPack::listInsertPack(int32_t index, IPack* pack) {
  const auto store = [&](const void* nested, int32_t length) {
    // Reads `data_` only when called, by which time `prepareList` has made the handle if there was
    // none.
    return upkListInsertPackPtr(data_, index, nested, length);
  };
  return toResult(prepareList() && storeNested(pack, store));
}

HRESULT CPack::listAppendPack(IPack* pack) {
  const auto store = [&](const void* nested, int32_t length) { return upkListAppendPackPtr(data_, nested, length); };
  return toResult(prepareList() && storeNested(pack, store));
}

HRESULT CPack::listGetData(int32_t index, FourCC* type, void* buffer, int32_t* length) {
  if (!length) return fail(Error::kBadArgument);
  return toResult(requireData() && upkListGetIndPtr(data_, index, type, buffer, length));
}

HRESULT CPack::listDeleteItem(int32_t index) {
  return toResult(requireData() && upkListDeleteItem(dataToChange(), index));
}

HRESULT CPack::listEnumerate(PackListCallback visitor, void* context) {
  if (!requireData()) return E_FAIL;
  // The visitor runs in the middle of the walk, so a change of size that it causes must not move
  // the data.
  const packs::LockedBytes locked(this);
  return toResult(upkListEnumerate(data_.data(), data_.size(), visitor, context));
}

OwnedHandle CPack::copyListItem(int32_t index) const {
  OwnedHandle copy;
  // A handle left empty makes `handOutPack` answer null and failure.
  if (requireData()) upkListGetIndPack(data_, index, copy.out());
  return copy;
}
