// What lies in an archive keeps its records, and what people have related to the archive.
#include <gmock/gmock.h>

#include <filesystem>
#include <map>

#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/options/option_keys.h"
#include "model/record/record_list.h"
#include "operations/saving/related_records.h"
#include "services/options/options_wrapper.h"
#include "services/preferences/module_lists.h"
#include "services/sets/asset_handling_sets.h"
#include "services/values/asset_collections.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/central_folder.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace cataloging;
using namespace record_field_uid;
using testing::UnorderedElementsAre;

class ArchivedAgain : public CatalogingTest {
 protected:
  /// Files and their texts.
  void pack(const std::vector<std::pair<std::string, std::string>>& files) const {
    fs::remove(files_ / "a.zip");
    for (const auto& [name, text] : files) runTool({"zip", "-qj", files_ / "a.zip", files_.write("in/" + name, text)});
  }
  std::vector<int32_t> inside(int32_t archive) const {
    CAssetXRefField links;
    EXPECT_TRUE(links.initFromAssetTagField(record(archive), kRelatedSubAssets));
    std::vector<int32_t> ids;
    links.enumerateXRefAssets([&](const CXString&, const CAssetXRefField::Reference& link) {
      ids.push_back(link.recordID);
      return true;
    });
    return ids;
  }
  /// How many records would be offered for deletion.
  int32_t countOrphans(int32_t archive) {
    CCataloger cataloger(env_, catalog(), categories());
    CRecordList orphans;
    const ErrorKeeper unseen;
    EXPECT_TRUE(cataloger.StartUpdatingAssetTags(1, true, false) &&
                cataloger.CatalogAsset(model_.session, record(archive), access("a.zip"), nullptr, true, &orphans,
                                       CCataloger::kNoCategory));
    int32_t catalogID = 0;
    return orphans.getCatalogID(0, &catalogID) ? orphans.countRecords(catalogID) : 0;
  }
};

TEST_F(ArchivedAgain, OnlyWhatHasGoneLosesItsRecord) {
  pack({{"1.txt", "one"}, {"2.txt", "two"}});
  const auto all = run("a.zip");
  ASSERT_EQ(all.size(), 3u);
  const int32_t archive = all[0].recordID;

  const std::string whole = files_.read("a.zip");
  files_.write("a.zip", "");
  EXPECT_EQ(countOrphans(archive), 0) << "a disk was full, or a synced file has yet to come";
  files_.write("a.zip", whole);

  // A set by which files may have several records.
  const auto stores = newListPack();
  stores->listAppendPack(packs::record(option_key::kModuleID, CXString(CLSID_ZipArchiveStore.toString())));
  CRefPtr<CAssetHandlingSets> sets;
  ASSERT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
              sets->createSet(u"Several", false,
                              packs::record(handling_key::kAddAndUpdate, int32_t{0}, handling_key::kHandleDuplicates,
                                            int32_t{0}, module_list_key::kAssetStorages, stores.get())) &&
              model_.session->getAppEnv(u"Several", &env_));
  EXPECT_EQ(countOrphans(archive), 0);
  EXPECT_THAT(inside(archive), UnorderedElementsAre(all[1].recordID, all[2].recordID));

  pack({{"2.txt", "two"}});
  EXPECT_EQ(countOrphans(archive), 1);
  EXPECT_THAT(inside(archive), UnorderedElementsAre(all[2].recordID));
}

TEST_F(ArchivedAgain, WhatIsPassedOverKeepsItsRecord) {
  pack({{"1.txt", "one"}});
  runTool({"zip", "-qj", "-P", "secret", files_ / "a.zip", files_.write("in/2.txt", "two")});
  const auto all = run("a.zip");
  ASSERT_EQ(all.size(), 3u);

  constexpr GUID kSkipEncrypted = "0E8BE071-B811-4C03-90EE-2ED000D29929"_guid;
  CInterfacePtr<IOptions> ofStore;
  ASSERT_TRUE(COptionsWrapper::createOptionsWrapper(env_->options, CLSID_ZipArchiveStore.toString(),
                                                    OptionsModuleType::kPlugIn, ofStore.out()) &&
              SUCCEEDED(ofStore->setOptionIntegerValue(kSkipEncrypted, 1)));
  fs::copy_file(files_ / "a.zip", files_ / "b.zip");
  EXPECT_EQ(run("b.zip").size(), 2u);
  EXPECT_EQ(countOrphans(all[0].recordID), 0);
  EXPECT_THAT(inside(all[0].recordID), UnorderedElementsAre(all[1].recordID, all[2].recordID));
}

TEST_F(ArchivedAgain, AnotherArchiveInItsPlaceHasRecordsOfItsOwn) {
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env_, catalog(), files_ / "central"));

  std::vector<Report> earlier;
  for (const char* text : {"last week", "this week"}) {
    pack({{"1.txt", text}, {"2.txt", "the same"}});
    const auto all = run("a.zip");
    ASSERT_EQ(all.size(), 3u);
    for (const Report& each : all) EXPECT_EQ(each.method, kAssetAdded) << text;
    EXPECT_THAT(inside(all[0].recordID), UnorderedElementsAre(all[1].recordID, all[2].recordID));
    for (const Report& each : run("a.zip")) EXPECT_EQ(each.method, kAssetIgnored) << text;
    if (!earlier.empty()) {
      EXPECT_THAT(inside(earlier[0].recordID), UnorderedElementsAre(earlier[1].recordID, earlier[2].recordID));
    }
    earlier = all;
  }
}

/// Downloaded albums have the same name each time, and so may their pictures. One that is packed anew has something of
/// the former one.
TEST_F(ArchivedAgain, LeavesItsCaptionToNoOtherArchiveOnceItWasMissing) {
  const auto picture = [&](const std::string& seed) {
    runTool({"convert", "-seed", seed, "-size", "10x8", "xc:gray50", "+noise", "Random", "-colorspace", "gray",
             "-normalize", "-scale", "160x128", files_ / "picture.jpg"});
    return files_.read("picture.jpg");
  };
  const auto captionOnceReplacedBy = [&](const std::vector<std::pair<std::string, std::string>>& files) {
    pack({{"1.txt", "one"}, {"2.txt", "two"}, {"3.jpg", picture("3")}});
    const auto former = record(run("a.zip").at(0).recordID);
    former.as<IAssetInformation>()->setString(kCaption, u"Ann");
    EXPECT_EQ(former->saveRecord(), S_OK);
    fs::remove(files_ / "a.zip");
    fs::remove_all(files_ / "in");
    run("");
    pack(files);
    return text(record(run("a.zip").at(0).recordID), kCaption);
  };
  EXPECT_EQ(captionOnceReplacedBy({{"2.txt", "new"}, {"3.txt", "three"}}), u"Ann");
  EXPECT_EQ(captionOnceReplacedBy({{"4.txt", "four"}}), u"(none)");
  EXPECT_EQ(captionOnceReplacedBy({{"3.jpg", picture("4")}}), u"(none)");
}

/// People download an album again once it has got more photos, and delete the former download.
TEST_F(ArchivedAgain, LeavesCaptionsToItsNextVersionUnderAnotherName) {
  const auto recordsIn = [&](const std::string& name) {
    std::map<std::string, CInterfacePtr<IAssetTag>> records;
    for (const Report& each : run(name)) {
      const auto tag = record(each.recordID);
      records[text(tag, kAssetName).toUtf8()] = tag;
    }
    return records;
  };
  pack({{"1.txt", "one"}, {"2.txt", "two"}, {"3.txt", "old"}});
  for (const auto& [name, tag] : recordsIn("a.zip")) {
    tag.as<IAssetInformation>()->setString(kCaption, name);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  fs::copy(files_ / "a.zip", files_ / "b.zip");
  runTool({"zip", "-qj", files_ / "b.zip", files_.write("in/3.txt", "new"), files_.write("in/4.txt", "more")});
  EXPECT_EQ(text(recordsIn("b.zip")["1.txt"], kCaption), u"(none)") << "it is still in the former one";
  fs::remove(files_ / "a.zip");
  fs::rename(files_ / "b.zip", files_ / "c.zip");
  runTool({"zip", "-qj", files_ / "c.zip", files_.write("in/5.txt", "last")});
  auto present = recordsIn("c.zip");
  EXPECT_EQ(text(present["1.txt"], kCaption), u"1.txt");
  EXPECT_EQ(text(present["2.txt"], kCaption), u"2.txt");
  EXPECT_EQ(std::ranges::count(categoryNames(present["1.txt"]), u"a.zip"), 0);
  for (const char* other : {"3.txt", "4.txt", "5.txt"}) EXPECT_EQ(text(present[other], kCaption), u"(none)") << other;
}

/// People pack finished jobs, and take them out again.
TEST_F(ArchivedAgain, LeavesCaptionsToWhatWasPackedOrUnpacked) {
  const auto describe = [&](const std::string& name) {
    for (const Report& each : run(name)) {
      const auto tag = record(each.recordID);
      tag.as<IAssetInformation>()->setString(kCaption, "Ann");
      EXPECT_EQ(tag->saveRecord(), S_OK);
    }
  };
  const auto captionAt = [&](const std::string& name) {
    const auto tag = record(run(name).back().recordID);
    EXPECT_EQ(std::ranges::count(categoryNames(tag), u"a.zip"), name == "a.zip");
    return text(tag, kCaption);
  };
  files_.write("job/1.txt", "one");
  describe("job");
  runTool({"env", "TZ=ABC-9", "zip", "-qrj", files_ / "a.zip", files_ / "job"});  // As a server abroad does.
  fs::remove_all(files_ / "job");
  EXPECT_EQ(captionAt("a.zip"), u"Ann");

  pack({{"2.txt", "two"}});
  describe("a.zip");
  fs::remove_all(files_ / "in");
  runTool({"unzip", "-q", files_ / "a.zip", "-d", files_ / "copy"});
  EXPECT_EQ(captionAt("copy"), u"(none)") << "it is still in its archive";
  runTool({"unzip", "-q", files_ / "a.zip", "-d", files_ / "job"});
  fs::remove(files_ / "a.zip");
  EXPECT_EQ(captionAt("job"), u"Ann");
}

/// Before the next run.
TEST_F(ArchivedAgain, LeavesCaptionsToWhatWasRenamedOrEditedAndPackedOrUnpacked) {
  const std::string folder = files_ / "job";
  const auto captions = [&](const std::string& name) {
    std::map<CXString, CXString> found;
    for (const Report& each : run(name)) {
      const auto tag = record(each.recordID);
      found.emplace(text(tag, kRecordName), text(tag, kCaption));
    }
    return found;
  };
  const auto draw = [&](const std::string& name, const std::string& seed) {
    runTool({"convert", "-size", "160x120", "-seed", seed, "plasma:black-white", folder + name});
  };
  fs::create_directory(folder);
  for (const std::string name : {"/1.jpg", "/2.jpg", "/3.jpg"}) draw(name, name.substr(1, 1));
  for (const Report& each : run("job")) {
    const auto tag = record(each.recordID);
    tag.as<IAssetInformation>()->setString(kCaption, text(tag, kRecordName));
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  const auto change = [&](const std::string& from, const std::string& to) {
    fs::rename(folder + from, folder + to);
    runTool({"mogrify", "-rotate", "90", folder + "/2.jpg"});
    draw("/3.jpg", "4");
  };
  change("/1.jpg", "/harbour.jpg");
  runTool({"zip", "-qrj", files_ / "a.zip", folder});
  fs::remove_all(folder);
  const std::map<CXString, CXString> packed = captions("a.zip");
  EXPECT_EQ(packed.at("harbour.jpg"), u"1.jpg");
  EXPECT_EQ(packed.at("2.jpg"), u"2.jpg");
  EXPECT_EQ(packed.at("3.jpg"), u"(none)") << "of another picture";

  runTool({"unzip", "-q", files_ / "a.zip", "-d", folder});
  change("/harbour.jpg", "/port.jpg");
  fs::remove(files_ / "a.zip");
  const std::map<CXString, CXString> unpacked = captions("job");
  EXPECT_EQ(unpacked.at("port.jpg"), u"1.jpg");
  EXPECT_EQ(unpacked.at("2.jpg"), u"2.jpg");
}

TEST_F(ArchivedAgain, KeepsWhatIsRelatedToItMeanwhile) {
  files_.write("variant.txt", "text");
  const int32_t variant = run("variant.txt").at(0).recordID;
  pack({{"1.txt", "one"}, {"2.txt", "two"}});
  std::vector<int32_t> added;
  std::function<void(int32_t)> relate = [&](int32_t id) {
    added.push_back(id);
    if (added.size() == 2) {
      EXPECT_TRUE(addSubRecord(env_, catalog(), added[0], variant, u"variant", kVariantRelation));
    }
  };
  const auto hear = [](IAssetTagCollection*, assetProcessingMethod method, IAssetAccess*, int32_t id, int32_t, int32_t,
                       void* data) {
    if (method == kAssetAdded) (*static_cast<std::function<void(int32_t)>*>(data))(id);
  };
  CInterfacePtr<IAssetAccessCollection> assets;
  ASSERT_TRUE(duGetIAssetAccessCollection(access("a.zip"), assets.out()));
  EXPECT_TRUE(CCataloger(env_, catalog(), categories())
                  .CatalogAssets(nullptr, assets, {}, 0, hear, &relate, CCataloger::kNoCategory, false, nullptr));
  ASSERT_EQ(added.size(), 3u);
  EXPECT_THAT(inside(added[0]), UnorderedElementsAre(variant, added[1], added[2]));
}

}  // namespace
