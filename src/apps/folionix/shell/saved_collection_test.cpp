// What the file of a saved collection holds, whatever its window shows.
#include <gmock/gmock.h>
#include <unistd.h>

#include <fstream>
#include <random>
#include <ranges>

#include "apps/folionix/java/record_collection.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/settings/prefs.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "framework/windows/desktop.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/persistence.h"
#include "model/catalog/catalog.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/field_error.h"
#include "model/files/collection_file.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_keys.h"
#include "model/record/records_test_support.h"
#include "platform/system/file_system.h"
#include "tests/support/failing_disk.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/gui.h"
#include "tests/support/gui_input.h"
#include "tests/support/program_with_user.h"
#include "tests/support/second_process.h"
#include "tests/support/test_resources.h"

using records_testing::require;
using testing::ElementsAre;

namespace {

/// A catalog's letter and a record's number there, such as "a3".
using Names = std::vector<std::string>;

/// What the program has open in its windows.
struct OpenWindows {
  OpenWindows() {
    // The model asks this source which collections are in use when it looks for a catalog that is
    // not where the file says. The vector is static, so the source needs no captured object, and
    // two instances at a time would share one list.
    setOpenCollectionsSource([] { return shown; });
  }
  ~OpenWindows() {
    // The source goes first, so that nobody can ask for the list while it is being emptied. The
    // references are given up here, as a static list would otherwise hold the collections beyond
    // the end of the test.
    setOpenCollectionsSource(nullptr);
    shown.clear();
  }
  static inline std::vector<CRefPtr<CMultiCatalogCollection>> shown;
};

/// Records 1 to 6 of the catalogs a and b, and a collection in the same folder.
class SavedCollections : public GuiTest {
 protected:
  // Every record has a creation date of its own: those of a run from 97001 to 97006, those of b
  // from 98001 to 98006. A file copy keeps these dates, so a copied catalog can be recognized by
  // them, while a and b differ although both use the numbers 1 to 6. The tests take the number in
  // a name for the record's ID, which holds because the records are added in this order to an
  // empty catalog.
  SavedCollections() {
    for (const char letter : {'a', 'b'}) {
      records_testing::OpenCatalog catalog(pathOf(letter));
      uint32_t created = 1000u * letter;
      const auto create = [&](IAssetTag* tag) {
        const auto values = queryInterface<IAssetInformation>(tag);
        require(SUCCEEDED(values->setDate(record_field_uid::kRecordCreated, ++created)));
      };
      for (int number = 1; number <= 6; ++number) catalog.add(std::string{letter} + std::to_string(number), create);
      catalog.collection->reset();
    }
  }

  // Closes what a test has left open, also after a failed assertion. The windows are held weakly,
  // as many tests close theirs themselves. A window goes away some time after DoClose, hence the
  // wait, and all this must be over before the members, among them the folder with the files, are
  // destroyed.
  ~SavedCollections() override {
    for (const auto& each : opened) {
      if (const auto window = each.lock()) window->DoClose();
      runUntil([&] { return each.expired(); });
    }
  }

  std::string pathOf(char letter) const { return folder / (std::string{letter} + ".kcf"); }

  // Each window that a test obtains has to pass through here, also those that a command of the
  // program has opened, or nothing closes it at the end. Pending events are handled before the
  // test goes on.
  CCollectionWindow* keep(CCollectionWindow* window) {
    opened.push_back(window->GetWeakPointer());
    settleEvents();
    return window;
  }

  // The window has catalogs but no collection file. They are added in the order of the letters,
  // and each call opens the files anew, so several windows can show the same catalog through
  // different collections.
  CCollectionWindow* openCatalogs(const std::string& letters) {
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    for (const char letter : letters) require(collection->addCatalogCollection(shell::openCatalogFile(pathOf(letter))));
    auto* window = new CCollectionWindow(&application);
    require(window->OpenCollection(collection, nullptr));
    return keep(window);
  }

  // The spec that is filled in from the file goes on to the window, which is told its file before
  // it opens the collection. That sets it apart from a window of openCatalogs with the same
  // records. A load that fails ends the test, so cases that expect failure call LoadUnicode
  // themselves.
  CCollectionWindow* open(const std::string& file) {
    CCollectionSpec spec;
    CRefPtr<CMultiCatalogCollection> collection;
    require(CCollectionFileMCC::LoadUnicode(file, &spec, collection.out(), nullptr));
    auto* window = new CCollectionWindow(&application);
    window->SetCollectionFile(file);
    require(window->OpenCollection(collection, &spec));
    return keep(window);
  }

  // Waits until the window is destroyed, so that whatever it writes on closing is in the file when
  // the test reads it. The pointer is invalid afterwards.
  void close(CCollectionWindow* window) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    require(runUntil([&] { return alive.expired(); }));
  }

  /// Makes the file from a window that shows these.
  void save(const Names& names, const std::string& file) {
    // The names are shown in the given order first, and that order becomes the one in the file.
    // Both catalogs are open meanwhile, even if the names come from one alone.
    CCollectionWindow* window = openCatalogs("ab");
    require(window->GetCollection()->showRecords(recordsOf(window, names)) && window->SaveCollectionAs(file));
    close(window);
  }

  // Only the first character counts, so "a.kcf" and "a new.kcf" both give a. A catalog that is
  // renamed to c.kcf therefore has its records reported as c1, c2 and so on, by which the tests
  // see which file was opened.
  static char letterOf(const CXString& path) { return std::string(platform::fileName(path.toUtf8())).front(); }

  // Catalog IDs belong to one window's collection, so the result must not be used with another
  // window. With a under the ID 7, "a3" becomes {7, 3}. The order of the names is kept. Names of a
  // catalog that the window lacks are dropped without a word, which several tests use to find the
  // records of the catalog that is still open.
  static std::vector<tRecordRec> recordsOf(CCollectionWindow* window, const Names& names) {
    std::vector<tRecordRec> records;
    for (const std::string& name : names) {
      for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
        int32_t id = 0;
        if (letterOf(shell::pathOf(window->GetCatalogAt(index, &id))) != name.front()) continue;
        records.push_back({id, std::stoi(name.substr(1))});
      }
    }
    return records;
  }

  // The reverse of recordsOf, in the order in which the window shows the records, whether they
  // belong to the collection or were only found by a search. A record whose catalog is not in the
  // window would make at() throw.
  static Names shownIn(CCollectionWindow* window) {
    std::map<int32_t, char> letters;
    for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
      int32_t id = 0;
      const char letter = letterOf(shell::pathOf(window->GetCatalogAt(index, &id)));
      letters[id] = letter;
    }
    std::vector<tRecordRec> records;
    require(window->GetCollection()->getFoundRecords(&records));
    Names names;
    for (const tRecordRec& record : records)
      names.push_back(letters.at(record.catalogID) + std::to_string(record.recordID));
    return names;
  }

  static collection_file::Contents contentsOf(const std::string& file) {
    return collection_file::parse(streams::readAll(openFileStream(file)).value()).value();
  }

  // The file refers to its catalogs by their position in its own list, not by the IDs of a window.
  // The letter comes from the path stored there, so the catalog itself need not exist.
  static char letterAt(const collection_file::Contents& contents, int32_t position) {
    const auto location = packs::getPack(contents.catalogs.at(position), persist_key::kLocation);
    return letterOf(packs::get<CXString>(location, IPersistence::kLocationKey).value());
  }

  static bool hasCatalog(const std::string& file, char letter) {
    const auto contents = contentsOf(file);
    for (int32_t position = 0; position < std::ssize(contents.catalogs); ++position) {
      if (letterAt(contents, position) == letter) return true;
    }
    return false;
  }

  // Reads the file without opening a window or a catalog, so it also lists what is out of reach.
  // The records are stored as a flat list of pairs, catalog position and record number: with a at
  // position 0 and b at 1, the numbers 1, 2, 0, 1 stand for b2 and a1.
  static Names heldBy(const std::string& file) {
    const auto contents = contentsOf(file);
    const auto pairs = packs::find<std::vector<int32_t>>(contents.pack, collection_file::kRecords).value();
    Names names;
    for (size_t at = 0; at < pairs.size(); at += 2) {
      names.push_back(letterAt(contents, pairs[at]) + std::to_string(pairs[at + 1]));
    }
    return names;
  }

  // The view catches up first, so that records which have just come are in its list when they are
  // to be selected.
  static void select(CCollectionWindow* window, const Names& names) {
    window->GetFirstRecordView()->CatchUp();
    window->GetFirstRecordView()->GetRecordList()->SelectRecords(recordsOf(window, names));
  }

  // Goes through the clipboard and the menu commands, as people do. The source is a window of its
  // own on both catalogs, so the target need not show the records, and it stays open until the
  // paste is done. The records arrive in the order of the source, not in that of the names.
  void copyInto(CCollectionWindow* window, const Names& names) {
    CCollectionWindow* source = openCatalogs("ab");
    select(source, names);
    source->DoMenuCommand(kCmd_Copy);
    window->DoMenuCommand(kCmd_Paste);
    close(source);
  }

  // The record is made in the catalog behind the collection, not in the collection. Whether an
  // open window takes it up is what the callers test.
  static void createIn(CCollectionWindow* window, int32_t catalogID) {
    CRefPtr<CCatalog> catalog;
    CInterfacePtr<IAssetTag> tag;
    require(window->GetCollection()->getCatalogByID(catalogID, catalog.out()) &&
            SUCCEEDED(catalog->peekICatalog()->newAssetTag(tag.out())) && SUCCEEDED(tag->saveRecord()));
  }

  // Members are destroyed in reverse order, so the model outlives the folder and everything that
  // was opened from it.
  records_testing::StartedModel model;
  TempFolder folder;
  std::vector<std::weak_ptr<ZT_Window>> opened;
};

TEST_F(SavedCollections, KeepWhatOthersSaveAndWhatIsOutOfReach) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a1", "b1", "a3"}, file);
  CCollectionWindow* window = open(file);
  CCollectionWindow* other = open(file);
  copyInto(other, {"a5", "b5"});
  other->SaveLayout();
  // This window has not heard of a5 and b5 yet. It changes something else and saves, and must not
  // write back its own four records over the six.
  window->DoMenuCommand(kCmd_ToggleRelatedRecords);
  window->SaveLayout();
  EXPECT_THAT(heldBy(file), ElementsAre("b2", "a1", "b1", "a3", "a5", "b5"));
  close(other);

  int32_t id = 0;
  window->GetCatalogAt(0, &id);
  const char closed = letterOf(shell::pathOf(window->GetCatalogAt(0)));
  window->RemoveCatalog(id);
  // Either catalog may be the first, so the record to be removed is taken from the one that is
  // still open.
  select(window, {closed == 'a' ? "b1" : "a1"});
  window->DoMenuCommand(kCmd_RemoveFromCollection);
  close(window);
  // Six less the one that was removed. The records of the closed catalog are still there, though
  // the window could not show them when it was saved.
  EXPECT_EQ(heldBy(file).size(), 5u);
  EXPECT_EQ(shownIn(open(file)), heldBy(file));
}

TEST_F(SavedCollections, ShowWhatOthersSaveMeanwhile) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a1", "b1", "a3"}, file);
  CCollectionWindow* window = open(file);
  CCollectionWindow* other = open(file);
  // The other window saves first, then this one, which has to merge the two states and show the
  // result. What is returned is this window's view after its own save.
  const auto isToldOf = [&](const std::function<void()>& change) {
    change();
    other->SaveLayout();
    window->SaveLayout();
    return shownIn(window);
  };
  select(window, {"a3"});
  // Both have moved something by now, and either may be saved first.
  ASSERT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, {"a3"}), recordsOf(window, {"b1"}).front()));
  // Here a3 has moved in front of b1, which gives b2, a1, a3, b1. The other window has taken a1
  // out and put a5 in front of b2, which gives a5, b2, b1, a3. Both moves, the removal and the
  // addition survive the merge.
  EXPECT_THAT(
      isToldOf([&] {
        copyInto(other, {"a5"});
        select(other, {"a1"});
        other->DoMenuCommand(kCmd_RemoveFromCollection);
        require(other->GetCollection()->moveRecords(recordsOf(other, {"a5"}), recordsOf(other, {"b2"}).front()));
      }),
      ElementsAre("a5", "b2", "a3", "b1"));
  // The rows have changed under the selection, which must stay with the record and not with its
  // place.
  EXPECT_EQ(window->GetFirstRecordView()->GetCollectionData()->GetSelectedRecords(), recordsOf(window, {"a3"}));

  ASSERT_TRUE(window->GetFirstRecordView()->SortByField(record_field_uid::kRecordName));
  // The newcomer takes its place in the sort order. The file's own order is unaffected, as the
  // list without a sort shows further down.
  EXPECT_THAT(isToldOf([&] { copyInto(other, {"a2"}); }), ElementsAre("a2", "a3", "a5", "b1", "b2"));
  // Not while people look at something else.
  ASSERT_TRUE(window->GetFirstRecordView()->QuickSearch("a3"));
  EXPECT_THAT(isToldOf([&] { copyInto(other, {"b6"}); }), ElementsAre("a3"));
  ASSERT_TRUE(window->ShowSavedRecords());
  // The saved order is back, with the three that came meanwhile at its end. That includes b6,
  // which the search did not show.
  EXPECT_THAT(isToldOf([&] { copyInto(other, {"b5"}); }), ElementsAre("a5", "b2", "a3", "b1", "a2", "b6", "b5"));
  window->RemoveCatalog(recordsOf(window, {"b1"}).front().catalogID);
  // Without catalog b only its own absence is seen: of the two new ones a1 comes into view, and b3
  // is left to the file.
  EXPECT_THAT(isToldOf([&] { copyInto(other, {"a1", "b3"}); }), ElementsAre("a5", "a3", "a2", "a1"));
}

TEST_F(SavedCollections, FollowTheirFileWhenItIsRenamed) {
  const std::string file = folder / "Best.kfe";
  const std::string renamed = folder / "Holidays.kfe";
  save({"a1", "a2"}, file);
  CCollectionWindow* window = open(file);
  std::filesystem::rename(file, renamed);
  copyInto(window, {"b5"});
  window->SaveLayout();
  // The window finds its file under the new name in the same folder and takes its title from
  // there. Had it kept to the path, a second file would appear under the former name.
  EXPECT_EQ(window->GetCollectionTitle(), "Holidays");
  EXPECT_THAT(heldBy(renamed), ElementsAre("a1", "a2", "b5"));
  EXPECT_FALSE(platform::exists(file));

  // Not to another one that lies beside it.
  const TempFolder elsewhere;
  std::filesystem::rename(renamed, elsewhere / "Holidays.kfe");
  // The collection's file is now in another folder, and a different one has the name it had at
  // first. Writing to that would destroy somebody's work.
  save({"b1"}, file);
  copyInto(window, {"b6"});
  int notices = 0;
  const WhenDialogShows user([&](CUI_Dialog& notice) {
    ++notices;
    notice.EndDialog(kDialogOK);
  });
  close(window);
  EXPECT_EQ(notices, 1) << "What was done since is not in the file that people have moved";
  EXPECT_THAT(heldBy(file), ElementsAre("b1"));
  // With its file gone, the window writes the collection anew under the last name it knew, and the
  // user is told so once. The file elsewhere lacks b6.
  EXPECT_THAT(heldBy(renamed), ElementsAre("a1", "a2", "b5", "b6"));
}

TEST_F(SavedCollections, CanBeToldFromTheCatalogWhoseNameTheyHave) {
  save({"a1"}, folder / "a.kfe");
  // The files are a.kfe and a.kcf, so titles made of the bare name would be the same.
  EXPECT_NE(open(folder / "a.kfe")->GetTitle(), openCatalogs("a")->GetTitle());
}

TEST_F(SavedCollections, SavedUnderTheirOwnNameKeepWhatIsOutOfReach) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a1", "b1", "a3", "b4"}, file);
  CCollectionWindow* window = open(file);
  for (const tRecordRec& record : recordsOf(window, {"a1"})) window->RemoveCatalog(record.catalogID);
  ASSERT_TRUE(window->GetCollection()->showRecords(recordsOf(window, {"b4", "b6", "b2"})));
  const WhenDialogShows user([](CUI_Dialog& question) { question.EndDialog(kDialogOK); });
  ASSERT_TRUE(window->SaveCollectionAs(file));
  // Saving to its own file replaces only what the window can reach. b1 goes, as it was no longer
  // shown, b6 comes in, and a1 and a3 stay although their catalog is closed.
  EXPECT_THAT(heldBy(file), ElementsAre("b4", "a1", "a3", "b6", "b2"));

  const auto forExtensions = makeObject<CRecordCollection>(window->GetWindowID());
  ASSERT_TRUE(forExtensions->save(folder / "Copy.kfe"));
  // A file of another name gets just what is shown, without the records of the closed catalog.
  // Saved to the window's own file by the same call, the collection keeps them.
  EXPECT_THAT(heldBy(folder / "Copy.kfe"), ElementsAre("b4", "b6", "b2"));
  ASSERT_TRUE(window->GetCollection()->showRecords(recordsOf(window, {"b2", "b4"})));
  ASSERT_TRUE(forExtensions->save(file));
  EXPECT_THAT(heldBy(file), ElementsAre("b2", "a1", "a3", "b4"));
}

TEST_F(SavedCollections, OpenTheCatalogsThatHaveMovedAlong) {
  save({"b2", "a1"}, folder / "Best.kfe");
  const TempFolder copy;
  const auto copyFile = [&](const char* name, const char* newName) {
    std::filesystem::copy_file(folder / name, copy / newName, std::filesystem::copy_options::overwrite_existing);
  };
  for (const char* name : {"a.kcf", "b.kcf", "Best.kfe"}) copyFile(name, name);
  // Opens the copied collection and tells from which folder its first catalog came. The records
  // must be the same either way, since the copies differ from the originals by their place alone.
  const auto folderOfFirst = [&] {
    CCollectionWindow* window = open(copy / "Best.kfe");
    const std::string path = shell::pathOf(window->GetCatalogAt(0)).toUtf8();
    EXPECT_THAT(shownIn(window), ElementsAre("b2", "a1"));
    close(window);
    return platform::parentPath(path);
  };
  // The originals still exist where the file says, yet the catalogs beside the collection go
  // first.
  EXPECT_EQ(folderOfFirst(), copy.path());
  // Another catalog has taken the name.
  copyFile("b.kcf", "a.kcf");
  // A fresh copy of the collection, so that nothing the previous opening may have written to it
  // has a part in the result.
  copyFile("Best.kfe", "Best.kfe");
  // The file beside the collection has the right name but the records of b, whose dates are
  // others. So the original is taken.
  EXPECT_EQ(folderOfFirst(), folder.path());
  copyFile("a.kcf", "a.kcf");
  std::filesystem::remove(folder / "a.kcf");
  std::filesystem::remove(folder / "b.kcf");
  EXPECT_EQ(folderOfFirst(), copy.path());
}

TEST_F(SavedCollections, OpenACatalogThatWasRenamedOnceItIsOpen) {
  save({"b2", "b1"}, folder / "Best.kfe");
  std::filesystem::create_directory(folder / "Collections");
  const std::string file = folder / "Collections/Best.kfe";
  std::filesystem::rename(folder / "Best.kfe", file);
  std::filesystem::copy_file(pathOf('b'), pathOf('c'));
  OpenWindows windows;
  // Catalog a is in use as well, and must not be taken, as its records have other dates. Only c,
  // the copy of b, has the right ones.
  for (const char* letter : {"a", "c"}) windows.shown.emplace_back(openCatalogs(letter)->GetCollection());

  // A copy does not count while the original is there.
  CCollectionWindow* window = open(file);
  EXPECT_THAT(shownIn(window), ElementsAre("b2", "b1"));
  close(window);
  std::filesystem::rename(pathOf('b'), folder / "away");
  const auto look = [&] {
    CCollectionWindow* const opened = open(file);
    const Names names = shownIn(opened);
    close(opened);
    return names;
  };
  EXPECT_THAT(look(), ElementsAre("c2", "c1"));
  // The windows stay open, but the model no longer learns of them. The catalog must now be found
  // by what was noted when the collection was opened, not by looking at the open ones.
  windows.shown.clear();
  window = open(file);
  EXPECT_THAT(shownIn(window), ElementsAre("c2", "c1")) << "although people only looked";

  select(window, {"c1"});
  window->DoMenuCommand(kCmd_RemoveFromCollection);
  close(window);
  EXPECT_THAT(look(), ElementsAre("c2"));
  std::filesystem::rename(folder / "away", pathOf('b'));
  // The path of the original was kept beside that of the copy, even through a save in between, so
  // b comes first again once it is back. c1 was removed from the collection and not from a
  // catalog, so b1 does not return with it.
  EXPECT_THAT(look(), ElementsAre("b2")) << "Only its disk was away";
}

TEST_F(SavedCollections, AskOnceWhetherTheyBelongToAnOpenCopyOfTheirCatalog) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "b1"}, file);
  std::filesystem::copy_file(file, folder / "Other.kfe");
  for (const char letter : {'c', 'd'}) std::filesystem::copy_file(pathOf('b'), pathOf(letter));
  const ProgramWithUser program;
  OpenWindows windows;
  int questions = 0;
  // Opens the collection while a window on the given catalogs is in use, answers whatever is
  // asked, and returns the first record shown. Its letter tells which file was taken. All entries
  // of the list of open collections are dropped at the end, also those that the caller has added.
  const auto look = [&](const std::string& collection, const char* openCatalog, int32_t answer) {
    CCollectionWindow* const beside = openCatalogs(openCatalog);
    windows.shown.emplace_back(beside->GetCollection());
    const WhenDialogShows user([&](CUI_Dialog& question) {
      ++questions;
      question.EndDialog(answer);
    });
    CCollectionWindow* const opened = open(collection);
    const Names names = shownIn(opened);
    windows.shown.clear();
    close(opened);
    close(beside);
    return names.front();
  };
  // The original is there but not in use, while its copy is, so the program cannot know and asks.
  // The answer is kept: the second time there is no question, and b is opened again.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(look(file, "c", kDialogCancel), "b2");
  EXPECT_EQ(look(file, "cb", kDialogOK), "b2") << "Both are in use";
  EXPECT_EQ(questions, 1);

  // This window uses b for the other collection. That must not pass for an answer about this one,
  // so there is a second question, and c is the answer.
  CCollectionWindow* const former = open(file);
  windows.shown.emplace_back(former->GetCollection());
  EXPECT_EQ(look(folder / "Other.kfe", "c", kDialogOK), "c2") << "What was said of one collection holds for that only";
  close(former);
  // Neither file is in use now and the question is not put again. The last answer holds, though
  // the original is in its place.
  EXPECT_EQ(look(folder / "Other.kfe", "a", kDialogCancel), "c2");
  EXPECT_EQ(questions, 2);
  EXPECT_EQ(look(folder / "Other.kfe", "b", kDialogOK), "b2") << "The first answer was a mistake";
  // The refusal was about c. Another copy, d, is another matter, so the earlier answer does not
  // stand in its way.
  EXPECT_EQ(look(file, "d", kDialogOK), "d2");
}

TEST_F(SavedCollections, AreNotGivenToACatalogThatHasTakenThePlaceOfTheirs) {
  const std::string file = folder / "Best.kfe";
  save({"a1", "a2"}, file);
  std::filesystem::rename(pathOf('a'), pathOf('c'));
  std::filesystem::copy_file(pathOf('b'), pathOf('a'));
  // Loads the collection and reports whether the error about another catalog is pending. That has
  // to be read before it is cleared, and it is cleared on each call so that the next one starts
  // without it.
  const auto isTold = [&] {
    const ProgramWithUser program;
    const ErrorKeeper keeper;
    CRefPtr<CMultiCatalogCollection> collection;
    require(CCollectionFileMCC::LoadUnicode(file, nullptr, collection.out(), nullptr));
    const bool told = isPendingError(FieldError::kOtherCatalog);
    uerIgnoreError();
    collection->close();
    return told;
  };
  EXPECT_TRUE(isTold());
  CCollectionWindow* window = open(file);
  // A change to the window alone makes it save. That must not tie the file to the wrong catalog,
  // or the next opening would find nothing amiss and show the records of a stranger.
  window->DoMenuCommand(kCmd_ShowDetails);
  close(window);
  EXPECT_TRUE(isTold());
  // The rename puts the right catalog in place of the other one. The collection is whole again
  // without any help from the user, since its file still describes the records of the first.
  std::filesystem::rename(pathOf('c'), pathOf('a'));
  EXPECT_FALSE(isTold());
  EXPECT_THAT(shownIn(open(file)), ElementsAre("a1", "a2"));
}

TEST_F(SavedCollections, AreNotGivenToACatalogThatHasCopiesOfTheirRecordsUnderOtherNumbers) {
  const std::string file = folder / "Best.kfe";
  for (const char letter : {'c', 'd'}) {
    records_testing::OpenCatalog catalog(pathOf(letter));
    // Of one run, and the copies have kept the date.
    const auto create = [](IAssetTag* tag) {
      // All records of c and d have one and the same date. A record of d with the number 2 thus
      // fits what is known of c2, and that must not be enough to take d for c.
      queryInterface<IAssetInformation>(tag)->setDate(record_field_uid::kRecordCreated, 1000);
    };
    for (const char* name : {"1", "2", "3"}) catalog.add(name, create);
    catalog.collection->reset();
  }
  CCollectionWindow* window = openCatalogs("c");
  ASSERT_TRUE(window->GetCollection()->showRecords(recordsOf(window, {"c2", "c3"})) && window->SaveCollectionAs(file));
  close(window);
  std::filesystem::rename(pathOf('c'), folder / "away");

  const ProgramWithUser program;
  const ErrorKeeper keeper;
  {
    OpenWindows windows;
    window = openCatalogs("d");
    windows.shown.emplace_back(window->GetCollection());
    CRefPtr<CMultiCatalogCollection> collection;
    // Catalog d is open and offers itself, but its likeness proves nothing, so the load fails and
    // says that the catalog has moved. The scope ends before the window is closed, so the list
    // lets go of its collection first.
    EXPECT_FALSE(CCollectionFileMCC::LoadUnicode(file, nullptr, collection.out(), nullptr));
    EXPECT_TRUE(isPendingError(FieldError::kCatalogMoved));
    uerIgnoreError();
  }
  close(window);
  std::filesystem::rename(pathOf('d'), pathOf('c'));
  window = open(file);
  // Now d lies under the very path that the file names. The window opens, reports the other
  // catalog and shows none of its records.
  EXPECT_TRUE(isPendingError(FieldError::kOtherCatalog));
  uerIgnoreError();
  EXPECT_THAT(shownIn(window), ElementsAre());
  close(window);
  std::filesystem::rename(folder / "away", pathOf('c'));
  EXPECT_THAT(shownIn(open(file)), ElementsAre("c2", "c3"));
}

TEST_F(SavedCollections, KeepWhatTheyHaveWhenPeopleAddRecordsOfACatalogThatHasTakenThePlaceOfTheirs) {
  const std::string file = folder / "Best.kfe";
  save({"a1", "a2"}, file);
  std::filesystem::rename(pathOf('a'), pathOf('c'));
  std::filesystem::copy_file(pathOf('b'), pathOf('a'));
  // Opens the collection, checks what is shown, adds records and closes, which saves. The error
  // about the other catalog is expected and cleared, so that it does not count against the next
  // step.
  const auto add = [&](const Names& before, const Names& added) {
    const ProgramWithUser program;
    const ErrorKeeper keeper;
    CCollectionWindow* window = open(file);
    uerIgnoreError();
    EXPECT_EQ(shownIn(window), before);
    EXPECT_TRUE(window->GetCollection()->addRecords(recordsOf(window, added), nullptr, false));
    close(window);
  };
  add({}, {"a2", "a3"});
  // The second opening shows a2 and a3 of the new catalog. The former a1 and a2 are held apart
  // from them, although the path is the same, so a1 can be added here and is not mistaken for one
  // that is there already.
  add({"a2", "a3"}, {"a1"});
  OpenWindows windows;
  windows.shown.emplace_back(openCatalogs("c")->GetCollection());
  // Once the renamed catalog is in use, its two records are back in front, as c1 and c2. The file
  // holds two catalogs by now.
  EXPECT_THAT(shownIn(open(file)), ElementsAre("c1", "c2", "a2", "a3", "a1"));
}

TEST_F(SavedCollections, HaveRecordsOfEachYearWhenPeopleRenameTheirCatalogAndBeginANewOneUnderItsName) {
  const std::string file = folder / "Best.kfe";
  const ProgramWithUser program;
  const ErrorKeeper keeper;
  const auto put = [&](CCollectionWindow* window, const Names& names) {
    uerIgnoreError();
    EXPECT_TRUE(window->GetCollection()->addRecords(recordsOf(window, names), nullptr, false));
    close(window);
  };
  // The catalog gets the given letter, and an empty one begins under the old name. Its two records
  // are dated 99000 for c and 100000 for d, so that each generation can be told from the others by
  // its dates.
  const auto beginAnew = [&](char formerLetter) {
    std::filesystem::rename(pathOf('a'), pathOf(formerLetter));
    records_testing::OpenCatalog catalog(pathOf('a'));
    const auto create = [&](IAssetTag* tag) {
      queryInterface<IAssetInformation>(tag)->setDate(record_field_uid::kRecordCreated, 1000u * formerLetter);
    };
    for (const char* name : {"1", "2"}) catalog.add(name, create);
    catalog.collection->reset();
  };
  CCollectionWindow* first = openCatalogs("a");
  ASSERT_TRUE(first->GetCollection()->showRecords(recordsOf(first, {"a5", "a6"})) && first->SaveCollectionAs(file));
  close(first);
  beginAnew('c');
  put(open(file), {"a1"});
  beginAnew('d');
  put(open(file), {"a2"});

  // a5 and a6 are in c now, and the a1 of the second generation is in d. Only a2 is from the
  // catalog that has the name at present. Three catalogs have gone by one path, and each record
  // has to find its own.
  const Names all{"c5", "c6", "d1", "a2"};
  OpenWindows windows;
  for (const char* letter : {"c", "d"}) windows.shown.emplace_back(openCatalogs(letter)->GetCollection());
  first = open(file);
  EXPECT_EQ(shownIn(first), all);
  close(first);
  windows.shown.clear();
  // No window offers c and d any more. Where they are was learned at the opening before, although
  // nothing in the collection was changed.
  EXPECT_EQ(shownIn(open(file)), all) << "although people only looked";
}

TEST_F(SavedCollections, TakeNoCatalogOfTheirOwnForACopyThatIsAway) {
  const std::string file = folder / "Best.kfe";
  std::filesystem::copy_file(pathOf('b'), pathOf('c'));
  CCollectionWindow* window = openCatalogs("bc");
  ASSERT_TRUE(window->GetCollection()->showRecords(recordsOf(window, {"b1", "c2"})) && window->SaveCollectionAs(file));
  close(window);
  static std::vector<CRefPtr<CMultiCatalogCollection>> shown;
  // Undoes the source and the list also when an assertion leaves the test early. Both outlive the
  // test otherwise, and with them a reference to the collection.
  const ScopeGuard forget([] {
    setOpenCollectionsSource(nullptr);
    shown.clear();
  });
  setOpenCollectionsSource([] { return shown; });
  shown.emplace_back(openCatalogs("b")->GetCollection());

  std::filesystem::remove(pathOf('c'));
  const ProductInfo before = productInfo();
  ProductInfo withWindows = before;
  // With a user interface, a collection opens although one of its catalogs is missing. The error
  // about that one is silenced, as it is expected here.
  withWindows.hasUI = true;
  updSetInfo(withWindows);
  CRefPtr<CMultiCatalogCollection> collection;
  {
    const ErrorSilencer catalogIsMissing;
    EXPECT_TRUE(CCollectionFileMCC::LoadUnicode(file, nullptr, collection.out(), nullptr));
  }
  updSetInfo(before);
  std::vector<int32_t> ids;
  EXPECT_TRUE(collection->getCatalogIDs(&ids));
  // Catalog b has the records of the lost c, but it is in the collection as itself. Taking it for
  // c, too, would show b2 in place of c2, a record that nobody had chosen.
  EXPECT_EQ(ids.size(), 1u);
  collection->reset();
}

// Keeps a catalog in use from another process. The marker file is written only once the catalog is
// open, so whoever sees it can rely on that. The process does not end by itself: it waits for a
// signal.
const ProcessStep kHoldCatalog("holdCatalog", [](const StepArguments& arguments) {
  const records_testing::StartedModel model;
  const records_testing::OpenCatalog catalog(arguments[0], /*create=*/false);
  std::ofstream(arguments[1]).put('x');
  ::pause();
});

TEST_F(SavedCollections, KnowTheirCatalogsByAnyOfTheirRecords) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "a2"}, file);
  for (const char letter : {'a', 'b'}) {
    const records_testing::OpenCatalog catalog(pathOf(letter), /*create=*/false);
    CInterfacePtr<IAssetTag> first;
    // The first record of each catalog is gone, and it was not in the collection. Recognizing a
    // catalog has to work with the remaining ones.
    require(SUCCEEDED(catalog.collection->peekIAssetTagCollection()->getAssetTagByID(1, nullptr, first.out())) &&
            SUCCEEDED(first->deleteRecord()));
    catalog.collection->reset();
  }
  const TempFolder copy;
  for (const char* name : {"a.kcf", "b.kcf", "Best.kfe"}) std::filesystem::copy_file(folder / name, copy / name);
  CCollectionWindow* window = open(copy / "Best.kfe");
  for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
    EXPECT_EQ(platform::parentPath(shell::pathOf(window->GetCatalogAt(index)).toUtf8()), copy.path());
  }
  close(window);

  // While a copy is in use, nobody gets the original in its place.
  ProductInfo product = productInfo();
  // The guard holds a copy from before the changes, and restores it even if an assertion ends the
  // test between the two calls of updSetInfo.
  const ScopeGuard restoreProduct([before = product] { updSetInfo(before); });
  const auto openWithoutOne = [&](const std::string& path) {
    product.hasUI = true;
    updSetInfo(product);
    const ErrorKeeper keeper;
    CCollectionWindow* opened = open(path);
    uerIgnoreError();
    product.hasUI = false;
    updSetInfo(product);
    return opened;
  };
  {
    const StepProcess other = kHoldCatalog.start({copy / "a.kcf", copy / "held"});
    // Without this wait the window might open the catalog before the other process does, and the
    // test would show nothing.
    ASSERT_TRUE(runUntil([&] { return platform::exists(copy / "held"); }));
    window = openWithoutOne(copy / "Best.kfe");
    // The copy of a is locked, and the original in the first folder has the same records. Still
    // only b2 is shown, since edits would otherwise go to a file that the user does not have in
    // mind.
    EXPECT_THAT(shownIn(window), ElementsAre("b2"));
    close(window);
  }

  // One that has another name by now is opened by hand.
  std::filesystem::rename(pathOf('a'), folder / "a new.kcf");
  window = openWithoutOne(file);
  ASSERT_TRUE(window->AddCatalogCollection(shell::openCatalogFile(folder / "a new.kcf")));
  // The catalog is recognized by its records when it is added by hand. Its two records return to
  // their old places, so it does not count as a new one.
  EXPECT_THAT(shownIn(window), ElementsAre("b2", "a3", "a2"));
  ASSERT_TRUE(window->GetCollection()->addRecords(recordsOf(window, {"b5"}), nullptr, false));
  close(window);
  // The new path was saved along with b5, so this time the catalog is found without help.
  EXPECT_THAT(shownIn(open(file)), ElementsAre("b2", "a3", "a2", "b5"));
}

TEST_F(SavedCollections, AnEmptiedSearchFieldOnlyTakesBackItsOwnResult) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "a1"}, file);
  CCollectionWindow* window = open(file);
  CRecordView& view = *window->GetFirstRecordView();
  // Clearing the filter and setting it again must narrow the saved records each time, not the
  // remains of the filter before.
  ASSERT_TRUE(view.ApplyLiveFilter("a") && view.ClearLiveFilter() && view.ApplyLiveFilter("a"));
  EXPECT_THAT(shownIn(window), ElementsAre("a3", "a1"));
  ASSERT_TRUE(view.ClearLiveFilter());
  view.HandleCommand(kCmd_QuickSearch);
  typeText(u"x");
  pressKey("Backspace");
  settleEvents();
  const auto typed = std::chrono::steady_clock::now();
  // The timer does nothing itself. It provides an event after 400 milliseconds, at which the wait
  // can look at the clock again. By then, what typing and erasing the letter had put off is done.
  gui::Timer pause([] {});
  pause.startOnce(std::chrono::milliseconds(400));
  runUntil([&] { return std::chrono::steady_clock::now() - typed > std::chrono::milliseconds(400); });
  pressKey("Escape");
  settleEvents();
  EXPECT_THAT(shownIn(window), ElementsAre("b2", "a3", "a1"));

  typeText(u"a4");
  pressKey("Return");
  settleEvents();
  // The search with Return covers the whole catalogs, so it finds a4, which is not in the
  // collection. Escape then leads back to the saved records and not to all.
  EXPECT_THAT(shownIn(window), ElementsAre("a4"));
  pressKey("Escape");
  settleEvents();
  EXPECT_THAT(shownIn(window), ElementsAre("b2", "a3", "a1"));
}

TEST_F(SavedCollections, TakeWhatASearchShowsOnlyWhenThatIsMeant) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "a1"}, file);
  CCollectionWindow* window = open(file);
  EXPECT_TRUE(window->SaveCollectionAs(file)) << "without a question";
  ASSERT_TRUE(window->GetFirstRecordView()->FindRecords());
  {
    const WhenDialogShows user([](CUI_Dialog& question) { question.EndDialog(kDialogCancel); });
    // The search shows all twelve records of both catalogs. A refusal leaves the file with its
    // three.
    EXPECT_FALSE(window->SaveCollectionAs(file));
    EXPECT_EQ(heldBy(file).size(), 3u);
  }
  ASSERT_TRUE(window->ShowSavedRecords() && window->GetFirstRecordView()->ApplyLiveFilter("b"));
  for (const int32_t answer : {kDialogCancel, kDialogOK}) {
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(answer); });
    // The filter leaves b2 alone in sight. If the user cancels, nothing is written and the call
    // returns false, and only after consent does the file shrink from three records to one.
    EXPECT_EQ(window->SaveCollectionAs(file), answer == kDialogOK);
    EXPECT_EQ(heldBy(file).size(), answer == kDialogOK ? 1u : 3u);
  }
}

TEST_F(SavedCollections, TakeWhatASearchAddsToThemWhenTheUserAgrees) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "a1"}, file);
  CCollectionWindow* window = open(file);
  // Searches for one record by name and adds the result to what is shown. AddToShown takes the
  // search as a function, so that it can compare what was there before and after, and ask whether
  // the difference is to join the collection.
  const auto add = [&](const char* name) {
    const CXString query = CXString("'Record Name' ? ") + name;
    const auto mode = static_cast<uint32_t>(tQueryCombine::kExtend);
    return window->AddToShown([&] { return window->GetCollection()->find(query, mode, nullptr); });
  };
  // What has been refused stays in sight, and does not join with the next ones.
  for (const bool joins : {false, true}) {
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(joins ? kDialogOK : kDialogCancel); });
    EXPECT_TRUE(add(joins ? "a5" : "a6"));
    window->SaveLayout();
    // a6 was refused in the first round and is still in sight in the second. Only a5 joins then:
    // the consent covers what the latest search has added, not everything that is shown.
    EXPECT_EQ(heldBy(file), joins ? Names({"b2", "a3", "a1", "a5"}) : Names({"b2", "a3", "a1"}));
  }
  CRecordView& view = *window->GetFirstRecordView();
  {
    ASSERT_TRUE(view.ApplyLiveFilter("a1"));
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(kDialogOK); });
    EXPECT_TRUE(add("b6"));
    EXPECT_THAT(shownIn(window), ElementsAre("a1"));
    window->SaveLayout();
    EXPECT_THAT(heldBy(file), ElementsAre("b2", "a3", "a1", "a5", "b6")) << "also what a live filter hides";
    ASSERT_TRUE(view.ClearLiveFilter());
  }
  ASSERT_TRUE(view.QuickSearch("b4"));
  // The window shows the result of a search and not the collection, so an addition concerns that
  // result alone. Neither b4 nor b5 reaches the file.
  EXPECT_TRUE(add("b5")) << "without a question";
  window->SaveLayout();
  EXPECT_THAT(heldBy(file), ElementsAre("b2", "a3", "a1", "a5", "b6"));
}

TEST_F(SavedCollections, KeepTheirOrderUnlessTheShownOneIsMeant) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "a1"}, file);
  CCollectionWindow* window = open(file);
  ASSERT_TRUE(window->GetFirstRecordView()->SortByField(record_field_uid::kRecordName));
  for (const int32_t answer : {kDialogCancel, kDialogOK}) {
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(answer); });
    EXPECT_EQ(window->SaveCollectionAs(file), answer == kDialogOK);
    // The records are the same either way, and only their order is at stake. A refusal leaves b2
    // in front, and consent writes them as the sorted list has them.
    EXPECT_EQ(heldBy(file), answer == kDialogOK ? Names({"a1", "a3", "b2"}) : Names({"b2", "a3", "a1"}));
  }
}

TEST_F(SavedCollections, LeaveNoClosedCatalogOutOfANewOneWithoutAQuestion) {
  const std::string file = folder / "Best.kfe";
  const std::string copy = folder / "Copy.kfe";
  save({"b2", "a3", "a1"}, file);
  CCollectionWindow* window = open(file);
  for (const tRecordRec& record : recordsOf(window, {"a1"})) window->RemoveCatalog(record.catalogID);
  for (const int32_t answer : {kDialogCancel, kDialogOK}) {
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(answer); });
    // The window can no longer reach a3 and a1, so a new file would lack them. The user is asked
    // before that, and after a refusal no file is left behind.
    EXPECT_EQ(window->SaveCollectionAs(copy), answer == kDialogOK);
    EXPECT_EQ(platform::exists(copy), answer == kDialogOK);
  }
  EXPECT_THAT(heldBy(copy), ElementsAre("b2"));
  // The window now belongs to the copy, which never had records of a. Nothing is left out this
  // time.
  EXPECT_TRUE(window->SaveCollectionAs(folder / "Third.kfe")) << "without a question";
}

TEST_F(SavedCollections, TakeInAWholeCatalogOnlyWhenThatIsMeant) {
  const std::string file = folder / "Best.kfe";
  CCollectionWindow* window = openCatalogs("a");
  ASSERT_TRUE(window->GetCollection()->showRecords(recordsOf(window, {"a3", "a1"})) && window->SaveCollectionAs(file));
  close(window);
  window = open(file);
  {
    const WhenDialogShows user([](CUI_Dialog& question) { question.EndDialog(kDialogCancel); });
    ASSERT_TRUE(window->AddCatalogCollection(shell::openCatalogFile(pathOf('b'))));
  }
  EXPECT_THAT(shownIn(window), ElementsAre("a3", "a1"));
  close(window);
  window = open(file);
  EXPECT_THAT(shownIn(window), ElementsAre("a3", "a1"));
  ASSERT_TRUE(window->GetFirstRecordView()->FindRecords());
  // Six of each catalog: b has stayed with the collection although none of its records joined, and
  // it was opened again along with the file.
  EXPECT_EQ(shownIn(window).size(), 12u);
  copyInto(window, {"b4"});
  close(window);
  // The paste happened while a search was shown, and is meant for the collection all the same. The
  // other records that the search found stay outside.
  EXPECT_THAT(heldBy(file), ElementsAre("a3", "a1", "b4"));
}

TEST_F(SavedCollections, KeepWhatIsDoneToThemOnceTheyAreSavedFromAWindowOnCatalogs) {
  const std::string file = folder / "Best.kfe";
  CCollectionWindow* catalogs = openCatalogs("ab");
  ASSERT_TRUE(catalogs->GetCollection()->showRecords(recordsOf(catalogs, {"b2", "a3", "a1"})));
  answerFileDialog(file);
  catalogs->DoMenuCommand(kCmd_SaveCollection);
  // Saving from a window on catalogs opens a second window for the new file, and that is now in
  // front. It did not come from the helpers above, so it has to be registered with keep.
  auto* window = dynamic_cast<CCollectionWindow*>(ZT_Desktop::Instance()->GetTopRegularWindow());
  ASSERT_TRUE(window && window->GetFiles() == std::vector<CXString>{file});
  keep(window);
  EXPECT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, {"a1"}), recordsOf(window, {"b2"}).front()));
  copyInto(window, {"b5"});
  // What comes into that window is meant for the catalogs.
  copyInto(catalogs, {"a6"});
  close(catalogs);
  close(window);
  // a1 came from below and so stands in front of b2, and b5 was pasted at the end. a6 went into
  // the window on the catalogs, which has no part in the file any more.
  EXPECT_THAT(heldBy(file), ElementsAre("a1", "b2", "a3", "b5"));
}

TEST_F(SavedCollections, KeepWhatIsDoneToThemInADuplicateOfTheirWindow) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "b1"}, folder / "Former.kfe");
  CCollectionWindow* window = open(folder / "Former.kfe");
  // The catalogs of the window need not be those of the file.
  for (const tRecordRec& record : recordsOf(window, {"a3"})) window->RemoveCatalog(record.catalogID);
  window->SaveLayout();
  // The file is renamed behind the window's back, so the duplicate has to begin with the name that
  // the window would find now, not with the one it was opened by.
  ASSERT_EQ(std::rename((folder / "Former.kfe").c_str(), file.c_str()), 0);
  window->DoMenuCommand(kCmd_DuplicateWindow);
  auto* duplicate = dynamic_cast<CCollectionWindow*>(ZT_Desktop::Instance()->GetTopRegularWindow());
  ASSERT_TRUE(duplicate && duplicate != window);
  keep(duplicate);
  EXPECT_THAT(shownIn(duplicate), ElementsAre("b2", "b1"));
  select(duplicate, {"b2"});
  duplicate->DoMenuCommand(kCmd_RemoveFromCollection);
  copyInto(duplicate, {"b5"});
  // The box about replacing the file appears within DoMenuCommand, which does not return until it
  // is gone. So it is dismissed from a timer, which repeats as there is one for each of the two
  // windows.
  gui::Timer agreesToReplace([] { dismissMessageBox(); });
  agreesToReplace.start(std::chrono::milliseconds(20));
  for (CCollectionWindow* each : {window, duplicate}) {
    answerFileDialog(file);
    each->DoMenuCommand(kCmd_SaveCollection);
    // Each window saves over a file that the other one shows. As both belong to that collection,
    // neither may be closed for it.
    EXPECT_TRUE(window->IsCollectionOpen() && duplicate->IsCollectionOpen());
  }
  agreesToReplace.stop();
  close(duplicate);
  // b2 was removed and b5 added in the duplicate alone, and the save from the first window did not
  // undo that. a3 is still held, although neither window has its catalog.
  EXPECT_THAT(heldBy(file), ElementsAre("a3", "b1", "b5"));
  window->SaveLayout();
  EXPECT_THAT(shownIn(window), ElementsAre("b1", "b5"));
}

TEST_F(SavedCollections, GetBackWhatWasOnlyTakenOutForAnotherOne) {
  // The first two values are the answers that the dialog returns. The third stands for pressing
  // the Return key and is never passed to EndDialog.
  enum Answer { kOnlyNew = 1, kBoth, kReturnKey };
  const std::string best = folder / "Best.kfe";
  save({"b2", "a3", "a1", "b1"}, best);
  CCollectionWindow* window = open(best);
  // Removes records, moves one beside another and saves at once, so the changes are in the old
  // file before the question comes up.
  const auto change = [&](const Names& removed, const char* moved, const char* beside) {
    EXPECT_TRUE(window->GetCollection()->removeRecords(recordsOf(window, removed)));
    EXPECT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, {moved}), recordsOf(window, {beside}).front()));
    window->SaveLayout();
  };
  const auto saveAs = [&](const std::string& file, Answer answer) {
    const WhenDialogShows user(
        [&](CUI_Dialog& question) { answer == kReturnKey ? pressKey("Return") : question.EndDialog(answer); });
    return window->SaveCollectionAs(file);
  };
  change({"a3"}, "a1", "b2");
  CCollectionWindow* colleague = open(best);
  copyInto(colleague, {"a6"});
  close(colleague);
  copyInto(window, {"b5"});
  // The Return key must not choose one of the two answers. The save is given up, and the old file
  // keeps the state of the window, with a6 from the other window.
  EXPECT_FALSE(saveAs(folder / "Gift.kfe", kReturnKey)) << "which may be a slip";
  EXPECT_THAT(heldBy(best), ElementsAre("a1", "b2", "b1", "a6", "b5"));
  EXPECT_TRUE(saveAs(folder / "Gift.kfe", kOnlyNew));
  EXPECT_THAT(heldBy(folder / "Gift.kfe"), ElementsAre("a1", "b2", "b1", "a6", "b5"));
  // The changes were meant for the new file. The old one gets a3 and its former order back and
  // loses b5, but keeps a6, which came from somebody else. Where a6 stands is left open, so the
  // order is compared without it.
  EXPECT_THAT(heldBy(best), testing::UnorderedElementsAre("b2", "a3", "a1", "b1", "a6"));
  Names order = heldBy(best);
  std::erase(order, "a6");
  EXPECT_THAT(order, ElementsAre("b2", "a3", "a1", "b1"));

  EXPECT_TRUE(window->SaveCollectionAs(folder / "Copy.kfe")) << "without a question";
  change({"b5"}, "b1", "a1");
  EXPECT_TRUE(saveAs(folder / "Third.kfe", kBoth));
  // With the answer for both, nothing is given back. Taking b5 out of a1, b2, b1, a6, b5 and
  // moving b1 in front of a1 gives the order that both files have.
  EXPECT_THAT(heldBy(folder / "Copy.kfe"), ElementsAre("b1", "a1", "b2", "a6"));
  EXPECT_THAT(heldBy(folder / "Third.kfe"), ElementsAre("b1", "a1", "b2", "a6"));

  // What the new one lacks would be in neither, so there is no question.
  copyInto(window, {"b3", "a3"});
  ASSERT_TRUE(window->GetFirstRecordView()->QuickSearch("a"));
  EXPECT_TRUE(saveAs(folder / "Search.kfe", kOnlyNew));
  // The new file holds only what the search found, and b3 is not among that. Were the old one
  // restored, b3 would be lost, so it keeps both additions.
  EXPECT_THAT(heldBy(folder / "Third.kfe"), ElementsAre("b1", "a1", "b2", "a6", "a3", "b3"));
  change({}, "a6", "a1");
  ASSERT_TRUE(window->GetFirstRecordView()->SortByField(record_field_uid::kRecordName));
  EXPECT_TRUE(saveAs(folder / "Sorted.kfe", kOnlyNew));
  // The moved a6 stands first in this file alone, as the new one is sorted by name. So the old
  // file keeps the order.
  EXPECT_THAT(heldBy(folder / "Search.kfe"), ElementsAre("a6", "a1", "a2", "a3", "a4", "a5"));
}

TEST_F(SavedCollections, AreShownByOneWindowAloneWhenTheyAreReplacedFromAnother) {
  const std::string file = folder / "Best.kfe";
  save({"a1"}, file);
  CCollectionWindow* former = open(file);
  const auto formerIsOpen = former->GetWeakPointer();
  CCollectionWindow* catalogs = openCatalogs("ab");
  ASSERT_TRUE(catalogs->GetCollection()->showRecords(recordsOf(catalogs, {"b2", "a3"})));
  gui::Timer agreesToReplace([] { dismissMessageBox(); });
  agreesToReplace.start(std::chrono::milliseconds(20));
  answerFileDialog(file);
  catalogs->DoMenuCommand(kCmd_SaveCollection);
  auto* window = dynamic_cast<CCollectionWindow*>(ZT_Desktop::Instance()->GetTopRegularWindow());
  ASSERT_TRUE(window && window->GetFiles() == std::vector<CXString>{file});
  keep(window);
  // The former window would show a collection that has been replaced under it, so it closes by
  // itself. Had it saved on closing, a1 would be back in the file, which the last check rules out.
  EXPECT_TRUE(runUntil([&] { return formerIsOpen.expired(); }));
  EXPECT_THAT(shownIn(window), ElementsAre("b2", "a3"));
  EXPECT_THAT(heldBy(file), ElementsAre("b2", "a3"));
}

TEST_F(SavedCollections, AreOnlyProposedForReplacementInTheirOwnWindow) {
  CPrefs().setPrefString("LastDocumentFolder", folder.path());
  CCollectionWindow* catalogs = openCatalogs("a");
  const std::string title = catalogs->GetCollectionTitle().toUtf8();
  save({"a1"}, folder / (title + ".kfe"));
  // The same command is given in two windows. The name is taken already, so the window on the
  // catalog gets one with a number, and the window of that very collection gets its own name.
  for (const auto& [window, name] : {std::pair{catalogs, " 2.kfe"}, {open(folder / (title + ".kfe")), ".kfe"}}) {
    std::string proposed;
    // Must be set up before the command, as the dialog opens and closes within it. The proposed
    // name is written to the variable on the way.
    declineFileDialog(&proposed);
    window->DoMenuCommand(kCmd_SaveCollection);
    EXPECT_EQ(proposed, title + name);
  }

  folder.write(title + ".kre", "what somebody else was sent");
  std::string proposed;
  declineFileDialog(&proposed);
  catalogs->DoMenuCommand(kCmd_ExportFoundRecords);
  EXPECT_EQ(proposed, title + " 2.kre");
}

TEST_F(SavedCollections, KeepTheirOrderWhenOneRecordIsMovedInASearch) {
  const std::string file = folder / "Best.kfe";
  save({"b2", "a3", "b1", "a1", "a2"}, file);
  CCollectionWindow* window = open(file);
  const auto move = [&](const Names& names, const char* beside) {
    EXPECT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, names), recordsOf(window, {beside}).front()));
    window->SaveLayout();
    return heldBy(file);
  };
  // A search shows them in another order.
  ASSERT_TRUE(window->GetFirstRecordView()->FindRecords());
  EXPECT_THAT(move({"a6"}, "a5"), ElementsAre("b2", "a3", "b1", "a1", "a2")) << "not one of them";
  // The search shows a1 above a3, so a1 goes behind it. The places of the others in the file do
  // not follow the order of the search.
  EXPECT_THAT(move({"a1"}, "a3"), ElementsAre("b2", "a3", "a1", "b1", "a2"));
  // a4 is not in the collection, so there is no place beside it in the file. The two settle behind
  // a1, which belongs to it, in the order in which they were named.
  EXPECT_THAT(move({"b1", "b2"}, "a4"), ElementsAre("a3", "a1", "b1", "b2", "a2")) << "beside a stranger";
  const Names shown = shownIn(window);
  // moveRecord takes rows and not records, so they are looked up in the list as it is shown after
  // the moves above. An older list would give wrong rows.
  const auto rowOf = [&](const char* name) {
    return static_cast<int32_t>(std::ranges::find(shown, name) - shown.begin());
  };
  ASSERT_TRUE(window->GetCollection()->moveRecord(rowOf("a2"), rowOf("b1")));
  window->SaveLayout();
  EXPECT_THAT(heldBy(file), ElementsAre("a3", "a1", "b1", "a2", "b2"));
}

TEST_F(SavedCollections, MoveOnlyWhatIsDraggedWhileOthersAreHidden) {
  const std::string file = folder / "Best.kfe";
  save({"a1", "a2", "a3", "a4", "b1", "b2", "b3", "b4"}, file);
  CCollectionWindow* window = open(file);
  CRecordView& view = *window->GetFirstRecordView();
  const struct {
    const char* filter;
    Names moved;
    const char* beside;
    Names order;
  } cases[] = {
      {"3", {"b3"}, "a3", {"a1", "a2", "b3", "a3", "a4", "b1", "b2", "b4"}},
      {"3", {"b3"}, "a3", {"a1", "a2", "a3", "b3", "a4", "b1", "b2", "b4"}},
      {"a", {"a3", "a1"}, "a4", {"a2", "b3", "a4", "a3", "a1", "b1", "b2", "b4"}},
      {"b", {"b4", "b2"}, "b3", {"a2", "b4", "b2", "b3", "a4", "a3", "a1", "b1"}},
  };
  // Each case starts from the order that the last one left. In the first, b3 comes from below a3
  // and goes in front of it. In the second the same move starts from above, so b3 goes behind. The
  // last two move records in the order named and not in that of the list. Hidden records keep
  // their order among themselves.
  for (const auto& [filter, moved, beside, order] : cases) {
    ASSERT_TRUE(view.ApplyLiveFilter(filter));
    ASSERT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, moved), recordsOf(window, {beside}).front()));
    window->SaveLayout();
    EXPECT_EQ(heldBy(file), order);
    ASSERT_TRUE(view.ClearLiveFilter());
    EXPECT_EQ(shownIn(window), order);
  }

  // Meanwhile some come, which may belong to it already, and some go, perhaps to come again.
  ASSERT_TRUE(view.ApplyLiveFilter("b"));
  // a3 belongs to the collection and is hidden by the filter, so it must neither come twice nor
  // lose its place. b5 and b6 are new and go to the end.
  copyInto(window, {"a3", "b5", "b6"});
  ASSERT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, {"b5"}), recordsOf(window, {"b2"}).front()));
  ASSERT_TRUE(window->GetCollection()->removeRecords(recordsOf(window, {"b4", "b6"})));
  // b4 was removed and comes back while the filter is on. It counts as new and goes to the end,
  // not to the place it had before.
  copyInto(window, {"b4"});
  ASSERT_TRUE(view.ClearLiveFilter());
  EXPECT_THAT(shownIn(window), ElementsAre("a2", "b5", "b2", "b3", "a4", "a3", "a1", "b1", "b4"));
  window->SaveLayout();
  EXPECT_EQ(heldBy(file), shownIn(window));

  // In a search, past records that do not belong to it.
  ASSERT_TRUE(view.FindRecords());
  for (const char* stranger : {"a6", "a5"}) {
    ASSERT_TRUE(window->GetCollection()->moveRecords(recordsOf(window, {"a4"}), recordsOf(window, {stranger}).front()));
  }
  ASSERT_TRUE(window->ShowSavedRecords());
  // a4 went behind a6 and then back in front of a5, neither of which belongs to the collection. Of
  // its own records a3 is the nearest above it there, so it now follows a3.
  EXPECT_THAT(shownIn(window), ElementsAre("a2", "b5", "b2", "b3", "a3", "a4", "a1", "b1", "b4"));
}

TEST_F(SavedCollections, ShowNoNewRecordsOfACatalogThatTheyHoldWhole) {
  const std::string file = folder / "Best.kfe";
  const Names whole{"b2", "a3", "a1", "a2", "a6", "a5", "a4"};
  save(whole, file);
  CCollectionWindow* window = open(file);
  CRecordView& view = *window->GetFirstRecordView();
  const auto catalogNew = [&](int count) {
    for (int made = 0; made < count; ++made) createIn(window, recordsOf(window, {"a1"}).front().catalogID);
  };
  const auto shows = [&](Names names) { return runUntil([&] { return shownIn(window) == names; }); };
  CRefPtr<CMultiCatalogCollection> loaded;
  // Loaded before the new records exist but opened in a window after that. Between the two,
  // nothing but the collection can know that they came later.
  require(CCollectionFileMCC::LoadUnicode(file, nullptr, loaded.out(), nullptr));
  catalogNew(3);
  // The collection holds all six records of a, which might be taken for the catalog as such. New
  // ones would then slip in.
  EXPECT_TRUE(shows(whole));
  auto* const late = new CCollectionWindow(&application);
  late->SetCollectionFile(file);
  ASSERT_TRUE(late->OpenCollection(loaded, nullptr));
  EXPECT_THAT(shownIn(keep(late)), testing::UnorderedElementsAreArray(whole));

  copyInto(window, {"a7", "a8", "a9"});
  Names more = whole;
  more.insert(more.end(), {"a7", "a8", "a9"});
  ASSERT_TRUE(view.ApplyLiveFilter("a"));
  catalogNew(1);
  ASSERT_TRUE(view.ClearLiveFilter());
  // a7 to a9 were pasted and belong to it. The tenth came while a filter was on, and must not
  // appear when the filter is cleared.
  EXPECT_TRUE(shows(more));
  window->SaveLayout();
  EXPECT_EQ(heldBy(file), more);

  // Whoever looks for all records gets these, too.
  ASSERT_TRUE(view.FindRecords());
  catalogNew(2);
  settleEvents();
  // Twelve of a, namely six from the start, three, one and two, and six of b.
  EXPECT_EQ(shownIn(window).size(), 18u);
}

TEST_F(SavedCollections, TakeNoRecordForADeletedOneWhileItsDiskFails) {
  constexpr int kLast = 200;
  Names belonging;
  {
    records_testing::OpenCatalog catalog(pathOf('a'), /*create=*/false);
    const CXString caption(std::u16string(5000, u'x'));
    // The long captions make the catalog large, so that reading it has to go to the disk. The last
    // record has a name without the letter a, so the live filter further down hides it.
    for (int number = 7; number <= kLast; ++number) {
      catalog.add(number == kLast ? "hidden" : "a", [&](IAssetTag* tag) {
        queryInterface<IAssetInformation>(tag)->setString(record_field_uid::kCaption, caption);
      });
    }
    catalog.collection->close();
  }
  for (int number = 1; number <= kLast; ++number) belonging.push_back('a' + std::to_string(number));
  // The list starts at 0, so this is a199. It is left out of the collection and copied while the
  // disk still works.
  const std::string pasted = belonging[kLast - 2];
  std::erase(belonging, pasted);
  const std::string file = folder / "Best.kfe";
  save(belonging, file);
  CCollectionWindow* source = openCatalogs("a");
  select(source, {pasted});
  source->DoMenuCommand(kCmd_Copy);
  close(source);

  CCollectionWindow* window = open(file);
  ASSERT_TRUE(window->GetFirstRecordView()->ApplyLiveFilter("a"));
  {
    const FailingDisk disk(pathOf('a'));
    bool asked = false;
    const WhenDialogShows user([&](CUI_Dialog& question) {
      asked = true;
      question.EndDialog(kDialogCancel);
    });
    EXPECT_FALSE(window->SaveCollectionAs(file));
    EXPECT_TRUE(asked);
    // Proves that the catalog was really read during the failure. Otherwise the test would pass
    // without having tried anything.
    EXPECT_GT(disk.calls(), 0);
    window->DoMenuCommand(kCmd_Paste);
  }
  window->SaveLayout();
  belonging.push_back(pasted);
  // a200 was hidden by the filter and could not be read. That must not pass for a deletion, so it
  // is still there, with the pasted record behind it.
  EXPECT_EQ(heldBy(file), belonging);
}

/// The model knows what belongs to the collection. Whatever is done, the file agrees.
TEST_F(SavedCollections, HoldWhatPeoplePutIntoThem) {
  constexpr int kSteps = 150;
  std::string file = folder / "0.kfe";
  Names belonging{"b2", "a1", "b1", "a3"};
  Names opened = belonging;
  save(belonging, file);
  CCollectionWindow* window = open(file);
  // The seed is that of the test framework, so a failed run can be repeated, and the log names the
  // actions that led there.
  std::mt19937 random(GTEST_FLAG_GET(random_seed));
  // Gives 0 to limit - 1. The limit must not be 0, as the subtraction would wrap around, so the
  // actions that choose from what is shown first check that there is something.
  const auto below = [&](size_t limit) { return std::uniform_int_distribution<size_t>(0, limit - 1)(random); };
  int32_t others = 6;
  std::string log;

  const auto someOf = [&](Names names) {
    std::ranges::shuffle(names, random);
    names.resize(std::min<size_t>(names.size(), 1 + below(3)));
    return names;
  };
  // The model's rule for additions: what belongs already keeps its place, and the rest goes to the
  // end.
  const auto join = [&](const Names& names) {
    for (const std::string& name : names) {
      if (std::ranges::count(belonging, name) == 0) belonging.push_back(name);
    }
  };
  for (int step = 0; step < kSteps; ++step) {
    CRecordView& view = *window->GetFirstRecordView();
    const Names shown = shownIn(window);
    // The actions 0 to 7 change only what is shown and how. They leave the model alone, and the
    // check at the end of the step proves that the file has not followed them.
    const size_t action = below(17);
    log += std::to_string(action) + ' ';
    if (action == 0) view.QuickSearch(std::string{"ab"[below(2)]} + std::to_string(1 + below(6)));
    if (action == 1) view.FindRecords();
    if (action == 2) view.ApplyLiveFilter(below(2) ? "a" : "1");
    if (action == 3) view.ClearLiveFilter();
    if (action == 4) view.SortByField(record_field_uid::kRecordName);
    if (action == 5) view.SortByField(IAssetTagSuperCollection::kNoSortField);
    if (action == 6) view.SetSortDirection(below(2) ? SortDirection::kAscending : SortDirection::kDescending);
    if (action == 7) window->ShowSavedRecords();
    if (action == 8) {
      Names own;
      for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
        const char letter = letterOf(shell::pathOf(window->GetCatalogAt(index)));
        for (int number = 1; number <= 6; ++number) own.push_back(letter + std::to_string(number));
      }
      Names added = someOf(own);
      copyInto(window, added);
      // The clipboard has them in the order of the source.
      std::ranges::sort(added);
      join(added);
    }
    if (action == 9 && !shown.empty()) {
      const Names removed = someOf(shown);
      select(window, removed);
      window->DoMenuCommand(kCmd_RemoveFromCollection);
      // In a search, strangers can be among the selected ones. They are not in the model, so
      // removing them changes nothing there.
      std::erase_if(belonging, [&](const std::string& name) { return std::ranges::count(removed, name) > 0; });
    }
    if ((action == 10 || action == 11) && shown.size() > 1) {
      const std::string staying = shown[below(shown.size())];
      Names moved = someOf(shown);
      std::erase(moved, staying);
      if (!moved.empty() && std::ranges::count(belonging, staying) > 0) {
        require(window->GetCollection()->moveRecords(recordsOf(window, moved), recordsOf(window, {staying}).front()));
        // The list that is shown decides the side: a record from above goes behind the one that
        // stays, one from below in front of it.
        const bool goesBehind = std::ranges::find(shown, moved.front()) < std::ranges::find(shown, staying);
        std::erase_if(moved, [&](const std::string& name) { return std::ranges::count(belonging, name) == 0; });
        std::erase_if(belonging, [&](const std::string& name) { return std::ranges::count(moved, name) > 0; });
        // The moved ones are taken out first, and the place is looked up after that. From b2, a1,
        // b1, a3, moving b2 down to b1 leaves a1, b1, a3 and then gives a1, b1, b2, a3.
        belonging.insert(std::ranges::find(belonging, staying) + goesBehind, moved.begin(), moved.end());
      }
    }
    // One catalog always stays, as the other steps need records to work with. The model is
    // unchanged: what belongs to a closed catalog remains in the file.
    if (action == 12 && window->CountCatalogs() == 2) {
      int32_t id = 0;
      window->GetCatalogAt(static_cast<int32_t>(below(2)), &id);
      window->RemoveCatalog(id);
    }
    if (action == 13 && window->CountCatalogs() == 1) {
      const char missing = letterOf(shell::pathOf(window->GetCatalogAt(0))) == 'a' ? 'b' : 'a';
      // Read before the catalog is added, as the file may name it afterwards. One that the file
      // knows brings its own records back and no others, whatever the answer. A new one joins
      // whole if the user agrees.
      const bool isNew = !hasCatalog(file, missing);
      const bool joins = below(2) == 0;
      const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(joins ? kDialogOK : kDialogCancel); });
      ASSERT_TRUE(window->AddCatalogCollection(shell::openCatalogFile(pathOf(missing))));
      Names all = shownIn(window);
      std::erase_if(all, [&](const std::string& name) { return name.front() != missing; });
      // By number and not by name, since a10 would otherwise come before a2.
      std::ranges::sort(all, {}, [](const std::string& name) { return std::stoi(name.substr(1)); });
      if (isNew && joins) join(all);
    }
    if (action == 14) {
      const std::string former = std::exchange(file, folder / (std::to_string(step + 1) + ".kfe"));
      // How many questions come, if any, depends on the steps before. The timer confirms each one
      // that it finds in front.
      gui::Timer user([] {
        if (CUI_Dialog* const question = frontDialog()) question->EndDialog(kDialogOK);
      });
      user.start(std::chrono::milliseconds(5));
      ASSERT_TRUE(window->SaveCollectionAs(file));
      const Names kept = heldBy(former);
      // The former file either went back to what it held when it was opened or kept all changes. A
      // mixture of the two would be wrong.
      EXPECT_TRUE(kept == opened || kept == belonging) << log;
      for (const std::string& name : belonging) {
        // Whatever belonged to the collection is in the old file or in the new one, so no answer
        // can lose a record.
        EXPECT_TRUE(std::ranges::count(kept, name) + std::ranges::count(shown, name) > 0) << name << ": " << log;
      }
      opened = belonging = shown;
    }
    if (action == 15) {
      close(window);
      records_testing::OpenCatalog catalog(pathOf("ab"[below(2)]), /*create=*/false);
      // A record is added while no window is open. It is not put into the model, so the reopened
      // window must not show it.
      catalog.add(std::to_string(++others));
      catalog.collection->reset();
      window = open(file);
      EXPECT_EQ(shownIn(window), belonging) << log;
      opened = belonging;
    }
    if (action == 16) {
      int32_t id = 0;
      window->GetCatalogAt(0, &id);
      createIn(window, id);
      settleEvents();
    }
    window->SaveLayout();
    ASSERT_EQ(heldBy(file), belonging) << log;
    // Without a sort, the records that belong to the collection come first and in its order, and
    // those that a search adds follow. So only the beginning of the list is compared, as far as
    // the model's visible records go.
    if (action == 5) {
      Names order = belonging;
      const Names arranged = shownIn(window);
      std::erase_if(order, [&](const std::string& name) { return std::ranges::count(arranged, name) == 0; });
      order.resize(std::min(order.size(), arranged.size()));
      EXPECT_TRUE(std::ranges::equal(order, arranged | std::views::take(order.size()))) << log;
    }
  }
}

}  // namespace
