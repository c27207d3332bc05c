// The fields of an older record pack that a list shows, and those that an editor shows, as plain structures.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "base/memory/handle.h"
#include "platform/com/four_cc.h"

/// A count and up to `kCapacity` UTF-16 code units.
template <size_t kCapacity>
struct CountedText {
  int32_t length = 0;
  std::array<char16_t, kCapacity> chars{};

  std::u16string_view view() const { return {chars.data(), static_cast<size_t>(length)}; }
  /// Keeps what fits.
  void assign(std::u16string_view text) { length = static_cast<int32_t>(text.copy(chars.data(), kCapacity)); }
};

struct RecordListInfo {
  int32_t recordID = 0;
  /// As the pack stores it.
  FourCC fileType = 0;
  CountedText<64> fileFormat;
  uint8_t imageKind = 0;
  int32_t horizontalResolution = 0;
  int32_t verticalResolution = 0;
  uint32_t recordModified = 0;
  CountedText<64> imageName;
};

struct RecordEditInfo {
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
  CountedText<32> userName;
  uint32_t recordCreated = 0;
  CountedText<256> softwareName;
};

/// The fields of missing items are zero.
bool urcGetListInfo(ConstHandle record, RecordListInfo* info);
bool urcGetEditInfo(ConstHandle record, RecordEditInfo* info);

/// Deletes every item that is not part of the list information.
bool urcReduceToListInfo(Handle record);
