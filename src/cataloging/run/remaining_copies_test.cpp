// Copies that were cataloged while their originals were still there, which somebody deletes later.
#include <chrono>
#include <filesystem>
#include <thread>

#include "base/time/time_value.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "interfaces/assets/relations.h"
#include "interfaces/catalog/catalog.h"
#include "model/fields/field_def.h"
#include "operations/saving/related_records.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_on_disk.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/program_with_user.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

class RemainingCopies : public CatalogingTest {
 protected:
  CInterfacePtr<IAssetTag> recordOf(const std::string& name) {
    return record(CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name)).value().at(0));
  }
  void enter(const CInterfacePtr<IAssetTag>& tag, const CXString& caption) {
    const auto values = tag.as<IAssetInformation>();
    EXPECT_EQ(caption.isEmpty() ? values->deleteValue(kCaption) : values->setString(kCaption, caption), S_OK);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  void copy(const std::string& from, const std::string& to, bool keepsTime = true) const {
    fs::create_directories(fs::path(files_ / to).parent_path());
    fs::copy_file(files_ / from, files_ / to);
    if (keepsTime) fs::last_write_time(files_ / to, fs::last_write_time(files_ / from));
  }
  /// All of one moment.
  void takePhoto(const std::string& name, const std::string& color) const {
    fs::create_directories(fs::path(files_ / name).parent_path());
    runTool({"convert", "-size", "60x40", "xc:" + color, files_ / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:07", files_ / name});
  }
  std::string captionOf(const std::string& name) { return text(recordOf(name), kCaption).toUtf8(); }
  CSelectionHelper on(const std::vector<int32_t>& records) {
    return {model_.session, env_,     catalog(), collection_->peekIAssetTagCollection(),
            categories(),   &records, nullptr,   false};
  }
};

TEST_F(RemainingCopies, GetTheTextsOfTheirOriginalsOnce) {
  int32_t friends = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Friends", &friends, true), S_OK);
  for (const std::string name : {"1", "2", "3", "4"}) {
    files_.write("May/" + name + ".txt", "letter " + name);
    // Programs write many within one step of the clock.
    fs::last_write_time(files_ / ("May/" + name + ".txt"), fs::last_write_time(files_ / "May/1.txt"));
  }
  run("");
  for (const std::string name : {"1", "2", "3"}) enter(recordOf("May/" + name + ".txt"), CXString("Ann " + name));
  const auto sorted = recordOf("May/4.txt");
  ASSERT_EQ(sorted.as<IAssetTagCategories>()->addCategory(friends), S_OK);
  ASSERT_EQ(sorted->saveRecord(), S_OK);
  copy("May/1.txt", "copies/1.txt");
  copy("May/2.txt", "copies/renamed.txt", /*keepsTime=*/false);
  copy("May/3.txt", "copies/3.txt");
  copy("May/4.txt", "copies/4.txt");
  run("");
  enter(recordOf("copies/3.txt"), "Bob");
  const int32_t original = CCataloger::recordsOfAsset(env_, catalog(), categories(), access("May/1.txt")).value().at(0);
  run("");
  EXPECT_EQ(captionOf("copies/1.txt"), "(none)") << "The original is still there.";

  fs::remove_all(files_ / "May");
  run("copies");
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann 1");
  EXPECT_EQ(captionOf("copies/renamed.txt"), "Ann 2");
  EXPECT_EQ(captionOf("copies/3.txt"), "Bob");
  EXPECT_EQ(std::ranges::count(categoryNames(recordOf("copies/4.txt")), u"Friends"), 1);
  EXPECT_EQ(text(record(original), kCaption), u"Ann 1") << "It may come back.";

  enter(recordOf("copies/1.txt"), {});
  run("copies");
  EXPECT_EQ(captionOf("copies/1.txt"), "(none)") << "Somebody has deleted it.";
}

/// Users can't edit these, unless the program lets them.
TEST_F(RemainingCopies, GetWhatProgramsHaveEnteredInFieldsOfTheirOwn) {
  CFieldDef state;
  ASSERT_TRUE(state.initialize(env_, catalog(), LayoutKind::kRecords, GUID::generate(), true, false) &&
              state.setName(u"State") && state.SetInitialValue(u"new") && state.SetUseInitialValue(true) &&
              state.Save());
  for (const std::string name : {"1", "2", "3"}) files_.write("May/" + name + ".txt", "letter " + name);
  run("");
  for (const std::string name : {"1", "2"}) {
    const auto original = recordOf("May/" + name + ".txt");
    ASSERT_EQ(original.as<IAssetInformation>()->setString(state.uid(), u"paid " + CXString(name)), S_OK);
    enter(original, name == "1" ? u"Ann" : u"");
  }
  for (const std::string name : {"1", "2", "3"}) copy("May/" + name + ".txt", "copies/" + name + ".txt");
  run("");
  fs::remove_all(files_ / "May");
  run("copies");
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann");
  EXPECT_EQ(text(recordOf("copies/1.txt"), state.uid()), u"paid 1");
  EXPECT_EQ(text(recordOf("copies/2.txt"), state.uid()), u"paid 2");
  EXPECT_EQ(text(recordOf("copies/3.txt"), state.uid()), u"new");
}

/// Some programs fill all records, some empty their fields again, and some mark what is to be thrown away.
TEST_F(RemainingCopies, GetWhatPeopleSayWhereProgramsHaveFilledThem) {
  int32_t friends = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Friends", &friends, true), S_OK);
  CFieldDef state;
  CFieldDef isSuperfluous;
  for (CFieldDef* field : {&state, &isSuperfluous}) {
    ASSERT_TRUE(field->initialize(env_, catalog(), LayoutKind::kRecords, GUID::generate(), true, false) &&
                field->setType(field == &state ? BaseType::kString : BaseType::kBool) && field->Save());
  }
  const auto change = [&](const std::string& name, const auto& edit) {
    const auto tag = recordOf(name);
    EXPECT_EQ(edit(tag), S_OK);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  };
  const auto fill = [&](const std::string& name, const CXString& value) {
    change(name, [&](const auto& tag) { return tag.template as<IAssetInformation>()->setString(state.uid(), value); });
  };
  const std::string folders[] = {"copies/", "backup/"};
  for (const std::string name : {"red", "green", "blue"}) {
    takePhoto("May/" + name + ".jpg", name);
    for (const std::string& folder : folders) copy("May/" + name + ".jpg", folder + name + ".jpg");
  }
  run("");
  change("May/red.jpg", [&](const auto& tag) { return tag.template as<IAssetTagCategories>()->addCategory(friends); });
  for (const std::string& folder : folders) fill(folder + "red.jpg", u"seen");
  fill("May/green.jpg", u"paid");
  change("May/blue.jpg", [&](const auto& tag) {
    const auto values = tag.template as<IAssetInformation>();
    uint32_t cataloged = 0;
    values->getDate(kRecordCreated, &cataloged);
    values->setDate(kRecordModified, cataloged + 100);
    return values->setBool(isSuperfluous.uid(), true);
  });
  fs::remove_all(files_ / "May");
  run("");
  for (const std::string& folder : folders) {
    EXPECT_EQ(std::ranges::count(categoryNames(recordOf(folder + "red.jpg")), u"Friends"), 1) << folder;
    EXPECT_EQ(text(recordOf(folder + "green.jpg"), state.uid()), u"paid") << folder;
    EXPECT_FALSE(cataloging::hasValue(recordOf(folder + "blue.jpg").as<IAssetInformation>(), isSuperfluous.uid()));
  }
  fill("copies/green.jpg", {});
  run("");
  EXPECT_EQ(text(recordOf("copies/green.jpg"), state.uid()), u"");
}

TEST_F(RemainingCopies, GetTheTextsOfOriginalsThatAreDeletedWithTheirRecords) {
  for (const std::string name : {"1", "2", "3", "4"}) files_.write("May/" + name + ".txt", "letter " + name);
  run("");
  for (const std::string name : {"1", "2", "3", "4"}) {
    enter(recordOf("May/" + name + ".txt"), "Ann");
    copy("May/" + name + ".txt", (name == "4" ? "disk/" : "copies/") + name + ".txt");
  }
  runTool({"zip", "-qj", files_ / "a.zip", files_ / "May/4.txt"});  // It isn't the only copy then.
  run("");
  enter(recordOf("copies/2.txt"), "Bob");
  const std::vector<int32_t> deleted{cataloging::idOf(recordOf("May/1.txt")), cataloging::idOf(recordOf("May/2.txt")),
                                     cataloging::idOf(recordOf("May/3.txt")), cataloging::idOf(recordOf("May/4.txt")),
                                     cataloging::idOf(recordOf("copies/3.txt"))};
  fs::rename(files_ / "disk", files_ / "disk away");
  CSelectionHelper helper = on(deleted);
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(helper.countFailedRecords(), 0);
  EXPECT_FALSE(fs::exists(files_ / "May/1.txt"));
  EXPECT_FALSE(fs::exists(files_ / "copies/3.txt"));
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann");
  EXPECT_EQ(captionOf("copies/2.txt"), "Bob");
  fs::rename(files_ / "disk away", files_ / "disk");
  EXPECT_EQ(captionOf("disk/4.txt"), "Ann");
}

/// People keep one of several equal files, be it only because that is protected.
TEST_F(RemainingCopies, GetTheTextsAlsoWhenOtherCopiesGoWithTheOriginal) {
  files_.write("May/1.txt", "letter");
  run("");
  enter(recordOf("May/1.txt"), "Ann");
  for (const std::string name : {"copies/1.txt", "disk/1.txt"}) copy("May/1.txt", name);
  run("");
  const auto deleteAll = [&](const std::vector<std::string>& names) {
    std::vector<int32_t> deleted;
    for (const std::string& name : names) deleted.push_back(cataloging::idOf(recordOf(name)));
    EXPECT_TRUE(on(deleted).DeleteSelectedAssetTagsAndAssets());
  };
  deleteAll({"May/1.txt", "copies/1.txt"});
  EXPECT_EQ(captionOf("disk/1.txt"), "Ann");

  copy("disk/1.txt", "copies/1.txt");
  run("");
  const auto kept = recordOf("copies/1.txt");
  EXPECT_EQ(kept.as<IAssetInformation>()->setBool(kDontDelete, true), S_OK);
  EXPECT_EQ(kept->saveRecord(), S_OK);
  EXPECT_EQ(captionOf("copies/1.txt"), "(none)");
  deleteAll({"disk/1.txt", "copies/1.txt"});
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann");
}

/// People clear them away before they catalog anything again.
TEST_F(RemainingCopies, GetTheTextsOfMissingOriginalsWhoseRecordsAreDeleted) {
  for (const std::string name : {"1", "2"}) files_.write("May/" + name + ".txt", "letter " + name);
  run("");
  for (const std::string name : {"1", "2"}) {
    enter(recordOf("May/" + name + ".txt"), "Ann");
    copy("May/" + name + ".txt", "copies/" + name + ".txt");
  }
  run("");
  const std::vector<int32_t> deleted{cataloging::idOf(recordOf("May/1.txt")), cataloging::idOf(recordOf("May/2.txt"))};
  fs::remove(files_ / "May/1.txt");
  EXPECT_TRUE(on(deleted).DeleteSelectedAssetTags(false));
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann");
  EXPECT_EQ(captionOf("copies/2.txt"), "(none)") << "The original is still there.";
}

TEST_F(RemainingCopies, GetThemInPlaceOfWhatATemplateHasGivenThem) {
  for (const char* name : {"May/1.txt", "May/2.txt"}) files_.write(name, name);
  run("");
  enter(recordOf("May/1.txt"), "Ann");
  for (const std::string name : {"1.txt", "2.txt"}) copy("May/" + name, "copies/" + name);
  fillCaptions("to do");
  run("copies");
  fs::remove_all(files_ / "May");
  ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(catalog(), &env_));
  run("copies");
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann");
  EXPECT_EQ(captionOf("copies/2.txt"), "to do");
}

/// It only says who had cataloged the copy.
TEST_F(RemainingCopies, GetThemWhereTheirRecordHasComeFromAnotherCatalog) {
  files_.write("May/1.txt", "letter");
  run("");
  enter(recordOf("May/1.txt"), "Ann");
  copy("May/1.txt", "copies/1.txt");
  run("copies");
  const auto imported = recordOf("copies/1.txt");
  ASSERT_TRUE(cataloging::AssetNotes::takeNone(imported) && SUCCEEDED(imported->saveRecord()));
  fs::remove_all(files_ / "May");
  run("copies");
  EXPECT_EQ(captionOf("copies/1.txt"), "Ann");
}

/// Programs that bring backups up to date replace the copies there.
TEST_F(RemainingCopies, LeaveTheTextsToNoFilesThatGetTheNamesOfTheirOriginals) {
  const std::string names[] = {"gone.pdf", "deleted.pdf", "filed.pdf", "edited.pdf"};
  const auto backUp = [&](const std::string& name) {
    fs::remove(files_ / ("backup/letters/" + name));
    copy("letters/" + name, "backup/letters/" + name);
  };
  const auto scan = [&](const std::string& name, const std::string& text) {
    files_.write("letters/" + name, text);
    fs::last_write_time(files_ / ("letters/" + name), fs::file_time_type::clock::now() - std::chrono::hours(1));
  };
  for (const std::string& name : names) scan(name, "about " + name);
  run("");
  for (const std::string& name : names) {
    enter(recordOf("letters/" + name), "Ann");
    backUp(name);
  }
  run("");
  for (const std::string name : {"filed.pdf", "edited.pdf"}) enter(recordOf("backup/letters/" + name), "Ann");
  const std::vector<int32_t> deleted{cataloging::idOf(recordOf("letters/deleted.pdf"))};
  CSelectionHelper helper = on(deleted);
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  fs::remove(files_ / "letters/gone.pdf");
  copy("letters/edited.pdf", "archive/former version.pdf");
  fs::rename(files_ / "letters/filed.pdf", files_ / "archive/2024.pdf");
  run("");
  EXPECT_EQ(captionOf("backup/letters/gone.pdf"), "Ann");
  EXPECT_EQ(captionOf("backup/letters/deleted.pdf"), "Ann");

  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  for (const std::string& name : names) scan(name, "the next one after " + name);
  run("letters");
  for (const std::string& name : names) backUp(name);
  run("");
  EXPECT_EQ(captionOf("backup/letters/gone.pdf"), "(none)");
  EXPECT_EQ(captionOf("backup/letters/deleted.pdf"), "(none)");
  EXPECT_EQ(captionOf("backup/letters/filed.pdf"), "(none)");
  EXPECT_EQ(captionOf("backup/letters/edited.pdf"), "Ann");
}

/// Its category follows it, and the records of deleted files stay in there.
TEST_F(RemainingCopies, DoNotJoinTheFolderOfTheirOriginalsWhenThatIsRenamed) {
  for (const std::string name : {"May/1.txt", "May/2.txt", "May/3.txt"}) files_.write(name, "letter " + name);
  run("");
  copy("May/1.txt", "copies/1.txt");
  run("");
  fs::remove(files_ / "May/1.txt");
  run("");
  fs::rename(files_ / "May", files_ / "June");
  run("");
  EXPECT_THAT(categoryNames(recordOf("copies/1.txt")), testing::ElementsAre(u"copies"));
  EXPECT_THAT(categoryNames(recordOf("June/2.txt")), testing::ElementsAre(u"June"));
}

/// People pack a job once it is done, or unpack it to go on, and delete the other copy.
TEST_F(RemainingCopies, GetTheTextsOfDeletedOriginalsIntoArchivesAndOutOfThem) {
  files_.write("job/1.txt", "letter");
  enter(record(run("job/1.txt").at(0).recordID), "Ann");
  runTool({"zip", "-qj", files_ / "a.zip", files_ / "job/1.txt"});
  const auto archive = run("a.zip");
  ASSERT_EQ(archive.size(), 2u);
  const auto remove = [&](std::vector<int32_t> ids) {
    CSelectionHelper helper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(), &ids,
                            nullptr, false);
    EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets() && helper.countFailedRecords() == 0);
  };
  remove({cataloging::idOf(recordOf("job/1.txt"))});
  EXPECT_EQ(text(record(archive[1].recordID), kCaption).toUtf8(), "Ann");

  runTool({"unzip", "-q", files_ / "a.zip", "-d", files_ / "job"});
  run("job");
  remove({archive[0].recordID, archive[1].recordID});
  EXPECT_FALSE(fs::exists(files_ / "a.zip"));
  EXPECT_EQ(captionOf("job/1.txt"), "Ann");
}

/// Several backups may hold the same version, and have younger records.
TEST_F(RemainingCopies, LeaveTheTextsToLettersThatWereEditedElsewhereOrTakenOutOfABackup) {
  const std::string names[] = {"edited.txt", "restored.txt"};
  const auto synchronise = [&](const std::string& name, const std::string& text, int hoursAgo) {
    fs::remove(files_ / ("letters/" + name));
    files_.write("letters/" + name, text);
    fs::last_write_time(files_ / ("letters/" + name), fs::file_time_type::clock::now() - std::chrono::hours(hoursAgo));
  };
  for (const std::string& name : names) synchronise(name, "a draft", 3);
  run("letters");
  for (const std::string& name : names) {
    copy("letters/" + name, "first/letters/" + name);
    synchronise(name, "an offer to " + name, 2);
    copy("letters/" + name, "second/letters/" + name);
  }
  run("letters");
  for (const std::string& name : names) enter(recordOf("letters/" + name), "Ann");
  run("second");
  enter(recordOf("second/letters/edited.txt"), "Ann");
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // Records tell whole seconds.
  run("first");

  synchronise("edited.txt", "a better offer", 1);
  copy("letters/edited.txt", "third/letters/edited.txt");
  for (const char* former : {"letters/restored.txt", "second/letters/edited.txt"}) fs::remove(files_ / former);
  copy("first/letters/restored.txt", "letters/restored.txt");
  copy("letters/edited.txt", "second/letters/edited.txt");
  for (const char* folder : {"third", "second", "letters"}) run(folder);
  for (const char* name : {"letters/edited.txt", "letters/restored.txt", "second/letters/edited.txt"}) {
    EXPECT_EQ(captionOf(name), "Ann") << name;
  }
}

/// It has linked them, as nothing else tells that a small JPEG was once a scanned page.
TEST_F(RemainingCopies, MayHaveBeenConvertedByAnAssetAction) {
  for (const std::string name : {"1", "2"}) {
    files_.write("scans/" + name + ".pdf", "page " + name);
    files_.write("web/" + name + ".jpg", "small " + name);
  }
  run("");
  for (const std::string name : {"1", "2"}) {
    const auto source = recordOf("scans/" + name + ".pdf");
    enter(source, u"Ann");
    ASSERT_TRUE(addSubRecord(env_, catalog(), cataloging::idOf(source),
                             cataloging::idOf(recordOf("web/" + name + ".jpg")), CXString(name), kVariantRelation));
  }
  run("");
  EXPECT_EQ(captionOf("web/1.jpg"), "(none)") << "The scan is still there.";

  fs::remove(files_ / "scans/1.pdf");
  run("scans");
  EXPECT_EQ(captionOf("web/1.jpg"), "Ann");
  enter(recordOf("web/1.jpg"), {});
  run("");
  EXPECT_EQ(captionOf("web/1.jpg"), "(none)") << "Somebody has deleted it.";

  const std::vector<int32_t> deleted{cataloging::idOf(recordOf("scans/2.pdf"))};
  EXPECT_TRUE(on(deleted).DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(captionOf("web/2.jpg"), "Ann") << "It was deleted in the program.";
}

/// They are known for what they are, and people sort them, go on in another program, or convert them again.
TEST_F(RemainingCopies, MayBeResultsThatPeopleHaveWorkedOn) {
  int32_t album = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Album", &album, true), S_OK);
  for (const char* folder : {"scans", "web", "mail"}) fs::create_directory(files_ / folder);
  const std::string names[] = {"again", "edited", "sorted"};
  for (const std::string& name : names) {
    files_.write("scans/" + name + ".txt", name);
    runTool({"convert", "-size", "60x40", "xc:red", files_ / ("web/" + name + ".jpg")});
  }
  runTool({"convert", "-size", "30x20", "xc:red", files_ / "mail/again.jpg"});
  run("");
  const auto link = [&](const std::string& source, const std::string& result) {
    EXPECT_TRUE(addSubRecord(env_, catalog(), cataloging::idOf(recordOf(source)), cataloging::idOf(recordOf(result)),
                             CXString(result), kVariantRelation));
  };
  std::vector<int32_t> deleted{cataloging::idOf(recordOf("web/again.jpg"))};
  for (const std::string& name : names) {
    enter(recordOf("scans/" + name + ".txt"), "Ann");
    link("scans/" + name + ".txt", "web/" + name + ".jpg");
    deleted.push_back(cataloging::idOf(recordOf("scans/" + name + ".txt")));
  }
  link("web/again.jpg", "mail/again.jpg");
  const auto sorted = recordOf("web/sorted.jpg");
  EXPECT_EQ(sorted.as<IAssetTagCategories>()->addCategory(album), S_OK);
  EXPECT_EQ(sorted->saveRecord(), S_OK);
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=Bob", files_ / "web/edited.jpg"});
  fs::last_write_time(files_ / "web/edited.jpg", fs::file_time_type::clock::now() + std::chrono::minutes(1));
  run("web");
  ASSERT_EQ(captionOf("web/edited.jpg"), "Bob");

  EXPECT_TRUE(on(deleted).DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(captionOf("web/edited.jpg"), "Bob");
  EXPECT_EQ(captionOf("web/sorted.jpg"), "Ann");
  EXPECT_EQ(captionOf("mail/again.jpg"), "Ann");
}

/// People clear away the records of an archive and of its contents, in any order.
TEST_F(RemainingCopies, GetTheTextsOfWhatLayInMissingArchives) {
  for (const std::string folder : {"asked/", "listed/"}) {
    files_.write("1.txt", folder);
    fs::create_directory(files_ / folder);
    runTool({"zip", "-qj", files_ / (folder + "a.zip"), files_ / "1.txt"});
    fs::remove(files_ / "1.txt");
    const auto all = run(folder + "a.zip");
    ASSERT_EQ(all.size(), 2u);
    enter(record(all[1].recordID), "Ann");
    copy(folder + "a.zip", folder + "copy/a.zip");
    const auto copies = run(folder + "copy");
    ASSERT_EQ(copies.size(), 2u);
    fs::remove(files_ / (folder + "a.zip"));
    if (folder == "asked/") {
      const ProgramWithUser program;
      const WhenDialogShows user([](CUI_Dialog& shown) { clickItem(shown, 1); });
      EXPECT_TRUE(on({all[0].recordID}).DeleteSelectedAssetTagsAndAssets());
    } else {
      EXPECT_TRUE(on({all[1].recordID, all[0].recordID}).DeleteSelectedAssetTagsAndAssets());
    }
    EXPECT_FALSE(collection_->getAssetTagByID(all[1].recordID, CInterfacePtr<IAssetTag>().out()));
    uerIgnoreError();
    EXPECT_EQ(text(record(copies[1].recordID), kCaption), u"Ann") << folder;
  }
}

/// Another program has written them into the photos, but a PNG file takes none.
TEST_F(RemainingCopies, GetTheTextsInTheFilesFromWhichAnAssetActionHasConvertedThem) {
  for (const std::string name : {"1", "2"}) {
    takePhoto("scans/" + name + ".jpg", "red");
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=Ann", "-XMP-dc:Subject=lake",
             files_ / ("scans/" + name + ".jpg")});
    files_.write("web/" + name + ".png", "small " + name);
  }
  run("");
  for (const std::string name : {"1", "2"}) {
    ASSERT_TRUE(addSubRecord(env_, catalog(), cataloging::idOf(recordOf("scans/" + name + ".jpg")),
                             cataloging::idOf(recordOf("web/" + name + ".png")), CXString(name), kVariantRelation));
  }
  fs::remove(files_ / "scans/1.jpg");
  run("scans");
  EXPECT_TRUE(on({cataloging::idOf(recordOf("scans/2.jpg"))}).DeleteSelectedAssetTagsAndAssets());
  for (const std::string name : {"web/1.png", "web/2.png"}) {
    EXPECT_EQ(captionOf(name), "Ann") << name;
    EXPECT_EQ(text(recordOf(name), kKeywords), u"lake") << name;
    enter(recordOf(name), {});
  }
  run("");
  EXPECT_EQ(captionOf("web/1.png"), "(none)") << "Somebody has deleted it.";
}

/// As people do with what they publish.
TEST_F(RemainingCopies, StayWithoutTheTextsThatSomebodyHasDeletedFromTheResultsOfAnAssetAction) {
  const auto writeText = [&](const std::string& name, const std::string& caption) {
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Description=" + caption, files_ / name});
  };
  for (const std::string name : {"scans/1.jpg", "web/1.jpg", "web/1.png"})
    takePhoto(name, name[0] == 's' ? "red" : "blue");
  for (const std::string name : {"scans/1.jpg", "web/1.jpg"}) writeText(name, "Ann");
  run("");
  for (const std::string name : {"web/1.jpg", "web/1.png"}) {
    ASSERT_TRUE(addSubRecord(env_, catalog(), cataloging::idOf(recordOf("scans/1.jpg")),
                             cataloging::idOf(recordOf(name)), CXString(name), kVariantRelation));
  }
  writeText("web/1.jpg", "");
  runTool({"mogrify", "-negate", files_ / "web/1.png"});
  run("");
  fs::remove(files_ / "scans/1.jpg");
  run("");
  EXPECT_EQ(captionOf("web/1.jpg"), "(none)");
  EXPECT_EQ(captionOf("web/1.png"), "Ann") << "It has never had any itself.";
}

/// Whoever deletes all that is marked would lose both.
TEST_F(RemainingCopies, LeaveTheMarksThatCameAfterThem) {
  int32_t trash = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Trash", &trash, true), S_OK);
  for (const std::string name : {"before", "after"}) {
    files_.write("May/" + name + ".txt", name);
    copy("May/" + name + ".txt", "copies/" + name + ".txt");
  }
  run("");
  for (const std::string name : {"before", "after"}) {
    const auto original = recordOf("May/" + name + ".txt");
    const auto values = original.as<IAssetInformation>();
    uint32_t cataloged = 0;
    EXPECT_EQ(recordOf("copies/" + name + ".txt").as<IAssetInformation>()->getDate(kRecordCreated, &cataloged), S_OK);
    EXPECT_EQ(values->setString(kCaption, u"Ann"), S_OK);
    EXPECT_EQ(values->setString(kKeywords, u"delete"), S_OK);
    EXPECT_EQ(values->setStringListValue(kRating, 1), S_OK);
    EXPECT_EQ(original.as<IAssetTagCategories>()->addCategory(trash), S_OK);
    EXPECT_EQ(values->setDate(kRecordModified, name == "after" ? cataloged + 1 : cataloged), S_OK);
    EXPECT_EQ(original->saveRecord(), S_OK);
  }
  fs::remove_all(files_ / "May");
  run("copies");
  for (const std::string name : {"before", "after"}) {
    const auto copied = recordOf("copies/" + name + ".txt");
    const bool isMarked = name == "before";
    EXPECT_EQ(text(copied, kCaption), u"Ann") << name;
    EXPECT_EQ(text(copied, kKeywords), isMarked ? u"delete" : u"(none)") << name;
    EXPECT_EQ(cataloging::hasValue(copied.as<IAssetInformation>(), kRating), isMarked) << name;
    EXPECT_EQ(cataloging::isInCategory(copied.as<IAssetTagCategories>(), trash), isMarked) << name;
  }
}

/// What a run has changed in their originals meanwhile is no mark.
TEST_F(RemainingCopies, GetTheMarksThatCameBeforeThem) {
  const std::string names[] = {"filed.txt", "touched.txt", "marked.txt"};
  const auto date = [&](const std::string& name, const GUID& field, uint32_t secondsAgo) {
    const auto tag = recordOf(name);
    EXPECT_EQ(tag.as<IAssetInformation>()->setDate(field, oiuCurrentTime() - secondsAgo), S_OK);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  };
  for (const std::string& name : names) {
    files_.write("May/" + name, name);
    copy("May/" + name, "disk/May/" + name);
    copy("May/" + name, "other disk/" + name);
    run("");
    const auto original = recordOf("May/" + name);
    EXPECT_EQ(original.as<IAssetInformation>()->setString(kKeywords, u"lake"), S_OK);
    EXPECT_EQ(original->saveRecord(), S_OK);
    date("May/" + name, kRecordModified, 3000);
    date("disk/May/" + name, kRecordCreated, 2000);
    date("other disk/" + name, kRecordCreated, 2000);
  }
  fs::last_write_time(files_ / "May/touched.txt", {});
  fs::create_directory(files_ / "2026");
  fs::rename(files_ / "May", files_ / "2026/May");
  run("2026");
  date("2026/May/marked.txt", kRecordModified, 1000);
  fs::remove_all(files_ / "2026");
  for (const std::string disk : {"disk", "other disk"}) {
    run(disk);
    for (const std::string& name : names) {
      const auto copied = recordOf(disk + (disk == "disk" ? "/May/" : "/") + name);
      EXPECT_EQ(text(copied, kKeywords), name == "marked.txt" ? u"(none)" : u"lake") << disk << ' ' << name;
    }
    fs::remove_all(files_ / disk);
  }
}

/// People go on rating and sorting them in their new place. A form that is filed is another project's.
TEST_F(RemainingCopies, KeepTheirOwnMarksBesideTheTexts) {
  int32_t album = 0;
  ASSERT_EQ(categories()->createCategoryPath(u"Album", &album, true), S_OK);
  takePhoto("May/rated.jpg", "red");
  takePhoto("May/sorted.jpg", "blue");
  takePhoto("May/tagged.jpg", "green");
  files_.write("May/form.txt", "form");
  run("");
  for (const std::string name : {"rated.jpg", "sorted.jpg", "tagged.jpg", "form.txt"}) {
    const auto original = recordOf("May/" + name);
    EXPECT_EQ(original.as<IAssetInformation>()->setStringListValue(kRating, 5), S_OK);
    EXPECT_EQ(original.as<IAssetInformation>()->setString(kKeywords, u"lake"), S_OK);
    enter(original, "Ann");
    copy("May/" + name, "copies/" + name);
  }
  run("copies");
  const auto rated = recordOf("copies/rated.jpg");
  EXPECT_EQ(rated.as<IAssetInformation>()->setStringListValue(kRating, 3), S_OK);
  EXPECT_EQ(rated->saveRecord(), S_OK);
  const auto tagged = recordOf("copies/tagged.jpg");
  EXPECT_EQ(tagged.as<IAssetInformation>()->setString(kKeywords, u"print"), S_OK);
  EXPECT_EQ(tagged->saveRecord(), S_OK);
  for (const std::string name : {"sorted.jpg", "form.txt"}) {
    const auto sorted = recordOf("copies/" + name);
    EXPECT_EQ(sorted.as<IAssetTagCategories>()->addCategory(album), S_OK);
    EXPECT_EQ(sorted->saveRecord(), S_OK);
  }
  fs::remove_all(files_ / "May");
  run("copies");
  EXPECT_EQ(captionOf("copies/rated.jpg"), "Ann");
  EXPECT_EQ(text(recordOf("copies/rated.jpg"), kRating), u"3");
  EXPECT_EQ(captionOf("copies/sorted.jpg"), "Ann");
  EXPECT_TRUE(cataloging::isInCategory(recordOf("copies/sorted.jpg").as<IAssetTagCategories>(), album));
  EXPECT_EQ(captionOf("copies/tagged.jpg"), "Ann");
  EXPECT_EQ(text(recordOf("copies/tagged.jpg"), kKeywords), u"print\rlake");
  EXPECT_EQ(captionOf("copies/form.txt"), "(none)");
}

/// Neither a backup nor a rated selection keeps it from the photos that people look at, be it gone or not.
TEST_F(RemainingCopies, GetTheSameIfTheyArePhotos) {
  takePhoto("old/May/1.jpg", "red");
  run("");
  enter(recordOf("old/May/1.jpg"), "Ann");
  const std::string remaining[] = {"Backup/May/1.jpg", "Calendar/1.jpg", "Photos/May/1.jpg"};
  for (const std::string& name : remaining) copy("old/May/1.jpg", name);
  copy("old/May/1.jpg", "old backup/May/1.jpg");
  run("");
  for (const std::string name : {"Calendar/1.jpg", "old backup/May/1.jpg"}) {
    const auto rated = recordOf(name);
    EXPECT_EQ(rated.as<IAssetInformation>()->setStringListValue(kRating, 3), S_OK);
    EXPECT_EQ(rated->saveRecord(), S_OK);
  }
  for (const std::string folder : {"old", "old backup"}) fs::remove_all(files_ / folder);
  for (const std::string& name : remaining) {
    run(name);
    EXPECT_EQ(captionOf(name), "Ann") << name;
  }
}

/// As a new file would. Projects that share a logo have not got it from the one that has gone.
TEST_F(RemainingCopies, GetThemWhereTheirFoldersAreMostLikeTheFormerOnes) {
  const std::tuple<std::string, std::string, std::string, std::string> cases[] = {
      {"old/May/1.txt", "new/May/1.txt", "calendar/1.txt", "Ann"},
      {"Miller/logo.txt", "Adams/logo.txt", "Smith/logo.txt", "(none)"},
  };
  for (const auto& [original, nearest, other, expected] : cases) {
    files_.write(original, original);
    run("");
    enter(recordOf(original), "Ann");
    for (const std::string& name : {nearest, other}) copy(original, name);
    run("");
    fs::remove_all(files_ / original.substr(0, original.find('/')));
    run("");
    EXPECT_EQ(captionOf(nearest), expected);
    EXPECT_EQ(captionOf(other), "(none)");
  }
}

/// As when somebody goes on with a copy of a folder. A new project that has the logo of an archived one is no such
/// copy.
TEST_F(RemainingCopies, GetThemWhileTheirOriginalsLieWhereNobodyHasCatalogedThem) {
  if (platform::lastingIdentityOnDisk(files_.path()).empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  takePhoto("Scans/dated.jpg", "red");
  runTool({"convert", "-size", "60x40", "xc:blue", files_ / "Scans/scan.png"});
  files_.write("Scans/page.txt", "Dear Ann");
  fs::last_write_time(files_ / "Scans/page.txt", {});  // As if it had been copied there.
  files_.write("Miller/plan.txt", "house");
  runTool({"convert", "-size", "60x40", "xc:green", files_ / "Miller/logo.png"});
  run("");
  enter(recordOf("Miller/logo.png"), "Miller");
  const std::string scans[] = {"Scans/dated.jpg", "Scans/scan.png", "Scans/page.txt"};
  for (const std::string& name : scans) {
    enter(recordOf(name), "Ann");
    copy(name, "disk/" + name);
  }
  copy("Miller/logo.png", "Adams/logo.png");
  fs::create_directory(files_ / "archive");
  fs::rename(files_ / "Miller", files_ / "archive/Miller");
  fs::rename(files_ / "Scans", files_ / "Scans old");
  for (const std::string folder : {"disk", "Adams"}) run(folder);
  for (const std::string& name : scans) EXPECT_EQ(captionOf("disk/" + name), "Ann") << name;
  EXPECT_EQ(captionOf("Adams/logo.png"), "(none)");

  enter(recordOf("disk/Scans/scan.png"), {});
  for (const std::string folder : {"disk", "Scans old"}) run(folder);
  EXPECT_EQ(captionOf("disk/Scans/scan.png"), "(none)") << "Somebody has deleted it.";
  EXPECT_EQ(captionOf("Scans old/scan.png"), "Ann");
}

/// The next customer's offer begins with a copy of the last one's, and scans are copied before somebody retouches them.
TEST_F(RemainingCopies, GetNothingWhenSomebodyWorksOnTheirOriginals) {
  files_.write("Miller/offer.txt", "kitchen");
  runTool({"convert", "-size", "60x40", "gradient:", files_ / "Miller/scan 1.png"});
  run("");
  for (const std::string name : {"offer.txt", "scan 1.png"}) {
    enter(recordOf("Miller/" + name), "Miller");
    copy("Miller/" + name, "Adams/" + name);
  }
  run("");
  files_.write("Miller/offer.txt", "kitchen and bath");
  runTool({"mogrify", "-gamma", "1.2", files_ / "Miller/scan 1.png"});
  run("");
  for (const std::string name : {"offer.txt", "scan 1.png"}) {
    EXPECT_EQ(captionOf("Miller/" + name), "Miller");
    EXPECT_EQ(captionOf("Adams/" + name), "(none)");
  }
}

TEST_F(RemainingCopies, MayHoldAssetsOfTheirOwn) {
  files_.write("job/1.txt", "letter");
  fs::create_directories(files_ / "May");
  runTool({"zip", "-qrj", files_ / "May/a.zip", files_ / "job"});
  run("May");
  enter(recordOf("May/a.zip"), "Ann");
  copy("May/a.zip", "copies/a.zip");
  run("copies");
  fs::remove_all(files_ / "May");
  run("copies");
  EXPECT_EQ(captionOf("copies/a.zip"), "Ann");
}

TEST_F(RemainingCopies, MayBePackedOrUnpacked) {
  files_.write("job/1.txt", "letter");
  run("job");
  enter(recordOf("job/1.txt"), "Ann");
  runTool({"zip", "-qrj", files_ / "a.zip", files_ / "job"});
  const int32_t packed = run("a.zip").at(1).recordID;
  EXPECT_EQ(text(record(packed), kCaption), u"(none)");
  fs::rename(files_ / "a.zip", files_ / "b.zip");  // The category of its contents keeps the former name.
  run("b.zip");
  fs::remove_all(files_ / "job");
  run("b.zip");
  EXPECT_EQ(text(record(packed), kCaption), u"Ann");

  runTool({"unzip", "-q", files_ / "b.zip", "-d", files_ / "copy"});
  run("copy");
  fs::remove(files_ / "b.zip");
  run("copy");
  EXPECT_EQ(captionOf("copy/1.txt"), "Ann");
}

/// Its record goes to the next one, and brings no texts along.
TEST_F(RemainingCopies, GetThemAtOnceWhereAnotherCopyHasGoneBefore) {
  files_.write("job/1.txt", "letter");
  runTool({"zip", "-qrj", files_ / "a.zip", files_ / "job"});
  fs::remove_all(files_ / "job");
  enter(record(run("a.zip").at(1).recordID), "Ann");
  runTool({"unzip", "-q", files_ / "a.zip", "-d", files_ / "look"});
  run("look");
  fs::remove_all(files_ / "look");
  runTool({"unzip", "-q", files_ / "a.zip", "-d", files_ / "copy"});
  fs::remove(files_ / "a.zip");
  run("copy");
  EXPECT_EQ(captionOf("copy/1.txt"), "Ann");
}

}  // namespace
