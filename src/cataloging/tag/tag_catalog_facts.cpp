/*
 * Answers questions about the catalog's record fields through one support object, made at the
 * first question and then kept, and reads a single option, the uniqueness of category names, from
 * the catalog's properties.
 */
#include "cataloging/tag/tag_catalog_facts.h"

#include "base/values/pack_access.h"
#include "cataloging/modules/catalog_field_support.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/options/option_ids.h"

namespace cataloging {

TagCatalogFacts::TagCatalogFacts(TagContext& context) : TagFace(context) {}

TagCatalogFacts::~TagCatalogFacts() = default;

IFieldSupport* TagCatalogFacts::fields() {
  if (!fields_) fields_ = makeObject<CCatalogFieldSupport>(tag_.env, tag_.catalog.get(), LayoutKind::kRecords);
  return fields_;
}

HRESULT TagCatalogFacts::GetCategoryFieldSupport(IFieldSupport** categoryFields) {
  return queryInterface<ICategoryFieldSupport>(fields())->GetCategoryFieldSupport(categoryFields);
}

HRESULT TagCatalogFacts::getOptionIntegerValue(const GUID& option, int32_t* value) {
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<IPack> properties;
  // Another option, or properties out of reach, gives E_FAIL and leaves `value` alone. A property
  // that is merely absent counts as false and succeeds.
  if (option != option_id::kUniqueCategoryNames || FAILED(tag_.catalog->getDatabase(database.out())) ||
      FAILED(database->getCatalogProperties(properties.out()))) {
    return E_FAIL;
  }
  *value = packs::find<bool>(properties, catalog_property::kUniqueCategoryNames).value_or(false);
  return S_OK;
}

}  // namespace cataloging
