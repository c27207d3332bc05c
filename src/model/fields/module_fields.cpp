/*
 * Lists the fields that modules offer and answers questions about one of them. bind sets the table
 * and the catalog, setWanted chooses the kinds, and fill walks the modules and collects a pair of
 * module and field for each field; count and getIndField then treat the three lists as one.
 * Questions about a field need no fill: they go through fieldSupportOf, which finds the module and
 * the interface that speaks for its fields in the bound table.
 */
#include "model/fields/module_fields.h"

#include "base/language/language.h"
#include "cataloging/modules/catalog_field_support.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/fields/field_error.h"
#include "model/fields/field_options.h"
#include "model/fields/field_texts.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

/// The flags of a field whose module does not give any.
uint32_t defaultModuleFlags(const GUID& field) {
  constexpr uint32_t kEveryField = 0x28;
  constexpr uint32_t kEditable = 0x01;
  constexpr uint32_t kSortIndexed = 0x02;
  constexpr uint32_t kSearchIndexed = 0x04;

  // A field without a built-in row keeps 0x28. An editable one with both index bits gets 0x28 |
  // 0x01 | 0x02 | 0x04 = 0x2F.
  uint32_t flags = kEveryField;
  if (const built_in::Field* row = field_option::findBuiltIn(LayoutKind::kRecords, field)) {
    if (row->ownFlags & field_flag::kUserEditable) flags |= kEditable;
    if (row->indexKind & index_bits::kWholeValue) flags |= kSortIndexed;
    if (row->indexKind & index_bits::kSuffixes) flags |= kSearchIndexed;
  }
  return flags;
}

template <class Manager>
CInterfacePtr<IPlugInModule> moduleOf(Manager* manager, const CLSID& id) {
  if (!manager) {
    reportError(FieldError::kManagerMissing);
    return nullptr;
  }
  // Not knowing the ID is an ordinary answer, since findModule may have another manager to try. A
  // missing manager is reported above, before the silence begins.
  const ErrorSilencer silence;
  CInterfacePtr<IPlugInModule> module;
  return SUCCEEDED(manager->GetModule(id, module.out())) ? module : nullptr;
}

}  // namespace

bool CModuleFields::bind(CAppEnv* env, ICatalog* catalog, tLayoutTable table) {
  env_ = env;
  catalog_ = catalog;
  table_ = table;
  return !catalog || layoutOf(catalog, table);
}

void CModuleFields::setWanted(bool cataloger, bool assetStores, bool filters) {
  cataloger_.wanted = cataloger;
  assetStores_.wanted = assetStores;
  filters_.wanted = filters;
}

bool CModuleFields::fill() {
  const auto update = [](Kind* kind, auto gatherKind) {
    // A gathered kind is kept as it is, so changes to the modules do not show while it stays
    // wanted. A failed kind counts as not gathered and is tried again at the next fill; an
    // unwanted one is emptied and is no failure.
    if (kind->wanted && kind->gathered) return true;
    kind->fields.clear();
    kind->gathered = kind->wanted && gatherKind(kind);
    return kind->gathered == kind->wanted;
  };
  IAssetStoreMgr* stores = env_ ? env_->assetStoreMgr.get() : nullptr;
  IFilterMgr* filters = env_ ? env_->filterMgr.get() : nullptr;
  bool filled = update(&cataloger_, [&](Kind* kind) { return gather(kCatalogerModule, kind); });
  // Joined with &= rather than && so that the later kinds are gathered even when an earlier one
  // fails.
  filled &= update(&assetStores_, [&](Kind* kind) { return gatherAll(stores, kind); });
  filled &= update(&filters_, [&](Kind* kind) { return gatherAll(filters, kind); });
  return filled;
}

template <class Manager>
bool CModuleFields::gatherAll(Manager* manager, Kind* kind) {
  if (!manager) return fail(FieldError::kManagerMissing);
  int32_t modules = 0;
  if (FAILED(manager->GetModuleCount(&modules))) return false;
  for (int32_t index = 0; index < modules; ++index) {
    CLSID module;
    if (FAILED(manager->GetModuleClassID(index, &module)) || !gather(module, kind)) return false;
  }
  return true;
}

bool CModuleFields::gather(const CLSID& module, Kind* kind) {
  const auto support = fieldSupportOf(module);
  int32_t fields = 0;
  // A module without field support, or one that cannot count its fields, adds nothing and is no
  // failure. A counted field whose ID cannot be read fails the whole kind.
  if (!support || FAILED(support->GetFieldCount(&fields))) return true;
  for (int32_t index = 0; index < fields; ++index) {
    GUID field;
    if (FAILED(support->GetFieldUID(index, &field))) return false;
    kind->fields.push_back({module, field});
  }
  return true;
}

int32_t CModuleFields::count() const {
  return static_cast<int32_t>(cataloger_.fields.size() + assetStores_.fields.size() + filters_.fields.size());
}

bool CModuleFields::getIndField(int32_t position, CLSID* module, GUID* moduleField) {
  if (!fill()) return false;
  auto index = static_cast<size_t>(position);  // one before the first lies beyond all
  for (const Kind* kind : {&cataloger_, &assetStores_, &filters_}) {
    if (index < kind->fields.size()) {
      *module = kind->fields[index].module;
      *moduleField = kind->fields[index].field;
      return true;
    }
    // With 3 cataloger fields and 2 of asset stores, position 4 becomes 1 here and finds the
    // second store field. A converted -1 is so large that it stays beyond each list after the
    // subtractions.
    index -= kind->fields.size();
  }
  return fail(Error::kBadArgument);
}

CInterfacePtr<IPlugInModule> CModuleFields::findModule(const CLSID& module) const {
  const auto store = moduleOf(env_ ? env_->assetStoreMgr.get() : nullptr, module);
  return store ? store : moduleOf(env_ ? env_->filterMgr.get() : nullptr, module);
}

CInterfacePtr<IFieldSupport> CModuleFields::fieldSupportOf(const CLSID& module) {
  CInterfacePtr<IFieldSupport> support;
  if (module == kCatalogerModule) return duGetFieldSupport(table_, support.out()) ? support : nullptr;

  const auto plugIn = findModule(module);
  // A metadata bridge works on whatever fields the catalog has.
  if (plugIn.as<IAssetMetadata>()) {
    // This is decided before the field interfaces are tried, so a bridge gets the catalog's fields
    // even if it offers some of its own.
    if (catalog_) return makeObject<CCatalogFieldSupport>(env_, catalog_, table_);
    reportError(FieldError::kNoCatalogFields);
    return nullptr;
  }
  if (table_ == LayoutKind::kRecords) return plugIn.as<IFieldSupport>();
  // For categories the plug-in is not itself the support but hands out a separate object.
  const auto categories = plugIn.as<ICategoryFieldSupport>();
  return categories && SUCCEEDED(categories->GetCategoryFieldSupport(support.out())) ? support : nullptr;
}

bool CModuleFields::getFieldSupport(const CLSID& module, IFieldSupport** fields) {
  return SUCCEEDED(fieldSupportOf(module).handOut(fields));
}

bool CModuleFields::getModuleName(const CLSID& module, uint8_t language, CXString* name) {
  if (module == kCatalogerModule) {
    *name = fieldText(FieldText::kCataloger);
    return true;
  }
  const ErrorSilencer silence;
  // A known module that fails to give its name returns false from here, without the text for
  // unknown modules.
  if (const auto plugIn = findModule(module)) return SUCCEEDED(plugIn->GetName(language, name));
  *name = fieldText(FieldText::kUnknownModule);
  return false;
}

bool CModuleFields::getFieldName(const GUID& moduleField, const CLSID& module, CXString* name) {
  bool found = false;
  if (!getFieldNameIn(moduleField, module, uiuGetModuleDefaultLanguage(), &found, name)) return false;
  if (!found) name->clear();
  return true;
}

bool CModuleFields::getFieldNameIn(const GUID& moduleField, const CLSID& module, uint8_t language, bool* found,
                                   CXString* name) {
  const auto support = fieldSupportOf(module);
  return support && SUCCEEDED(support->GetFieldName(moduleField, language, found, name));
}

bool CModuleFields::getFieldType(const GUID& moduleField, const CLSID& module, BaseType* type) {
  const auto support = fieldSupportOf(module);
  return support && SUCCEEDED(support->GetFieldType(moduleField, type));
}

bool CModuleFields::getFieldFlags(const GUID& moduleField, const CLSID& module, uint32_t* flags) {
  const auto support = fieldSupportOf(module);
  // A module with this interface speaks for itself. Otherwise the defaults are filled in, even
  // when there is no support at all, but then the result is false.
  if (const auto withFlags = support.as<IFieldSupport2>())
    return SUCCEEDED(withFlags->GetFieldFlags(moduleField, flags));
  *flags = defaultModuleFlags(moduleField);
  return support != nullptr;
}

bool CModuleFields::getFieldValueInterpretation(const GUID& moduleField, const CLSID& module,
                                                ValueInterpretation* interpretation) {
  *interpretation = ValueInterpretation::kNone;
  const auto support = fieldSupportOf(module);
  const auto interpreting = support.as<IFieldSupport4>();
  // The newer interface is optional: a module without it succeeds with the kNone set above.
  return support &&
         (!interpreting || SUCCEEDED(interpreting->GetFieldValueInterpretation(moduleField, interpretation)));
}
