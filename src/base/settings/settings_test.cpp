#include <gtest/gtest.h>

#include "base/com/registry.h"
#include "base/pack/pack.h"
#include "base/security/scrambler.h"
#include "base/settings/prefs.h"
#include "base/settings/registry.h"
#include "base/settings/server_parameters.h"
#include "interfaces/values/pack.h"
#include "tests/support/printers.h"
#include "tests/support/second_process.h"

namespace {

const char16_t kOddText[] = u"$hex-> größe\n漢";

const ProcessStep kSavePreferences("savePreferences", [](const StepArguments&) {
  const CPrefs prefs;
  const auto pack = createInstance<IPack>(CLSID_Pack);
  ASSERT_TRUE(pack);
  pack->initRecord();
  pack->recPutLong("Test"_fcc, 7);
  EXPECT_TRUE(prefs.setPrefString("text", kOddText));
  EXPECT_TRUE(prefs.setPrefInteger("{ab}", 0xFFFFFFFE));
  EXPECT_TRUE(prefs.setPrefPack("pack", pack));
});

TEST(Prefs, ReachTheNextProcess) {
  const CPrefs prefs;
  EXPECT_EQ(prefs.getPrefString("text", u"none"), u"none");
  ASSERT_TRUE(kSavePreferences.run());
  EXPECT_EQ(prefs.getPrefString("text"), kOddText);
  EXPECT_EQ(prefs.getPrefInteger("{AB}", 0), 0xFFFFFFFE);
  EXPECT_EQ(prefs.getPrefString("{ab}", u"other type"), u"other type");

  OwnedHandle bytes;
  ASSERT_TRUE(prefs.getPrefHdl("pack", bytes.out()));
  EXPECT_EQ(PackView(bytes.get()).getLong("Test"_fcc), 7);
  CInterfacePtr<IPack> pack;
  EXPECT_TRUE(prefs.getPrefPack("pack", pack.out()) && pack);
  EXPECT_TRUE(prefs.prefDeleteValue("pack"));
  EXPECT_TRUE(prefs.getPrefPack("pack", pack.out()) && !pack);
}

TEST(Registry, KeysFormATree) {
  const CRegistry registry;
  for (const char* key : {"T\\a\\deep", "T\\b", "T2"}) ASSERT_TRUE(registry.setValue(HKEY_CURRENT_USER, key, "v", 1u));
  RegistryKey key;
  std::string name;
  ASSERT_TRUE(registry.openKey(HKEY_CURRENT_USER, "t", false, &key));
  EXPECT_TRUE(registry.getIndKey(key, 1, &name));
  EXPECT_EQ(name, "b");
  EXPECT_FALSE(registry.getIndKey(key, 2, &name));
  EXPECT_TRUE(registry.deleteKey(HKEY_CURRENT_USER, "T"));
  EXPECT_FALSE(registry.keyExists(key, "a\\deep"));
  EXPECT_TRUE(registry.valueExists(HKEY_CURRENT_USER, "T2", "v"));
}

TEST(Registry, ExpandsVariables) {
  setenv("SOME_FOLDER", "/x", 1);
  platform::SettingsStore::user().set("HKEY_CURRENT_USER\\K", "v",
                                      {platform::SettingType::kExpandableText, "5% %SOME_FOLDER%/y%"});
  std::string text;
  EXPECT_TRUE(CRegistry().getValue(HKEY_CURRENT_USER, "K", "v", &text));
  EXPECT_EQ(text, "5% /x/y%");
}

TEST(Registry, ClassesOfTheComponentRegistryStayOutOfTheStore) {
  const CRegistry registry;
  const std::string classKey = "CLSID\\{BABD1AB0-3DBE-11D2-AB96-008048E82F96}";
  RegistryKey key;
  ASSERT_TRUE(registry.openKey(HKEY_CLASSES_ROOT, classKey, true, &key));
  EXPECT_TRUE(key.isClassMarker);
  EXPECT_TRUE(registry.setValue(HKEY_CLASSES_ROOT, classKey + "\\InprocServer32", "ThreadingModel", "Both"));
  EXPECT_FALSE(registry.keyExists(HKEY_CLASSES_ROOT, classKey));
}

TEST(ServerParameters, StartupListEndsAtTheFirstGap) {
  const CRegistry registry;
  const OwnedHandle password = OwnedHandle::create();
  ASSERT_TRUE(uscEncryptText(0, "secret", 6, password));
  for (const char* key : {"Software\\Orvid\\PictaraServer\\Parameters", "Software\\Orvid\\PictaraApp\\Parameters"}) {
    registry.setValue(HKEY_CURRENT_USER, key, "PortNumber", 1234u);
    registry.setValue(HKEY_CURRENT_USER, key, "DatabaseName", "");
    registry.setValue(HKEY_CURRENT_USER, key, "StartupDatabase1", "one.kcf");
    registry.setValue(HKEY_CURRENT_USER, key, "Password1", password.bytes());
    registry.setValue(HKEY_CURRENT_USER, key, "StartupDatabase3", "three.kcf");
  }
  ASSERT_TRUE(oprReadPrefs());
  EXPECT_EQ(oprGetDefaultPortNumber(), 1234u);
  EXPECT_EQ(oprGetDefaultDBFileName(), u"catalog.kcf");
  const PackView list(oprGetDefaultStartupDBs());
  ASSERT_EQ(list.count(), 1);
  EXPECT_EQ(list.begin()->value.getString(kStartupPasswordKey), u"secret");
}

}  // namespace
