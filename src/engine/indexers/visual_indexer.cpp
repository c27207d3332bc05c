#include "engine/indexers/visual_indexer.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/storage/io/guarded.h"

using namespace storage;

namespace indexers {
namespace {

constexpr int32_t kBatch = 32768;
constexpr double kGreatestThreshold = 143.38;
constexpr int32_t kRecordIDLimit = 1 << (64 - VisualKeyLayout::kRecordIDShift);

/// Clients write the fraction after a point or a comma.
double parseThreshold(const CXString& option) {
  std::string text = option.trimmed().toUtf8();
  std::ranges::replace(text, ',', '.');
  double threshold = 0;
  const auto parsed = std::from_chars(text.data() + text.starts_with('+'), text.data() + text.size(), threshold);
  require(parsed.ec == std::errc() && !std::isnan(threshold), Fault::kBadArgument);
  return std::abs(threshold);
}

uint64_t maskOf(const KeyField& field) { return (uint64_t{1} << field.width) - 1; }

int32_t valueOf(uint64_t key, const KeyField& field) {
  const auto magnitude = static_cast<int32_t>(key >> field.shift & maskOf(field));
  return field.signBit != KeyField::kUnsigned && (key >> field.signBit & 1) ? -magnitude : magnitude;
}

}  // namespace

bool VisualIndexer::attachLongIndex(ILongIntegerIndex* index, int32_t position) {
  if (position < 0 || position >= std::ssize(indexes_)) return false;
  indexes_[position] = index;
  return true;
}

std::vector<int64_t> VisualIndexer::keysOf(int32_t recordID, Data value) const {
  const bool leadsWithID = layout_.keyCount > 1;
  const std::optional<Values> values = decode(value);
  if (!values || (leadsWithID && recordID >= kRecordIDLimit)) return {};

  std::vector<int64_t> keys(layout_.keyCount, leadsWithID ? int64_t{recordID} << VisualKeyLayout::kRecordIDShift : 0);
  for (size_t i = 0; i < layout_.fields.size(); ++i) {
    const KeyField& field = layout_.fields[i];
    const int64_t number = (*values)[i];
    // Too wide a number would spill into its neighbour.
    keys[field.key] |= std::min<uint64_t>(std::abs(number), maskOf(field)) << field.shift;
    if (number < 0 && field.signBit != KeyField::kUnsigned) keys[field.key] |= int64_t{1} << field.signBit;
  }
  return keys;
}

bool VisualIndexer::replaceKeys(int32_t recordID, std::span<const int64_t> before, std::span<const int64_t> after) {
  for (size_t i = 0; i < indexes_.size(); ++i) {
    if (!before.empty() && !after.empty() && before[i] == after[i]) continue;
    if (!before.empty() && FAILED(indexes_[i]->removeValue(before[i], recordID))) return false;
    if (!after.empty() && FAILED(indexes_[i]->addValue(after[i], recordID))) return false;
  }
  return true;
}

bool VisualIndexer::addEntry(int32_t recordID, Data value) {
  return replaceKeys(recordID, {}, keysOf(recordID, value));
}

bool VisualIndexer::removeEntry(int32_t recordID, Data value) {
  return replaceKeys(recordID, keysOf(recordID, value), {});
}

bool VisualIndexer::updateEntry(int32_t recordID, Data oldValue, Data newValue) {
  return replaceKeys(recordID, keysOf(recordID, oldValue), keysOf(recordID, newValue));
}

double VisualIndexer::boundOf(double threshold) const { return std::pow(std::min(threshold, kGreatestThreshold), 2); }

bool VisualIndexer::search(Data value, int32_t* hitCount) {
  *hitCount = 0;
  hits_.clear();
  const auto query = SimilarityQuery::read(value, layout_.thresholdKey, layout_.referenceKey);
  return query && SUCCEEDED(guarded([&] {
           const double bound = boundOf(parseThreshold(query->option));
           const std::optional<Values> reference = decode(query->reference);
           require(reference.has_value(), Fault::kBadArgument);
           scan(*reference, bound);
           *hitCount = static_cast<int32_t>(hits_.size());
         }));
}

void VisualIndexer::scan(const Values& reference, double bound) {
  std::vector<Entries> batch(indexes_.size());
  for (int32_t position = 0; position == 0 || batch.front().size() == kBatch; position += kBatch) {
    for (size_t i = 0; i < indexes_.size(); ++i) {
      int32_t count = kBatch;
      batch[i].resize(count);
      check(indexes_[i]->readEntries(position, &count, batch[i].data()));
      batch[i].resize(count);
      require(batch[i].size() == batch.front().size(), Fault::kInconsistent);
    }
    for (size_t row = 0; row < batch.front().size(); ++row) {
      if (isNear(batch, row, reference, bound)) hits_.push_back(batch.front()[row].recordID);
    }
  }
}

bool VisualIndexer::isNear(std::span<const Entries> batch, size_t row, const Values& reference, double bound) const {
  double sum = 0;
  for (size_t i = 0; i < layout_.fields.size() && sum <= bound; ++i) {
    const KeyField& field = layout_.fields[i];
    const double difference = static_cast<double>(valueOf(batch[field.key][row].key, field)) - reference[i];
    sum += difference * difference;
  }
  return sum <= bound;
}

bool VisualIndexer::getHits(int32_t start, int32_t* count, int32_t* recordIDs) {
  *count = start < 0 ? 0 : std::max(0, std::min(*count, static_cast<int32_t>(hits_.size()) - start));
  if (*count > 0) std::copy_n(hits_.begin() + start, *count, recordIDs);
  return true;
}

}  // namespace indexers
