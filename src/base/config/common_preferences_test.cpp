#include "base/config/common_preferences.h"

#include <gmock/gmock.h>

#include "base/config/config_file.h"
#include "base/config/config_keys.h"
#include "base/language/language.h"
#include "base/pack/pack_view.h"
#include "base/settings/prefs.h"
#include "tests/support/printers.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string clientFile() { return configFilePath(ConfigFolder::kUser, u"client.xml").toUtf8(); }

void writeClientFile(const std::string& settings) {
  const std::string uri = "'" + CXString(config::kClient.namespaceURI).toUtf8() + "'";
  writeTestFile(clientFile(),
                "<!DOCTYPE Config><Config xmlns=" + uri + " xmlns:ns=" + uri + ">" + settings + "</Config>");
}

std::vector<CXString> favorites(FourCC key = config::kPlaceName) {
  OwnedHandle stored;
  CPrefs().getPrefHdl(config::kFavorites.preference, stored.out());
  std::vector<CXString> texts;
  for (const PackItem& place : PackView(stored.get())) texts.push_back(place.value.getString(key).value());
  return texts;
}

TEST(CommonPreferences, LoadTakesValidSettingsAndResetsTheRest) {
  CPrefs().setPrefString(config::kGuest.preference, u"left over");
  writeClientFile(
      "<PortNumber>70000</PortNumber><Threads>0</Threads><CacheSize> 64 </CacheSize><Administrator>ada</Administrator>"
      "<ConnectTimeout xmlns='other'>9</ConnectTimeout><String key='S'>text</String><Integer key='I'>-3</Integer>"
      "<Favorites><Favorite name='A'>/a</Favorite><Favorite>/b</Favorite></Favorites>");
  ASSERT_TRUE(CCommonPreferences::load());
  EXPECT_EQ(CCommonPreferences::getServerPort(), 9287);
  EXPECT_EQ(CPrefs().getPrefInteger(config::kPortGiven, 7), 0u);
  EXPECT_EQ(config::kThreads.integer(), 4);
  EXPECT_EQ(CCommonPreferences::getMaxCacheSize(), 64);
  EXPECT_EQ(CCommonPreferences::getAdministrator(), u"ada");
  EXPECT_EQ(CCommonPreferences::getGuestLoginName(), u"");
  EXPECT_EQ(CCommonPreferences::getConnectingClientTimeout(), 60u);
  EXPECT_EQ(CPrefs().getPrefString("S"), u"text");
  EXPECT_EQ(CPrefs().getPrefInteger("I", 0), static_cast<uint32_t>(-3));
  EXPECT_THAT(favorites(), ElementsAre(u"Catalogs", u"Logs"));

  writeTestFile(clientFile(), "<damaged");
  CCommonPreferences::load();
  EXPECT_EQ(CCommonPreferences::getMaxCacheSize(), 0);
  EXPECT_EQ(CCommonPreferences::getAdministrator(), u"pictara");
}

TEST(CommonPreferences, OnlyAListWithoutContentOpensAllVolumes) {
  for (const char* slip : {"/srv/backups", "<Favorite xmlns='' name='A'>/srv/backups</Favorite>",
                           "<!-- <Favorite name='A'>/srv/backups</Favorite> -->"}) {
    writeClientFile("<Favorites>" + std::string(slip) + "</Favorites>");
    ASSERT_TRUE(CCommonPreferences::load());
    EXPECT_THAT(favorites(), ElementsAre(u"Catalogs", u"Logs")) << slip;
  }
  writeClientFile("<Favorites>\n</Favorites>");
  ASSERT_TRUE(CCommonPreferences::load());
  EXPECT_THAT(favorites(), ElementsAre());
}

TEST(CommonPreferences, ValuesMayHaveLinesOfTheirOwn) {
  writeClientFile(
      "<Administrator>\n    ada\n  </Administrator>"
      "<Favorites><Favorite name='A'>\n  /srv/my backups\n</Favorite></Favorites>");
  ASSERT_TRUE(CCommonPreferences::load());
  EXPECT_EQ(CCommonPreferences::getAdministrator(), u"ada");
  EXPECT_THAT(favorites(config::kPlacePath), ElementsAre(u"/srv/my backups"));
}

const ProcessStep kLoadSaved("loadSaved", [](const StepArguments&) {
  EXPECT_EQ(prescanConfiguredLanguage(), kLanguageGerman);
  ASSERT_TRUE(CCommonPreferences::load());
  EXPECT_EQ(config::kThreads.integer(), 12);
  EXPECT_EQ(config::kViewCache.integer(), 4);
  EXPECT_THAT(favorites(), ElementsAre(u"Ä & B"));
});

TEST(CommonPreferences, WhatAClientSavesIsLoadedByTheNextProcess) {
  writeClientFile(
      "<Threads>2</Threads><Threads>3</Threads><ViewCache>9</ViewCache><Unknown>kept</Unknown>"
      "<Favorites><Favorite name='Ä &amp; B'>/a</Favorite></Favorites>");
  ASSERT_TRUE(CCommonPreferences::load());
  CPrefs().setPrefInteger(config::kThreads.preference, 12);
  CPrefs().setPrefInteger(config::kViewCache.preference, 4);
  CPrefs().setPrefString(config::kLanguage.preference, u"de");
  ASSERT_TRUE(CCommonPreferences::save());

  EXPECT_THAT(readTestFile(clientFile()), AllOf(HasSubstr(">9287<"), HasSubstr(">kept<"), Not(HasSubstr("ViewCache")),
                                                HasSubstr("\n"), Not(HasSubstr("\r"))));
  EXPECT_TRUE(kLoadSaved.run());
}

TEST(CommonPreferences, PrescanSeesOnlyTheUsualPrefix) {
  const std::pair<const char*, uint8_t> cases[] = {{"<ns:Language>fr</ns:Language>", kLanguageFrench},
                                                   {"<Language>fr</Language>", kLanguageEnglish},
                                                   {"</ns:Language><ns:Language>fr", kLanguageEnglish},
                                                   {"<ns:Language>zz</ns:Language>", kLanguageEnglish}};
  for (const auto& [settings, language] : cases) {
    writeClientFile(settings);
    EXPECT_EQ(prescanConfiguredLanguage(), language) << settings;
  }
}

}  // namespace
