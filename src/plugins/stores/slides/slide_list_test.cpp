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
std::string placesIn(const SlideList& present, const SlideList& before, bool knowsTexts = true) {
  std::string places;
  for (const ListedSlide& each : before) {
    const auto found = findSlide(present, each.slide, knowsTexts ? before : SlideList());
    places += found ? static_cast<char>('0' + found->index) : '-';
  }
  return places;
}

std::string placesOf(std::string_view former, const SlideList& present, bool knowsTexts = true) {
  return placesIn(present, deck(former), knowsTexts);
}

TEST(SlideLists, KnowSlidesThatWereNumberedAnew) {
  const struct {
    std::string_view former, present, places;
  } cases[] = {
      {"abc", "xabc", "234"},     {"abc", "cab", "231"},    {"abc", "aBc", "123"},    {"abc", "xaBc", "234"},
      {"abc", "Bac", "2-3"},      {"abc", "ac", "1-2"},     {"abc", "ab", "12-"},     {"apbpc", "xapbpc", "23456"},
      {"abc", "aB", "1--"},       {"abcd", "aBCd", "1234"}, {"1234", "3x24", "-314"}, {"1234", "5678", "1234"},
      {"a12b", "x1Ab", "12-4"},   {"abc", "acx", "1-2"},    {"abc", "xab", "23-"},    {"abc", "bcx", "-12"},
      {"abcde", "aBcd", "1234-"}, {"abc", "axBc", "1-4"},   {"abc", "Axbc", "134"},   {"apbpc", "aPbpc", "12345"},
      {"apbpc", "abpc", "1-234"},
  };
  for (const auto& [former, present, places] : cases) EXPECT_EQ(placesOf(former, deck(present)), places) << present;
  EXPECT_EQ(placesOf("abc", deck("cab"), false), "123") << "of a former version";
}

/// Each has a letter for its text, and a digit for the pictures beside it.
SlideList illustrated(std::string_view slides) {
  SlideList list;
  for (size_t i = 0; i < slides.size(); i += 2) {
    const auto index = static_cast<int32_t>(i / 2);
    list.push_back({{256 + index, index + 1}, 2 * slides[i] + 1, slides[i + 1] - '0'});
  }
  return list;
}

TEST(SlideLists, TellSlidesWithOneTitleByTheirPictures) {
  const struct {
    std::string_view former, present, places;
  } cases[] = {
      {"t1t2t3", "t1t3", "1-2"},   {"t1t2t3", "t1t3t4", "1-2"}, {"t1t2t3", "t4t1t2t3", "234"},
      {"t1t2t3", "t1t4t3", "123"}, {"t1t2t3", "t7t8t9", "123"}, {"t1t2t3", "t3t1t2", "231"},
      {"t1u2", "u2t3", "21"},      {"t0t0t0", "t1t0t1", "123"}, {"t1t0t1", "t7t0t7", "123"},
  };
  for (const auto& [former, present, places] : cases) {
    EXPECT_EQ(placesIn(illustrated(present), illustrated(former)), places) << former << " " << present;
  }
}

/// Each has a letter for its title, another one for the text below, and digits for its first picture and the next. Long
/// texts have capital letters.
SlideList whole(std::string_view slides) {
  constexpr size_t kSize = 4;
  SlideList list;
  for (size_t i = 0; i < slides.size(); i += kSize) {
    const auto index = static_cast<int32_t>(i / kSize);
    const bool hasText = slides[i] != ' ';
    const int32_t photo = slides[i + 2] - '0';
    const int32_t pictures = 2 * (10 * photo + slides[i + 3] - '0');
    list.push_back({.slide = {256 + index, index + 1}, .text = pictures, .photo = photo});
    if (!hasText) continue;
    list.back().text = 2 * (256 * slides[i] + slides[i + 1]) + 1;
    list.back().pictures = pictures;
    list.back().title = slides[i];
    list.back().body = slides[i + 1] < 'a' ? slides[i + 1] : 0;
  }
  return list;
}

TEST(SlideLists, KnowEditedSlidesByWhatHasStayed) {
  const struct {
    std::string_view former, present, places;
  } cases[] = {
      {"at00bu00cv00", "cV00at00bu00", "231"}, {"at00bu00cv00", "at00cV00", "1-2"},
      {"at00av00bu00", "aX00at00bu00", "2-3"}, {"at00bu00cv00", "xt00at00bU00", "23-"},
      {"at10bu20cv30", "Cv30at10Bu20", "231"}, {"at10bu10cv30", "Bu10Cv30", "--2"},
      {"  10  20  30", "  10tt20  30", "123"}, {"  10tt20  30", "  30  10  20", "231"},
      {"  10  20  30", "  30  24  10", "321"}, {"  10  20  30", "  10  40  30", "1-3"},
      {"at10bu20cv30", "at10xy40cv30", "1-3"}, {"at10bu20cv30", "aT10xy40cV30", "1-3"},
      {"at10bu10cv30", "at10xy10cv30", "123"}, {"at10bu20", "xy30zz40", "12"},
      {"ru00rv00", "nw00rU00rV00", "23"},      {"ru00rv00bw00", "rX00ru00bw00", "2-3"},
      {"ru00rv00bw00", "ru00bw00rX00", "1-2"}, {"aT00bU00cV00", "aT00nw00xU00cV00", "134"},
      {"aT00bU00cV00", "aT00xV00", "1-2"},
  };
  for (const auto& [former, present, places] : cases) {
    EXPECT_EQ(placesIn(whole(present), whole(former)), places) << former << " " << present;
  }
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
      {"abc", deck("xyz", {256, 257, 259}), "12-"}, {"abc", deck("wxyz", {256, 258, 257, 259}), "---"},
  };
  for (const auto& [former, present, places] : cases) EXPECT_EQ(placesOf(former, present), places) << &former;
  EXPECT_EQ(placesOf("abc", deck("cab", {258, 256, 257}), false), "231");
}

}  // namespace
