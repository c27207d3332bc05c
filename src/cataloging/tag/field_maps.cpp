/*
 * Works out which catalog fields a module's fields feed in a given step, and below which category
 * a field's own categories belong. `map` and `categoryRoot` answer from a cache and call `build`
 * or `findCategoryRoot` when the key is new. `build` starts from the catalog's fields, asks which
 * module fields are linked to each, and turns that relation round. Nothing here locks the caches,
 * and nothing drops an entry when links change.
 */
#include "cataloging/tag/field_maps.h"

#include "base/error/error.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/plugins/field_support.h"
#include "model/fields/field_def.h"
#include "model/fields/field_link_cache.h"
#include "model/fields/layout_table.h"
#include "model/record/catalog_fields.h"

namespace cataloging {
namespace {

struct StepFlags {
  int32_t takesPart;
  int32_t combines;
};

StepFlags flagsOf(CatalogingStep step) {
  switch (step) {
    case CatalogingStep::kAdding:
      return {field_flag::kLinkWhenAdding, field_flag::kReadAllWhenAdding};
    case CatalogingStep::kUpdating:
      return {field_flag::kLinkWhenUpdating, field_flag::kReadAllWhenUpdating};
    case CatalogingStep::kWritingBack:
      return {field_flag::kLinkWhenSaving, 0};
    case CatalogingStep::kBaseInformation:
      break;
  }
  return {0, 0};
}

}  // namespace

FieldMaps::FieldMaps(CAppEnv* env, ICatalog* catalog) : env_(env), catalog_(catalog) {}

FieldMaps::~FieldMaps() = default;

const FieldMap& FieldMaps::map(LayoutKind table, CatalogingStep step, const CLSID& module,
                               IFieldSupport* moduleFields) {
  // `moduleFields` is no part of the key, so the first caller's object settles the map for that
  // module, table and step.
  const std::tuple key(module, table, step);
  if (const auto known = maps_.find(key); known != maps_.end()) return known->second;
  // Inserting into a `std::map` leaves its other elements where they are, so references handed out
  // earlier stay valid.
  return maps_.emplace(key, build(table, step, module, moduleFields)).first->second;
}

FieldMap FieldMaps::build(LayoutKind table, CatalogingStep step, const CLSID& module,
                          IFieldSupport* moduleFields) const {
  const StepFlags flags = flagsOf(step);
  const auto layout = layoutOf(catalog_, table);
  const CCatalogFields fields(env_, catalog_, table);
  FieldMap map;
  for (int32_t index = 0, count = fields.countFields(); index < count; ++index) {
    CFieldDef field;
    // A field that cannot be read or takes no part is passed over, and the rest of the map is
    // still built.
    if (!fields.getIndField(index, &field) || !field.hasFlag(flags.takesPart) || !field.loadType()) continue;
    CListOf<GUID> linked;
    // This cache lies outside the object. A failed match is not stored there, so the next build
    // asks the module again.
    if (!getCachedFieldLinks(linked, layout, field.uid(), module)) {
      if (!field.GetAllMatchingFieldsForModule(module, moduleFields, linked)) continue;
      cacheFieldLinks(layout, field.uid(), catalog_, module, linked);
    }
    const tFieldMapEntry target{field.uid(), field.type(), field.hasFlag(flags.combines),
                                field.getValueInterpretation() == kSeveralEntries};
    // If catalog fields A and B both link to module field X, `map[X]` holds A and B in index
    // order.
    for (const GUID& source : linked) map[source].push_back(target);
  }
  return map;
}

const CXString& FieldMaps::categoryRoot(const CLSID& module, const GUID& moduleField, IFieldSupport* moduleFields) {
  const auto [root, isNew] = roots_.try_emplace({module, moduleField});
  // An empty root is kept too, so a lookup that found nothing is not repeated.
  if (isNew) root->second = findCategoryRoot(module, moduleField, moduleFields);
  return root->second;
}

CXString FieldMaps::findCategoryRoot(const CLSID& module, const GUID& moduleField, IFieldSupport* moduleFields) const {
  const ErrorSilencer quiet;
  CFieldDef categories;
  if (!categories.initialize(env_, catalog_, LayoutKind::kRecords, record_field_uid::kCategories)) return {};
  const auto links = categories.links();
  if (!links) return {};

  // Without a link of its own, just the categories field itself may ask the module. A link found
  // below can withdraw that, but not grant it.
  bool askModule = categories.GetLinkToAllFields() && moduleField == record_field_uid::kCategories;
  for (const FieldLink& link : *links) {
    if (link.module != module || link.moduleField != moduleField) continue;
    if (!link.text.isEmpty()) return link.text;
    askModule = askModule && link.active;
    break;
  }
  CXString root;
  if (const auto wishes = queryInterface<IFieldSupport3>(moduleFields); askModule && wishes) {
    wishes->GetFieldString(&root);
  }
  return root;
}

}  // namespace cataloging
