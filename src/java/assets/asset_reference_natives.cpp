/*
 * Gives Java the references to assets and the parts that a reference consists of. A reference is
 * made from text or from an existing asset, and becomes the peer of the Java object once it is
 * initialized. Its parts can then be reached by number, name or storage ID, its XML and stored
 * bytes read, and the asset itself fetched. Parts have a table of their own, with access to their
 * data, level and names.
 */
#include "cataloging/assets/asset_reference.h"

#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference_part.h"
#include "java/peers.h"
#include "model/catalog/catalog.h"
#include "model/session/pictara_session.h"

namespace {

using Bytes = std::vector<uint8_t>;

bool makeFromText(jni::This& object, CPictaraSession* session, const jni::Xml& reference, const CXString& handlingSet) {
  const auto made = makeObject<CAssetReference>();
  return made->initialize(session, session, reference.text, handlingSet) && object.setPeer(made.get());
}

// Follows the same order as `makeFromText`: initialize first, set the peer last, so that a failure
// leaves no peer behind.
bool makeFromAsset(jni::This& object, CPictaraSession* session, CAsset* asset, const CXString& handlingSet) {
  const auto made = makeObject<CAssetReference>();
  return made->initialize(session, session, asset, handlingSet) && object.setPeer(made.get());
}

/// Nothing for a reference whose stored form is empty.
bool getData(CAssetReference& reference, std::optional<Bytes>* data) {
  // The stored form is written by the underlying asset object, so without one there is nothing to
  // save and the call fails before a stream is made.
  if (!reference.peekIAsset()) return fail(Error::kCatalogNotOpen);
  const auto stream = newMemoryStream();
  if (!stream || FAILED(reference.peekIAsset()->SaveToStream(stream))) return false;
  // `bytes` is empty as an optional when reading failed, which is an error. An optional that holds
  // a vector of length 0 is a success, and leaves `data` unset.
  auto bytes = streams::readAll(stream);
  if (!bytes) return false;
  if (!bytes->empty()) *data = std::move(bytes);
  return true;
}

// One template serves the three kinds of key. The type given in the table, `int32_t`, `CXString`
// or `GUID`, selects the matching overload of `CAssetReference::getPart`.
template <class Name>
bool getPart(CAssetReference& reference, const Name& name, CAssetReferencePart** part) {
  return reference.getPart(name, part);
}

using Reference = java::AssetReference;
constexpr JavaMethod kReferenceNatives[] = {
    {Reference::initNativeFromString, native<makeFromText>()},
    {Reference::initNativeFromAsset, native<makeFromAsset>()},
    {Reference::finalizeNative, finalizeNative},
    {Reference::getPictaraSession, native<&CAssetReference::getPictaraSession>()},
    {Reference::countParts, native<&CAssetReference::countParts>()},
    {Reference::getPart, native<getPart<int32_t>>()},
    {Reference::getPartByName, native<getPart<CXString>>()},
    {Reference::getPartByAssetStorageUID, native<getPart<GUID>>()},
    {Reference::getAsXML,
     native([](CAssetReference& reference, jni::Xml* xml) { return reference.getAsXML(&xml->text); })},
    {Reference::getAsset, native([](CAssetReference& reference, bool transfer, jni::Optional<CCatalog> catalog,
                                    CAsset** asset) { return reference.getAsset(transfer, catalog.object, asset); })},
    {Reference::getData, native<getData>()},
    {Reference::isEqual, native<&CAssetReference::equals>()},
    {Reference::hashCode, native<&CAssetReference::hashCode>()},
    {Reference::getParent, native<getJavaParent<CAssetReference, CPictaraSession>>()},
};

using Part = java::AssetReferencePart;
// `setBinaryData` treats a null array as nothing to do: it reports success and leaves the part
// unchanged. An array of length 0 is not null and is passed on.
constexpr JavaMethod kPartNatives[] = {
    {Part::finalizeNative, finalizeNative},
    {Part::getPictaraSession, native<&CAssetReferencePart::getPictaraSession>()},
    {Part::getAssetStorageUID, native<&CAssetReferencePart::getAssetStorageUID>()},
    {Part::getBinaryData, native<&CAssetReferencePart::getData>()},
    {Part::setBinaryData,
     native([](CAssetReferencePart& part, const Bytes* data) { return !data || part.setBinaryData(*data); })},
    {Part::getLevel, native<&CAssetReferencePart::getLevel>()},
    {Part::getName, native<&CAssetReferencePart::getName>()},
    {Part::getDisplayString, native<&CAssetReferencePart::getDisplayString>()},
};

}  // namespace

CJNIClassRegistration java::AssetReference::registration = javaClass<java::AssetReference, kReferenceNatives>();
CJNIClassRegistration java::AssetReferencePart::registration = javaClass<java::AssetReferencePart, kPartNatives>();
