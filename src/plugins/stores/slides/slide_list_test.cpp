#include "plugins/stores/slides/slide_list.h"

#include <gtest/gtest.h>

namespace {

/// One letter stands for a slide's text, and a digit for its picture.
SlideList deck(std::string_view texts, std::vector<int32_t> ids = {}) {
  SlideList slides;
  for (const char text : texts) {
    const auto index = static_cast<int32_t>(slides.size());
    const int32_t digest = 2 * text + (text > '9');
    slides.push_back({{ids.empty() ? 256 + index : ids[index], index + 1}, digest});
  }
  return slides;
}

/// The places of the former slides, from 1; '-' for those that have gone.
std::string placesOf(std::string_view former, const SlideList& present, bool knowsTexts = true) {
  std::string places;
  const SlideList before = deck(former);
  std::vector<int32_t> texts;
  for (const ListedSlide& each : before) texts.push_back(each.text);
  for (const ListedSlide& each : before) {
    const auto found = findSlide(present, each.slide, knowsTexts ? texts : std::vector<int32_t>());
    places += found ? static_cast<char>('0' + found->index) : '-';
  }
  return places;
}

TEST(SlideLists, KnowSlidesThatWereNumberedAnew) {
  const struct {
    std::string_view former, present, places;
  } cases[] = {
      {"abc", "xabc", "234"},   {"abc", "cab", "231"},    {"abc", "aBc", "123"},    {"abc", "xaBc", "234"},
      {"abc", "Bac", "2-3"},    {"abc", "ac", "1-2"},     {"abc", "ab", "12-"},     {"apbpc", "xapbpc", "23456"},
      {"abc", "aB", "1--"},     {"abcd", "aBCd", "1234"}, {"1234", "3x24", "-314"}, {"1234", "5678", "1234"},
      {"a12b", "x1Ab", "12-4"}, {"abc", "acx", "1-2"},    {"abc", "xab", "23-"},    {"abc", "bcx", "-12"},
  };
  for (const auto& [former, present, places] : cases) EXPECT_EQ(placesOf(former, deck(present)), places) << present;
  EXPECT_EQ(placesOf("abc", deck("cab"), false), "123") << "of a former version";
}

TEST(SlideLists, TrustNumbersThatProgramsKeep) {
  const struct {
    std::string_view former;
    SlideList present;
    std::string_view places;
  } cases[] = {
      {"ppp", deck("ppp", {258, 256, 257}), "231"}, {"ppp", deck("pp", {257, 258}), "-12"},
      {"abc", deck("Cab", {258, 256, 257}), "231"}, {"app", deck("ppp", {258, 256, 257}), "231"},
      {"abc", deck("bc", {257, 258}), "-12"},       {"abc", deck("bac", {256, 300, 258}), "213"},
  };
  for (const auto& [former, present, places] : cases) EXPECT_EQ(placesOf(former, present), places) << &former;
  EXPECT_EQ(placesOf("abc", deck("cab", {258, 256, 257}), false), "231");
}

}  // namespace
