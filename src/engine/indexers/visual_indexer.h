// The base of the indexers that reduce a visual descriptor to a few small numbers, pack those into 64-bit keys, and
// search by comparing every key with a reference. A value that cannot be decoded is stored but never found.
#pragma once

#include <span>

#include "engine/indexers/indexer_support.h"

namespace indexers {

/// Where one number lies in the keys.
struct KeyField {
  static constexpr int kUnsigned = -1;

  int key;
  int shift;
  int width;
  int signBit = kUnsigned;
};

struct VisualKeyLayout {
  static constexpr int kRecordIDShift = 40;

  std::span<const KeyField> fields;
  /// Several keys each lead with the record ID, which keeps the positions of their indexes in step.
  size_t keyCount;
  FourCC thresholdKey;
  FourCC referenceKey;
};

class VisualIndexer : public CCustomIndexer {
 public:
  bool attachLongIndex(ILongIntegerIndex* index, int32_t position) override;
  bool addEntry(int32_t recordID, Data value) override;
  bool removeEntry(int32_t recordID, Data value) override;
  bool updateEntry(int32_t recordID, Data oldValue, Data newValue) override;
  bool search(Data query, int32_t* hitCount) override;
  bool getHits(int32_t start, int32_t* count, int32_t* recordIDs) override;

 protected:
  /// In the order of the layout's fields.
  using Values = std::vector<int32_t>;

  explicit VisualIndexer(const VisualKeyLayout& layout) : layout_(layout), indexes_(layout.keyCount) {}

  virtual std::optional<Values> decode(Data value) const = 0;
  /// The greatest sum of squared differences that a threshold, which is not negative, lets pass.
  virtual double boundOf(double threshold) const;

 private:
  using Entries = std::vector<ILongIntegerIndex::Entry>;

  /// One for each index, or none.
  std::vector<int64_t> keysOf(int32_t recordID, Data value) const;
  bool replaceKeys(int32_t recordID, std::span<const int64_t> before, std::span<const int64_t> after);
  void scan(const Values& reference, double bound);
  bool isNear(std::span<const Entries> batch, size_t row, const Values& reference, double bound) const;

  const VisualKeyLayout layout_;
  std::vector<CInterfacePtr<ILongIntegerIndex>> indexes_;
  std::vector<int32_t> hits_;
};

}  // namespace indexers
