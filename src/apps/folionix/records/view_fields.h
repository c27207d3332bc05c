// What one view of a record view set shows, as far as the catalogs of a collection have it. A plain value.
#pragma once

#include <optional>
#include <vector>

#include "framework/graphics/theme.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "platform/gui/font.h"

class CCategoryViewSet;
class CCollectionData;
class CRecordViewSet;

struct tViewFieldInfo {
  bool isPicture() const { return type == BaseType::kPicture; }
  bool isNumber() const { return type == BaseType::kInteger || type == BaseType::kInt64 || type == BaseType::kReal; }

  GUID uid;
  CXString displayName;
  BaseType type = BaseType::kString;
  ValueInterpretation interpretation = ValueInterpretation::kNone;
  bool sortable = false;
  gui::Font font;
  /// Nothing for the colour that suits the background.
  std::optional<gui::Color> color;
  int32_t lines = 1;
  /// The longer edge of a picture, in pixels.
  int32_t pictureSize = 0;
  /// A list of values is edited with radio buttons.
  bool radioButtons = false;
};

/// With the desktop's font; nothing when no catalog has the field.
std::optional<tViewFieldInfo> describeField(const CCollectionData& data, const GUID& uid);

class CViewFields {
 public:
  /// `view` is one of `view_id`. Without a set, or when it names no field that exists, the name is shown.
  void BuildLayout(const CCollectionData& data, const CRecordViewSet* set, const CXString& view);
  /// The same for the fields of categories.
  void BuildCategoryLayout(const CCollectionData& data, const CCategoryViewSet* set);

  int32_t CountFields() const { return static_cast<int32_t>(fields.size()); }
  /// Null outside the list.
  const tViewFieldInfo* GetFieldInfo(int32_t index) const {
    return index >= 0 && index < CountFields() ? &fields[index] : nullptr;
  }

  /// All that a record must be read with.
  std::vector<GUID> GetFieldUIDs() const;

  std::vector<tViewFieldInfo> fields;
  ThemedColor background = gui::SystemColor::kWindow;
  int32_t spacing = 0;
  bool showFrame = false;
  bool showNames = false;
  /// The field whose value colours the record.
  std::optional<GUID> labelField;
};

/// The background that a view set gives a view. The usual ones, light grey and white, stand for the theme's.
ThemedColor backgroundOf(const CRecordViewSet& set, const CXString& view);

/// From 0xRRGGBB.
constexpr gui::Color colorFromRGB(uint32_t rgb) {
  return {static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb)};
}
