/*
 * Runs the text filter on small assets in memory and on one huge file, and checks the noted
 * record. Both read() helpers store the chosen options first and then load a filter that uses
 * them.
 */
#include <sys/resource.h>
#include <unistd.h>
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

#include "plugins/filters/text/text_options.h"

namespace {

using namespace record_field_uid;

CInterfacePtr<NotingRecord> read(IAssetAccess* asset, const CPlainTextOptions& chosen) {
  const auto options = makeObject<MemoryOptions>();
  kPlainTextOptions.save(options, chosen);
  return readWith(loadFilter(CLSID_TextReader, options), asset);
}

CInterfacePtr<NotingRecord> read(const CXString& name, std::string_view text, const CPlainTextOptions& chosen = {}) {
  return read(memoryAsset(name, bytesOf(text)), chosen);
}

TEST(TextFilter, TakesOnlyText) {
  EXPECT_TRUE(read(u"a.TXT", "abc"));
  // The zero byte is number 1025, just past the bytes that are tested.
  EXPECT_TRUE(read(u"a.log", std::string(1024, 'a') + '\0'));
  EXPECT_FALSE(read(u"a.doc", "abc"));
  for (const char* bytes : {"", "%PDF-1.4", "%!PS-Adobe-3.0", "\xFF\xFEz", "a\x01"})
    EXPECT_FALSE(read(u"a.txt", bytes));
}

TEST(TextFilter, CopiesTextUpToTheLimit) {
  // Each case holds the bytes, the limit in units, whether blank lines are dropped, and the
  // expected text. In the third, three bytes end in the middle of the second letter, which is left
  // out. In the fifth, E4 before a space is not valid UTF-8, so the code page applies.
  const std::tuple<const char*, uint32_t, bool, CXString> cases[] = {
      {"ab\r\n\r\n\r\ncd", 4, true, u"ab\r\nc"},
      {"ab\r\n\r\ncd", 3, false, u"ab\r\n\r\n"},
      {"\xEF\xBB\xBF\xC3\xA4\xC3\xB6", 3, false, u"ä"},
      {"\xC3\xA4!", 9, false, u"ä!"},
      {"\xE4 \x80", 9, false, u"ä €"},
      {"ship\xC2\xADping", 99, false, u"shipping"},
  };
  for (const auto& [text, limit, drop, expected] : cases) {
    EXPECT_EQ(read(u"a.txt", text, {true, limit, drop, 64})->texts[kDocumentText], expected);
  }
  EXPECT_FALSE(read(u"a.txt", "abc")->texts.contains(kDocumentText));
}

TEST(TextFilter, DrawsTheSameTextAlikeInEitherEncoding) {
  const auto page = [](std::string_view text) { return ReadPixels(read(u"a.txt", text)->pictures[kThumbnail]).bytes; };
  EXPECT_TRUE(page("\xEF\xBB\xBF\xC3\xA4") == page("\xE4 "));
  // Guards against a false match above, which two blank pages would also give.
  EXPECT_FALSE(page("\xE4 ") == page(" "));
}

TEST(TextFilter, ReadsAHugeLogInLittleMemory) {
  const TempFolder folder;
  const std::string path = folder.write("a.log", std::string(2000, 'a'));
  // Extends the file to 2 GiB with zero bytes, so the text ends after the 2000 letters.
  ASSERT_EQ(truncate(path.c_str(), off_t{2} << 30), 0);
  const auto record = read(makeObject<StreamAsset>(u"a.log", openFileStream(path)), {.copyText = true});
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kDocumentText].length(), 2000u);
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives the peak in KiB, so the bound is 1 GiB, half the size of the file.
  EXPECT_LT(usage.ru_maxrss, 1 << 20) << "KiB";
}

}  // namespace
