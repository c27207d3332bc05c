// The fields that a view shows or a template fills, and how. Read-only views of a set's packs.
#pragma once

#include "services/preferences/base_prefs.h"

/// How a template's text joins the text that a field has already. It is handed on as stored.
enum class tFillMode : int32_t { kDefault = 0 };

struct tPrefsFontSpec {
  CXString name;
  uint32_t size = 0;
  uint32_t style = 0;
  uint32_t color = 0;
};

namespace font_key {
inline constexpr FourCC kName = "FNam"_fcc;
inline constexpr FourCC kSize = "FSiz"_fcc;
inline constexpr FourCC kStyle = "FSty"_fcc;
inline constexpr FourCC kColor = "FCol"_fcc;
}  // namespace font_key

/// Packs hold a font for each platform; this is the first that can be read.
CInterfacePtr<IPack> getFontPack(IPack* owner);

class CPrefsFieldDef final : public CBasePrefs {
 public:
  CPrefsFieldDef() : CBasePrefs("PreferencesFieldDefinition") {}
  /// The record must name a field.
  static bool createFieldDef(CPictaraSession* session, bool child, IPack* record, CPrefsFieldDef** definition);

  bool getFieldID(CXString* id) const;
  bool getFieldID(GUID* id) const;
  bool getFieldType(int32_t* type) const;
  bool getFieldName(CXString* name) const;

  bool hasValue() const;
  /// Each fails for a field of another type.
  bool getStringValue(CXString* value, tFillMode* fillMode = nullptr) const;
  bool getLongValue(int32_t* value) const;
  bool getLong64Value(int64_t* value) const;
  bool getRealValue(double* value) const;
  /// Of any type; empty without a value.
  bool getLongArray(std::vector<int32_t>* values) const;
  bool getFill() const;

  int32_t getEnumViewMode() const;
  int32_t getValueInterpretation() const;
  int32_t getTextNumberOfLines(bool* present = nullptr) const;
  bool getAlignment(int32_t* alignment) const;
  /// In pixels; 0 for no image.
  bool getImageSize(int32_t* size) const;

  bool getFontSpec(tPrefsFontSpec* font) const;
  bool getFontName(CXString* name) const { return prefs::read(getFontPack(pack()), font_key::kName, name); }
  bool getFontSize(uint32_t* size) const { return prefs::read(getFontPack(pack()), font_key::kSize, size); }
  bool getFontStyle(uint32_t* style) const { return prefs::read(getFontPack(pack()), font_key::kStyle, style); }
  bool getFontColor(uint32_t* color) const { return prefs::read(getFontPack(pack()), font_key::kColor, color); }
};

class CPrefsFieldList final : public CBasePrefs {
 public:
  CPrefsFieldList() : CBasePrefs("PreferencesFieldList") {}
  static bool createFieldList(CPictaraSession* session, bool child, IPack* fields, CPrefsFieldList** list) {
    return prefs::create(list, session, child, fields);
  }

  int32_t countFields() const { return prefs::countOf(pack()); }
  bool getPrefsIndFieldDefinition(int32_t index, CPrefsFieldDef** definition) const;
  bool getPrefsFieldDefinition(const CXString& id, CPrefsFieldDef** definition) const;
  bool getPrefsFieldDefinition(const GUID& id, CPrefsFieldDef** definition) const;
};
