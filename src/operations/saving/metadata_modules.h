// The active metadata bridges of an environment that answer IAssetMetadata2.
#pragma once

#include <functional>

#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/metadata_bridge.h"

struct CAppEnv;

bool isModuleEnabled(IAssetStoreMgr* stores, const CLSID& module, ModuleRole role);

bool hasMetadataModule(CAppEnv* env);

/// Stores and filters get to see only the fields that are linked for saving; a bridge may write whatever it likes.
bool anythingWritesBack(CAppEnv* env, struct ICatalog* catalog);

/// Calls each in turn, up to the first failure. `values`, a record or a category object, is told which one is speaking.
bool callMetadataModules(CAppEnv* env, struct ICatalog* catalog, IUnknown* values,
                         const std::function<HRESULT(IAssetMetadata2*, IAssetMetadata2::CatalogReference)>& call);
