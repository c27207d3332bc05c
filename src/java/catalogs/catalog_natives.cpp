#include "model/catalog/catalog.h"

#include "cataloging/assets/asset_reference.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/layout.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/pack/orvid_package.h"
#include "services/users/user_permissions.h"

namespace {

using Bytes = std::vector<uint8_t>;

/// For what only a server does.
template <auto operation, class... Arguments>
bool onServer(CCatalog& catalog, Arguments... arguments) {
  bool remote = false;
  return catalog.getIsRemoteCatalog(&remote) &&
         (remote || fail(ErrorCode(ClassesError::kNotOnServer, "PictaraClasses"))) &&
         (catalog.*operation)(arguments...);
}

/// Without data nothing is sent.
bool sendData(CCatalog& catalog, const CXString& receiver, const Bytes* data, std::optional<Bytes>* reply) {
  if (!data) return true;
  void* block = nullptr;
  if (!catalog.sendMessage(receiver, data->data(), static_cast<uint32_t>(data->size()), &block)) return false;
  const std::unique_ptr<void, decltype(&ommDisposePtr)> owner(block, ommDisposePtr);
  const auto* bytes = static_cast<const uint8_t*>(block);
  if (bytes) reply->emplace(bytes, bytes + ommGetPtrSize(block));
  return true;
}

template <class... Engine>
using EmptyCopy = bool (CCatalog::*)(const CXString&, Engine..., CCatalogCollection**);

using Catalog = java::Catalog;
constexpr JavaMethod kNatives[] = {
    {Catalog::finalizeNative, finalizeNative},
    {Catalog::getPictaraSession, native<&CCatalog::getPictaraSession>()},
    {Catalog::getParent, native<getJavaParent<CCatalog, CServer, CPictaraSession>>()},
    {Catalog::getID, native<&CCatalog::getID>()},
    {Catalog::isEqual, native<&CCatalog::equals>()},
    {Catalog::hashCode, native<&CCatalog::hashCode>()},

    {Catalog::getName, native<&CCatalog::getName>()},
    {Catalog::setName, native<&CCatalog::setName>()},
    {Catalog::getFullName, native<&CCatalog::getFullName>()},
    {Catalog::getCatalogServer, native<&CCatalog::getCatalogServer>()},
    {Catalog::getIsRemoteCatalog, native<&CCatalog::getIsRemoteCatalog>()},
    {Catalog::getIsReadOnly, native<&CCatalog::getIsReadOnly>()},
    {Catalog::getAllowSharing, native<onServer<&CCatalog::getAllowSharing, bool*>>()},
    {Catalog::setAllowSharing, native<onServer<&CCatalog::setAllowSharing, bool>>()},
    {Catalog::getPublishToWWW, native<onServer<&CCatalog::getPublishToWWW, bool*>>()},
    {Catalog::setPublishToWWW, native<onServer<&CCatalog::setPublishToWWW, bool>>()},
    {Catalog::getCentralAssetLocation, native<&CCatalog::getCentralAssetLocation>()},
    {Catalog::setCentralAssetLocation, native([](CCatalog& catalog, jni::Optional<CAssetReference> location) {
       return catalog.setCentralAssetLocation(location.object);
     })},
    {Catalog::getCentralAssetLocationUsage, native<&CCatalog::getCentralAssetLocationUsage>()},
    {Catalog::setCentralAssetLocationUsage, native<&CCatalog::setCentralAssetLocationUsage>()},
    {Catalog::getKeepCategoryNamesUnique, native<&CCatalog::getKeepCategoryNamesUnique>()},
    {Catalog::setKeepCategoryNamesUnique, native<&CCatalog::setKeepCategoryNamesUnique>()},
    {Catalog::getKeepDeleted, native<&CCatalog::getKeepDeleted>()},
    {Catalog::setKeepDeleted, native<&CCatalog::setKeepDeleted>()},
    {Catalog::getNativeThumbnailSize, native<&CCatalog::getNativeThumbnailSize>()},
    {Catalog::setNativeThumbnailSize, native<&CCatalog::setNativeThumbnailSize>()},
    {Catalog::getWriteMetadataToAssets, native<&CCatalog::getWriteMetadataToAssets>()},
    {Catalog::setWriteMetadataToAssets, native<&CCatalog::setWriteMetadataToAssets>()},
    {Catalog::getPropertiesPack, native<&CCatalog::getProperties>()},
    {Catalog::setPropertiesPack, mainNative([](CCatalog& catalog, const jni::PackBytes& properties) {
       return catalog.setProperties(properties.pack);
     })},

    {Catalog::getRecordLayout1, native<&CCatalog::getRecordLayout>()},
    {Catalog::getCategoryLayout1, native<&CCatalog::getCategoryLayout>()},
    {Catalog::getUserPermissions, native<&CCatalog::getUserPermissions>()},
    {Catalog::getCatalogReference, native<&CCatalog::getCatalogReference>()},

    {Catalog::getRecordsDeleted, native<&CCatalog::getRecordsDeleted>()},
    {Catalog::recoverDeletedRecords, native<&CCatalog::recoverDeletedRecords>()},
    {Catalog::rebuild, native<&CCatalog::rebuild>()},
    {Catalog::compress, native<&CCatalog::compress>()},
    {Catalog::backup, native<onServer<&CCatalog::backup, const CXString&>>()},
    {Catalog::convertTo, native<onServer<&CCatalog::convertTo, const CXString&, const GUID&>>()},
    {Catalog::newEmptyCopy, native<onServer<EmptyCopy<const GUID&>(&CCatalog::newEmptyCopy), const CXString&,
                                            const GUID&, CCatalogCollection**>>()},
    {Catalog::newEmptyCopy1,
     native<onServer<EmptyCopy<>(&CCatalog::newEmptyCopy), const CXString&, CCatalogCollection**>>()},
    {Catalog::sendMessage,
     native([](CCatalog& catalog, const CXString& receiver, const CXString& message, const CXString& parameters,
               CXString* reply) { return catalog.sendMessage(receiver, message, parameters, reply); })},
    {Catalog::sendMessage1, native<sendData>()},
};

}  // namespace

CJNIClassRegistration java::Catalog::registration = javaClass<java::Catalog, kNatives>();
