// The field values of categories, as plug-ins read and write them. One thread uses the object at a time.
#pragma once

#include "platform/com/unknown.h"

// Declares typed access to the values that categories hold in their fields, addressed by a
// category number and a field GUID. A caller can ask whether a field applies and whether a value
// is present, then use the setter or getter of the matching type. The finds go the other way, from
// a field and a value to an ID list. Answers come back through out arguments, and the HRESULT
// reports on the call itself.
class CXString;
struct IPixmap;
struct IUnsortedIDList;

// Plug-ins call through the vtable, so the order and signatures of these methods are part of the
// contract. Additions need a new interface with its own IID.
struct ICategoryInformation : IUnknown {
  static constexpr IID kIID = "F9E8AA42-2B2A-11D4-93DD-000502BBDBCD"_guid;

  /// Whether the category takes a value for the field.
  virtual HRESULT isFieldAvailable(int32_t category, const GUID& field, bool* available) = 0;
  // The answer is in `*present`; a successful HRESULT alone does not mean that there is a value.
  virtual HRESULT hasValue(int32_t category, const GUID& field, bool* present) = 0;
  virtual HRESULT deleteValue(int32_t category, const GUID& field) = 0;

  virtual HRESULT setBool(int32_t category, const GUID& field, bool value) = 0;
  virtual HRESULT setLong(int32_t category, const GUID& field, int32_t value) = 0;
  // `entry` is a number, not the text, and has the same C++ type as in `setLong`, so the compiler
  // cannot catch a mix-up.
  virtual HRESULT setStringListValue(int32_t category, const GUID& field, int32_t entry) = 0;
  virtual HRESULT setDouble(int32_t category, const GUID& field, double value) = 0;
  // Unsigned, unlike `setLong`: a time of 2147483648 passed there would turn into -2147483648.
  virtual HRESULT setDate(int32_t category, const GUID& field, uint32_t time) = 0;
  virtual HRESULT setString(int32_t category, const GUID& field, const CXString& value) = 0;
  virtual HRESULT setBinary(int32_t category, const GUID& field, const void* data, uint32_t size) = 0;
  virtual HRESULT setPixmap(int32_t category, const GUID& field, IPixmap* picture) = 0;

  virtual HRESULT getBool(int32_t category, const GUID& field, bool* value) = 0;
  virtual HRESULT getLong(int32_t category, const GUID& field, int32_t* value) = 0;
  virtual HRESULT getStringListValue(int32_t category, const GUID& field, int32_t* entry) = 0;
  virtual HRESULT getDouble(int32_t category, const GUID& field, double* value) = 0;
  virtual HRESULT getDate(int32_t category, const GUID& field, uint32_t* time) = 0;
  virtual HRESULT getString(int32_t category, const GUID& field, CXString* value) = 0;
  virtual HRESULT getBinarySize(int32_t category, const GUID& field, uint32_t* size) = 0;
  // `capacity` is the room in `buffer`, which `getBinarySize` helps to choose beforehand; `size`
  // is a separate out argument.
  virtual HRESULT getBinary(int32_t category, const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) = 0;
  virtual HRESULT getPixmap(int32_t category, const GUID& field, IPixmap** picture) = 0;

  /// The categories that have that value.
  virtual HRESULT findByBool(const GUID& field, bool value, IUnsortedIDList** categories) = 0;
  virtual HRESULT findByLong(const GUID& field, int32_t value, IUnsortedIDList** categories) = 0;
  virtual HRESULT findByStringListValue(const GUID& field, int32_t entry, IUnsortedIDList** categories) = 0;
  virtual HRESULT findByDouble(const GUID& field, double value, IUnsortedIDList** categories) = 0;
  virtual HRESULT findByDate(const GUID& field, uint32_t time, IUnsortedIDList** categories) = 0;
  virtual HRESULT findByString(const GUID& field, const CXString& value, IUnsortedIDList** categories) = 0;
};

// Derives from IUnknown and not from the first interface, so a caller has to ask for it by its own
// IID with QueryInterface and be ready for a refusal.
struct ICategoryInformation2 : IUnknown {
  static constexpr IID kIID = "2BC4A6D1-9ADB-11D5-B594-0050BAEBA6C7"_guid;

  /// Whether the catalog wants this field of the plug-in written back.
  virtual HRESULT isFieldWrittenBack(int32_t category, const GUID& field, bool* wanted) = 0;
};
