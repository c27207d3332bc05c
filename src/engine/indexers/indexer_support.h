// What the content indexers share: their factories, their query values, and hits that are a range of a string index.
#pragma once

#include "base/text/cxstring.h"
#include "engine/indexers/custom_indexer.h"
#include "platform/com/interface_ptr.h"

namespace indexers {

/// `Indexer` names its identifier in `kID` and its sub-indexes in `kSubIndexes`.
template <typename Indexer>
class Factory final : public CCustomIndexerFactory {
 public:
  Description describe() const override { return {Indexer::kID, Indexer::kSubIndexes}; }
  std::unique_ptr<CCustomIndexer> createIndexer() const override { return std::make_unique<Indexer>(); }
};

/// The two items that an indexer reads from the pack in a similarity condition.
struct SimilarityQuery {
  static constexpr FourCC kNoReference = 0;

  /// The pack may have either byte order. Nothing, with the error recorded, when an item is missing.
  static std::optional<SimilarityQuery> read(CCustomIndexer::Data value, FourCC optionKey, FourCC referenceKey);

  CXString option;
  std::vector<uint8_t> reference;
};

/// An indexer whose keys are texts in one string index. A value without keys is stored but never found.
class TextKeyIndexer : public CCustomIndexer {
 public:
  static constexpr IndexKind kSubIndexes[] = {IndexKind::kString};

  bool attachStringIndex(IStringIndex* index, int32_t position) override;
  bool addEntry(int32_t recordID, Data value) override;
  bool removeEntry(int32_t recordID, Data value) override;
  bool updateEntry(int32_t recordID, Data oldValue, Data newValue) override;
  bool getHits(int32_t start, int32_t* count, int32_t* recordIDs) override;

 protected:
  virtual std::vector<std::u16string> keysOf(Data value) const = 0;
  /// The entries that begin with the text become the hits.
  bool findPrefix(std::u16string_view text, int32_t* hitCount);

 private:
  CInterfacePtr<IStringIndex> index_;
  int32_t firstHit_ = 0;
  int32_t hitsEnd_ = 0;
};

}  // namespace indexers
