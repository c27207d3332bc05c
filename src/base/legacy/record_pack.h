// Catalog records in their older form: a record pack with a fixed set of fields.
//
// A getter fails when its item is missing; the reason is left in the thread's error state. Times are seconds since
// 1970, and resolutions and dimensions 16.16 fixed-point numbers. One thread uses a pack at a time.
#pragma once

#include "base/legacy/record_items.h"

// The caller owns the new pack and gives it back with `urcDisposeRecord`.
inline bool urcNewRecord(Handle* record) { return upkNewRec(record); }
inline void urcDisposeRecord(Handle record) { upkDispose(record); }

// ---- Numbers and flags

inline bool urcGetRecordID(ConstHandle record, int32_t* value) { return legacy::kRecordID.get(record, value); }
// Stores 0 like any other number. Leaving out an ID of 0 is the doing of `urcPackRecord`.
inline bool urcSetRecordID(int32_t value, Handle record) { return legacy::kRecordID.set(value, record); }

// Gives the number as the pack stores it. `DataRecord::fileType` has its bytes the other way
// round, so a value that goes from one to the other needs `swap32`, as in `urcPackRecord`.
inline bool urcGetFileType(ConstHandle record, FourCC* value) { return legacy::kFileType.get(record, value); }
inline bool urcSetFileType(FourCC value, Handle record) { return legacy::kFileType.set(value, record); }

inline bool urcGetImageKind(ConstHandle record, uint8_t* value) { return legacy::kImageKind.get(record, value); }
inline bool urcSetImageKind(uint8_t value, Handle record) { return legacy::kImageKind.set(value, record); }

inline bool urcGetRecordModified(ConstHandle record, uint32_t* value) {
  // As with the other numbers, `*value` is written only after the item has been read, so a default
  // put there beforehand survives a missing item.
  return legacy::kRecordModified.get(record, value);
}
inline bool urcSetRecordModified(uint32_t value, Handle record) { return legacy::kRecordModified.set(value, record); }

// Has the same byte order as `DataRecord::fileCreator`, so no swap is needed, unlike for the file
// type.
inline bool urcGetFileCreator(ConstHandle record, FourCC* value) { return legacy::kFileCreator.get(record, value); }
inline bool urcSetFileCreator(FourCC value, Handle record) { return legacy::kFileCreator.set(value, record); }

inline bool urcGetFileCreated(ConstHandle record, uint32_t* value) { return legacy::kFileCreated.get(record, value); }
inline bool urcSetFileCreated(uint32_t value, Handle record) { return legacy::kFileCreated.set(value, record); }

inline bool urcGetFileModified(ConstHandle record, uint32_t* value) { return legacy::kFileModified.get(record, value); }
inline bool urcSetFileModified(uint32_t value, Handle record) { return legacy::kFileModified.set(value, record); }

inline bool urcGetDataSize(ConstHandle record, uint32_t* value) { return legacy::kDataSize.get(record, value); }
inline bool urcSetDataSize(uint32_t value, Handle record) { return legacy::kDataSize.set(value, record); }

inline bool urcGetRsrcSize(ConstHandle record, uint32_t* value) { return legacy::kRsrcSize.get(record, value); }
inline bool urcSetRsrcSize(uint32_t value, Handle record) { return legacy::kRsrcSize.set(value, record); }

// The stored byte is converted to `bool`, so any value other than 0 reads as true.
inline bool urcGetFileIsCopy(ConstHandle record, bool* value) { return legacy::kFileIsCopy.get(record, value); }
inline bool urcSetFileIsCopy(bool value, Handle record) { return legacy::kFileIsCopy.set(value, record); }

// The pack holds 32 bits and the result keeps the lower 16: -2 comes back as -2, but a stored
// 70000 would come back as 4464.
inline bool urcGetState(ConstHandle record, int16_t* value) { return legacy::kState.get(record, value); }
inline bool urcSetState(int16_t value, Handle record) { return legacy::kState.set(value, record); }

inline bool urcGetChangePermission(ConstHandle record, bool* value) {
  // A missing permission makes the getter fail; it does not read as a refusal. `urcGetEditInfo`,
  // by contrast, gives false for the flag and still succeeds.
  return legacy::kChangePermission.get(record, value);
}
inline bool urcSetChangePermission(bool value, Handle record) { return legacy::kChangePermission.set(value, record); }

inline bool urcGetDeletePermission(ConstHandle record, bool* value) {
  return legacy::kDeletePermission.get(record, value);
}
inline bool urcSetDeletePermission(bool value, Handle record) { return legacy::kDeletePermission.set(value, record); }

inline bool urcGetRecordCreated(ConstHandle record, uint32_t* value) {
  return legacy::kRecordCreated.get(record, value);
}
inline bool urcSetRecordCreated(uint32_t value, Handle record) { return legacy::kRecordCreated.set(value, record); }

inline bool urcGetRes(ConstHandle record, int32_t* horizontal, int32_t* vertical) {
  // The horizontal value is read first and stays in `*horizontal` even when the vertical one is
  // missing and the result is false.
  return legacy::kHorizontalResolution.get(record, horizontal) && legacy::kVerticalResolution.get(record, vertical);
}
inline bool urcSetRes(int32_t horizontal, int32_t vertical, Handle record) {
  // Two separate items: if the second cannot be stored, the first has already been changed.
  return legacy::kHorizontalResolution.set(horizontal, record) && legacy::kVerticalResolution.set(vertical, record);
}

// Both are 16.16 numbers, so a width of 3 arrives as 196608; shift right by 16 for the whole part.
// As with the resolution, the width may be set although the result is false.
inline bool urcGetDimension(ConstHandle record, int32_t* width, int32_t* height) {
  return legacy::kWidth.get(record, width) && legacy::kHeight.get(record, height);
}
inline bool urcSetDimension(int32_t width, int32_t height, Handle record) {
  return legacy::kWidth.set(width, record) && legacy::kHeight.set(height, record);
}

// ---- Texts, cut to the capacity in bytes

inline bool urcGetFileFormat(ConstHandle record, int32_t capacity, uisString255* text) {
  // The capacity is that of the caller's buffer, not a number of characters. For a whole
  // `uisString255` variable it is its `sizeof`.
  return legacy::kFileFormat.get(record, capacity, text);
}
inline bool urcSetFileFormat(const uisString255* text, Handle record) { return legacy::kFileFormat.set(text, record); }

inline bool urcGetImageName(ConstHandle record, int32_t capacity, uisString255* text) {
  return legacy::kImageName.get(record, capacity, text);
}
inline bool urcSetImageName(const uisString255* text, Handle record) { return legacy::kImageName.set(text, record); }

inline bool urcGetUserName(ConstHandle record, int32_t capacity, uisString255* text) {
  // `urcGetEditInfo` reads the same item into a `CountedText`, where the limit is 32 UTF-16 units
  // and not a capacity in bytes.
  return legacy::kUserName.get(record, capacity, text);
}
inline bool urcSetUserName(const uisString255* text, Handle record) { return legacy::kUserName.set(text, record); }

inline bool urcGetSoftwareName(ConstHandle record, int32_t capacity, uisString255* text) {
  return legacy::kSoftwareName.get(record, capacity, text);
}
inline bool urcSetSoftwareName(const uisString255* text, Handle record) {
  return legacy::kSoftwareName.set(text, record);
}

// ---- Handles. A getter makes a new one for the caller.

inline bool urcGetThumbnail(ConstHandle record, Handle* value) { return legacy::kThumbnail.get(record, value); }
// The value has to be a pack itself, since it is stored as a nested one. The same holds for the
// media reference.
inline bool urcSetThumbnail(ConstHandle value, Handle record) { return legacy::kThumbnail.set(value, record); }

inline bool urcGetMediaRef(ConstHandle record, Handle* value) { return legacy::kMediaRef.get(record, value); }
inline bool urcSetMediaRef(ConstHandle value, Handle record) { return legacy::kMediaRef.set(value, record); }

inline bool urcGetKeywords(ConstHandle record, Handle* value) { return legacy::kKeywords.get(record, value); }
// Stores the handle's content as it is, an array of 32-bit IDs: two keywords take 8 bytes.
inline bool urcSetKeywords(ConstHandle value, Handle record) { return legacy::kKeywords.set(value, record); }

inline bool urcGetTypeSpecific(ConstHandle record, Handle* value) { return legacy::kTypeSpecific.get(record, value); }
inline bool urcSetTypeSpecific(ConstHandle value, Handle record) { return legacy::kTypeSpecific.set(value, record); }

/// The handle holds a `uisString255` of any length.
inline bool urcGetDescription(ConstHandle record, Handle* text) {
  // Returns a handle instead of filling a buffer, so no capacity has to be given and the text is
  // not cut to one.
  return upkRecGetIsoHdl(record, legacy::kDescription.key, text);
}
inline bool urcSetDescription(ConstHandle text, Handle record) {
  // The handle's bytes are taken to be a `uisString255` as they lie. `DataRecord::description` is
  // plain 8-bit text and does not fit here; `urcPackRecord` converts it and stores it under the
  // same key by another way.
  return legacy::kDescription.set(reinterpret_cast<const uisString255*>(handleBytes(text).data()), record);
}
