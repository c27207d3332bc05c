#include "model/record/record.h"

#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference.h"
#include "java/assets/action_results.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"
#include "model/categories/categories.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/fields.h"
#include "model/record/records.h"
#include "model/session/pictara_session.h"

namespace {

bool doAction(CRecord& record, const CXString& action, jni::Optional<CAsset> target, CAssetEnumeration** assets) {
  return runAssetAction(record, assets, [&](IAssetAccessCollection2* results) {
    return record.doAction(action, target.object, frontCollection().get(), results);
  });
}

bool openFields(CRecord& record, PeerHandle* handle) {
  CFields* fields = nullptr;
  return record.getFields(&fields) && openPeer(fields, handle);
}

using Record = java::Record;
constexpr JavaMethod kRecordNatives[] = {
    {Record::finalizeNative, finalizeNative},
    {Record::getPictaraSession, native<&CRecord::getPictaraSession>()},
    {Record::getParent, native<getJavaParent<CRecord, CRecords>>()},
    {Record::getCatalogCollection, native<&CRecord::getCatalogCollection>()},
    {Record::getCollectionIndex, native<&CRecord::getCollectionIndex>()},
    {Record::isEqual, native<&CRecord::equals>()},
    {Record::hashCode, native<&CRecord::hashCode>()},

    {Record::openFields, native<openFields>()},
    {Record::getCategories, native<&CRecord::getCategories>()},
    {Record::getIsReadOnly, native<&CRecord::getIsReadOnly>()},
    {Record::save, native<&CRecord::save>()},
    {Record::deleteRecord, native([](CRecord& record) { return record.deleteRecord(false); })},
    {Record::deleteRecord1, native<&CRecord::deleteRecord>()},
    {Record::exportRecordToPath, native<&CRecord::exportRecord>()},
    {Record::optimizeThumbnail, native<&CRecord::optimizeThumbnail>()},
    {Record::rotateThumbnail, native<&CRecord::rotateThumbnail>()},

    {Record::getAssetReference, native<&CRecord::getAssetReference>()},
    {Record::setAssetReference, native<&CRecord::setAssetReference>()},
    {Record::updateAssetReference, native<&CRecord::updateAssetReference>()},
    {Record::update, native<&CRecord::update>()},
    {Record::showLocation, native<&CRecord::showLocation>()},
    {Record::copyAssetTo, native<&CRecord::copyAssetTo>()},
    {Record::moveAssetTo, native<&CRecord::moveAssetTo>()},
    {Record::convertAsset, native<&CRecord::convertAsset>()},
    {Record::renameAsset1, native<&CRecord::renameAsset>()},
    {Record::checkOut, native<&CRecord::checkOut>()},
    {Record::undoCheckOut, native<&CRecord::undoCheckOut>()},
    {Record::checkIn1, native<&CRecord::checkIn>()},
    {Record::rollback1, native<&CRecord::rollback>()},
    {Record::doActionNative, mainNative<doAction>()},
};

template <auto get, class Key>
bool getRecord(CRecords& records, Key key, CRecord** record) {
  return (records.*get)(key, {}, record);
}

bool openRecordByID(CRecords& records, int32_t id, PeerHandle* handle) {
  CRecord* record = nullptr;
  return records.getRecordByID(id, {}, &record) && openPeer(record, handle);
}

template <auto remove, class Key>
bool removeRecord(CRecords& records, Key key) {
  return (records.*remove)(key, {}, false);
}

template <auto remove, class Key>
bool removeRecordWithAsset(CRecords& records, Key key, bool withAsset) {
  return (records.*remove)(key, {}, withAsset);
}

using Records = java::Records;
constexpr JavaMethod kRecordsNatives[] = {
    {Records::finalizeNative, finalizeNative},
    {Records::getPictaraSession, native<&CRecords::getPictaraSession>()},
    {Records::getParent, native<getJavaParent<CRecords, CCatalogCollection>>()},
    {Records::isEqual, native<&CRecords::equals>()},
    {Records::hashCode, native<&CRecords::hashCode>()},

    {Records::countRecords, native<&CRecords::countRecord>()},
    {Records::getRecord, native<getRecord<&CRecords::getRecord, int32_t>>()},
    {Records::getRecord1, native<getRecord<&CRecords::getRecordByName, const CXString&>>()},
    {Records::openRecordByID, native<openRecordByID>()},
    {Records::newRecord, native([](CRecords& records, CRecord** record) { return records.newRecord({}, record); })},
    {Records::addRecord, native([](CRecords& records, CRecord* source, CRecord** record) {
       return records.addRecord(source, {}, record);
     })},

    {Records::removeRecord, native<removeRecord<&CRecords::removeRecord, int32_t>>()},
    {Records::removeRecord1, native<removeRecordWithAsset<&CRecords::removeRecord, int32_t>>()},
    {Records::removeRecordByName, native<removeRecord<&CRecords::removeRecordByName, const CXString&>>()},
    {Records::removeRecordByName1, native<removeRecordWithAsset<&CRecords::removeRecordByName, const CXString&>>()},
    {Records::removeRecordByID, native<removeRecord<&CRecords::removeRecordByID, int32_t>>()},
    {Records::removeRecordByID1, native<removeRecordWithAsset<&CRecords::removeRecordByID, int32_t>>()},

    {Records::copyAssetsTo, native<&CRecords::copyAssetsTo>()},
    {Records::moveAssetsTo,
     native([](CRecords& records, CAsset* folder) { return records.moveAssetsTo(folder, nullptr, {}); })},
    {Records::exportRecordsToPath, native<&CRecords::exportRecords>()},
};

}  // namespace

CJNIClassRegistration java::Record::registration = javaClass<java::Record, kRecordNatives>();
CJNIClassRegistration java::Records::registration = javaClass<java::Records, kRecordsNatives>();
