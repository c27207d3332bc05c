#include "cataloging/run/copied_sources.h"

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "cataloging/run/cataloging_error.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_def.h"

namespace cataloging {
namespace {

using namespace record_field_uid;

/// The modification states, where the other fields tell of the source itself.
constexpr GUID kSourceAssetState = "FEC753C8-7B95-47B2-9C59-A253CAF5795E"_guid;

struct SourceField {
  GUID uid;
  BaseType type;
  CatalogingText name;
  int32_t indexKind;
};

constexpr SourceField kFields[] = {
    {kSourceAssetID, BaseType::kInteger, CatalogingText::kSourceAssetID, index_bits::kWholeValue},
    {kSourceAssetName, BaseType::kString, CatalogingText::kSourceAssetName, index_bits::kWholeValue},
    {kSourceAssetRef, BaseType::kData, CatalogingText::kSourceAssetRef, 0},
    {kSourceAssetState, BaseType::kString, CatalogingText::kSourceAssetState, 0},
};

constexpr char16_t kSeparator = u'\n';

}  // namespace

void createSourceFields(CAppEnv* env, ICatalog* catalog) {
  const ErrorSilencer quiet;
  CInterfacePtr<ITableLayout> layout;
  if (FAILED(catalog->getRecordLayout(layout.out()))) return;
  for (const SourceField& wanted : kFields) {
    if (hasField(layout, wanted.uid)) continue;
    CFieldDef field;
    const bool created = field.initialize(env, catalog, LayoutKind::kRecords, wanted.uid, true, false) &&
                         field.setName(moduleString(wanted.name)) && field.setType(wanted.type) &&
                         (wanted.indexKind == 0 || field.setIndexKind(wanted.indexKind)) && field.Save();
    if (!created) return;
  }
}

std::optional<CopiedState> readCopiedState(IAssetInformation* record) {
  const auto text = textOf(record, kSourceAssetState);
  const size_t end = text ? text->view().find(kSeparator) : std::u16string_view::npos;
  if (end == std::u16string_view::npos) return std::nullopt;
  return CopiedState{CXString(text->view().substr(0, end)), CXString(text->view().substr(end + 1))};
}

bool writeCopiedState(IAssetInformation* record, const CopiedState& state) {
  return !wants(record, kSourceAssetState) ||
         SUCCEEDED(record->setString(kSourceAssetState, state.source + kSeparator + state.copy));
}

}  // namespace cataloging
