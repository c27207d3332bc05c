/*
 * Checks storing and finding by option path, the refusal of bad paths, and the deep comparison of
 * packs. The path tests go through the public functions alone, so they cover the parser and the
 * walk through the packs together.
 */
#include "services/utilities/option_path.h"

#include "base/values/pack_access.h"
#include "services/classes_error.h"
#include "services/pack/ref_pack.h"
#include "services/utilities/pack_comparison.h"
#include "tests/support/results.h"

namespace {

constexpr FourCC kValue = "Valu"_fcc;

std::optional<int32_t> valueAt(IPack* root, const CXString& path) {
  CInterfacePtr<IPack> pack;
  getOptionsPackByPath(root, path, pack.out());
  return packs::find<int32_t>(pack, kValue);
}

TEST(OptionPath, StoresAndFindsUnderAwkwardNames) {
  // These hold delimiters, a backslash, nothing at all, and a pair that differs only in case.
  const std::vector<CXString> names = {u"U:{1}:bob", u"a\\b/[c]", u":", u"", u"name", u"Name"};
  for (const auto& root : {newRecordPack(), rpkNewRec()}) {
    for (int32_t round = 0; round < 2; ++round) {
      // The first round stores 1 to 5 and the second 2 to 6 under the same names, so the second
      // must replace values and add no elements.
      int32_t number = round;
      // "Name" would find "name" while it has no element of its own.
      for (const CXString& name : std::span(names).first(5)) {
        ASSERT_TRUE(
            setOptionsPackByPath(root, getApplicationOptionsPath(name) + u"/SDis", packs::record(kValue, ++number)));
      }
    }
    EXPECT_EQ(packs::count(packs::getPack(root, "USRS"_fcc)), 5);
    int32_t number = 1;
    for (const CXString& name : names) {
      // The five stored names give 2 to 6. "Name" comes sixth and would expect 7, but it finds the
      // 6 of "name".
      EXPECT_EQ(valueAt(root, getApplicationOptionsPath(name) + u"/SDis"), std::min(++number, 6));
    }
  }
}

TEST(OptionPath, PrefersAnExactMatchAndReadsTypedKeys) {
  const auto list = newListPack();
  list->listAppendPack(packs::record("SNam"_fcc, u"set", kValue, 1));
  list->listAppendPack(packs::record("SNam"_fcc, u"Set", kValue, 2, "UUID"_fcc, CLSID_Pack));
  const auto root = packs::record("List"_fcc, list);
  // The exact match wins although "set" stands earlier in the list. "SET" matches neither exactly
  // and gets the first.
  EXPECT_EQ(valueAt(root, u"/List/[SNam]:[Set]"), 2);
  EXPECT_EQ(valueAt(root, u"/List/[SNam]:[SET]"), 1);
  // A number and a class ID are matched by their text, and both terms must fit the same element.
  EXPECT_EQ(valueAt(root, u"/List/[Valu:UUID]:[2:{babd1ab0-3dbe-11d2-ab96-008048e82f96}]"), 2);

  // In turn: a missing item, two keys with one value, an unclosed value, brackets without a key,
  // and a lone backslash.
  for (const char16_t* path : {u"/None", u"/List/[SNam:Valu]:[set]", u"/List/[SNam]:[set", u"/List/[[[[[[", u"/\\"}) {
    CInterfacePtr<IPack> pack;
    EXPECT_FAILS(toResult(getOptionsPackByPath(root, path, pack.out())), ClassesError::kBadOptionPath);
  }
  CXString deep;
  // A path this deep must end in an error, not in exhausted memory or stack.
  for (int step = 0; step < 100000; ++step) deep += u"/Deep";
  EXPECT_FAILS(toResult(setOptionsPackByPath(root, deep, list)), ClassesError::kBadOptionPath);
}

TEST(PackComparison, OrderCountsInListsOnly) {
  const auto list = [](int32_t first, int32_t second) {
    const auto pack = newListPack();
    for (const int32_t value : {first, second}) pack->listAppendPack(packs::record(kValue, value));
    return pack;
  };
  EXPECT_TRUE(isSameRecordPack(packs::record(1, 1, 2, list(1, 2)), packs::record(2, list(1, 2), 1, 1)));
  EXPECT_FALSE(isSameRecordPack(packs::record(1, 1, 2, list(1, 2)), packs::record(2, list(2, 1), 1, 1)));
  EXPECT_FALSE(isSameListPack(list(1, 2), nullptr));
}

}  // namespace
