#include "plugins/stores/opendocument/text_options.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "interfaces/options/options.h"

namespace {

constexpr GUID kOption = "80F9DE6C-1575-4466-876D-180EB9DF752E"_guid;
constexpr FourCC kGroups = "MTxt"_fcc;

constexpr uint32_t kCopyText = 1u << 31;
constexpr uint32_t kIsLimited = 1u << 30;
constexpr int32_t kMaximumLength = kIsLimited - 1;

int32_t toWord(const DocumentTextOptions& options) {
  const auto length = static_cast<uint32_t>(std::clamp(options.maximumLength, 0, kMaximumLength));
  return static_cast<int32_t>((options.copyText ? kCopyText : 0) | (options.isLimited ? kIsLimited : 0) | length);
}

DocumentTextOptions fromWord(int32_t word) {
  return {(word & kCopyText) != 0, (word & kIsLimited) != 0, word & kMaximumLength};
}

}  // namespace

OdfTextOptions OdfTextOptions::load(IOptions* options) {
  constexpr uint32_t kLargestBlock = 4096;
  const ErrorSilencer silence;
  OdfTextOptions chosen;
  chosen.groups_.fill({.isLimited = false});
  uint32_t size = 0;
  if (!options || FAILED(options->getOptionBinaryValueSize(kOption, &size)) || size > kLargestBlock) return chosen;
  std::vector<uint8_t> block(size);
  if (block.empty() || FAILED(options->getOptionBinaryValue(kOption, block.data(), size, &size))) return chosen;
  const Pack stored = Pack::fromBytes(block);
  const auto words = stored.view()[kGroups].asArray<int32_t>();
  if (words.size() <= chosen.groups_.size()) std::ranges::transform(words, chosen.groups_.begin(), fromWord);
  return chosen;
}

bool OdfTextOptions::save(IOptions* options) const {
  std::array<int32_t, std::tuple_size_v<decltype(groups_)>> words{};
  std::ranges::transform(groups_, words.begin(), toWord);
  Pack stored = Pack::record();
  return options && stored.putLongs(kGroups, words) && upkSwap(stored.get(), false) &&
         SUCCEEDED(options->setOptionBinaryValue(kOption, stored.bytes().data(),
                                                 static_cast<uint32_t>(stored.bytes().size())));
}
