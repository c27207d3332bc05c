// Which objects of the system the Java classes stand for. An operation that takes or gives such an object is a native
// as it stands.
#pragma once

#include "base/java/java_vm.h"
#include "base/java/native.h"
#include "services/heap/ref.h"
#include "services/streams/data_stream.h"

#define FOLIONIX_JAVA_PEER(peer, javaClass) \
  class peer;                               \
  template <>                               \
  struct PeerClass<peer> {                  \
    using Class = java::javaClass;          \
  };

FOLIONIX_JAVA_PEER(CActivityMonitor, ActivityMonitor)
FOLIONIX_JAVA_PEER(CAsset, Asset)
FOLIONIX_JAVA_PEER(CAssetEnumeration, AssetEnumeration)
FOLIONIX_JAVA_PEER(CAssetFormat, AssetFormat)
FOLIONIX_JAVA_PEER(CAssetFormats, AssetFormats)
FOLIONIX_JAVA_PEER(CAssetReference, AssetReference)
FOLIONIX_JAVA_PEER(CAssetReferencePart, AssetReferencePart)
FOLIONIX_JAVA_PEER(CAssetStorage, AssetStorage)
FOLIONIX_JAVA_PEER(CAssetStorages, AssetStorages)
FOLIONIX_JAVA_PEER(CAuthenticationManager, AuthenticationManager)
FOLIONIX_JAVA_PEER(CCatalog, Catalog)
FOLIONIX_JAVA_PEER(CCatalogCollection, CatalogCollection)
FOLIONIX_JAVA_PEER(CCategories, Categories)
FOLIONIX_JAVA_PEER(CCollectionPeer, MultiCatalogCollection)
FOLIONIX_JAVA_PEER(CField, Field)
FOLIONIX_JAVA_PEER(CFieldDefinitions, FieldDefinitions)
FOLIONIX_JAVA_PEER(CFieldList, FieldList)
FOLIONIX_JAVA_PEER(CFields, Fields)
FOLIONIX_JAVA_PEER(CGroup, Group)
FOLIONIX_JAVA_PEER(CGroups, Groups)
FOLIONIX_JAVA_PEER(CLayout, Layout)
FOLIONIX_JAVA_PEER(CNativeModule, NativeModule)
FOLIONIX_JAVA_PEER(CNativeModules, NativeModules)
FOLIONIX_JAVA_PEER(COrvidPackage, Pack)
FOLIONIX_JAVA_PEER(CPictaraSession, PictaraSession)
FOLIONIX_JAVA_PEER(CRecords, Records)
FOLIONIX_JAVA_PEER(CServer, Server)
FOLIONIX_JAVA_PEER(CServerCatalog, ServerCatalog)
FOLIONIX_JAVA_PEER(CServerCatalogs, ServerCatalogs)
FOLIONIX_JAVA_PEER(CStringEnumList, StringEnumList)
FOLIONIX_JAVA_PEER(CUserContext, UserContext)
FOLIONIX_JAVA_PEER(CUserPermission, UserPermission)
FOLIONIX_JAVA_PEER(CUserPermissions, UserPermissions)

#undef FOLIONIX_JAVA_PEER

/// The Java objects of these also know some values of their peer.
#define FOLIONIX_JAVA_PEER(peer, javaClass)             \
  class peer;                                           \
  template <>                                           \
  struct PeerClass<peer> {                              \
    using Class = java::javaClass;                      \
    static jobject newObject(JNIEnv* env, peer* peer_); \
  };

FOLIONIX_JAVA_PEER(CCategory, Category)
FOLIONIX_JAVA_PEER(CFieldDefinition, FieldDefinition)
FOLIONIX_JAVA_PEER(CFieldListEntry, FieldListEntry)
FOLIONIX_JAVA_PEER(CRecord, Record)
FOLIONIX_JAVA_PEER(CStringEnum, StringEnum)

#undef FOLIONIX_JAVA_PEER

/// The peer is a `CCollectionPeer`.
class CMultiCatalogCollection;
template <>
struct PeerClass<CMultiCatalogCollection> {
  using Class = java::MultiCatalogCollection;
  static jobject newObject(JNIEnv* env, CMultiCatalogCollection* collection);
  static PeerRef<CMultiCatalogCollection> find(PeerHandle handle);
};

template <>
struct PeerClass<CDataStream> {
  using Class = java::InputDataStream;
};

/// A stream that Java writes to. One that it reads is a `CDataStream*`.
struct OutputStream {
  CDataStream* stream = nullptr;
};
template <>
struct jni::Value<OutputStream> : jni::Value<CDataStream*> {
  static constexpr Type kType{"", java::OutputDataStream::kClass};
  static OutputStream pass(const Held& held) { return {held.get()}; }
  static bool write(JNIEnv* env, OutputStream value, jobject* result) {
    const PeerRef<CDataStream> owner(value.stream);
    *result = newPeerObject<java::OutputDataStream>(env, value.stream);
    return *result != nullptr;
  }
};

/// The native `getPictaraSession` of a `T` that inherits the operation.
template <class T>
bool getInheritedSession(T& object, CPictaraSession** session) {
  return object.getPictaraSession(session);
}

/// The native `getParent` of a `T`, whose parent is one of these classes. No parent, or another one, is null.
template <class T, class... Parents>
bool getJavaParent(T& object, jobject* result) {
  CRefPtr<IRef> parent;
  JNIEnv* env = nullptr;
  if (!object.getParent(parent.out()) || !parent) return true;
  if (!jniAttachCurrentThread(&env)) return false;
  bool success = true;
  const auto isA = [&]<class Parent>(Parent* found) {
    if (found) success = toJavaObject(env, found, result);
    return found != nullptr;
  };
  static_cast<void>((isA(dynamic_cast<Parents*>(parent.get())) || ...));
  return success;
}
