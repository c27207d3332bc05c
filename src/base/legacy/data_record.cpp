/*
 * Converts a `DataRecord` to a record pack and back, and prepares, copies and empties such
 * records. Packing writes the items group by group in one fixed order and stops at the first
 * failure. Unpacking finds items by key, so their order does not matter there, and a field without
 * an item keeps its value. Texts are Pascal strings or plain bytes in the library's code page on
 * the record's side and Unicode on the pack's side.
 */
#include "base/legacy/data_record.h"

#include <algorithm>

#include "base/legacy/field_reader.h"
#include "base/legacy/record_pack.h"
#include "base/pack/pack.h"
#include "base/references/media_ref.h"
#include "base/text/code_page.h"
#include "base/time/time_value.h"

using namespace legacy;

namespace {

// Packed like any other value, so a reader of the pack sees -1 too.
constexpr int32_t kUnknownResolution = -1;
// `urtExitDataRec` and `urtCopyDataRec` go through this list. A handle added to `DataRecord` but
// not here would be neither emptied nor copied by them.
constexpr std::array kHandles = {&DataRecord::thumbnail, &DataRecord::mediaRef, &DataRecord::description,
                                 &DataRecord::keywords, &DataRecord::typeSpecific};

bool putText(const TextItem& item, ByteSpan bytes, Pack& pack) {
  return pack.putString(item.key, text::fromForeign({reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
}

bool putPascalText(const TextItem& item, ByteSpan field, Pack& pack) {
  // The first byte is the count. It is capped at what the field can hold, so a count of 200 in a
  // 64-byte field reads 63 bytes and not beyond the end.
  return putText(item, field.subspan(1, std::min<size_t>(field[0], field.size() - 1)), pack);
}

/// Cuts between characters, which take more than a byte in some code pages.
void readPascalText(PackView pack, const TextItem& item, MutableByteSpan field) {
  auto unicode = pack.getString(item.key);
  if (!unicode) return;

  const size_t room = field.size() - 1;
  // A first cut that keeps the loop below short. With 31 bytes of room, 400 letters "x" become 31
  // and already fit, while 31 characters of two bytes each make 62 bytes and are dropped one by
  // one until 15 are left.
  unicode->resize(std::min(unicode->size(), room));
  std::string bytes = text::toForeign(*unicode);
  while (bytes.size() > room) {
    unicode->pop_back();
    bytes = text::toForeign(*unicode);
  }
  // The largest field has 256 bytes and so 255 of room, which is the most that the count byte can
  // express.
  field[0] = static_cast<uint8_t>(bytes.size());
  std::ranges::copy(bytes, field.begin() + 1);
}

/// Keeps the handle, where there is one, for others that hold it.
bool fill(OwnedHandle& handle, ByteSpan bytes) {
  if (handle) return ummFillHdlFromPtr(bytes.data(), std::ssize(bytes), handle);
  handle = OwnedHandle::copyOf(bytes);
  return handle != nullptr;
}

// The `&&` chain runs from left to right, so the order of the calls is the order of the items in
// the pack. These are the items that `urcReduceToListInfo` keeps, besides the record ID.
bool packListFields(const DataRecord& record, Pack& pack) {
  // The pack holds the file type so that it reads as text in memory.
  return urcSetFileType(swap32(record.fileType), pack.get()) && putPascalText(kFileFormat, record.fileFormat, pack) &&
         urcSetImageKind(record.imageKind, pack.get()) &&
         urcSetRes(record.horizontalResolution, record.verticalResolution, pack.get()) &&
         urcSetRecordModified(record.recordModified, pack.get()) && putPascalText(kImageName, record.imageName, pack);
}

bool packFileFields(const DataRecord& record, Handle pack) {
  // Unlike the file type, the creator is stored without swapping its bytes.
  return urcSetFileCreator(record.fileCreator, pack) && urcSetFileCreated(record.fileCreated, pack) &&
         urcSetFileModified(record.fileModified, pack) && urcSetDataSize(record.dataSize, pack) &&
         urcSetRsrcSize(record.rsrcSize, pack) && urcSetFileIsCopy(record.fileIsCopy, pack) &&
         urcSetDimension(record.width, record.height, pack);
}

bool packCatalogFields(const DataRecord& record, Pack& pack) {
  return urcSetState(record.state, pack.get()) && urcSetChangePermission(record.mayChange, pack.get()) &&
         urcSetDeletePermission(record.mayDelete, pack.get()) && putPascalText(kUserName, record.userName, pack) &&
         urcSetRecordCreated(record.recordCreated, pack.get()) &&
         putPascalText(kSoftwareName, record.softwareName, pack);
}

bool packHandles(const DataRecord& record, Pack& pack) {
  // The description has no count byte: the whole handle is the text, which may therefore be longer
  // than 255 bytes.
  return urcSetThumbnail(record.thumbnail, pack.get()) && urcSetMediaRef(record.mediaRef, pack.get()) &&
         putText(kDescription, record.description.bytes(), pack) && urcSetKeywords(record.keywords, pack.get()) &&
         urcSetTypeSpecific(record.typeSpecific, pack.get());
}

bool unpackNumbers(ConstHandle pack, DataRecord& record) {
  FieldReader reader(pack);
  // Starts from the field's own value in the pack's byte order. If the item is missing, the second
  // swap restores the field: "JPEG" becomes "GEPJ" and then "JPEG" again.
  FourCC storedType = swap32(record.fileType);
  reader.read(kFileType, storedType);
  record.fileType = swap32(storedType);
  reader.read(kImageKind, record.imageKind);
  reader.read(kHorizontalResolution, record.horizontalResolution);
  reader.read(kVerticalResolution, record.verticalResolution);
  reader.read(kRecordModified, record.recordModified);
  reader.read(kFileCreator, record.fileCreator);
  reader.read(kFileCreated, record.fileCreated);
  reader.read(kFileModified, record.fileModified);
  reader.read(kDataSize, record.dataSize);
  reader.read(kRsrcSize, record.rsrcSize);
  reader.read(kFileIsCopy, record.fileIsCopy);
  reader.read(kWidth, record.width);
  reader.read(kHeight, record.height);
  reader.read(kState, record.state);
  reader.read(kChangePermission, record.mayChange);
  reader.read(kDeletePermission, record.mayDelete);
  reader.read(kRecordCreated, record.recordCreated);
  // A bad item does not stop the reading. The others are still taken, and the failure shows here.
  return reader.sound();
}

void unpackNames(PackView pack, DataRecord& record) {
  readPascalText(pack, kImageName, record.imageName);
  readPascalText(pack, kFileFormat, record.fileFormat);
  readPascalText(pack, kUserName, record.userName);
  readPascalText(pack, kSoftwareName, record.softwareName);
}

// The thumbnail and the media reference are packs themselves and are taken with `bytes()`, the
// keywords and type-specific data are plain content taken with `data()`. A missing item counts as
// success and leaves its handle alone.
bool unpackHandles(PackView pack, DataRecord& record) {
  const auto takePack = [&](FourCC key, OwnedHandle& field) {
    return !pack.has(key) || fill(field, pack[key].bytes());
  };
  const auto takeData = [&](FourCC key, OwnedHandle& field) { return !pack.has(key) || fill(field, pack[key].data()); };
  const auto description = pack.getString(kDescription.key);
  return takePack(kThumbnail.key, record.thumbnail) && takePack(kMediaRef.key, record.mediaRef) &&
         takeData(kKeywords.key, record.keywords) && takeData(kTypeSpecific.key, record.typeSpecific) &&
         (!description || fill(record.description, bytesOf(text::toForeign(*description))));
}

}  // namespace

bool urtInitDataRec(DataRecord* record) {
  *record = {};
  record->horizontalResolution = record->verticalResolution = kUnknownResolution;
  // One reading of the clock serves all four times, so they are equal in a new record.
  record->recordCreated = record->recordModified = record->fileCreated = record->fileModified = oiuCurrentTime();

  const bool made = upkNewRec(record->thumbnail.out()) && umrCreateDefaultMediaRef(record->mediaRef.out()) &&
                    fill(record->description, {}) && fill(record->keywords, {}) && fill(record->typeSpecific, {});
  // A record that could not be completed keeps none of its handles.
  if (!made) urtExitDataRec(record);
  return made;
}

void urtExitDataRec(DataRecord* record) {
  for (const auto handle : kHandles) (record->*handle).reset();
}

bool urtCopyDataRec(const DataRecord& source, DataRecord* target) {
  // Assigns the plain fields alone, `privateValue` included. The handles follow one by one through
  // `fill`, so that the target gets the contents and keeps handles of its own.
  static_cast<DataRecordFields&>(*target) = source;
  return std::ranges::all_of(kHandles, [&](auto handle) { return fill(target->*handle, (source.*handle).bytes()); });
}

bool urcPackRecord(const DataRecord& record, int32_t recordID, Handle* pack) {
  Pack packed = Pack::record();
  // `*pack` is touched only by this last step, so it stays as it was when anything before fails.
  return packed && (recordID == 0 || urcSetRecordID(recordID, packed.get())) && packListFields(record, packed) &&
         packFileFields(record, packed.get()) && packCatalogFields(record, packed) && packHandles(record, packed) &&
         packed.handOut(pack);
}

bool urcUnpackRecord(ConstHandle pack, DataRecord* record, int32_t* recordID) {
  unpackNames(PackView(pack), *record);
  // The record ID comes last because `&&` stops at the first failure: a missing ID then costs no
  // field.
  return unpackNumbers(pack, *record) && unpackHandles(PackView(pack), *record) && urcGetRecordID(pack, recordID);
}
