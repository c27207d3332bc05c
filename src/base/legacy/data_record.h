// The fields of an older catalog record as one structure, and its conversion from and to a record pack.
// One thread uses a record at a time.
#pragma once

#include <array>
#include <cstdint>

#include "base/memory/handle.h"
#include "platform/com/four_cc.h"

/// The texts are Pascal strings in the library's code page.
struct DataRecordFields {
  FourCC fileType = 0;
  uint8_t imageKind = 0;
  int32_t horizontalResolution = 0;
  int32_t verticalResolution = 0;
  /// For the record's holder: copied, but never packed.
  int32_t privateValue = 0;
  uint32_t recordModified = 0;
  std::array<uint8_t, 64> imageName{};
  std::array<uint8_t, 64> fileFormat{};
  FourCC fileCreator = 0;
  uint32_t fileCreated = 0;
  uint32_t fileModified = 0;
  uint32_t dataSize = 0;
  uint32_t rsrcSize = 0;
  bool fileIsCopy = false;
  int32_t width = 0;
  int32_t height = 0;
  int16_t state = 0;
  bool mayChange = false;
  bool mayDelete = false;
  std::array<uint8_t, 32> userName{};
  uint32_t recordCreated = 0;
  std::array<uint8_t, 256> softwareName{};
};

/// Prepare one with `urtInitDataRec`.
struct DataRecord : DataRecordFields {
  OwnedHandle thumbnail;
  OwnedHandle mediaRef;
  /// 8-bit text in the library's code page.
  OwnedHandle description;
  /// 32-bit keyword IDs.
  OwnedHandle keywords;
  OwnedHandle typeSpecific;
};

/// Unknown resolutions, the current time, a default media reference and otherwise nothing.
bool urtInitDataRec(DataRecord* record);
void urtExitDataRec(DataRecord* record);
bool urtCopyDataRec(const DataRecord& source, DataRecord* target);

/// A record ID of 0 is not stored.
bool urcPackRecord(const DataRecord& record, int32_t recordID, Handle* pack);
/// Fills the fields whose items are there. False, with the fields filled, when the record ID is missing.
bool urcUnpackRecord(ConstHandle pack, DataRecord* record, int32_t* recordID);

/// Equal, or apart by exactly a daylight-saving shift.
constexpr bool urtSameDateTime(uint32_t a, uint32_t b) {
  constexpr uint32_t kDaylightSavingShift = 3600;
  return a == b || (a < b ? b - a : a - b) == kDaylightSavingShift;
}
