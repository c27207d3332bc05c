// One node of an in-process pack (see ref_pack.h). Each has its own lock; walks lock a parent before its children.
//
// A node starts with only its binary form, and splits it into items when one is first needed. From then on the form is
// a cache, which holds while no node at or below this one has changed since it was made.
#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "base/pack/pack_view.h"
#include "platform/com/com_object.h"
#include "services/pack/ref_pack.h"

/// An in-process copy of any pack, not yet split; empty for a null one.
CInterfacePtr<CRefPack> rpkNewFromPack(IPack* source);

class CRefPack final : public ComObject<IPack, IPack2, IPack3, IPack4, IPack5, IRefPack, IPackSDK> {
 public:
  /// Empty bytes give a pack that has no kind yet.
  explicit CRefPack(ByteSpan binaryForm = {});
  ~CRefPack() override { removeAllItems(); }

  // The tree: ref_pack_tree.cpp
  HRESULT getRefPack(CRefPack** pack) override;
  HRESULT getKind(FourCC* kind) override;
  HRESULT isModified(bool* modified) override;
  HRESULT setModified(bool modified) override;

  // The binary form: ref_pack_form.cpp
  HRESULT setFromData(FourCC kind, const void* body, int32_t length) override;
  HRESULT initRecord() override;
  HRESULT initList() override;
  HRESULT setData(const void* data, int32_t length) override;
  HRESULT getDataSize(int32_t* length) override;
  HRESULT lockData(void** data) override;
  HRESULT unlockData() override;
  HRESULT copyData(void* buffer, int32_t* length) override;
  HRESULT copyDataHandle(Handle* copy) override;
  HRESULT countItems(int32_t* count) override;
  HRESULT clone(IPack** copy) override { return rpkNewFromPack(this).handOut(copy); }
  HRESULT clone(IPackSDK** copy) override { return rpkNewFromPack(this).handOut(copy); }
  HRESULT swapByteOrder(bool toForeign) override;
  HRESULT repair(bool* repaired) override;
  HRESULT toXMLNode(IDOMDocument* document, IDOMNode** node) override;

  // Records: ref_pack_record.cpp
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
  HRESULT recGetPack(FourCC key, IPack** pack) override { return nestedUnder(key).handOut(pack); }
  HRESULT recGetPack(FourCC key, IPackSDK** pack) override { return nestedUnder(key).handOut(pack); }
  HRESULT recDeleteItem(FourCC key) override;

  // Lists: ref_pack_list.cpp
  HRESULT listInsertData(int32_t index, FourCC type, const void* data, int32_t length) override;
  HRESULT listAppendData(FourCC type, const void* data, int32_t length) override;
  HRESULT listInsertPack(int32_t index, IPack* pack) override;
  HRESULT listInsertPack(int32_t index, IUnknown* pack) override { return listInsertPack(index, asPack(pack).get()); }
  HRESULT listAppendPack(IPack* pack) override;
  HRESULT listAppendPack(IUnknown* pack) override { return listAppendPack(asPack(pack).get()); }
  HRESULT listGetData(int32_t index, FourCC* type, void* buffer, int32_t* length) override;
  HRESULT listGetPack(int32_t index, IPack** pack) override { return nestedAt(index).handOut(pack); }
  HRESULT listGetPack(int32_t index, IPackSDK** pack) override { return nestedAt(index).handOut(pack); }
  HRESULT listDeleteItem(int32_t index) override;

  // What only the component pack does.
  HRESULT resizeAndLockData(int32_t, void**) override { return E_FAIL; }
  HRESULT toHexString(char*, int32_t) override { return E_FAIL; }
  HRESULT fromHexString(const char*) override { return E_FAIL; }
  HRESULT getHexLength(int32_t*) override { return E_FAIL; }
  HRESULT fromXMLNode(IDOMNode*) override { return E_FAIL; }
  HRESULT recEnumerate(PackRecordCallback, void*) override { return E_FAIL; }
  HRESULT mergeFrom(IPack*) override { return E_FAIL; }
  HRESULT listAppendIsoStringList(const uisString255* const*, int32_t) override { return E_FAIL; }
  HRESULT listEnumerate(PackListCallback, void*) override { return E_FAIL; }

 private:
  friend CInterfacePtr<CRefPack> rpkNewFromPack(IPack* source);

  using Bytes = std::vector<uint8_t>;
  using Guard = std::scoped_lock<std::recursive_mutex>;

  /// A nested pack, or else a value: its type word and its data.
  struct Item {
    FourCC key = 0;
    Bytes value;
    CInterfacePtr<CRefPack> nested;

    Bytes binaryForm() const { return nested ? nested->binaryForm() : value; }
  };

  static constexpr FourCC kListItemKey = "LPEy"_fcc;
  static constexpr int32_t kAtEnd = INT32_MAX;

  static CInterfacePtr<IPack> asPack(IUnknown* object) { return queryInterface<IPack>(object); }
  static std::optional<Bytes> valueForm(FourCC type, const void* data, int32_t length);
  static void copyValue(PackView item, FourCC* type, void* buffer, int32_t* length);

  // These take the lock.
  Bytes binaryForm();
  uint64_t latestChange();
  bool reaches(const CRefPack* other);
  bool attach(ByteSpan binaryForm);
  bool setKind(FourCC kind);
  bool put(Item item);
  bool insert(int32_t index, Item item);
  CInterfacePtr<CRefPack> nestedUnder(FourCC key);
  CInterfacePtr<CRefPack> nestedAt(int32_t index);
  /// Empty when the key is missing.
  Bytes formUnder(FourCC key);
  template <class T>
  HRESULT getValue(FourCC key, FourCC type, T* value);

  /// The item that `pack` becomes here. Call it without the lock, as `pack` may be an ancestor.
  std::optional<Item> adopt(FourCC key, IPack* pack);

  // These need the lock.
  bool split();
  bool beginChange(FourCC kindIfNone);
  void endChange();
  void touch();
  bool refreshForm();
  Item* findItem(FourCC key);
  Item* itemAt(int32_t index);
  bool remove(Item* item);
  void removeAllItems();
  static void unlink(const Item& item);

  std::recursive_mutex lock_;
  FourCC kind_ = pack_type::kPack;
  std::vector<Item> items_;
  OwnedHandle form_;
  bool split_ = false;
  bool modified_ = false;
  int32_t dataLocks_ = 0;
  /// Readings of a clock that every change of any pack moves on.
  uint64_t changedAt_ = 0;
  uint64_t formMadeAt_ = 0;
  std::atomic<bool> hasParent_ = false;
};
