// Finds pictures with about as many edges of each direction, spread about as evenly.
#include <cmath>

#include "engine/indexers/descriptor_decoding.h"
#include "engine/indexers/visual_indexer.h"

using namespace indexers;

namespace {

constexpr KeyField kFields[] = {{0, 54, 6}, {0, 48, 6}, {0, 42, 6}, {0, 36, 6}, {0, 30, 6},
                                {0, 24, 6}, {0, 18, 6}, {0, 12, 6}, {0, 6, 6},  {0, 0, 6}};
constexpr double kGreatestThreshold = 1.8;

int32_t percent(double share) { return static_cast<int32_t>(share * 100); }

class CEdgeHistogramIndexer final : public VisualIndexer {
 public:
  static constexpr GUID kID = "A30523B1-712D-417A-9BF3-69DC16ACFC04"_guid;
  static constexpr IndexKind kSubIndexes[] = {IndexKind::kLongInteger};

  CEdgeHistogramIndexer() : VisualIndexer({kFields, std::size(kSubIndexes), "opt2"_fcc, "dat2"_fcc}) {}

 private:
  using Descriptor = EdgeHistogramDescriptor;

  /// The mean and the standard deviation of each edge type.
  static std::optional<Values> statistics(const Descriptor& histogram) {
    Values values;
    for (int32_t type = 0; type < Descriptor::kEdgeTypes; ++type) {
      double sum = 0;
      double squares = 0;
      for (int32_t part = 0; part < Descriptor::kSubImages; ++part) {
        const double bin = histogram.bins[part * Descriptor::kEdgeTypes + type];
        sum += bin;
        squares += bin * bin;
      }
      const double mean = sum / Descriptor::kSubImages;
      const double variance = squares / Descriptor::kSubImages - mean * mean;
      values.insert(values.end(), {percent(mean), variance > 0 ? percent(std::sqrt(variance)) : 0});
    }
    return values;
  }

  std::optional<Values> decode(Data value) const override { return decodeDescriptor(value, statistics); }
  double boundOf(double threshold) const override {
    return std::pow(percent(std::min(threshold, kGreatestThreshold)), 2);
  }
};

using CEdgeHistogramIndexerFactory = Factory<CEdgeHistogramIndexer>;
const CEdgeHistogramIndexerFactory factory;

}  // namespace
