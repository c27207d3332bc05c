// A client's knowledge of one field of a table on its server.
#pragma once

#include "interfaces/database/table.h"

/// Getters of a value that was never set fail; those of packs answer null.
struct IAssetTagField : IUnknown {
  static constexpr IID kIID = "C6A909B0-496E-11D2-A73A-0080AD220DB5"_guid;

  /// `language` may be null.
  virtual HRESULT getLocalizedName(CXString* name, uint8_t* language) = 0;
  virtual HRESULT getFieldUID(GUID* uid) = 0;
  virtual HRESULT getFieldID(int32_t* id) = 0;
  virtual HRESULT getFieldName(CXString* name) = 0;
  virtual HRESULT getFieldKind(tTypedString* kind) = 0;
  /// The `index_bits` of the field.
  virtual HRESULT getFieldType(int32_t* type) = 0;
  virtual HRESULT getFieldPack(IPack** pack) = 0;
  /// The string list of a field whose values come from one; the others fail.
  virtual HRESULT getKindText(CXString* text) = 0;
  /// The names by language.
  virtual HRESULT getNamesPack(IPack** pack) = 0;

  /// `CAssetTagField::kNoLanguage` takes the name away.
  virtual HRESULT setLocalizedName(const CXString& name, uint8_t language) = 0;
  virtual HRESULT setFieldUID(const GUID& uid) = 0;
  virtual HRESULT setFieldID(int32_t id) = 0;
  virtual HRESULT setFieldName(const CXString& name) = 0;
  virtual HRESULT setFieldKind(const tTypedString& kind) = 0;
  virtual HRESULT setFieldType(int32_t type) = 0;
  virtual HRESULT setFieldPack(IPack* pack) = 0;
  virtual HRESULT setKindText(const CXString& text) = 0;
  virtual HRESULT setNamesPack(IPack* pack) = 0;
};
