// Invented texts for catalogs of any size.
#pragma once

#include <cmath>
#include <random>
#include <string>
#include <vector>

// Words have 4 to 8 letters. The generator is the caller's and moves on, so what the caller draws
// next depends on this list.
inline std::vector<std::string> inventWords(std::mt19937& random) {
  std::vector<std::string> words(20'000);
  for (std::string& word : words) {
    for (auto length = 4 + random() % 5; length > 0; --length) word += static_cast<char>('a' + random() % 26);
  }
  return words;
}

/// Words as texts have them: few are common.
class Texts {
 public:
  const std::string& word() {
    const double chance = std::uniform_real_distribution()(random_);
    // The index is size^chance - 1, with chance in [0, 1). For 20,000 words a chance of 0 gives
    // word 0 and 0.5 gives 141 - 1 = 140, so half of the draws fall on the first 141 words.
    return words_[static_cast<size_t>(std::pow(static_cast<double>(words_.size()), chance)) - 1];
  }
  std::string text(int words) {
    std::string text;
    for (; words > 0; --words) text += word() + ' ';
    return text;
  }
  uint32_t number(uint32_t end) { return random_() % end; }

 private:
  std::mt19937 random_{1};
  // Must stay below random_, which its initializer uses.
  std::vector<std::string> words_ = inventWords(random_);
};
