// Finds the records whose phonemes contain a sequence. Each position starts one key, so that is a prefix search.
#include <algorithm>

#include "engine/indexers/indexer_support.h"
#include "engine/indexers/phoneme_data.h"
#include "engine/storage/io/guarded.h"

using namespace indexers;

namespace {

constexpr size_t kMaxLetters = 50;
constexpr FourCC kCodesKey = "opt5"_fcc;

char16_t letterOf(uint32_t code) { return static_cast<char16_t>(u'A' + code); }

bool isNumber(std::u16string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char16_t unit) { return unit >= u'0' && unit <= u'9'; });
}

class CPhonemeIndexer final : public TextKeyIndexer {
 public:
  static constexpr GUID kID = "63618391-C537-4354-B431-9431C484804C"_guid;

  bool search(Data value, int32_t* hitCount) override {
    *hitCount = 0;
    const auto query = SimilarityQuery::read(value, kCodesKey, SimilarityQuery::kNoReference);
    if (!query) return false;
    const std::u16string_view digits = query->option;
    if (!isNumber(digits)) return SUCCEEDED(storage::report(storage::StorageError(storage::Fault::kBadArgument)));

    std::u16string letters;
    for (size_t at = 0; at + 1 < digits.size() && letters.size() < kMaxLetters; at += 2) {
      const uint32_t code = 10 * (digits[at] - u'0') + (digits[at + 1] - u'0');
      if (code >= kPhonemeCodeCount) return true;
      letters += letterOf(code);
    }
    return findPrefix(letters, hitCount);
  }

 private:
  std::vector<std::u16string> keysOf(Data value) const override {
    std::u16string letters;
    for (const uint8_t code : parsePhonemeData(value, PhonemeCodeWidth::kLowByte)) letters += letterOf(code);
    std::vector<std::u16string> keys;
    for (size_t start = 0; start < letters.size(); ++start) keys.push_back(letters.substr(start, kMaxLetters));
    return keys;
  }
};

using CPhonemeIndexerFactory = Factory<CPhonemeIndexer>;
const CPhonemeIndexerFactory factory;

}  // namespace
