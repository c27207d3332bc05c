/*
 * Finds the enabled bridge modules and runs calls over them. listBridges collects those that
 * answer a given interface; two queries only ask whether there are any, while callMetadataModules
 * goes through them and names each one to the values object as the source before its turn.
 */
#include "operations/saving/metadata_modules.h"

#include "base/error/error.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/plugins/field_support.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/fields/field_def.h"
#include "model/record/catalog_fields.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

template <class Bridge>
using Bridges = std::vector<std::pair<CLSID, CInterfacePtr<Bridge>>>;

// Nothing is returned when the store manager fails, but an empty list when there is no environment
// or no manager. Modules that are disabled or lack the interface are skipped.
template <class Bridge>
std::optional<Bridges<Bridge>> listBridges(CAppEnv* env) {
  IAssetStoreMgr* stores = env ? env->assetStoreMgr.get() : nullptr;
  int32_t count = 0;
  if (stores && FAILED(stores->GetModuleCount(&count))) return std::nullopt;

  Bridges<Bridge> modules;
  for (int32_t i = 0; i < count; ++i) {
    CLSID id;
    CInterfacePtr<IPlugInModule> module;
    if (FAILED(stores->GetModuleClassID(i, &id))) return std::nullopt;
    // Asked before GetModule, so that a disabled module is not even fetched.
    if (!isModuleEnabled(stores, id, ModuleRole::kBridge)) continue;
    if (FAILED(stores->GetModule(id, module.out()))) return std::nullopt;
    if (auto bridge = module.as<Bridge>()) modules.emplace_back(id, std::move(bridge));
  }
  return modules;
}

template <class Bridge>
bool hasBridge(CAppEnv* env) {
  const auto bridges = listBridges<Bridge>(env);
  return bridges && !bridges->empty();
}

bool hasFieldLinkedForSaving(CAppEnv* env, ICatalog* catalog, LayoutKind table) {
  const CCatalogFields fields(env, catalog, table);
  for (int32_t index = 0, count = fields.countFields(); index < count; ++index) {
    if (CFieldDef field; fields.getIndField(index, &field) && field.GetWhenSaving()) return true;
  }
  return false;
}

}  // namespace

// A manager without IAssetStoreMgr7 is only asked whether the module is active, so `role` has no
// effect there. A failed query counts as disabled.
bool isModuleEnabled(IAssetStoreMgr* stores, const CLSID& module, ModuleRole role) {
  const auto roles = queryInterface<IAssetStoreMgr7>(stores);
  bool active = false;
  return SUCCEEDED(roles ? roles->GetModuleRole(module, role, &active) : stores->IsModuleActive(module, &active)) &&
         active;
}

bool hasMetadataModule(CAppEnv* env) { return hasBridge<IAssetMetadata2>(env); }

bool anythingWritesBack(CAppEnv* env, ICatalog* catalog) {
  const ErrorSilencer quiet;
  // A bridge that answers only IAssetMetadata counts here, but not in hasMetadataModule.
  return hasBridge<IAssetMetadata>(env) || hasFieldLinkedForSaving(env, catalog, LayoutKind::kRecords) ||
         hasFieldLinkedForSaving(env, catalog, LayoutKind::kCategories);
}

bool callMetadataModules(CAppEnv* env, ICatalog* catalog, IUnknown* values,
                         const std::function<HRESULT(IAssetMetadata2*, IAssetMetadata2::CatalogReference)>& call) {
  const auto modules = listBridges<IAssetMetadata2>(env);
  // Without bridges this succeeds before the catalog is looked at.
  if (!modules || modules->empty()) return modules.has_value();
  const auto reference = catalogReferenceOf(catalog);
  if (!reference) return false;

  const auto source = queryInterface<IAssetInformationSrc2>(values);
  const auto fields = queryInterface<IFieldSupport>(values);
  CLSID formerModule;
  CInterfacePtr<IFieldSupport> formerFields;
  // A values object that has a source must let it be read first, or it could not be put back
  // afterwards.
  if (source && (!fields || FAILED(source->getSource(&formerModule, formerFields.out())))) return false;

  const bool succeeded = std::ranges::all_of(*modules, [&](const auto& module) {
    return (!source || SUCCEEDED(source->setSource(module.first, fields))) &&
           SUCCEEDED(call(module.second, *reference));
  });
  // Restores the former source before `succeeded` is looked at, so that this also happens after a
  // bridge has failed.
  return (!source || SUCCEEDED(source->setSource(formerModule, formerFields))) && succeeded;
}
