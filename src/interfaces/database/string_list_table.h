// The ordered values of a string-list field, each with an ID and a text per language. Safe to call from any thread.
// Language 0 holds the default text. Out arguments for an ID or an `exact` flag may be null.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IPack;

enum class StringPlacement : int32_t { kBefore = 0, kAfter = 1 };

struct IStringListTable : IUnknown {
  static constexpr IID kIID = "D345F6B3-4BCC-11D2-A7F1-0000C000CDD3"_guid;

  virtual HRESULT countStrings(int32_t* count) = 0;
  /// `*exact` is false when the default text stands in for that of the language.
  virtual HRESULT getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text, bool* exact) = 0;
  virtual HRESULT getStringByID(int32_t id, uint8_t language, CXString* text, bool* exact) = 0;

  /// The text of a new string is also its default text. No ID is given out twice.
  virtual HRESULT appendString(uint8_t language, const CXString& text, int32_t* id) = 0;
  virtual HRESULT insertStringAt(uint8_t language, const CXString& text, int32_t position, int32_t* id) = 0;
  virtual HRESULT insertStringBeside(uint8_t language, const CXString& text, int32_t neighbourID,
                                     StringPlacement placement, int32_t* id) = 0;
  virtual HRESULT setString(int32_t id, uint8_t language, const CXString& text) = 0;
  virtual HRESULT removeStringAt(int32_t position) = 0;
  virtual HRESULT removeStringByID(int32_t id) = 0;
  virtual HRESULT getTableName(CXString* name) = 0;

  /// Error 8056 when a string has the ID. A negative one asks for a new ID.
  virtual HRESULT appendStringWithID(uint8_t language, const CXString& text, int32_t id) = 0;
  virtual HRESULT insertStringAtWithID(uint8_t language, const CXString& text, int32_t position, int32_t id) = 0;
  virtual HRESULT insertStringBesideWithID(uint8_t language, const CXString& text, int32_t neighbourID,
                                           StringPlacement placement, int32_t id) = 0;
};

struct IStringListTable2 : IUnknown {
  static constexpr IID kIID = "E43A1FA4-9798-4965-B5C5-8BEB231EBC64"_guid;

  /// A record keyed by ID, in list order, of records of texts keyed by language.
  virtual HRESULT getAllStrings(IPack** strings) = 0;
};
