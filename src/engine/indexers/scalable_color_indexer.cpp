// Finds pictures that have about the same colours, wherever they lie.
#include "engine/indexers/descriptor_decoding.h"
#include "engine/indexers/visual_indexer.h"

using namespace indexers;

namespace {

/// The places of the first sixteen coefficients.
constexpr KeyField kFields[] = {
    {0, 31, 8, 0}, {0, 23, 8, 1}, {1, 31, 8, 0}, {1, 24, 7, 1}, {0, 17, 6, 2}, {0, 11, 6, 3},
    {0, 5, 6, 4},  {1, 5, 6, 4},  {1, 17, 7, 2}, {1, 11, 6, 3}, {2, 34, 6, 0}, {2, 28, 6, 1},
    {2, 22, 6, 2}, {2, 11, 5, 4}, {2, 16, 6, 3}, {2, 6, 5, 5},
};

class CScalableColorIndexer final : public VisualIndexer {
 public:
  static constexpr GUID kID = "3C8D6C2E-5E19-4C35-9279-83CDA44D670A"_guid;
  static constexpr IndexKind kSubIndexes[] = {IndexKind::kLongInteger, IndexKind::kLongInteger,
                                              IndexKind::kLongInteger};

  CScalableColorIndexer() : VisualIndexer({kFields, std::size(kSubIndexes), "opt3"_fcc, "dat3"_fcc}) {}

 private:
  static std::optional<Values> coarsest(const ScalableColorDescriptor& color) {
    return Values(color.coefficients, color.coefficients + std::size(kFields));
  }

  std::optional<Values> decode(Data value) const override { return decodeDescriptor(value, coarsest); }
};

using CScalableColorIndexerFactory = Factory<CScalableColorIndexer>;
const CScalableColorIndexerFactory factory;

}  // namespace
