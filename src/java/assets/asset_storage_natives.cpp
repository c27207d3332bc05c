/*
 * Binds the Java classes for an asset storage and for the list of storages to their C++ objects.
 * The natives of a storage read its name, ID and active state and can change that state; those of
 * the list count the storages and fetch one by index or by ID. The two definitions at the end tie
 * the tables to their classes.
 */
#include "cataloging/assets/asset_storages.h"
#include "java/peers.h"
#include "model/session/pictara_session.h"

namespace {

using Storage = java::AssetStorage;
constexpr JavaMethod kStorageNatives[] = {
    {Storage::finalizeNative, finalizeNative},
    {Storage::getPictaraSession, native<getInheritedSession<CAssetStorage>>()},
    {Storage::getActive, native<&CAssetStorage::getActive>()},
    {Storage::setActive, native<&CAssetStorage::setActive>()},
    {Storage::getAssetStorageUID, native<&CAssetStorage::getAssetStorageUID>()},
    {Storage::getName, native<&CAssetStorage::getName>()},
};

using Storages = java::AssetStorages;
constexpr JavaMethod kStoragesNatives[] = {
    {Storages::finalizeNative, finalizeNative},
    {Storages::getPictaraSession, native<getInheritedSession<CAssetStorages>>()},
    {Storages::countAssetStorages, native<&CAssetStorages::countAssetStorage>()},
    {Storages::getAssetStorage, native([](CAssetStorages& storages, int32_t index, CAssetStorage** storage) {
       // `getAssetStorage` is overloaded for an index and an ID, so lambdas with typed arguments
       // choose between them.
       return storages.getAssetStorage(index, storage);
     })},
    {Storages::getAssetStorageByID, native([](CAssetStorages& storages, const GUID& id, CAssetStorage** storage) {
       return storages.getAssetStorage(id, storage);
     })},
};

}  // namespace

CJNIClassRegistration java::AssetStorage::registration = javaClass<java::AssetStorage, kStorageNatives>();
CJNIClassRegistration java::AssetStorages::registration = javaClass<java::AssetStorages, kStoragesNatives>();
