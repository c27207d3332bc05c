// The ways to spell a text that is sought. Keys fold case, and accents that are part of their letters. Other programs
// write the same text with accents behind their letters or with another apostrophe, and its key is another one then.
// Stored keys stay as they are, so a search asks for each spelling that there is.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/storage/index/sort_map.h"

class SoughtText {
 public:
  /// Stands for the end of a text, below every character.
  static constexpr int32_t kEnd = -1;
  /// What of a text it is to be. For parts, all ends of the texts are searched too.
  enum class Match { kWhole, kBeginning, kPart };
  /// The first character, from `lowest` on, that follows `start` in any of the folded texts that are searched.
  using Follower = std::function<std::optional<int32_t>(std::u16string_view start, int32_t lowest)>;

  SoughtText(std::u16string_view text, Match match, const SortMap& map);

  Match match() const { return match_; }
  bool isWhole() const { return match_ == Match::kWhole; }
  /// The folded text, without what makes no difference.
  const std::u16string& usual() const { return usual_; }

  struct Spellings {
    std::vector<std::u16string> texts;
    /// They may be just beginnings, so not all that begins with them is this text.
    bool areCut = false;
  };
  /// How the texts spell this one. No spelling is longer than a key.
  Spellings spellingsAmong(const Follower& follower) const;
  /// Where this text ends in a folded one, if it is there at `start`.
  std::optional<size_t> endIn(std::u16string_view folded, size_t start) const;
  bool isIn(std::u16string_view folded) const;
  bool isAllOf(std::u16string_view folded) const;

  /// Whether a text may hold another spelling than the usual one.
  static bool mayVary(std::u16string_view text);

 private:
  /// What may stand for a part of the usual spelling.
  struct Variant {
    size_t at;
    size_t length;
    std::u16string text;
  };

  bool isAccent(char16_t letter, char16_t mark) const;
  std::u16string accentsBehind(std::u16string_view start, const Follower& follower) const;
  auto variantsAt(size_t at) const { return std::ranges::equal_range(variants_, at, {}, &Variant::at); }

  Match match_;
  const SortMap* map_;
  std::u16string usual_;
  std::vector<Variant> variants_;
};
