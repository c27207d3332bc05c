/*
 * Reads a record pack into the structures for a list and for an editor, and strips a pack down to
 * the list's part. Both getters clear the structure first and then read item by item, so a missing
 * item leaves zero and is no failure.
 */
#include "base/legacy/record_info.h"

#include <algorithm>

#include "base/legacy/field_reader.h"
#include "base/legacy/record_items.h"

using namespace legacy;

namespace {

// These have to match what `urcGetListInfo` reads: a field read there but absent here would be
// lost in reducing.
constexpr std::array kListInfoKeys = {
    kRecordID.key,           kFileType.key,       kFileFormat.key, kImageKind.key, kHorizontalResolution.key,
    kVerticalResolution.key, kRecordModified.key, kImageName.key};

}  // namespace

bool urcGetListInfo(ConstHandle record, RecordListInfo* info) {
  *info = {};
  FieldReader reader(record);
  reader.read(kRecordID, info->recordID);
  reader.read(kFileType, info->fileType);
  reader.read(kFileFormat, info->fileFormat);
  reader.read(kImageKind, info->imageKind);
  reader.read(kHorizontalResolution, info->horizontalResolution);
  reader.read(kVerticalResolution, info->verticalResolution);
  reader.read(kRecordModified, info->recordModified);
  // Cut to the 64 UTF-16 units of the field, without making the result false.
  reader.read(kImageName, info->imageName);
  return reader.sound();
}

bool urcGetEditInfo(ConstHandle record, RecordEditInfo* info) {
  *info = {};
  FieldReader reader(record);
  reader.read(kFileCreator, info->fileCreator);
  reader.read(kFileCreated, info->fileCreated);
  reader.read(kFileModified, info->fileModified);
  reader.read(kDataSize, info->dataSize);
  reader.read(kRsrcSize, info->rsrcSize);
  reader.read(kFileIsCopy, info->fileIsCopy);
  reader.read(kWidth, info->width);
  reader.read(kHeight, info->height);
  reader.read(kState, info->state);
  reader.read(kChangePermission, info->mayChange);
  reader.read(kDeletePermission, info->mayDelete);
  reader.read(kUserName, info->userName);
  reader.read(kRecordCreated, info->recordCreated);
  reader.read(kSoftwareName, info->softwareName);
  return reader.sound();
}

bool urcReduceToListInfo(Handle record) {
  const PackView items(record);
  if (!items.isRecord()) return fail(Error::kBadArgument);

  // The keys are collected first, because deleting would change the pack while it is being walked
  // through.
  std::vector<FourCC> unwanted;
  for (const PackItem& item : items) {
    if (std::ranges::find(kListInfoKeys, item.key) == kListInfoKeys.end()) unwanted.push_back(item.key);
  }
  // Stops at the first failure; items deleted before that stay deleted.
  return std::ranges::all_of(unwanted, [&](FourCC key) { return upkRecDeleteItem(record, key); });
}
