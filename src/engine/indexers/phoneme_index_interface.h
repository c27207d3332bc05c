// An index of phoneme sequences by key. Phoneme data are items of 6 bytes; an empty span stands for no data block.
// One thread uses an index at a time. `position` may be null.
#pragma once

#include "engine/storage/index_interfaces.h"

inline constexpr CLSID CLSID_PhonemeIndex = "B2FD4F5A-17D8-4E82-AECF-0540A2F0903B"_guid;

struct IPhonemeIndex : IIndexFile {
  static constexpr IID kIID = "B2FD4F5B-17D8-4E82-AECF-0540A2F0903B"_guid;

  virtual HRESULT insertData(int32_t key, std::span<const uint8_t> data, int32_t* position) = 0;
  virtual HRESULT replaceData(int32_t key, std::span<const uint8_t> oldData, std::span<const uint8_t> newData,
                              int32_t* position) = 0;
  /// `*position` is -1 when the key is absent.
  virtual HRESULT removeKey(int32_t key, int32_t* position) = 0;
};
