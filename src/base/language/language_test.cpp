/*
 * Checks how language codes are matched, how locale files narrow the installed languages, and how
 * the configuration decides the language in force. The installed languages and the process's
 * language are shared by the whole process, so a test that alters them here puts them back through
 * a `ScopeGuard`. What a freshly started program does is checked in a second process, after the
 * configuration file has been written.
 */
#include "base/language/language.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/config/config_keys.h"
#include "base/system/system_paths.h"
#include "base/text/code_page.h"
#include "base/util/scope_guard.h"
#include "platform/system/file_system.h"
#include "tests/support/printers.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

std::string locale(const std::string& name, const std::string& code) {
  return "<locale><name>" + name + "</name><iso639>" + code + "</iso639><infoplist>list</infoplist></locale>";
}

TEST(Language, MatchesCodesByPrefix) {
  // -1 marks a failed match, which keeps it apart from "--", a match that gives 0. "zh" fails
  // because a code has to be a prefix of the text, and both Chinese codes are longer than that.
  const std::pair<const char*, int> cases[] = {{"en_US", 1}, {"zh_TW", 13}, {"nno", 19},
                                               {"no", 16},   {"--", 0},     {"zh", -1}};
  for (const auto& [code, expected] : cases) {
    uint8_t language = 0;
    EXPECT_EQ(uiuCharBufToLanguageID(code, &language) ? language : -1, expected);
  }
}

TEST(Language, SoundLocaleFilesNarrowTheInstalledLanguages) {
  const ScopeGuard restore(uiuInitLanguages);
  const TempFolder folder;
  // None of these three counts: one is not closed, one has an empty name and one has another
  // extension. So all 21 languages, `kLanguageNone` among them, stay installed.
  folder.write("broken.xml", "<locale>");
  folder.write("empty.xml", locale("", "fr"));
  folder.write("it.txt", locale("Italiano", "it"));
  uiuParseLocaleFolder(folder.path());
  EXPECT_EQ(uiuGetLanguageCount(), 21);

  folder.write("de.XML", locale("Deutsch", "de"));
  // "de_CH" begins with "de" and so means German again. It adds no second entry, and the name
  // stays "Deutsch".
  folder.write("swiss.xml", locale("Schweizerdeutsch", "de_CH"));
  uiuParseLocaleFolder(folder.path());
  EXPECT_EQ(uiuGetLanguageCount(), 2);
  EXPECT_EQ(uiuGetIndLanguage(1), kLanguageGerman);
  tInstalledLanguage german;
  ASSERT_TRUE(uiuGetLanguageData(kLanguageGerman, &german));
  EXPECT_EQ(german.name, u"Deutsch");
}

void configureGermanWithGreekInput() {
  const std::string folder = ospGetUserConfDir().toUtf8();
  ASSERT_TRUE(platform::createFolders(folder));
  writeTestFile(folder + "/client.xml",
                "<ns:Config xmlns:ns=\"http://www.orvid.example/ns/ClientConfig/1.0\">\n"
                "<ns:Language>de</ns:Language><ns:InputLanguage>el</ns:InputLanguage></ns:Config>");
}

const ProcessStep kStartsAsConfigured("startsAsConfigured", [](const StepArguments&) {
  EXPECT_EQ(config::kInputLanguage.text(), u"el");
  EXPECT_EQ(uiuGetModuleDefaultLanguage(), kLanguageGerman);
  // The byte E1 is an alpha in the Greek code page but an accented Latin letter in the Western
  // one, so this shows that the input language picks the code page, not the German of the
  // interface.
  EXPECT_EQ(text::fromForeign("\xE1"), u"α");
});

TEST(Language, AProgramStartsInTheConfiguredOne) {
  configureGermanWithGreekInput();
  EXPECT_TRUE(kStartsAsConfigured.run());
}

TEST(Language, ConfigurationSetsTheProcessAndAThreadMayDiffer) {
  configureGermanWithGreekInput();
  const ScopeGuard restore(uiuInvalidateModuleDefaultLanguage);
  // Drops what earlier tests have made the process remember, so that the file just written is
  // read.
  uiuInvalidateModuleDefaultLanguage();
  EXPECT_EQ(uiuGetInputLanguage(), kLanguageGreek);
  EXPECT_EQ(text::fromForeign("\xE1"), u"α");
  std::thread([] {
    uiuSetModuleDefaultLanguage(kLanguageFrench);
    EXPECT_EQ(uiuGetModuleDefaultLanguage(), kLanguageFrench);
  }).join();
  EXPECT_EQ(uiuGetModuleDefaultLanguage(), kLanguageGerman);
}

}  // namespace
