// The pack component: one pack handle behind all the pack interfaces. Several threads may read one pack, and lock its
// data for it, while none changes it.
#pragma once

#include <atomic>
#include <functional>

#include "base/error/error.h"
#include "base/pack/pack_view.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"

class CPack final : public ComObject<IPack, IPack2, IPack3, IPack4, IPack5, IPackSDK> {
 public:
  CPack() = default;
  explicit CPack(OwnedHandle data) : data_(std::move(data)) {}

  /// A pack with a copy of this binary form; empty when memory runs out.
  static CInterfacePtr<CPack> copyOf(ByteSpan binaryForm);

  // The binary form: pack.cpp
  HRESULT setFromData(FourCC kind, const void* body, int32_t length) override;
  HRESULT initRecord() override;
  HRESULT initList() override;
  HRESULT setData(const void* data, int32_t length) override;
  HRESULT getDataSize(int32_t* length) override;
  HRESULT lockData(void** data) override;
  HRESULT resizeAndLockData(int32_t length, void** data) override;
  HRESULT unlockData() override;
  HRESULT copyData(void* buffer, int32_t* length) override;
  HRESULT copyDataHandle(Handle* copy) override;
  HRESULT countItems(int32_t* count) override;
  HRESULT clone(IPack** copy) override { return cloneAs(copy); }
  HRESULT clone(IPackSDK** copy) override { return cloneAs(copy); }

  // Other forms: pack_conversion.cpp
  HRESULT swapByteOrder(bool toForeign) override;
  HRESULT repair(bool* repaired) override;
  HRESULT toHexString(char* buffer, int32_t capacity) override;
  HRESULT fromHexString(const char* text) override;
  HRESULT getHexLength(int32_t* length) override;
  HRESULT toXMLNode(IDOMDocument* document, IDOMNode** node) override;
  HRESULT fromXMLNode(IDOMNode* node) override;

  // Records: pack_record.cpp
  HRESULT recPutBool(FourCC key, bool value) override;
  HRESULT recPutLong(FourCC key, int32_t value) override;
  HRESULT recPutInt64(FourCC key, int64_t value) override;
  HRESULT recPutDouble(FourCC key, double value) override;
  HRESULT recPutGUID(FourCC key, const GUID& value) override;
  HRESULT recPutString(FourCC key, const CXString& text) override;
  HRESULT recPutIsoString(FourCC key, const uisString255* text) override;
  HRESULT recPutUString(FourCC key, const char16_t* text) override;
  HRESULT recPutBytes(FourCC key, const void* data, int32_t length) override;
  HRESULT recPutLongArray(FourCC key, const int32_t* values, int32_t count) override;
  HRESULT recPutData(FourCC key, FourCC type, const void* data, int32_t length) override;
  HRESULT recPutPack(FourCC key, IPack* pack) override;
  HRESULT recPutPack(FourCC key, IUnknown* pack) override { return recPutPack(key, asPack(pack).get()); }
  HRESULT recHasKey(FourCC key, bool* present) override;
  HRESULT recGetKeyAt(int32_t index, FourCC* key) override;
  HRESULT recGetItemInfo(FourCC key, FourCC* type, int32_t* length) override;
  HRESULT recGetBool(FourCC key, bool* value) override;
  HRESULT recGetLong(FourCC key, int32_t* value) override;
  HRESULT recGetInt64(FourCC key, int64_t* value) override;
  HRESULT recGetDouble(FourCC key, double* value) override;
  HRESULT recGetGUID(FourCC key, GUID* value) override;
  HRESULT recGetString(FourCC key, CXString* text) override;
  HRESULT recGetIsoString(FourCC key, uisString255* text, int32_t capacity) override;
  HRESULT recGetUString(FourCC key, char16_t** text) override;
  HRESULT recGetData(FourCC key, void* buffer, int32_t* length) override;
  HRESULT recGetTypedData(FourCC key, FourCC* type, void* buffer, int32_t* length) override;
  HRESULT recGetLongArray(FourCC key, int32_t* values, int32_t* count) override;
  HRESULT recGetPack(FourCC key, IPack** pack) override { return handOutPack(copyRecordItem(key), pack); }
  HRESULT recGetPack(FourCC key, IPackSDK** pack) override { return handOutPack(copyRecordItem(key), pack); }
  HRESULT recDeleteItem(FourCC key) override;
  HRESULT recEnumerate(PackRecordCallback visitor, void* context) override;
  HRESULT mergeFrom(IPack* other) override;

  // Lists: pack_list.cpp
  HRESULT listInsertData(int32_t index, FourCC type, const void* data, int32_t length) override;
  HRESULT listAppendData(FourCC type, const void* data, int32_t length) override;
  HRESULT listAppendIsoStringList(const uisString255* const* texts, int32_t count) override;
  HRESULT listInsertPack(int32_t index, IPack* pack) override;
  HRESULT listInsertPack(int32_t index, IUnknown* pack) override { return listInsertPack(index, asPack(pack).get()); }
  HRESULT listAppendPack(IPack* pack) override;
  HRESULT listAppendPack(IUnknown* pack) override { return listAppendPack(asPack(pack).get()); }
  HRESULT listGetData(int32_t index, FourCC* type, void* buffer, int32_t* length) override;
  HRESULT listGetPack(int32_t index, IPack** pack) override { return handOutPack(copyListItem(index), pack); }
  HRESULT listGetPack(int32_t index, IPackSDK** pack) override { return handOutPack(copyListItem(index), pack); }
  HRESULT listDeleteItem(int32_t index) override;
  HRESULT listEnumerate(PackListCallback visitor, void* context) override;

 private:
  using NestedStore = std::function<bool(const void* pack, int32_t length)>;

  static CInterfacePtr<IPack> asPack(IUnknown* object) { return queryInterface<IPack>(object); }

  /// No data means that making them has failed.
  template <class Interface>
  static HRESULT handOutPack(OwnedHandle data, Interface** pack) {
    if (!pack) return fail(Error::kBadArgument);
    *pack = data ? makeObject<CPack>(std::move(data)).detach() : nullptr;
    return toResult(*pack != nullptr);
  }

  template <class Interface>
  HRESULT cloneAs(Interface** copy) const {
    return data_ ? handOutPack(OwnedHandle::copyOf(data_.bytes()), copy) : makeObject<CPack>().handOut(copy);
  }

  /// Reports an error when there are none.
  bool requireData() const;
  /// These give a pack without data its first container.
  bool prepareRecord() { return dataToChange() || upkNewRec(data_.out()); }
  bool prepareList() { return dataToChange() || upkNewList(data_.out()); }
  /// For every change of the size: it can't move the data while they are locked. May be null.
  Handle dataToChange();
  /// Also forgets the locks on the old data. False when there are no new ones.
  bool replaceData(OwnedHandle data);
  bool resizeData(int32_t length);

  /// Passes the binary form of `nested`, which may be this pack, to `store`.
  bool storeNested(IPack* nested, const NestedStore& store);
  /// Reports an error when it is missing.
  PackView requireItem(FourCC key) const;
  OwnedHandle copyRecordItem(FourCC key) const;
  OwnedHandle copyListItem(int32_t index) const;

  OwnedHandle data_;
  std::atomic<int32_t> lockCount_ = 0;
};
