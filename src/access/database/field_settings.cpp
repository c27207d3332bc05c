#include "access/database/field_settings.h"

#include <algorithm>

#include "access/database/database_migration.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/fields/common_fields.h"

namespace {

constexpr int32_t kDefaultFieldFlags = 140;
constexpr int32_t kDefaultCategoriesFlags = 237;

template <class T>
bool copyAs(IPack* from, FourCC fromKey, IPack* to, FourCC toKey) {
  T value{};
  return packs::read(from, fromKey, &value) && packs::put(to, toKey, value);
}

struct SharedItem {
  FourCC described;
  FourCC stored;
  bool (*copy)(IPack* from, FourCC fromKey, IPack* to, FourCC toKey);
};

constexpr SharedItem kSharedItems[] = {
    {description_key::kInitialValue, field_property::kInitialValue, copyAs<CXString>},
    {description_key::kFlags, field_property::kFlags, copyAs<int32_t>},
    {description_key::kValueKind, field_property::kValueInterpretation, copyAs<int32_t>},
    {description_key::kMetadataLinks, field_property::kMetadataLinks, copyAs<CInterfacePtr<IPack>>},
    {description_key::kAssetLinks, field_property::kAssetLinks, copyAs<CInterfacePtr<IPack>>},
    {description_key::kListSettings, field_property::kListSettings, copyAs<CInterfacePtr<IPack>>},
    {description_key::kRules, field_property::kRules, copyAs<CInterfacePtr<IPack>>},
};

}  // namespace

bool describeFieldSettings(IPack* stored, const GUID& field, IPack* description) {
  using namespace description_key;
  const int32_t flags = field == record_field_uid::kCategories ? kDefaultCategoriesFlags : kDefaultFieldFlags;
  return packs::put(description, kInitialValue, CXString(), kFlags, flags, kValueKind, fieldValueKind(field),
                    kMetadataLinks, newListPack(), kAssetLinks, newListPack(), kListSettings, newRecordPack()) &&
         std::ranges::all_of(kSharedItems, [&](const SharedItem& item) {
           return !packs::has(stored, item.stored) || item.copy(stored, item.stored, description, item.described);
         });
}

bool mergeFieldSettings(IPack* description, IPack* stored) {
  return std::ranges::all_of(kSharedItems, [&](const SharedItem& item) {
    if (packs::has(description, item.described)) return item.copy(description, item.described, stored, item.stored);
    return !packs::has(stored, item.stored) || SUCCEEDED(stored->recDeleteItem(item.stored));
  });
}
