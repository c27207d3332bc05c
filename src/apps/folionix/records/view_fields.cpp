#include "apps/folionix/records/view_fields.h"

#include <algorithm>

#include "apps/folionix/records/collection_data.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "framework/graphics/font.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/fields/common_fields.h"
#include "services/sets/view_sets.h"

namespace {

constexpr int32_t kMostLines = 10;
constexpr int32_t kLargestPicture = 1024;
constexpr int32_t kWidestSpacing = 100;

ValueInterpretation interpretationOf(const CCollectionData& data, const GUID& field) {
  for (const int32_t id : data.GetCatalogIDs()) {
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<ITableLayout> layout;
    CInterfacePtr<IPack> options;
    if (SUCCEEDED(data.GetSuperCollection()->getCatalogByID(id, catalog.out(), nullptr, nullptr)) &&
        SUCCEEDED(catalog->getRecordLayout(layout.out())) && SUCCEEDED(layout->getFieldPack(field, options.out()))) {
      return packs::find<ValueInterpretation>(options, field_property::kValueInterpretation)
          .value_or(ValueInterpretation::kNone);
    }
  }
  return ValueInterpretation::kNone;
}

void applyStyle(const CPrefsFieldDef& definition, tViewFieldInfo& field) {
  field.lines = std::clamp(definition.getTextNumberOfLines(), 1, kMostLines);
  if (field.isPicture()) definition.getImageSize(&field.pictureSize);
  field.pictureSize = std::clamp(field.pictureSize, 0, kLargestPicture);

  tPrefsFontSpec spec;
  if (!definition.getFontSpec(&spec) || spec.size == 0) return;
  ZT_Font font;
  font.SetNameAndSize(spec.name, static_cast<int16_t>(spec.size));
  font.SetFace(static_cast<int16_t>(spec.style));
  field.font = font.GetWinFontObject();
  field.color = colorFromRGB(spec.color);
}

std::vector<tViewFieldInfo> fieldsOf(const CCollectionData& data, const CRecordViewSet& set, const CXString& view) {
  std::vector<tViewFieldInfo> fields;
  CRefPtr<CPrefsFieldList> list;
  if (!set.getFieldList(view, list.out())) return fields;
  for (int32_t index = 0; index < list->countFields(); ++index) {
    CRefPtr<CPrefsFieldDef> definition;
    GUID uid;
    if (!list->getPrefsIndFieldDefinition(index, definition.out()) || !definition->getFieldID(&uid)) continue;
    auto field = describeField(data, uid);
    if (!field) continue;
    applyStyle(*definition, *field);
    if (!field->isPicture() || field->pictureSize > 0) fields.push_back(std::move(*field));
  }
  return fields;
}

}  // namespace

std::optional<tViewFieldInfo> describeField(const CCollectionData& data, const GUID& uid) {
  IAssetTagSuperCollection& records = *data.GetSuperCollection();
  tViewFieldInfo field;
  field.uid = uid;
  bool exists = false;
  if (FAILED(records.getFieldName(uid, &field.displayName, &exists)) || !exists) return std::nullopt;
  if (uid == record_field_uid::kCategories) return field;

  int32_t type = 0;
  if (FAILED(records.getBasicFieldType(uid, &type))) return std::nullopt;
  field.type = static_cast<BaseType>(type);
  field.interpretation = interpretationOf(data, uid);
  records.getSortIndexed(uid, &field.sortable);
  return field;
}

void CViewFields::BuildLayout(const CCollectionData& data, const CRecordViewSet* set, const CXString& view) {
  const ErrorSilencer silence;
  *this = {};
  if (set) {
    fields = fieldsOf(data, *set, view);
    background = colorFromRGB(set->getBackgroundColor(view));
    spacing = std::clamp(set->getSpacing(view), 0, kWidestSpacing);
    showFrame = set->getShowFrame(view);
    showNames = set->getShowFieldNames(view);
    if (GUID field; set->getUseLabelColor(view, &field)) labelField = field;
  }
  if (!fields.empty()) return;
  if (const auto name = describeField(data, record_field_uid::kRecordName)) fields.push_back(*name);
}
