// An index of phoneme sequences: for each key a table of where each pair of neighbouring phonemes occurs. Entries are
// ordered by key, unsigned. Unsound phoneme data (see phoneme_data.h) fail a call without an error.
// Safe to call from any thread. `position` and `exact` may be null.
#pragma once

#include <vector>

#include "engine/storage/index_interfaces.h"

inline constexpr CLSID CLSID_PhonemeIndex = "B2FD4F5A-17D8-4E82-AECF-0540A2F0903B"_guid;

struct IPhonemeIndex : IIndexFile {
  static constexpr IID kIID = "B2FD4F5B-17D8-4E82-AECF-0540A2F0903B"_guid;

  struct Entry {
    auto operator<=>(const Entry&) const = default;

    uint32_t key;
    uint32_t offset;  ///< Of the key's table in the data area.
  };
  using Data = std::span<const uint8_t>;
  using EntrySink = std::function<bool(std::span<const Entry> batch)>;

  /// The bytes of the header and the entries.
  virtual HRESULT getTableSize(int32_t* bytes) = 0;
  virtual HRESULT count(int32_t* entries) = 0;
  virtual HRESULT getDataStartPage(int32_t* page) = 0;

  /// The first position at or above the key, which may be the count; the last one at or below it, which may be -1.
  virtual HRESULT findFirstKey(int32_t key, int32_t* position, bool* exact) = 0;
  virtual HRESULT findLastKey(int32_t key, int32_t* position, bool* exact) = 0;
  /// `*position` is -1 when the key is absent, here and in `removeKey`.
  virtual HRESULT findKey(int32_t key, int32_t* position) = 0;
  /// `*count` is cut to the number read. The keys come with an offset of 0.
  virtual HRESULT readKeys(int32_t position, int32_t* count, Entry* keys) = 0;
  virtual HRESULT readTableOffsets(int32_t position, int32_t* count, uint32_t* offsets) = 0;

  /// A key that is present changes nothing.
  virtual HRESULT insertTable(int32_t key, Data table, int32_t* position) = 0;
  virtual HRESULT insertData(int32_t key, Data data, int32_t* position) = 0;
  virtual HRESULT insertCodes(int32_t key, Data codes, int32_t* position) = 0;
  virtual HRESULT replaceData(int32_t key, Data oldData, Data newData, int32_t* position) = 0;
  virtual HRESULT removeKey(int32_t key, int32_t* position) = 0;

  /// As that of the string index; the filter judges the offsets.
  virtual HRESULT browseEntries(IndexEntryFilter& filter, double timeLimitSeconds, const EntrySink& sink,
                                int32_t* position, bool* done) = 0;
  /// They must fit before the data area, and `sortEntries` must follow.
  virtual HRESULT appendEntries(std::span<const Entry> entries) = 0;
  virtual HRESULT sortEntries() = 0;
  virtual HRESULT checkEntries(bool* ascending) = 0;

  /// These check the sequence and report no matches: searches for phonemes are the phoneme indexer's.
  virtual HRESULT searchData(Data data, int32_t* matches) = 0;
  virtual HRESULT searchCodes(Data codes, int32_t* matches) = 0;

  virtual HRESULT parseData(Data data, std::vector<uint8_t>* codes) = 0;
  virtual bool dataDiffers(Data first, Data second) = 0;
};
