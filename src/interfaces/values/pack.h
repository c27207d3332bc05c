// A pack as a component: a record of items under four-character keys, or a list of items, each with a type code.
//
// One thread uses a pack at a time. Nested packs are copied in and out, never shared. A pack without data becomes a
// record or a list with the first item stored. base/values/pack_access.h has shorter ways to read and build packs.
#pragma once

#include <cstdint>

#include "base/pack/upk.h"
#include "platform/com/unknown.h"

class CXString;
struct IDOMDocument;
struct IDOMNode;
struct uisString255;

inline constexpr CLSID CLSID_Pack = "BABD1AB0-3DBE-11D2-AB96-008048E82F96"_guid;

/// The operations that IPack and IPackSDK share. It has no id of its own.
struct IPackOperations : IUnknown {
  /// The data become the type code `kind` followed by `body`, unchecked.
  virtual HRESULT setFromData(FourCC kind, const void* body, int32_t length) = 0;
  virtual HRESULT initRecord() = 0;
  virtual HRESULT initList() = 0;

  /// Replaces the whole binary form, unchecked.
  virtual HRESULT setData(const void* data, int32_t length) = 0;
  virtual HRESULT getDataSize(int32_t* length) = 0;
  /// The binary form stays in place until the matching `unlockData`.
  virtual HRESULT lockData(void** data) = 0;
  virtual HRESULT resizeAndLockData(int32_t length, void** data) = 0;
  virtual HRESULT unlockData() = 0;
  /// Copies at most `*length` bytes and reports the full size.
  virtual HRESULT copyData(void* buffer, int32_t* length) = 0;

  virtual HRESULT recPutBool(FourCC key, bool value) = 0;
  virtual HRESULT recPutLong(FourCC key, int32_t value) = 0;
  virtual HRESULT recPutDouble(FourCC key, double value) = 0;
  virtual HRESULT recPutGUID(FourCC key, const GUID& value) = 0;
  virtual HRESULT recPutBytes(FourCC key, const void* data, int32_t length) = 0;
  virtual HRESULT recPutLongArray(FourCC key, const int32_t* values, int32_t count) = 0;
  virtual HRESULT recPutData(FourCC key, FourCC type, const void* data, int32_t length) = 0;

  virtual HRESULT recHasKey(FourCC key, bool* present) = 0;
  virtual HRESULT countItems(int32_t* count) = 0;
  virtual HRESULT recGetKeyAt(int32_t index, FourCC* key) = 0;
  /// `type` and `length` may be null.
  virtual HRESULT recGetItemInfo(FourCC key, FourCC* type, int32_t* length) = 0;

  /// These take an item of any type that fits; a shorter one fills only the start of the value.
  virtual HRESULT recGetBool(FourCC key, bool* value) = 0;
  virtual HRESULT recGetLong(FourCC key, int32_t* value) = 0;
  virtual HRESULT recGetDouble(FourCC key, double* value) = 0;
  virtual HRESULT recGetGUID(FourCC key, GUID* value) = 0;

  /// These copy what fits the buffer, which may be null, and report the item's full size.
  virtual HRESULT recGetData(FourCC key, void* buffer, int32_t* length) = 0;
  virtual HRESULT recGetTypedData(FourCC key, FourCC* type, void* buffer, int32_t* length) = 0;
  /// Widens 'Bool', 'Byte' and 'Shrt' items.
  virtual HRESULT recGetLongArray(FourCC key, int32_t* values, int32_t* count) = 0;

  virtual HRESULT listInsertData(int32_t index, FourCC type, const void* data, int32_t length) = 0;
  virtual HRESULT listAppendData(FourCC type, const void* data, int32_t length) = 0;
  /// Without a buffer only type and length are reported; a buffer that is too small is a failure.
  virtual HRESULT listGetData(int32_t index, FourCC* type, void* buffer, int32_t* length) = 0;
  virtual HRESULT listDeleteItem(int32_t index) = 0;
  virtual HRESULT recDeleteItem(FourCC key) = 0;

  /// `toForeign`: the data are in this machine's byte order and leave it. Otherwise they come into it.
  virtual HRESULT swapByteOrder(bool toForeign) = 0;

  /// Two lower-case digits a byte and a terminating zero.
  virtual HRESULT toHexString(char* buffer, int32_t capacity) = 0;
  virtual HRESULT fromHexString(const char* text) = 0;
  /// Without the terminating zero.
  virtual HRESULT getHexLength(int32_t* length) = 0;
};

struct IPack : IPackOperations {
  static constexpr IID kIID = "CB019B90-3DB8-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT recPutString(FourCC key, const CXString& text) = 0;
  virtual HRESULT recPutIsoString(FourCC key, const uisString255* text) = 0;
  /// A pack without data is stored as an empty record, here and in lists.
  virtual HRESULT recPutPack(FourCC key, IPack* pack) = 0;

  /// Also converts 'text' and 'Long' items.
  virtual HRESULT recGetString(FourCC key, CXString* text) = 0;
  /// `capacity` is the size of `*text` in bytes.
  virtual HRESULT recGetIsoString(FourCC key, uisString255* text, int32_t capacity) = 0;
  virtual HRESULT recGetPack(FourCC key, IPack** pack) = 0;

  virtual HRESULT listInsertPack(int32_t index, IPack* pack) = 0;
  virtual HRESULT listAppendPack(IPack* pack) = 0;
  virtual HRESULT listAppendIsoStringList(const uisString255* const* texts, int32_t count) = 0;
  virtual HRESULT listGetPack(int32_t index, IPack** pack) = 0;

  /// Stores every item of another record here, replacing those with the same key.
  virtual HRESULT mergeFrom(IPack* other) = 0;
  virtual HRESULT clone(IPack** copy) = 0;
};

struct IPack2 : IUnknown {
  static constexpr IID kIID = "4DBAB720-45C3-11D4-9FED-0080AD783050"_guid;

  /// Corrects wrong item counts. `repaired` may be null.
  virtual HRESULT repair(bool* repaired) = 0;
};

struct IPack3 : IUnknown {
  static constexpr IID kIID = "7EF42B80-08E1-11D5-A086-0080AD783050"_guid;

  /// The pack as elements of `document`, not yet inserted anywhere.
  virtual HRESULT toXMLNode(IDOMDocument* document, IDOMNode** node) = 0;
  /// A failure leaves the pack unchanged.
  virtual HRESULT fromXMLNode(IDOMNode* node) = 0;
};

struct IPack4 : IUnknown {
  static constexpr IID kIID = "916F8072-29AF-4915-BA22-0FC18F33F929"_guid;

  virtual HRESULT recPutInt64(FourCC key, int64_t value) = 0;
  virtual HRESULT recGetInt64(FourCC key, int64_t* value) = 0;
};

struct IPack5 : IUnknown {
  static constexpr IID kIID = "C0ADD807-7336-4EEC-B90A-B39190329BD8"_guid;

  virtual HRESULT recEnumerate(PackRecordCallback visitor, void* context) = 0;
  virtual HRESULT listEnumerate(PackListCallback visitor, void* context) = 0;
  /// The caller owns the copy.
  virtual HRESULT copyDataHandle(Handle* copy) = 0;
};

/// A pack for plug-ins that do without the base library's string class.
struct IPackSDK : IPackOperations {
  static constexpr IID kIID = "5F13BAFC-2049-40D5-985F-A901410DBB34"_guid;

  virtual HRESULT recPutUString(FourCC key, const char16_t* text) = 0;
  /// The caller frees the system string.
  virtual HRESULT recGetUString(FourCC key, char16_t** text) = 0;
  virtual HRESULT recPutInt64(FourCC key, int64_t value) = 0;
  virtual HRESULT recGetInt64(FourCC key, int64_t* value) = 0;

  virtual HRESULT recPutPack(FourCC key, IUnknown* pack) = 0;
  virtual HRESULT recGetPack(FourCC key, IPackSDK** pack) = 0;
  virtual HRESULT listInsertPack(int32_t index, IUnknown* pack) = 0;
  virtual HRESULT listAppendPack(IUnknown* pack) = 0;
  virtual HRESULT listGetPack(int32_t index, IPackSDK** pack) = 0;
  virtual HRESULT clone(IPackSDK** copy) = 0;
};
