#include "apps/folionix/records/view_fields.h"

#include <algorithm>

#include "apps/folionix/records/collection_data.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "framework/graphics/font.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/users/users_catalog.h"
#include "model/fields/field_def.h"
#include "services/sets/view_sets.h"

namespace {

constexpr int32_t kMostLines = 10;
constexpr int32_t kLargestPicture = 1024;
constexpr int32_t kWidestSpacing = 100;
constexpr int32_t kRadioButtonMode = 1;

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

/// As the first catalog that has it defines it.
std::optional<tViewFieldInfo> describeCategoryField(const CCollectionData& data, const GUID& uid) {
  for (const int32_t id : data.GetCatalogIDs()) {
    CInterfacePtr<ICatalog> catalog;
    CFieldDef definition;
    tViewFieldInfo field;
    if (FAILED(data.GetSuperCollection()->getCatalogByID(id, catalog.out(), nullptr, nullptr)) ||
        !definition.initialize(nullptr, catalog, LayoutKind::kCategories, uid) ||
        !definition.getName(&field.displayName) || !definition.getType(&field.type)) {
      continue;
    }
    field.uid = uid;
    field.interpretation = definition.getValueInterpretation();
    return field;
  }
  return std::nullopt;
}

void applyStyle(const CPrefsFieldDef& definition, tViewFieldInfo& field) {
  field.radioButtons = definition.getEnumViewMode() == kRadioButtonMode;
  field.lines = std::clamp(definition.getTextNumberOfLines(), 1, kMostLines);
  if (field.isPicture()) definition.getImageSize(&field.pictureSize);
  field.pictureSize = std::clamp(field.pictureSize, 0, kLargestPicture);

  tPrefsFontSpec spec;
  if (!definition.getFontSpec(&spec) || spec.size == 0) return;
  ZT_Font font;
  font.SetNameAndSize(spec.name, static_cast<int16_t>(spec.size));
  font.SetFace(static_cast<int16_t>(spec.style));
  field.font = font.GetWinFontObject();
  if (const gui::Color color = colorFromRGB(spec.color); color != gui::kBlack) field.color = color;
}

using Describer = std::optional<tViewFieldInfo> (*)(const CCollectionData&, const GUID&);

std::vector<tViewFieldInfo> fieldsOf(const CCollectionData& data, const CPrefsFieldList* list, Describer describer) {
  std::vector<tViewFieldInfo> fields;
  for (int32_t index = 0; list && index < list->countFields(); ++index) {
    CRefPtr<CPrefsFieldDef> definition;
    GUID uid;
    if (!list->getPrefsIndFieldDefinition(index, definition.out()) || !definition->getFieldID(&uid)) continue;
    auto field = describer(data, uid);
    if (!field) continue;
    applyStyle(*definition, *field);
    if (!field->isPicture() || field->pictureSize > 0) fields.push_back(std::move(*field));
  }
  return fields;
}

/// The users of a server have no record name, but log on with one.
std::optional<tViewFieldInfo> describeRecordField(const CCollectionData& data, const GUID& uid) {
  auto field = describeField(data, uid);
  if (!field && uid == record_field_uid::kRecordName) field = describeField(data, user_field_uid::kLoginName);
  return field;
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

ThemedColor backgroundOf(const CRecordViewSet& set, const CXString& view) {
  // The greys that view sets start with, for records and for previews.
  constexpr gui::Color kUsualGrays[] = {colorFromRGB(0xEEEEEE), colorFromRGB(0xD8D8D8)};
  const gui::Color color = colorFromRGB(set.getBackgroundColor(view));
  if (std::ranges::count(kUsualGrays, color) > 0) return gui::SystemColor::kButtonFace;
  return ThemedColor::stored(color, gui::kWhite, gui::SystemColor::kWindow);
}

void CViewFields::BuildLayout(const CCollectionData& data, const CRecordViewSet* set, const CXString& view) {
  const ErrorSilencer silence;
  *this = {};
  // The information would let people change a login name, also into one that somebody has.
  const Describer describe = view == view_id::kInfoView ? describeField : describeRecordField;
  if (set) {
    CRefPtr<CPrefsFieldList> list;
    set->getFieldList(view, list.out());
    fields = fieldsOf(data, list, describe);
    background = backgroundOf(*set, view);
    spacing = std::clamp(set->getSpacing(view), 0, kWidestSpacing);
    showFrame = set->getShowFrame(view);
    showNames = set->getShowFieldNames(view);
    if (GUID field; set->getUseLabelColor(view, &field)) labelField = field;
  }
  if (!fields.empty()) return;
  if (const auto name = describe(data, record_field_uid::kRecordName)) fields.push_back(*name);
}

std::vector<GUID> CViewFields::GetFieldUIDs() const {
  std::vector<GUID> uids;
  for (const tViewFieldInfo& field : fields) uids.push_back(field.uid);
  if (labelField) uids.push_back(*labelField);
  return uids;
}

void CViewFields::BuildCategoryLayout(const CCollectionData& data, const CCategoryViewSet* set) {
  const ErrorSilencer silence;
  *this = {};
  CRefPtr<CPrefsFieldList> list;
  if (set) set->getFieldList(list.out());
  fields = fieldsOf(data, list, describeCategoryField);
  if (!fields.empty()) return;
  if (const auto name = describeCategoryField(data, category_field_uid::kName)) fields.push_back(*name);
}
