// Finds the records whose one-byte class of sound is that of the query.
#include "engine/indexers/indexer_support.h"

using namespace indexers;

namespace {

class CAudioClassIndexer final : public TextKeyIndexer {
 public:
  static constexpr GUID kID = "D26BBD3B-A928-4F1A-A9B5-774D80305D7A"_guid;

  bool search(Data value, int32_t* hitCount) override {
    *hitCount = 0;
    const auto query = SimilarityQuery::read(value, kClassKey, kReferenceKey);
    if (!query) return false;
    return query->option.isEmpty() || findPrefix(query->option.view().substr(0, 1), hitCount);
  }

 private:
  static constexpr FourCC kClassKey = "opt4"_fcc, kReferenceKey = "dat4"_fcc;

  std::vector<std::u16string> keysOf(Data value) const override {
    if (value.empty()) return {};
    return {std::u16string(1, value.front())};
  }
};

using CAudioClassIndexerFactory = Factory<CAudioClassIndexer>;
const CAudioClassIndexerFactory factory;

}  // namespace
