#include "java/peers.h"
#include "services/pack/orvid_package.h"

namespace {

using Package = COrvidPackage;
using Bytes = std::vector<uint8_t>;

bool makeFromData(jni::This& object, const Bytes* data) {
  const auto package = makeObject<Package>();
  return (!data || package->initializeFromData(*data)) && object.setPeer(package.get());
}

bool makeFromXML(jni::This& object, const CXString& xml) {
  const auto package = makeObject<Package>();
  return package->initializeFromString(xml) && object.setPeer(package.get());
}

/// Also for an object that has no package yet.
template <bool (Package::*initialize)()>
bool makeEmpty(jni::This& object) {
  if (const auto present = findPeer<Package>(peerHandleOf(object.env(), object.object()))) {
    return (present.get()->*initialize)();
  }
  const auto package = makeObject<Package>();
  return (package.get()->*initialize)() && object.setPeer(package.get());
}

bool getData(Package& package, int32_t order, std::optional<Bytes>* data) {
  constexpr int32_t kLastOrder = 2;
  if (order < kPackForeignOrder || order > kLastOrder) return fail(Error::kBadArgument);
  if (package.getDataSize() == 0) return true;
  data->emplace(package.getDataSize());
  return package.getData(**data, order == kPackForeignOrder ? kPackForeignOrder : kPackMachineOrder);
}

/// Nothing for an item that is empty or of another type.
template <class Place, bool (Package::*getInfo)(Place, FourCC*, uint32_t*) const,
          bool (Package::*getData)(Place, FourCC, MutableByteSpan) const>
bool getItemData(Package& package, Place place, FourCC type, std::optional<Bytes>* data) {
  FourCC found = 0;
  uint32_t length = 0;
  if (!(package.*getInfo)(place, &found, &length)) return false;
  if (length == 0 || found != type) return true;
  data->emplace(length);
  return (package.*getData)(place, type, **data);
}

template <class Place, bool (Package::*get)(Place, Package*) const>
bool getPackage(Package& package, Place place, Package** nested) {
  const auto found = makeObject<Package>();
  return (package.*get)(place, found.get()) && SUCCEEDED(found.handOut(nested));
}

template <class Place, bool (Package::*getInfo)(Place, FourCC*, uint32_t*) const>
bool getItemType(Package& package, Place place, FourCC* type) {
  uint32_t length = 0;
  return (package.*getInfo)(place, type, &length);
}

template <class Place, bool (Package::*getInfo)(Place, FourCC*, uint32_t*) const>
bool getItemSize(Package& package, Place place, uint32_t* length) {
  FourCC type = 0;
  return (package.*getInfo)(place, &type, length);
}

bool hasItem(Package& package, FourCC key, bool* result) {
  *result = package.hasItem(key);
  return package.view().isRecord();
}

/// 0 behind the last item.
bool getKey(Package& package, uint32_t index, FourCC* key) {
  return package.view().isRecord() &&
         (index >= static_cast<uint32_t>(package.view().count()) || package.getIndKey(index, key));
}

constexpr JavaMethod kNatives[] = {
    {java::Pack::finalizeNative, finalizeNative},
    {java::Pack::initNativeFromData, native<makeFromData>()},
    {java::Pack::initNativeFromString, native<makeFromXML>()},
    {java::Pack::initializeFromData,
     native([](Package& package, const Bytes* data) { return !data || package.initializeFromData(*data); })},
    {java::Pack::initializeAsRecord, native<makeEmpty<&Package::initializeAsRecord>>()},
    {java::Pack::initializeAsList, native<makeEmpty<&Package::initializeAsList>>()},

    {java::Pack::getDataSize, native<&Package::getDataSize>()},
    {java::Pack::getData, native<getData>()},
    {java::Pack::getType, native([](Package& package, FourCC* type) {
       uint32_t size = 0;
       return package.getInfo(type, &size);
     })},
    {java::Pack::getSize, native([](Package& package, uint32_t* size) {
       FourCC type = 0;
       return package.getInfo(&type, size);
     })},
    {java::Pack::countItems, native<&Package::countItems>()},
    {java::Pack::swap, native<&Package::swap>()},
    {java::Pack::toString, native([](Package& package, jni::Xml* xml) { return package.getAsXML(&xml->text); })},

    {java::Pack::getItemTypeAt, native<getItemType<uint32_t, &Package::getItemInfoAt>>()},
    {java::Pack::getItemSizeAt, native<getItemSize<uint32_t, &Package::getItemInfoAt>>()},
    {java::Pack::getItemDataAt, native<getItemData<uint32_t, &Package::getItemInfoAt, &Package::getItemDataAt>>()},
    {java::Pack::getPackageAt, native<getPackage<uint32_t, &Package::getPackageAt>>()},
    {java::Pack::getBooleanAt, native<&Package::getBoolAt>()},
    {java::Pack::getByteAt, native<&Package::getInt8At>()},
    {java::Pack::getShortAt, native<&Package::getInt16At>()},
    {java::Pack::getIntAt, native<&Package::getInt32At>()},
    {java::Pack::getLongAt, native<&Package::getInt64At>()},
    {java::Pack::getGuidAt, native<&Package::getGuidAt>()},
    {java::Pack::getDoubleAt, native<&Package::getFloat64At>()},
    {java::Pack::getStringAt, native<&Package::getUStringAt>()},
    {java::Pack::deleteItemAt, native<&Package::deleteItemAt>()},
    {java::Pack::putItemDataAt, native([](Package& package, FourCC type, const Bytes* data, uint32_t index) {
       return !data || package.putItemDataAt(type, *data, index);
     })},
    {java::Pack::putPackageAt, native([](Package& package, const Package* value, uint32_t index) {
       return package.putPackageAt(*value, index);
     })},
    {java::Pack::putBooleanAt, native<&Package::putBoolAt>()},
    {java::Pack::putByteAt, native<&Package::putInt8At>()},
    {java::Pack::putShortAt, native<&Package::putInt16At>()},
    {java::Pack::putIntAt, native<&Package::putInt32At>()},
    {java::Pack::putLongAt, native<&Package::putInt64At>()},
    {java::Pack::putGUIDAt, native<&Package::putGuidAt>()},
    {java::Pack::putDoubleAt, native<&Package::putFloat64At>()},
    {java::Pack::putStringAt, native<&Package::putUStringAt>()},

    {java::Pack::getIndKey, native<getKey>()},
    {java::Pack::hasItem, native<hasItem>()},
    {java::Pack::getItemSize, native<getItemSize<FourCC, &Package::getItemInfo>>()},
    {java::Pack::getItemType, native<getItemType<FourCC, &Package::getItemInfo>>()},
    {java::Pack::getItemData, native<getItemData<FourCC, &Package::getItemInfo, &Package::getItemData>>()},
    {java::Pack::getPackage, native<getPackage<FourCC, &Package::getPackage>>()},
    {java::Pack::getBoolean, native<&Package::getBool>()},
    {java::Pack::getByte, native<&Package::getInt8>()},
    {java::Pack::getShort, native<&Package::getInt16>()},
    {java::Pack::getInt, native<&Package::getInt32>()},
    {java::Pack::getIntArray, native<&Package::getInt32Array>()},
    {java::Pack::getLong, native<&Package::getInt64>()},
    {java::Pack::getGUID, native<&Package::getGuid>()},
    {java::Pack::getDouble, native<&Package::getFloat64>()},
    {java::Pack::getString, native<&Package::getUString>()},
    {java::Pack::deleteItem, native<&Package::deleteItem>()},
    {java::Pack::putItemData, native([](Package& package, FourCC key, FourCC type, const Bytes* data) {
       return !data || package.putItemData(key, type, *data);
     })},
    {java::Pack::putPackage,
     native([](Package& package, FourCC key, const Package* value) { return package.putPackage(key, *value); })},
    {java::Pack::putBoolean, native<&Package::putBool>()},
    {java::Pack::putByte, native<&Package::putInt8>()},
    {java::Pack::putShort, native<&Package::putInt16>()},
    {java::Pack::putInt, native<&Package::putInt32>()},
    {java::Pack::putIntArray, native([](Package& package, FourCC key, const std::vector<int32_t>& values) {
       return package.putItemData(key, pack_type::kLong, bytesOf(values));
     })},
    {java::Pack::putLong, native<&Package::putInt64>()},
    {java::Pack::putGUID, native<&Package::putGuid>()},
    {java::Pack::putDouble, native<&Package::putFloat64>()},
    {java::Pack::putString, native<&Package::putUString>()},
};

}  // namespace

CJNIClassRegistration java::Pack::registration = javaClass<java::Pack, kNatives>();
