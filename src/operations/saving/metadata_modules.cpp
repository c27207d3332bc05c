#include "operations/saving/metadata_modules.h"

#include "interfaces/catalog/asset_information.h"
#include "interfaces/plugins/field_support.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

using Modules = std::vector<std::pair<CLSID, CInterfacePtr<IAssetMetadata2>>>;

std::optional<Modules> listModules(CAppEnv* env) {
  IAssetStoreMgr* stores = env ? env->assetStoreMgr.get() : nullptr;
  int32_t count = 0;
  if (stores && FAILED(stores->GetModuleCount(&count))) return std::nullopt;

  Modules modules;
  for (int32_t i = 0; i < count; ++i) {
    CLSID id;
    CInterfacePtr<IPlugInModule> module;
    if (FAILED(stores->GetModuleClassID(i, &id))) return std::nullopt;
    if (!isModuleEnabled(stores, id, ModuleRole::kBridge)) continue;
    if (FAILED(stores->GetModule(id, module.out()))) return std::nullopt;
    if (auto bridge = module.as<IAssetMetadata2>()) modules.emplace_back(id, std::move(bridge));
  }
  return modules;
}

}  // namespace

bool isModuleEnabled(IAssetStoreMgr* stores, const CLSID& module, ModuleRole role) {
  const auto roles = queryInterface<IAssetStoreMgr7>(stores);
  bool active = false;
  return SUCCEEDED(roles ? roles->GetModuleRole(module, role, &active) : stores->IsModuleActive(module, &active)) &&
         active;
}

bool hasMetadataModule(CAppEnv* env) { return !listModules(env).value_or(Modules()).empty(); }

bool callMetadataModules(CAppEnv* env, ICatalog* catalog, IUnknown* values,
                         const std::function<HRESULT(IAssetMetadata2*, IAssetMetadata2::CatalogReference)>& call) {
  const auto modules = listModules(env);
  if (!modules || modules->empty()) return modules.has_value();
  const auto reference = catalogReferenceOf(catalog);
  if (!reference) return false;

  const auto source = queryInterface<IAssetInformationSrc2>(values);
  const auto fields = queryInterface<IFieldSupport>(values);
  CLSID formerModule;
  CInterfacePtr<IFieldSupport> formerFields;
  if (source && (!fields || FAILED(source->getSource(&formerModule, formerFields.out())))) return false;

  const bool succeeded = std::ranges::all_of(*modules, [&](const auto& module) {
    return (!source || SUCCEEDED(source->setSource(module.first, fields))) &&
           SUCCEEDED(call(module.second, *reference));
  });
  return (!source || SUCCEEDED(source->setSource(formerModule, formerFields))) && succeeded;
}
