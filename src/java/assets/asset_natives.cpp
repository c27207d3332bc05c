/*
 * Gives Java the operations of an asset and of an enumeration of assets. Most natives go straight
 * to a member function. The helpers cover the rest: they pick one of two values that C++ delivers
 * together, read Java streams before a sub-asset is made, and turn a "versioned" flag into an
 * optional result. The tables join Java's natives to these functions, and the registrations at the
 * end join the tables to their classes. A helper returns false when the call below it fails,
 * except `hashOf`, which falls back to 0.
 */
#include "cataloging/assets/asset.h"

#include "cataloging/assets/asset_enumeration.h"
#include "cataloging/assets/asset_reference.h"
#include "java/assets/java_stream.h"
#include "java/peers.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"

namespace {

// The peer is set only after `initialize` has succeeded, so a reference that cannot be turned into
// an asset never gives the Java object a half-made peer.
bool makeFromText(jni::This& object, CPictaraSession* session, const jni::Xml& reference, const CXString& handlingSet) {
  const auto asset = makeObject<CAsset>();
  return asset->initialize(session, session, reference.text, handlingSet, true) && object.setPeer(asset.get());
}

/// The same for objects that are the same asset.
uint32_t hashOf(CAsset& asset) {
  // A hash has no way to report failure, so the error of a failed name lookup is silenced and the
  // hash is 0. Only the name goes into it: two assets called "a.jpg" in different containers share
  // a hash, which Java allows, and `isEqual` tells them apart.
  const ErrorSilencer silence;
  CXString name;
  return asset.getNameInContainer(&name) ? static_cast<uint32_t>(std::hash<std::u16string_view>()(name.view())) : 0;
}

// `getMacFileInfo` delivers type and creator together. The flag decides which of them lands in
// `code`; the other goes into a local that is dropped.
template <bool type>
bool getMacCode(CAsset& asset, CXString* code) {
  CXString other;
  return type ? asset.getMacFileInfo(code, &other) : asset.getMacFileInfo(&other, code);
}

// Works as `getMacCode` does: both dates are fetched, and the flag decides which one reaches Java.
// The creation date is the first argument of `getAssetDates`, the modification date the second.
template <bool created>
bool getDate(CAsset& asset, jni::Date* date) {
  uint32_t other = 0;
  return created ? asset.getAssetDates(&date->seconds, &other) : asset.getAssetDates(&other, &date->seconds);
}

// True opens the data stream and false the resource stream; the natives table fixes the choice for
// each Java method.
template <bool data>
bool openInput(CAsset& asset, CDataStream** stream) {
  return asset.openStream(data, StreamMode::kRead, stream);
}

template <bool data>
bool openOutput(CAsset& asset, OutputStream* stream) {
  return asset.openStream(data, StreamMode::kWrite, &stream->stream);
}

// Both Java streams are read to their end before the container is touched, so an exception from
// either one leaves no partly written sub-asset behind.
bool createSubAsset(CAsset& container, const CXString& name, const CXString& extension, const CXString& type,
                    const CXString& creator, const jni::Date* created, const jni::Date* modified, jobject data,
                    jobject resources, CAsset** asset) {
  const auto dataStream = data ? CJDataStream::read(data) : nullptr;
  const auto resourceStream = resources ? CJDataStream::read(resources) : nullptr;
  // A null result has two meanings. Without a Java stream it just means that there is no such
  // data; with one it means that reading failed, and only then does the call stop.
  if ((data && !dataStream) || (resources && !resourceStream)) return false;
  StreamAssetDescription description{.name = name,
                                     .data = dataStream,
                                     .fork = resourceStream,
                                     .macType = type,
                                     .macCreator = creator,
                                     .extension = extension};
  // A date that Java leaves null is not set, so the description keeps its own default for it.
  if (created) description.created = created->seconds;
  if (modified) description.modified = modified->seconds;
  return container.createSubAsset(description, asset);
}

// ---- What only a versioned asset has

template <class T, bool (CAsset::*get)(bool*, T*) const>
bool getIfVersioned(CAsset& asset, std::optional<T>* result) {
  // Three outcomes are kept apart: false for a failed call, true with an empty `result` for an
  // asset without versions, and true with a value for a versioned one. `value` is ignored when the
  // flag is false.
  bool versioned = false;
  T value{};
  if (!(asset.*get)(&versioned, &value)) return false;
  if (versioned) *result = std::move(value);
  return true;
}

// The getter delivers plain seconds, so the result is fetched as a number first and then wrapped
// as the date type that is passed to Java.
bool getCheckinDate(CAsset& asset, std::optional<jni::Date>* date) {
  std::optional<uint32_t> seconds;
  if (!getIfVersioned<uint32_t, &CAsset::getCheckinDate>(asset, &seconds)) return false;
  if (seconds) *date = jni::Date{*seconds};
  return true;
}

// Not done through `getIfVersioned`, since the picture arrives in a handle. Its bytes are copied
// into the vector because `handle` ends with this function.
bool getCheckinThumbnail(CAsset& asset, std::optional<std::vector<uint8_t>>* thumbnail) {
  bool versioned = false;
  OwnedHandle handle;
  if (!asset.getCheckinThumbnail(&versioned, handle.out())) return false;
  if (versioned) thumbnail->emplace(handle.bytes().begin(), handle.bytes().end());
  return true;
}

/// The version that was used before; 0 for an asset without versions.
bool useVersion(CAsset& asset, int32_t version, int32_t* previous) {
  // Java gets a plain number here, not an optional one, so `previous` is overwritten with 0 when
  // the asset turns out to have no versions.
  bool versioned = false;
  if (!asset.useVersion(version, &versioned, previous)) return false;
  if (!versioned) *previous = 0;
  return true;
}

// The enumeration can succeed and still deliver no asset. Java's caller expects an object or an
// exception, so a null asset becomes an index error; `hasMoreAssets` is the way to ask beforehand.
bool getNextAsset(CAssetEnumeration& assets, CAsset** asset) {
  return assets.getNextAsset(asset) && (*asset || fail(Error::kIndexOutOfRange));
}

using Asset = java::Asset;
constexpr JavaMethod kAssetNatives[] = {
    {Asset::initNativeFromString, native<makeFromText>()},
    {Asset::finalizeNative, finalizeNative},
    {Asset::getPictaraSession, native<&CAsset::getPictaraSession>()},
    {Asset::getParent,
     native<getJavaParent<CAsset, CAsset, CAssetReference, CAssetEnumeration, CRecord, CPictaraSession>>()},
    {Asset::isEqual, native<&CAsset::isSameAsset>()},
    {Asset::hashCode, native<hashOf>()},
    {Asset::close, native<&CAsset::reset>()},

    {Asset::getAsFilePath, native<&CAsset::getFilePath>()},
    {Asset::getFileNameExtension, native<&CAsset::getFileNameExtension>()},
    {Asset::getMacFileType, native<getMacCode<true>>()},
    {Asset::getMacFileCreator, native<getMacCode<false>>()},
    {Asset::getNameInContainer, native<&CAsset::getNameInContainer>()},
    {Asset::getOriginalName1, native<&CAsset::getOriginalName>()},
    {Asset::getCreationDate, native<getDate<true>>()},
    {Asset::getModificationDate, native<getDate<false>>()},
    {Asset::hasDataStream, native<&CAsset::hasDataStream>()},
    {Asset::openInputDataStream, native<openInput<true>>()},
    {Asset::openInputRsrcStream, native<openInput<false>>()},
    {Asset::openOutputDataStream, native<openOutput<true>>()},
    {Asset::openOutputRsrcStream, native<openOutput<false>>()},

    {Asset::getContainer, native<&CAsset::getContainer>()},
    {Asset::getSubAssets, native<&CAsset::getSubAssets>()},
    {Asset::getSubAsset, native<&CAsset::getSubAssetByName>()},
    {Asset::createSubAsset, native<createSubAsset>()},
    {Asset::createSubAssetFromAsset, native([](CAsset& container, const CAsset* source, CAsset** asset) {
       // The lambda picks the overload that takes a source asset, as opposed to the one above that
       // takes a description.
       return container.createSubAsset(source, asset);
     })},

    {Asset::deleteAsset, native<&CAsset::deleteAsset>()},
    {Asset::copyFrom, native<&CAsset::copyFrom>()},
    {Asset::rename1, native<&CAsset::rename>()},
    {Asset::convert, native<&CAsset::convert>()},
    {Asset::redirect, native<&CAsset::redirect>()},

    {Asset::getVersionNumbers, native<getIfVersioned<std::vector<int32_t>, &CAsset::getVersionNumbers>>()},
    {Asset::useVersion, native<useVersion>()},
    {Asset::getCheckinDate, native<getCheckinDate>()},
    {Asset::getCheckinUser, native<getIfVersioned<CXString, &CAsset::getCheckinUser>>()},
    {Asset::getCheckinComment, native<getIfVersioned<CXString, &CAsset::getCheckinComment>>()},
    {Asset::setCheckinComment1, native([](CAsset& asset, const CXString& comment) {
       // The flag is required by the call but not passed on, so Java is not told whether the asset
       // had versions to comment on.
       bool versioned = false;
       return asset.setCheckinComment(comment, &versioned);
     })},
    {Asset::getCheckinThumbnail1, native<getCheckinThumbnail>()},
};

constexpr JavaMethod kEnumerationNatives[] = {
    {java::AssetEnumeration::finalizeNative, finalizeNative},
    {java::AssetEnumeration::getPictaraSession, native<&CAssetEnumeration::getPictaraSession>()},
    {java::AssetEnumeration::hasMoreAssets, native<&CAssetEnumeration::hasMoreAssets>()},
    {java::AssetEnumeration::nextAsset1, native<getNextAsset>()},
    {java::AssetEnumeration::close, native<&CAssetEnumeration::reset>()},
};

}  // namespace

CJNIClassRegistration java::Asset::registration = javaClass<java::Asset, kAssetNatives>();
CJNIClassRegistration java::AssetEnumeration::registration = javaClass<java::AssetEnumeration, kEnumerationNatives>();
