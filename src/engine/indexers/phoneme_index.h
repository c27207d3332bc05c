// The phoneme index in its logical file: a header, the entries, and from a page boundary on their tables.
#pragma once

#include "engine/indexers/phoneme_index_interface.h"
#include "engine/storage/abstract_file.h"

class CPhonemeIndex final : public ComObject<IPhonemeIndex>, public CAbstractFile {
 public:
  HRESULT openIndex(ILogicalFileMgr* container, int32_t number) override { return openFile(container, number); }
  HRESULT makeEmpty() override { return emptyFile(); }
  HRESULT createIndex(ILogicalFileMgr* container, int32_t* number) override { return createFile(container, number); }
  HRESULT deleteIndex() override { return deleteOwnFile(); }

  HRESULT getTableSize(int32_t* bytes) override;
  HRESULT count(int32_t* entries) override;
  HRESULT getDataStartPage(int32_t* page) override;
  HRESULT findFirstKey(int32_t key, int32_t* position, bool* exact) override;
  HRESULT findLastKey(int32_t key, int32_t* position, bool* exact) override;
  HRESULT findKey(int32_t key, int32_t* position) override;
  HRESULT readKeys(int32_t position, int32_t* count, Entry* keys) override;
  HRESULT readTableOffsets(int32_t position, int32_t* count, uint32_t* offsets) override;
  HRESULT insertTable(int32_t key, Data table, int32_t* position) override;
  HRESULT insertData(int32_t key, Data data, int32_t* position) override;
  HRESULT insertCodes(int32_t key, Data codes, int32_t* position) override;
  HRESULT replaceData(int32_t key, Data oldData, Data newData, int32_t* position) override;
  HRESULT removeKey(int32_t key, int32_t* position) override;
  HRESULT browseEntries(IndexEntryFilter& filter, double timeLimitSeconds, const EntrySink& sink, int32_t* position,
                        bool* done) override;
  HRESULT appendEntries(std::span<const Entry> entries) override;
  HRESULT sortEntries() override;
  HRESULT checkEntries(bool* ascending) override;
  HRESULT searchData(Data data, int32_t* matches) override;
  HRESULT searchCodes(Data codes, int32_t* matches) override;
  HRESULT parseData(Data data, std::vector<uint8_t>* codes) override;
  bool dataDiffers(Data first, Data second) override;

 private:
  void onEmpty() override;
  void onOpen() override;

  std::vector<uint32_t> readWords(uint64_t offset, size_t count) const;
  void writeWords(uint64_t offset, std::span<const uint32_t> words);
  std::vector<Entry> readEntries(int32_t position, int32_t count) const;
  void writeEntries(int32_t position, std::span<const Entry> entries);
  /// The number of entries whose key is below this one.
  int32_t countBelow(uint64_t key) const;
  bool holdsAt(int32_t position, uint32_t key) const;
  uint64_t dataStart() const { return uint64_t{storage::kPageSize} * dataPage_; }
  /// Moves the data area to the first page after that many entries.
  void placeDataAfter(int32_t entries);
  void saveHeader();

  int32_t count_ = 0;
  uint32_t dataPage_ = 1;
  uint32_t dataSize_ = 0;
};
