// Finds pictures whose colours lie in about the same places.
#include "engine/indexers/descriptor_decoding.h"
#include "engine/indexers/visual_indexer.h"

using namespace indexers;

namespace {

constexpr KeyField kFields[] = {{0, 57, 6}, {0, 51, 6}, {0, 45, 6}, {0, 40, 5}, {0, 35, 5}, {0, 30, 5},
                                {0, 25, 5}, {0, 20, 5}, {0, 15, 5}, {0, 10, 5}, {0, 5, 5},  {0, 0, 5}};

class CColorLayoutIndexer final : public VisualIndexer {
 public:
  static constexpr GUID kID = "93AB2CBD-FC00-4991-A79F-399493D66DC2"_guid;
  static constexpr IndexKind kSubIndexes[] = {IndexKind::kLongInteger};

  CColorLayoutIndexer() : VisualIndexer({kFields, std::size(kSubIndexes), "opt1"_fcc, "dat1"_fcc}) {}

 private:
  using Descriptor = ColorLayoutDescriptor;

  static std::optional<Values> interleave(const Descriptor& layout) {
    if (layout.lumaCount != Descriptor::kLumaCount || layout.chromaCount != Descriptor::kChromaCount)
      return std::nullopt;
    Values values;
    for (int32_t i = 0; i < layout.lumaCount; ++i) {
      values.push_back(layout.y[i]);
      if (i < layout.chromaCount) values.insert(values.end(), {layout.cb[i], layout.cr[i]});
    }
    return values;
  }

  std::optional<Values> decode(Data value) const override { return decodeDescriptor(value, interleave); }
};

using CColorLayoutIndexerFactory = Factory<CColorLayoutIndexer>;
const CColorLayoutIndexerFactory factory;

}  // namespace
