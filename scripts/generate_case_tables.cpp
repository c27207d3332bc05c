// Prints src/base/text/case_tables.h from the characters of Unicode 2.0, as ICU knows them.
//
// The tables fix the order of stored indexes and are frozen. This program records how they were
// made; its output must never replace them.
//
//   g++ -std=c++20 scripts/generate_case_tables.cpp -licuuc -o /tmp/generate && /tmp/generate
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <cstdio>
#include <map>
#include <regex>
#include <set>
#include <string>

namespace {

struct Range {
  UChar32 first;
  UChar32 last;
};

constexpr Range kRanges[] = {{0x0041, 0x005A}, {0x0061, 0x007A}, {0x00C0, 0x02AF}, {0x0386, 0x058F}, {0x1E00, 0x1FFF},
                             {0x2170, 0x217F}, {0x24D0, 0x24E9}, {0xFB00, 0xFB17}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A}};

const std::set<UChar32> kWithoutUpper = {0x0131, 0x01DD, 0x0256, 0x0275, 0x0280, 0x03D6, 0x1E9B, 0x1FBE};
const std::map<UChar32, UChar32> kUpperExceptions = {{0x0258, 0x018E}};
const std::map<UChar32, UChar32> kStripExceptions = {{0x00C5, 0x00C5}, {0x00E5, 0x00C5}, {0x00D8, 0x00D8},
                                                     {0x00F8, 0x00D8}, {0x0131, 'I'},    {0x0149, '\''}};

bool isOld(UChar32 c) {
  UVersionInfo age;
  u_charAge(c, age);
  return age[0] == 1 || (age[0] == 2 && age[1] == 0);
}

UChar32 upper(UChar32 c) {
  if (kWithoutUpper.contains(c)) return c;
  if (kUpperExceptions.contains(c)) return kUpperExceptions.at(c);
  return isOld(c) && isOld(u_toupper(c)) ? u_toupper(c) : c;
}

UChar32 firstOfDecomposition(UChar32 c) {
  UErrorCode status = U_ZERO_ERROR;
  icu::UnicodeString parts;
  return icu::Normalizer2::getNFKDInstance(status)->getDecomposition(c, parts) ? parts.char32At(0) : c;
}

/// Strokes and bars have no decomposition; only the character's name tells the plain letter.
UChar32 plainLetter(UChar32 c) {
  static const std::regex kMarked("(.* LETTER [A-Z]+) (WITH (STROKE|BAR)|BAR)");
  UErrorCode status = U_ZERO_ERROR;
  char name[128] = {};
  u_charName(c, U_UNICODE_CHAR_NAME, name, sizeof name, &status);
  std::cmatch match;
  if (!std::regex_match(name, match, kMarked)) return c;
  const UChar32 plain = u_charFromName(U_UNICODE_CHAR_NAME, match.str(1).c_str(), &status);
  return U_SUCCESS(status) ? plain : c;
}

UChar32 stripUpper(UChar32 c) {
  if (kStripExceptions.contains(c)) return kStripExceptions.at(c);
  // Numerals and circled letters only change their case.
  if (!isOld(c) || !u_isalpha(c)) return upper(c);
  return upper(plainLetter(firstOfDecomposition(upper(c))));
}

void printTable(const char* name, UChar32 (*map)(UChar32)) {
  std::printf("\ninline constexpr CasePair %s[] = {\n", name);
  for (const Range& range : kRanges) {
    for (UChar32 c = range.first; c <= range.last; ++c) {
      if (map(c) != c) std::printf("{0x%04X, 0x%04X},\n", c, map(c));
    }
  }
  std::puts("};");
}

}  // namespace

int main() {
  std::puts(
      "// Made once by scripts/generate_case_tables.cpp. Stored indexes are sorted by these rows, so\n"
      "// they never change. Use them through case_folding.h.\n"
      "#pragma once\n\nnamespace text {\n\nstruct CasePair {\n  char16_t from;\n  char16_t to;\n};");
  printTable("kUpperCaseRows", upper);
  printTable("kStripRows", stripUpper);
  std::puts("\n}  // namespace text");
}
