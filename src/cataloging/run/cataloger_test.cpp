#include <gmock/gmock.h>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <ctime>
#include <filesystem>

#include "base/file/path.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset_reference.h"
#include "cataloging/options/cataloging_options.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/run/excluded_assets.h"
#include "cataloging/run/record_templates.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/options/option_ids.h"
#include "model/fields/field_def.h"
#include "operations/selection/asset_copy.h"
#include "platform/system/file.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "services/permissions/permissions.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/metadata_templates.h"
#include "services/utilities/identifiers.h"
#include "services/values/asset_collections.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"
#include "tests/support/second_process.h"
#include "tests/support/silent_asset.h"
#include "tests/support/test_pictures.h"
#include "tests/support/versioning_stores.h"

namespace {

namespace fs = std::filesystem;
using namespace cataloging;
using namespace record_field_uid;
using testing::Contains;
using testing::IsSupersetOf;

using Cataloger = CatalogingTest;

TEST_F(Cataloger, GivesEachFileItsSizeAndTheCategoryOfItsFolder) {
  files_.write("top/a.txt", "12345");
  files_.write("top/b.txt", "1");
  files_.write("top/inner/c.txt", "123");
  std::map<CXString, std::pair<int32_t, std::vector<CXString>>> seen;
  for (const Report& report : run("top")) {
    ASSERT_EQ(report.method, kAssetAdded);
    const auto tag = record(report.recordID);
    auto& [size, names] = seen[text(tag, kRecordName)];
    tag.as<IAssetInformation>()->getLong(kDataSize, &size);
    names = categoryNames(tag);
  }
  const decltype(seen) expected{{u"a.txt", {5, {u"top"}}}, {u"b.txt", {1, {u"top"}}}, {u"c.txt", {3, {u"inner"}}}};
  EXPECT_EQ(seen, expected);
  int32_t count = 0;
  categories()->findCategoriesByName(category_match::kEquals, u"top", nullptr, &count);
  EXPECT_EQ(count, 1);
}

TEST_F(Cataloger, AsksAllStoresAboutANewFileSixTimesAtMost) {
  const auto countFor = [&](const std::string& folder, int files) {
    for (int index = 0; index < files; ++index) {
      files_.write(folder + '/' + std::to_string(index) + ".txt", folder + std::string(index + 1, '.'));
    }
    const VersioningStores stores(env_, nullptr);
    EXPECT_EQ(run(folder).size(), static_cast<size_t>(files));
    return stores.timesAsked();
  };
  const int forFive = countFor("some", 5);  // And for the folder.
  EXPECT_LE(countFor("more", 15) - forFive, 6 * 10);
}

TEST_F(Cataloger, KnowsAFileThroughLinksAndWithAccentsWrittenApart) {
  const std::u16string composed = u"M\u00F6we \uFA19.txt";
  files_.write("real/Mo\u0308we \uFA19.txt", "1");
  const int32_t id = run("real").at(0).recordID;
  EXPECT_EQ(text(record(id), kRecordName), composed);
  EXPECT_EQ(text(record(id), kAssetName), composed);

  fs::create_directory_symlink("real", files_ / "link");
  for (const char* folder : {"real", "link"}) {
    const auto again = run(folder);
    ASSERT_EQ(again.size(), 1u);
    EXPECT_EQ(std::pair(again[0].method, again[0].recordID), std::pair(kAssetIgnored, 0)) << folder;
  }
}

TEST_F(Cataloger, CompletesTheIdentityOfAnUnchangedFileWithoutDatingItsRecord) {
  files_.write("Mo\u0308we.txt", "1");
  const int32_t id = run("Mo\u0308we.txt").at(0).recordID;
  int32_t identifier = 0;
  uint32_t modified = 0;
  const uint32_t longAgo = 1'000'000'000;
  {
    const auto tag = record(id);
    const auto values = tag.as<IAssetInformation>();
    ASSERT_EQ(values->getLong(kUnixFileIdentifier, &identifier), S_OK);
    values->deleteValue(kUnixFileIdentifier);
    values->setString(kRecordName, u"Mo\u0308we.txt");
    values->setString(kAssetName, u"Mo\u0308we.txt");
    values->setDate(kRecordModified, longAgo);
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  EXPECT_EQ(run("Mo\u0308we.txt").at(0).method, kAssetIgnored);

  const auto tag = record(id);
  const auto values = tag.as<IAssetInformation>();
  int32_t completed = 0;
  EXPECT_EQ(values->getLong(kUnixFileIdentifier, &completed), S_OK);
  EXPECT_EQ(completed, identifier);
  EXPECT_EQ(text(tag, kRecordName), u"M\u00F6we.txt");
  EXPECT_EQ(text(tag, kAssetName), u"M\u00F6we.txt");
  EXPECT_EQ(values->getDate(kRecordModified, &modified), S_OK);
  EXPECT_EQ(modified, longAgo);
}

TEST_F(Cataloger, RemembersWhoCataloged) {
  files_.write("a.txt", "text");
  const int32_t id = run("a.txt").at(0).recordID;
  EXPECT_EQ(text(record(id), kUserName), getLocalUserName());
}

TEST_F(Cataloger, ShowsNewFoldersAlsoInAViewThatLacksSomeCategories) {
  files_.write("top/first/a.txt", "a");
  run("top");
  int32_t id = 0;
  const auto countNamed = [&](const CXString& name) {
    int32_t count = 1;
    EXPECT_EQ(categories()->findCategoriesByName(category_match::kEquals, name, &id, &count), S_OK);
    return count;
  };
  ASSERT_EQ(countNamed(u"first"), 1);
  ASSERT_EQ(queryInterface<IEnterpriseCategories>(categories())->removeCategoryFromView(id), S_OK);

  files_.write("top/second/b.txt", "b");
  run("top/second");
  EXPECT_EQ(countNamed(u"second"), 1);
  EXPECT_EQ(countNamed(u"first"), 0);
}

TEST_F(Cataloger, StoresTheRunsCategoryAlsoInAnUnchangedRecord) {
  files_.write("a.txt", "text");
  const int32_t id = run("a.txt").at(0).recordID;
  int32_t category = 0;
  ASSERT_EQ(categories()->createCategory(0, u"Chosen", &category), S_OK);
  EXPECT_EQ(run("a.txt", category).at(0).method, kAssetIgnored);
  EXPECT_THAT(categoryNames(record(id)), Contains(u"Chosen"));
}

TEST_F(Cataloger, RefusesExcludedAssetsAndLeavesNoProvisionalEntry) {
  files_.write("top/bad.txt", "text");
  files_.write("top/good.txt", "text");
  const std::vector<StoredReference> list{*saveAsset(assetOf(env_, access("top/bad.txt")))};
  ASSERT_TRUE(writeExcludedAssetList(env_->options, list));
  env_->options->setOptionIntegerValue(option_id::kExcludeDamagedAssets, 1);

  const auto reports = run("top");
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_EQ(reports[0].error, static_cast<int32_t>(CatalogingError::kAssetExcluded));
  EXPECT_EQ(reports[1].method, kAssetAdded);
  EXPECT_EQ(readExcludedAssetList(env_->options), list);

  auto first = std::make_unique<ProvisionalExclusion>(env_);
  ProvisionalExclusion second(env_);
  ASSERT_TRUE(first->addAssetToExcludedList(access("top")) && second.addAssetToExcludedList(access("top/good.txt")));
  first.reset();
  EXPECT_EQ(readExcludedAssetList(env_->options)->back(), saveAsset(assetOf(env_, access("top/good.txt"))));
}

const ProcessStep kDieWhileCataloging("dieWhileCataloging", [](const StepArguments& arguments) {
  StartedModel model;
  CAppEnv* env = nullptr;
  CInterfacePtr<IAssetAccess> bad;
  ASSERT_TRUE(model.session->getAppEnv(CXString(), &env));
  ASSERT_EQ(env->assetStoreMgr->CreateFileAssetAccess(CXString(arguments[0]), bad.out()), S_OK);
  ProvisionalExclusion exclusion(env);
  ASSERT_TRUE(exclusion.addAssetToExcludedList(bad));
  _exit(0);
});

TEST(ProvisionalExclusions, OutliveTheProcessThatTheFileBringsDown) {
  const TempFolder files;
  kDieWhileCataloging.run({files.write("bad.jpg", "bad")});
  StartedModel model;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getAppEnv(CXString(), &env));
  EXPECT_EQ(readExcludedAssetList(env->options)->size(), 1u);
}

/// Lets file permissions bind this thread even where the tests run as root.
class WithoutCapabilities {
 public:
  WithoutCapabilities() {
    syscall(SYS_capget, &header_, held_.data());
    auto none = held_;
    for (auto& part : none) part.effective = 0;
    syscall(SYS_capset, &header_, none.data());
  }
  ~WithoutCapabilities() { syscall(SYS_capset, &header_, held_.data()); }

 private:
  __user_cap_header_struct header_{_LINUX_CAPABILITY_VERSION_3, 0};
  std::array<__user_cap_data_struct, _LINUX_CAPABILITY_U32S_3> held_{};
};

TEST_F(Cataloger, AnUnreadableFileFailsAndIsAddedOnceItCanBeRead) {
  const std::string path = files_.write("secret.txt", "text");
  fs::permissions(path, fs::perms::none);
  const WithoutCapabilities plainUser;
  EXPECT_EQ(run("secret.txt").at(0).error, static_cast<int32_t>(CatalogingError::kFileUnreadable));
  fs::permissions(path, fs::perms::owner_read);
  EXPECT_EQ(run("secret.txt").at(0).method, kAssetAdded);
}

TEST_F(Cataloger, WhatCannotBeReachedFailsByNameAndTheRunGoesOn) {
  files_.write("top/listed/a.txt", "text");
  files_.write("top/z.txt", "text");
  const fs::path listed = files_ / "top/listed";
  fs::permissions(listed, fs::perms::owner_read);
  const ScopeGuard open([&] { fs::permissions(listed, fs::perms::owner_all); });
  const WithoutCapabilities plainUser;
  const auto reports = run("top");
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_TRUE(reports[0].method == kAssetFailed && reports[1].method == kAssetAdded);
}

/// A file that something happens to when it is read.
class DisturbedFile final : public ComDerived<SilentAsset, IWinFileAssetAccess> {
 public:
  DisturbedFile(CXString path, std::function<CXString()> disturb) : path_(path), disturb_(std::move(disturb)) {}

  HRESULT GetName(CXString* name) override { return *name = ofiGetBaseName(path_), S_OK; }
  HRESULT GetExtension(CXString* extension) override {
    return *extension = CXString(fs::path(path_.toUtf8()).extension().string().substr(1)), S_OK;
  }
  HRESULT OpenDataStream(StreamMode, IDataStream** stream) override {
    return openFileStream(disturb_()).handOut(stream);
  }
  HRESULT GetPath(CXString* path) override { return *path = path_, S_OK; }
  HRESULT SetPath(const CXString&) override { return E_FAIL; }

 private:
  const CXString path_;
  const std::function<CXString()> disturb_;
};

TEST_F(Cataloger, ReadsAFileAgainThatHasChangedOrFailedWhileItWasRead) {
  const auto catalogWhile = [&](const std::string& path, const std::function<CXString()>& disturb) {
    const ErrorCollector errors;
    const ErrorKeeper unseen;
    CInterfacePtr<IAssetAccessCollection> assets;
    EXPECT_TRUE(duGetIAssetAccessCollection(makeObject<DisturbedFile>(path, disturb), assets.out()));
    CCataloger cataloger(env_, catalog(), categories());
    cataloger.setDecodingThreads(1);
    cataloger.CatalogAssets(nullptr, assets, {}, kCatalogingNoSubAssets, nullptr, nullptr, CCataloger::kNoCategory,
                            false, nullptr);
    uerResetError_func();
  };
  const auto picture = makePicture("-size 8x8 xc:red", "png");
  const std::string bytes(picture.begin(), picture.end());
  const std::string failing = files_.write("a.png", bytes);
  catalogWhile(failing, [&] {
    char byte = 0;
    EXPECT_FALSE(platform::File::open("/proc/self/mem", platform::FileAccess::kRead).read(&byte, 1));  // An I/O error.
    return failing;
  });
  EXPECT_EQ(run("a.png").at(0).method, kAssetAdded);

  const std::string growing = files_.write("b.png", bytes);
  catalogWhile(growing, [&, time = int64_t{2'000'000'000}]() mutable {
    platform::setFileTimes(growing, platform::Timestamp{++time}, {});
    return growing;
  });
  EXPECT_EQ(run("b.png").at(0).method, kAssetUpdated);
  EXPECT_EQ(run("b.png").at(0).method, kAssetIgnored);
  const auto time = platform::fileStatus(growing)->modified;
  platform::setFileTimes(files_.write("b.png", bytes + "more"), time, {});
  EXPECT_EQ(run("b.png").at(0).method, kAssetUpdated) << "by a program that keeps the time";

  // Some disks know times only in whole seconds, so that a file can grow without a new one.
  const platform::Timestamp justNow{std::time(nullptr) + 2};
  for (const auto method : {kAssetAdded, kAssetUpdated}) {
    platform::setFileTimes(files_.write("c.png", bytes), justNow, {});
    EXPECT_EQ(run("c.png").at(0).method, method);
  }
}

TEST_F(Cataloger, KeepsWhatIsEnteredWhileTheFileIsRead) {
  const auto picture = makePicture("-size 8x8 xc:red", "jpg");
  const std::string path = files_.write("a.jpg", std::string(picture.begin(), picture.end()));
  const auto describe = [&](const std::string& caption) {
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=" + caption, path});
  };
  describe("Boats");
  const int32_t id = run("a.jpg").at(0).recordID;
  ASSERT_EQ(text(record(id), kCaption), u"Boats");

  describe("Many boats");
  int32_t entries = 0;
  const auto enter = [&] {
    if (entries++ == 0) {
      const auto theirs = record(id);
      theirs.as<IAssetInformation>()->setString(kCaption, u"Our boat");
      EXPECT_EQ(theirs->saveRecord(), S_OK);
    }
    return CXString(path);
  };
  CCataloger cataloger(env_, catalog(), categories());
  const auto ours = record(id);
  ASSERT_TRUE(cataloger.StartUpdatingAssetTags(1, true, false));
  EXPECT_TRUE(cataloger.CatalogAsset(model_.session, ours, makeObject<DisturbedFile>(path, enter), nullptr, true,
                                     nullptr, CCataloger::kNoCategory));
  EXPECT_GT(entries, 0);
  EXPECT_EQ(text(record(id), kCaption), u"Our boat");
}

TEST_F(Cataloger, ReadsAgainWhatHasBeenReplacedInAnArchiveUnderTheSameTime) {
  constexpr int64_t k2001 = 1'000'000'000;
  constexpr int64_t k1980 = 320'000'000;  // In archives that keep no times.
  struct Step {
    const char* text;
    int64_t time;
    assetProcessingMethod method;
    bool byFormerVersion = false;  ///< Which knew the time alone.
  };
  const Step steps[] = {{"1", k2001, kAssetAdded},         {"2", k2001, kAssetUpdated}, {"2", k2001, kAssetIgnored},
                        {"2", k2001, kAssetIgnored, true}, {"3", k2001, kAssetUpdated}, {"3", k1980, kAssetUpdated},
                        {"4", k1980, kAssetUpdated},       {"4", k1980, kAssetIgnored}};
  int32_t id = 0;
  for (const Step& step : steps) {
    const std::string file = files_.write("a.txt", step.text);
    platform::setFileTimes(file, platform::Timestamp{step.time}, {});
    fs::remove(files_ / "a.zip");
    runTool({"zip", "-qjX", files_ / "a.zip", file});
    if (step.byFormerVersion) {
      const auto tag = record(id);
      const CXString state = text(tag, kAssetModificationID);
      tag.as<IAssetInformation>()->setString(kAssetModificationID, state.substring(0, state.lastIndexOf(u' ')));
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
    const auto reports = run("a.zip");
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_EQ(reports[1].method, step.method) << &step - steps;
    if (id == 0) id = reports[1].recordID;
  }
}

TEST_F(Cataloger, AnUnchangedFileIsIgnoredAlsoWhereUpdatesLeaveTheSizeAlone) {
  CFieldDef size;
  ASSERT_TRUE(size.initialize(env_, catalog(), LayoutKind::kRecords, kDataSize) && size.SetWhenUpdating(false) &&
              size.Save());
  files_.write("a.txt", "1");
  run("a.txt");
  files_.write("a.txt", "12");
  EXPECT_EQ(run("a.txt").at(0).method, kAssetUpdated);
  EXPECT_EQ(run("a.txt").at(0).method, kAssetIgnored);
}

TEST_F(Cataloger, AFileFromBefore1970HasNoDate) {
  const std::string path = files_.write("a.txt", "text");
  const int32_t id = run("a.txt").at(0).recordID;
  EXPECT_TRUE(hasValue(record(id).as<IAssetInformation>(), kAssetModified));
  ASSERT_TRUE(platform::setFileTimes(path, platform::Timestamp{-86400}, {}));
  EXPECT_EQ(run("a.txt").at(0).method, kAssetUpdated);
  EXPECT_FALSE(hasValue(record(id).as<IAssetInformation>(), kAssetModified));
}

TEST_F(Cataloger, HeedsTheOptionsOfTheObjectModel) {
  CRefPtr<CCatalogingOptions> options;
  ASSERT_TRUE(model_.session->getCatalogingOptions(options.out()));
  const auto excluded = makeObject<CAssetReference>();
  ASSERT_TRUE(excluded->initialize(nullptr, model_.session, CXString(files_.write("a.txt", "text")), CXString()));
  std::vector<CRefPtr<CAssetReference>> read;
  ASSERT_TRUE(options->setExcludedAssets({excluded}) && options->getExcludedAssets(&read));
  ASSERT_EQ(read.size(), 1u);
  EXPECT_TRUE(read[0]->equals(excluded));
  EXPECT_EQ(run("a.txt").at(0).error, static_cast<int32_t>(CatalogingError::kAssetExcluded));
  ASSERT_TRUE(options->setExcludedAssets({}));
  EXPECT_EQ(run("a.txt").at(0).method, kAssetAdded);
  EXPECT_EQ(errorOfCall(options->setThumbnailSource(3)), static_cast<int32_t>(CatalogingError::kBadThumbnailSource));
}

TEST_F(Cataloger, PresetsNewRecords) {
  const GUID height = GUID::generate();
  ASSERT_EQ(layoutOf(catalog(), LayoutKind::kRecords)->createField(height, "Height", {BaseType::kInt64, {}}), S_OK);
  for (const auto& [uid, value] :
       {std::pair{kDescription, u"Fresh"}, {kCategories, u"One\r\nTwo:Three"}, {height, u"-5"}}) {
    CFieldDef field;
    ASSERT_TRUE(field.initialize(env_, catalog(), LayoutKind::kRecords, uid) && field.SetInitialValue(value) &&
                field.SetUseInitialValue(true) && field.Save());
  }
  files_.write("a.bin", "\1\2\3");
  const auto tag = record(run("a.bin").at(0).recordID);
  EXPECT_EQ(text(tag, kDescription), u"Fresh");
  EXPECT_THAT(categoryNames(tag), IsSupersetOf({u"One", u"Three"}));
  int64_t value = 0;
  EXPECT_EQ(tag.as<IAssetInformation4>()->getLong64(height, &value), S_OK);
  EXPECT_EQ(value, -5);
}

TEST_F(Cataloger, CopiesIntoTheCentralFolder) {
  files_.write("a.txt", "text");
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "store/central"));

  const auto tag = record(run("a.txt").at(0).recordID);
  EXPECT_TRUE(isSameAsset(accessOf(env_, tag), access("store/central/a.txt")));
  EXPECT_EQ(files_.read("store/central/a.txt"), files_.read("a.txt"));
  EXPECT_EQ(run("store").at(0).method, kAssetIgnored);

  // The source is known again. Its changes reach the copy, but never one that has changed by itself: then both stay.
  const int32_t id = idOf(tag);
  EXPECT_EQ(run("a.txt").at(0).method, kAssetIgnored);
  files_.write("a.txt", "changed text");
  const Report update = run("a.txt").at(0);
  EXPECT_TRUE(update.method == kAssetUpdated && update.recordID == id);
  EXPECT_EQ(files_.read("store/central/a.txt"), "changed text");
  EXPECT_EQ(run("a.txt").at(0).method, kAssetIgnored);
  files_.write("store/central/a.txt", "edited copy");
  files_.write("a.txt", "changed again");
  const Report other = run("a.txt").at(0);
  EXPECT_EQ(other.method, kAssetAdded);
  EXPECT_EQ(files_.read("store/central/a1.txt"), "changed again");
  EXPECT_EQ(run("a.txt").at(0).method, kAssetIgnored);
  files_.write("a.txt", "changed once more");
  EXPECT_EQ(run("a.txt").at(0).recordID, other.recordID);
  EXPECT_EQ(files_.read("store/central/a1.txt"), "changed once more");
  EXPECT_EQ(files_.read("store/central/a.txt"), "edited copy");
  for (const std::string name : {"g.txt", "h.txt"}) {
    files_.write(name, "text");
    run(name);
    const std::string copy = files_ / ("store/central/" + name);
    const auto time = platform::fileStatus(copy)->modified;
    platform::setFileTimes(files_.write("store/central/" + name, "edited copy"), time, {});
    if (name == "h.txt") run("store");
    for (const char* content : {"changed", "changed again"}) {
      files_.write(name, content);
      run(name);
      EXPECT_EQ(platform::readFile(copy), "edited copy") << "by a program that keeps the time";
      EXPECT_EQ(files_.read("store/central/" + name.substr(0, 1) + "1.txt"), content);
    }
  }
  const std::string onCard = files_.write("i.txt", "text");
  const int32_t edited = run("i.txt").at(0).recordID;
  files_.write("store/central/i.txt", "edited copy");
  auto time = platform::fileStatus(onCard)->modified;
  time.seconds += 3600;
  platform::setFileTimes(onCard, time, {});
  EXPECT_EQ(run("i.txt").at(0).recordID, edited) << "unchanged, but on a card that keeps local time";

  // A set that moves its assets there, and fills in a template.
  CFieldDef keywords;
  ASSERT_TRUE(keywords.initialize(env_, catalog(), LayoutKind::kRecords, kKeywords) &&
              keywords.SetInitialValue(u"boat\rairport") && keywords.SetUseInitialValue(true) && keywords.Save());
  const auto entries = newListPack();
  entries->listAppendPack(packs::record("GUID"_fcc, CXString(kRating.toString()), "FTyp"_fcc, int32_t{7}));
  constexpr int32_t kRemovedLabel = 77;
  entries->listAppendPack(packs::record("GUID"_fcc, CXString(kLabel.toString()), "FTyp"_fcc, int32_t{7}, "Valu"_fcc,
                                        kRemovedLabel, "Fill"_fcc, int32_t{1}));
  for (const auto& [field, value, fill] :
       {std::tuple{kCaption, u"Studio", TextFill::kReplace}, {kKeywords, u"port\rboat", TextFill::kAppend}}) {
    entries->listAppendPack(packs::record("GUID"_fcc, CXString(field.toString()), "FTyp"_fcc, int32_t{0}, "Valu"_fcc,
                                          CXString(value), "FilM"_fcc, fill, "Fill"_fcc, int32_t{1}));
  }
  const CXString name = u"Moving";
  CRefPtr<CMetadataTemplates> templates;
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CMetadataTemplates::createMetadataTemplates(model_.session, false, templates.out()) &&
              templates->createSet(name, false, packs::record("Enty"_fcc, entries.get())));
  ASSERT_TRUE(
      CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
      sets->createSet(name, false,
                      packs::record(handling_key::kDeleteAssetAfterCopy, int32_t{1}, handling_key::kUseMetadataTemplate,
                                    int32_t{1}, handling_key::kMetadataTemplateName, name)) &&
      model_.session->getAppEnv(name, &env_));
  files_.write("b.txt", "moved");
  const Report moved = run("b.txt").at(0);
  ASSERT_EQ(moved.method, kAssetAdded) << moved.error;
  EXPECT_EQ(text(record(moved.recordID), kCaption), u"Studio");
  EXPECT_EQ(text(record(moved.recordID), kKeywords), u"boat\rairport\rport");
  bool hasLabel = true;
  EXPECT_OK(record(moved.recordID).as<IAssetInformation>()->hasValue(kLabel, &hasLabel));
  EXPECT_FALSE(hasLabel);
  EXPECT_EQ(files_.read("store/central/b.txt"), "moved");
  EXPECT_FALSE(fs::exists(files_ / "b.txt"));

  // An XMP file moves with both of its assets, and its own record names the same copy.
  const std::string rating = "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>";
  files_.write("store/central/c.xmp", "of a stranger");
  files_.write("card/c.bin", "raw");
  files_.write("card/c.txt", "picture");
  files_.write("card/c.xmp", rating);
  const auto all = run("card");
  ASSERT_EQ(all.size(), 3u);
  for (size_t i = 0; const char* name : {"c1.bin", "c1.txt", "c1.xmp"}) {
    EXPECT_TRUE(isSameAsset(accessOf(env_, record(all[i++].recordID)), access(std::string("store/central/") + name)));
  }
  EXPECT_EQ(files_.read("store/central/c1.xmp"), rating);
  EXPECT_FALSE(fs::exists(files_ / "store/central/c2.xmp"));
  EXPECT_TRUE(fs::is_empty(files_ / "card"));

  // A run has died before it could delete its sources. The first one has its record already.
  for (const auto& [name, method] : {std::pair("b.txt", kAssetIgnored), {"e.txt", kAssetAdded}}) {
    const std::string source = files_.write(name, "moved");
    const std::string copy = files_.write(std::string("store/central/") + name, "moved");
    const auto status = platform::fileStatus(source);
    ASSERT_TRUE(platform::setFileTimes(copy, status->modified, status->accessed));
    markAsMoving({.source = access(name), .copy = access(std::string("store/central/") + name)});
    if (!platform::readAttribute(copy, "user.folionix.moved-from")) GTEST_SKIP() << "The disk takes no attributes.";
    EXPECT_EQ(run(name).at(0).method, method);
    EXPECT_FALSE(fs::exists(source));
  }
  EXPECT_FALSE(fs::exists(files_ / "store/central/b1.txt") || fs::exists(files_ / "store/central/e1.txt"));

  // As on a write-protected card.
  platform::File holder = platform::File::open(files_.write("f.txt", "stays"), platform::FileAccess::kRead);
  ASSERT_TRUE(holder.tryLock(platform::FileLock::kExclusive));
  for (const auto method : {kAssetAdded, kAssetIgnored, kAssetIgnored}) EXPECT_EQ(run("f.txt").at(0).method, method);
  EXPECT_TRUE(fs::exists(files_ / "f.txt") && !fs::exists(files_ / "store/central/f1.txt"));
}

TEST_F(Cataloger, KeepsTheCopiesOfPhotosWhoseFolderIsFilledAnew) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));
  const auto change = [&](const char* tag) {
    runTool({"exiftool", "-q", "-overwrite_original", tag, files_ / "in/1.jpg"});
  };
  const auto take = [&](const char* color, const char* tag) {
    runTool({"convert", "-size", "8x8", color, files_ / "in/1.jpg"});
    change(tag);
  };

  files_.write("in/1.jpg", "");
  take("xc:red", "-DateTimeOriginal=2024:05:01 10:00:00");
  const Report first = run("in").at(0);
  change("-ImageDescription=Anna");
  EXPECT_EQ(run("in").at(0).recordID, first.recordID) << "edited";
  const std::string copy = files_.read("central/1.jpg");
  EXPECT_EQ(copy, files_.read("in/1.jpg"));

  files_.write("in/1.jpg", "");
  run("in");
  EXPECT_EQ(files_.read("central/1.jpg"), copy) << "an empty source has nothing to give";
  take("xc:blue", "-DateTimeOriginal=2024:06:02 12:00:00");
  const Report second = run("in").at(0);
  EXPECT_EQ(second.method, kAssetAdded);
  EXPECT_EQ(files_.read("central/1.jpg"), copy);
  EXPECT_EQ(files_.read("central/1 (1).jpg"), files_.read("in/1.jpg"));
  EXPECT_EQ(run("in").at(0).method, kAssetIgnored);
  change("-ImageDescription=Bert");
  EXPECT_EQ(run("in").at(0).recordID, second.recordID);
  EXPECT_EQ(files_.read("central/1.jpg"), copy);
}

TEST_F(Cataloger, FollowsAMovedAsset) {
  files_.write("old.txt", "text");
  const int32_t id = run("old.txt").at(0).recordID;
  fs::rename(files_ / "old.txt", files_ / "new.txt");
  ASSERT_TRUE(CCataloger(env_, catalog(), categories()).UpdateAssetRef(record(id), access("new.txt"), false));
  EXPECT_EQ(text(record(id), kRecordName), u"new.txt");
  EXPECT_EQ(run("new.txt").at(0).method, kAssetIgnored);
}

TEST_F(Cataloger, WalksLinksThatLeadInACircleOnce) {
  files_.write("top/a.txt", "text");
  files_.write("top/b.txt", "text");
  const auto reports = run("top");
  const int32_t a = reports.at(0).recordID;
  const int32_t b = reports.at(1).recordID;
  ASSERT_TRUE(addContainmentLink(env_, record(a), kRelatedSubAssets, record(b), access("top/b.txt")));
  ASSERT_TRUE(addContainmentLink(env_, record(b), kRelatedSubAssets, record(a), access("top/a.txt")));
  const SubAssetLinks links(env_, [this](int32_t id) { return record(id); });
  EXPECT_TRUE(links.recordsBelow(record(a)).empty()) << "b knows no container, so it is somebody else's";
  ASSERT_TRUE(links.updateXRefFields(record(a), 0));
  EXPECT_TRUE(isSameAsset(accessOf(env_, record(b)), access("top/b.txt")));

  ASSERT_TRUE(addContainmentLink(env_, record(b), kRelatedMasterAssets, record(a), access("top/a.txt")));
  ASSERT_TRUE(addContainmentLink(env_, record(a), kRelatedMasterAssets, record(b), access("top/b.txt")));
  EXPECT_EQ(links.recordsBelow(record(a)), std::set{b});

  // Nothing of the inner reference lies deeper than the old one, so it becomes the container's.
  ASSERT_TRUE(links.updateXRefFields(record(a), 0));
  EXPECT_TRUE(isSameAsset(accessOf(env_, record(b)), access("top/a.txt")));
  ASSERT_TRUE(links.unlink(record(a), {b}));
  EXPECT_TRUE(links.recordsBelow(record(a)).empty());
}

TEST_F(Cataloger, TellsItsProgressAndHeedsACancel) {
  files_.write("top/a.txt", "text");
  CCatalogingProgress progress(env_, catalog(), categories(), false, nullptr);
  run("top", CCataloger::kNoCategory, &progress);
  EXPECT_EQ(progress.count(kAssetAdded), 1u);
  CXString values;
  progress.getMembers(nullptr, &values, nullptr);
  EXPECT_TRUE(values.contains(u"Categories: top")) << values.toUtf8();
  EXPECT_FALSE(values.contains(u"Asset Identifier"));

  progress.setCanceled();
  EXPECT_TRUE(run("top", CCataloger::kNoCategory, &progress).empty());
}

/// A folder in which the user presses "Cancel" in a window of the plug-in that looks into it.
class CancelledFolder final : public SilentAsset {
 public:
  bool IsContainer() override { return true; }
  HRESULT GetAssetParser(IAssetParser** parser) override { return makeObject<Parser>().handOut(parser); }

 private:
  struct Parser final : ComObject<IAssetParser> {
    HRESULT Next(IAssetAccess**, GUID*) override { return fail(Error::kUserCancel); }
  };
};

TEST_F(Cataloger, ACancelInsideAPlugInEndsTheRunAndIsNoError) {
  files_.write("a.txt", "text");
  const auto assets = makeObject<CAssetCollection2>();
  assets->Append(makeObject<CancelledFolder>());
  assets->Append(access("a.txt"));
  CCatalogingProgress progress(env_, catalog(), categories(), false, nullptr);
  const ErrorCollector errors;
  CCataloger(env_, catalog(), categories())
      .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, &progress);
  EXPECT_TRUE(progress.getCanceled());
  EXPECT_EQ(progress.processed(), 0u);
  CInterfacePtr<IOrvidErrorList> collected;
  int32_t count = 0;
  ASSERT_TRUE(uerGetCollectedErrors(collected.out()));
  collected->getCount(&count);
  EXPECT_EQ(count, 0);
  uerIgnoreError();
}

TEST(RecordTemplates, AddATextOnlyOnce) {
  EXPECT_EQ(filledText(u"a", u"b", TextFill::kAppend), u"a b");
  EXPECT_EQ(filledText(u"a b", u"b", TextFill::kAppend), u"a b");
  EXPECT_EQ(filledText(u"a b", u"b", TextFill::kPrepend), u"b a b");
  EXPECT_EQ(filledText(u"", u"b", TextFill::kPrepend), u"b");
  EXPECT_EQ(filledKeywords(u"a\rb", u"b\rc", TextFill::kPrepend), u"c\ra\rb");
}

TEST_F(Cataloger, GivesNewRecordsThePermissionsOfTheTemplate) {
  const auto grants =
      packs::record(permission_key::kNames, packs::record(1, u"P:$Edit", 2, u"ann", 3, kCurrentUserPlaceholder),
                    permission_key::kGrants, packs::record(1, std::vector{2, 3}));
  CRefPtr<CNamedSets> templates;
  CXString user;
  ASSERT_TRUE(CNamedSets::createNamedSets(model_.session, false, set_kind::kPermissionTemplate, templates.out()) &&
              templates->createSet(u"Private", false, grants) && model_.session->getUserUID(&user));
  files_.write("a.txt", "text");
  CInterfacePtr<IAssetAccessCollection> assets;
  ASSERT_TRUE(duGetIAssetAccessCollection(access("a.txt"), assets.out()));
  const auto catalogWith = [&](const CXString& name) {
    const ErrorKeeper unseen;
    return CCataloger(env_, catalog(), categories())
        .CatalogAssets(nullptr, assets, name, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr);
  };
  EXPECT_FALSE(catalogWith(u"Unknown"));
  ASSERT_TRUE(catalogWith(u"Private"));

  CPermissions stored;
  ASSERT_EQ(record(1).as<IAssetInformation5>()->getPermissions(&stored), S_OK);
  EXPECT_TRUE(stored.hasPermission(CXString(u"ann"), u"$Edit"));
  EXPECT_TRUE(stored.hasPermission(user, u"$Edit")) << "Whoever catalogs a file is the current user";
  EXPECT_FALSE(stored.hasPermission(CXString(u"bob"), u"$Edit"));
}

}  // namespace
