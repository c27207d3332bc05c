#include <gmock/gmock.h>

#include <filesystem>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/resource_files.h"
#include "base/resources/resource_strings.h"
#include "base/resources/resource_xml.h"
#include "base/resources/unique_numbers.h"
#include "base/values/stream_access.h"
#include "tests/support/printers.h"
#include "tests/support/temp_folder.h"
#include "tests/support/xml_text.h"

namespace {

namespace fs = std::filesystem;

class StringLists : public testing::Test {
 protected:
  std::string writeList(const std::string& name, const std::string& entries) {
    return folder_.write("Module.lproj/" + name, "<!DOCTYPE strings><strings>" + entries + "</strings>");
  }

  CXString load(int32_t id, uint8_t language = kLanguageEnglish) {
    CXString text;
    CResourceStrings(&list_, language).loadString(id, &text);
    return text;
  }

  const TempFolder folder_;
  const tRsrcFileRec list_{.module = CXString(folder_ / "Module.so")};
  const std::string cache_ = folder_ / "Module.lproj/en/Strings.res";
};

TEST_F(StringLists, JoinTopicsEachWithItsOwnFallback) {
  writeList("en/Strings.xml", "<string id='12abc'>twelve</string><string>none</string><other id='3'>x</other>");
  writeList("en/Strings.more.xml", "<string id='-1'>title</string><string id='4'/><string id='12'>shared</string>");
  writeList("de/Strings.more.xml", "<string id='-1'>Titel</string>");
  writeList("Strings.common.xml", "<string id='5'>five</string>");
  for (int pass = 0; pass < 2; ++pass) {  // parsed, then cached
    EXPECT_EQ(load(-1), u"title");
    EXPECT_EQ(load(-1, kLanguageFrench), u"title");
    EXPECT_EQ(load(-1, kLanguageGerman), u"Titel");
    EXPECT_EQ(load(12, kLanguageGerman), u"twelve");
    EXPECT_EQ(load(5), u"five");
    EXPECT_EQ(load(4), u"");
    EXPECT_EQ(load(3), u"*** 3 ***");
  }
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(StringLists, HoldAnyNumberOfTexts) {
  std::string entries;
  for (int id = 3000; id > 0; --id) entries += "<string id='" + std::to_string(id) + "'>t</string>";
  writeList("en/Strings.xml", entries);
  EXPECT_EQ(load(1), u"t");
  EXPECT_EQ(load(3000), u"t");
}

TEST_F(StringLists, TrustTheCacheOnlyWhileItIsSoundAndOfTheseFiles) {
  const fs::path source = writeList("en/Strings.xml", "<string id='7'>a</string>");
  load(7);
  const std::string sound = readTestFile(cache_);
  ASSERT_EQ(sound.substr(0, 22), std::string("\1\0\0\0\1\0\0\0\7\0\0\0\6\0\0\0\1\0\0\0a\0", 22));

  const std::string changed = std::string(sound).replace(20, 1, "b");
  writeTestFile(cache_, changed);
  EXPECT_EQ(load(7), u"b");

  for (const size_t word : {0, 4, 12, 16}) {
    for (const char* value : {"\xFF\xFF\xFF\xFF", "\xFF\xFF\xFF\x7F"}) {
      writeTestFile(cache_, std::string(changed).replace(word, 4, value));
      EXPECT_EQ(load(7), u"a") << word;
      EXPECT_EQ(readTestFile(cache_), sound);
    }
  }

  // An update brings files that are older than the cache.
  const auto time = fs::last_write_time(source);
  writeList("en/Strings.xml", "<string id='7'>c</string>");
  fs::last_write_time(source, time - std::chrono::hours(1));
  EXPECT_EQ(load(7), u"c");
}

TEST_F(StringLists, OtherFilesOpenAsStreams) {
  folder_.write("Module.lproj/en/Dlg.xml", "abc");
  folder_.write("Module.lproj/de/Other.xml", "");
  CInterfacePtr<IDataStream> stream;
  bool first = true;
  ASSERT_TRUE(openResourceFile(u"Dlg.xml", list_.module, kLanguageGerman, ResourceAccess::kRead, stream.out(), &first));
  EXPECT_EQ(streams::size(stream), 3u);
  EXPECT_FALSE(first);
  ASSERT_TRUE(openResourceFile(u"Dlg.res", list_.module, kLanguageGerman, ResourceAccess::kWrite, stream.out()));
  EXPECT_EQ(stream->write("xy", 2), S_OK);
  stream = nullptr;
  EXPECT_EQ(folder_.read("Module.lproj/de/Dlg.res"), "xy");
  EXPECT_FALSE(openResourceFile(u"None.xml", list_.module, kLanguageGerman, ResourceAccess::kRead, stream.out()));
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(Resources, FoldersAreNamedAfterTheirModules) {
  EXPECT_EQ(getResourceFileSpec(u"S.xml", u"/a/Orvid_Lib.so", kLanguageGerman), u"/a/OrvidLib.lproj/de/S.xml");
  EXPECT_EQ(getResourceFileSpec(u"S", u"/a.b/folionix", kLanguageNone), u"/a.b/App.lproj/en/S");
  EXPECT_EQ(getResourceFileSpec(u"S", u"/a/M.so", kLanguageGerman, ResourceFolder::kCommon), u"/a/M.lproj/S");
  EXPECT_EQ(moduleString(Error::kDiskFull, "Orvid_Lib"), u"The disk is full.");
}

TEST(Resources, DialogTitleIsTheFirstForThisPlatform) {
  CXString title;
  EXPECT_TRUE(rsrcFindDialogTitle(
      parseXml("<!DOCTYPE d><d><title/><title platform='mac'>A</title><title>\n B </title><title>C</title></d>"),
      &title));
  EXPECT_EQ(title, u"B");
  EXPECT_FALSE(rsrcFindDialogTitle(parseXml("<!DOCTYPE d><d/>"), &title));
}

TEST(UniqueNumbers, LendsTheSmallestFreeNumber) {
  CUniqueNumbers pool(10000);
  for (const int32_t expected : {10000, 10001, 10002}) EXPECT_EQ(pool.GetFreeNumber(), expected);
  for (const int32_t number : {10001, 10000, 10000, 9999, 10003}) pool.ReleaseNumber(number);
  for (const int32_t expected : {10000, 10001, 10003, 10004}) EXPECT_EQ(pool.GetFreeNumber(), expected);
}

}  // namespace
