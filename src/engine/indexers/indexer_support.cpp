#include "engine/indexers/indexer_support.h"

#include <algorithm>

#include "base/values/pack_access.h"
#include "engine/storage/io/bytes.h"

namespace indexers {

std::optional<SimilarityQuery> SimilarityQuery::read(CCustomIndexer::Data value, FourCC optionKey,
                                                     FourCC referenceKey) {
  const CInterfacePtr<IPack> pack = newPack(value);
  if (!pack) return std::nullopt;
  if (packs::kind(pack) == storage::reversed("reco"_fcc) && FAILED(pack->swapByteOrder(false))) return std::nullopt;

  SimilarityQuery query;
  if (!packs::read(pack, optionKey, &query.option)) return std::nullopt;
  if (referenceKey != kNoReference && !packs::read(pack, referenceKey, &query.reference)) return std::nullopt;
  return query;
}

bool TextKeyIndexer::attachStringIndex(IStringIndex* index, int32_t position) {
  if (position != 0) return false;
  index_ = index;
  return true;
}

bool TextKeyIndexer::addEntry(int32_t recordID, Data value) {
  return std::ranges::all_of(keysOf(value),
                             [&](const auto& key) { return SUCCEEDED(index_->addValue(key, recordID)); });
}

bool TextKeyIndexer::removeEntry(int32_t recordID, Data value) {
  return std::ranges::all_of(keysOf(value),
                             [&](const auto& key) { return SUCCEEDED(index_->removeValue(key, recordID)); });
}

bool TextKeyIndexer::updateEntry(int32_t recordID, Data oldValue, Data newValue) {
  return removeEntry(recordID, oldValue) && addEntry(recordID, newValue);
}

bool TextKeyIndexer::findPrefix(std::u16string_view text, int32_t* hitCount) {
  if (FAILED(index_->findPrefix(text, &firstHit_, &hitsEnd_))) return false;
  *hitCount = hitsEnd_ - firstHit_;
  return true;
}

bool TextKeyIndexer::getHits(int32_t start, int32_t* count, int32_t* recordIDs) {
  *count = std::max(0, std::min(*count, hitsEnd_ - firstHit_ - start));
  return SUCCEEDED(index_->readRecordIds(firstHit_ + start, count, recordIDs));
}

}  // namespace indexers
