// Options whose files can't be read for a moment, and those that two programs of one user change.
#include <filesystem>
#include <set>

#include "access/options/option_files.h"
#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "interfaces/options/options_mgr.h"
#include "platform/system/file_system.h"
#include "services/utilities/identifiers.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

namespace fs = std::filesystem;
using Manager = CInterfacePtr<IOptionsMgr>;
using Names = std::vector<CXString>;

constexpr FourCC kViews = set_kind::kRecordView;

std::string ownFolder() { return *options::folderOf(options::Owner::kUser, getUserUIDByName(getLocalUserName())); }

HRESULT openOptions(const Manager& manager) {
  CInterfacePtr<IPack> options;
  return manager->getOptions({}, options.out(), nullptr);
}

Manager openManager() {
  const auto manager = createInstance<IOptionsMgr>(CLSID_OptionsMgr);
  EXPECT_OK(openOptions(manager));
  return manager;
}

/// The names of a user's or the shared sets, as the next program finds them.
Names storedNames(const std::string& folder) {
  Names names;
  const auto list = options::loadKind(folder, "RecordViewSets", options::FileOrigin::kForeign);
  if (!list) return {u"(unread)"};
  for (const PackItem& set : list->view()) names.push_back(*set.value.getString(option_key::kSetName));
  return names;
}

TEST(UnansweredOptions, AreToldOfAndStayAsTheyAre) {
  const std::string folders[] = {ownFolder(), options::sharedFolder()};
  {
    const Manager manager = openManager();
    ASSERT_OK(manager->newSet({}, kViews, u"own", false, newRecordPack()));
    ASSERT_OK(manager->newSet({}, kViews, u"shared", true, newRecordPack()));
  }
  for (const std::string& folder : folders) {
    const std::string file = folder + "/RecordViewSets.xml";
    // A link to itself answers no question, as a network folder that fails.
    for (const std::string& unanswered : {file, folder}) {
      const Names before = storedNames(folder);
      fs::rename(unanswered, unanswered + "-away");
      fs::create_symlink(unanswered, unanswered);
      const auto manager = createInstance<IOptionsMgr>(CLSID_OptionsMgr);
      EXPECT_EQ(openOptions(manager), E_FAIL) << unanswered;
      uerIgnoreError();
      EXPECT_NE(manager->newSet({}, kViews, u"new", folder == folders[1], newRecordPack()), S_OK);
      uerIgnoreError();
      EXPECT_TRUE(fs::is_symlink(unanswered));
      EXPECT_FALSE(fs::exists(unanswered + ".damaged"));

      fs::remove(unanswered);
      fs::rename(unanswered + "-away", unanswered);
      EXPECT_OK(openOptions(manager)) << "The next question finds them.";
      EXPECT_EQ(storedNames(folder), before);
    }
  }
}

TEST(UnansweredOptions, TwoProgramsKeepEachOthersSets) {
  {
    const Manager manager = openManager();
    for (const char16_t* name : {u"a", u"b", u"c"})
      ASSERT_OK(manager->newSet({}, kViews, name, false, newRecordPack()));
  }
  const Manager first = openManager();
  const Manager second = openManager();
  ASSERT_OK(first->newSet({}, kViews, u"first", false, newRecordPack()));
  ASSERT_OK(first->deleteSet({}, kViews, u"a"));
  ASSERT_OK(second->newSet({}, kViews, u"second", false, newRecordPack()));
  ASSERT_OK(second->renameSet({}, kViews, u"b", u"renamed"));
  EXPECT_EQ(storedNames(ownFolder()), (Names{u"c", u"first", u"second", u"renamed"}));
  ASSERT_OK(first->newSet({}, kViews, u"last", false, newRecordPack()));
  EXPECT_EQ(storedNames(ownFolder()), (Names{u"c", u"first", u"second", u"renamed", u"last"}));
}

constexpr int kSetsOfEach = 30;

const ProcessStep kSaveSets("saveSets", [](const StepArguments& arguments) {
  const Manager manager = openManager();
  for (int number = 0; number < kSetsOfEach; ++number) {
    const CXString name = CXString(arguments[0]) + CXString(number);
    for (const bool shared : {false, true}) {
      const CXString first = name + (shared ? u" shared" : u" own");
      ASSERT_OK(manager->newSet({}, kViews, first, shared, newRecordPack()));
      ASSERT_OK(manager->newSet({}, kViews, first + u" left", shared, newRecordPack()));
      ASSERT_OK(manager->deleteSet({}, kViews, first));
    }
    openManager();  // Whoever reads may write caches.
  }
});

TEST(UnansweredOptions, ProgramsThatSaveSetsAtOnceLoseNone) {
  openManager();
  {
    StepProcess first = kSaveSets.start({"a"});
    StepProcess second = kSaveSets.start({"b"});
    StepProcess third = kSaveSets.start({"c"});
    for (StepProcess* const process : {&first, &second, &third}) EXPECT_TRUE(process->wait());
  }
  for (const bool shared : {false, true}) {
    const Names names = storedNames(shared ? options::sharedFolder() : ownFolder());
    std::set<std::string> lost;
    for (const char* const program : {"a", "b", "c"}) {
      for (int number = 0; number < kSetsOfEach; ++number) {
        const std::string name = program + std::to_string(number) + (shared ? " shared left" : " own left");
        if (std::ranges::count(names, CXString(name)) != 1) lost.insert(name);
      }
    }
    EXPECT_EQ(lost, std::set<std::string>());
    EXPECT_EQ(names.size(), 3 * kSetsOfEach) << "deleted ones stay away";
  }
}

}  // namespace
