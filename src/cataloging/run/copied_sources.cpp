#include "cataloging/run/copied_sources.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "base/error/error.h"
#include "base/pack/pack_types.h"
#include "base/resources/module_resources.h"
#include "base/values/value_objects.h"
#include "cataloging/run/cataloging_error.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_def.h"
#include "model/record/value_store.h"
#include "services/databases/catalog_utilities.h"

namespace cataloging {
namespace {

using namespace record_field_uid;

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

constexpr int kTries = 5;
constexpr std::chrono::milliseconds kPause{20};
constexpr std::chrono::seconds kMostTimeToCreateFields{10};

bool createField(CAppEnv* env, ICatalog* catalog, const SourceField& wanted) {
  CFieldDef field;
  return field.initialize(env, catalog, LayoutKind::kRecords, wanted.uid, true, false) &&
         field.setName(moduleString(wanted.name)) && field.setType(wanted.type) &&
         (wanted.indexKind == 0 || field.setIndexKind(wanted.indexKind)) && field.Save();
}

/// Not while another client is still creating the field, or its index.
bool isUsable(ICatalog* catalog, ITableLayout* layout, const SourceField& field) {
  if (field.indexKind == 0) return hasField(layout, field.uid);
  int32_t id = 0;
  CInterfacePtr<IRecordBrowser> found;
  const auto query = isIndexed(layout, field.uid) ? newRecordQuery(QueryType::kByConditions) : nullptr;
  return query && SUCCEEDED(layout->getFieldID(field.uid, &id)) &&
         SUCCEEDED(query->addFieldCondition(Combination::kOr, id, nullptr, QueryOperator::kHasValue,
                                            pack_type::kUnicode, nullptr, 0)) &&
         SUCCEEDED(catalog->newRecordBrowser(query, newIDList({}), found.out()));
}

}  // namespace

void createSourceFields(CAppEnv* env, ICatalog* catalog) {
  const ErrorSilencer quiet;
  CInterfacePtr<ITableLayout> layout;
  if (FAILED(catalog->getRecordLayout(layout.out()))) return;
  const auto exists = [&](const SourceField& field) { return hasField(layout, field.uid); };
  if (std::ranges::all_of(kFields, exists)) return;
  for (const SourceField& wanted : kFields) {
    // Another client may be at it too.
    for (int triesLeft = kTries; !exists(wanted) && !createField(env, catalog, wanted); --triesLeft) {
      if (triesLeft == 0) return;
      std::this_thread::sleep_for(kPause);
    }
  }
  const auto deadline = std::chrono::steady_clock::now() + kMostTimeToCreateFields;
  const auto isReady = [&](const SourceField& field) { return isUsable(catalog, layout, field); };
  while (!std::ranges::all_of(kFields, isReady) && std::chrono::steady_clock::now() < deadline) {
    std::this_thread::sleep_for(kPause);
  }
}

bool takeSourceOf(IAssetTag* copied, IAssetTag* record) {
  const auto known = queryInterface<IAssetInformation>(copied);
  const auto own = queryInterface<IAssetInformation>(record);
  return !hasValue(known, kSourceAssetRef) || std::ranges::all_of(kFields, [&](const SourceField& field) {
    auto value = emptyValueOf(field.type);
    if (!hasValue(known, field.uid)) return !hasValue(own, field.uid) || SUCCEEDED(own->deleteValue(field.uid));
    return RecordValueStore(copied, field.uid).read(&*value) && RecordValueStore(record, field.uid).write(*value);
  });
}

}  // namespace cataloging
