// The categories of folders beside those that people have made.
#include <filesystem>

#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/fields/table_names.h"
#include "model/fields/field_def.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_test_support.h"

namespace {

using namespace selection_testing;

// Catalogs real folders, changes them on the disk and catalogs them again. A test keeps the id of
// a folder's category and later asks ofFolder about the new path: the same id means that the
// category has followed the folder, another one that the folder has got a category of its own.
// filesIn then tells which records a category holds, by the places that their references name now.
class FolderCategories : public SelectionTest {
 protected:
  // Each call makes its own cataloger, so none is carried over from one run to the next. The run
  // goes down into inner folders as well, which is why tests can pass an outer folder and then ask
  // for the categories within it.
  void catalogPath(const std::string& path, uint32_t flags = 0, int32_t category = CCataloger::kNoCategory) {
    CInterfacePtr<IAssetAccessCollection> assets;
    require(duGetIAssetAccessCollection(file(path), assets.out()));
    require(CCataloger(env, first.catalog, tree)
                .CatalogAssets(nullptr, assets, {}, flags, nullptr, nullptr, category, false, nullptr));
  }
  // The path is looked up among the categories and not on the disk, so this also answers for a
  // folder that has been renamed or removed. No category gives 0; that is an expected answer here,
  // hence the silencer.
  int32_t ofFolder(const std::string& path) {
    const ErrorSilencer quiet;
    int32_t id = 0;
    return SUCCEEDED(tree->findWindowsDirectoryCategory(files / path, &id)) ? id : 0;
  }
  std::string nameOf(int32_t category) {
    CXString name;
    tree->getCategoryName(category, &name);
    return name.toUtf8();
  }
  // Takes the records linked to the category itself. Those of its subcategories don't count: with
  // trip/a.txt and trip/day/c.txt cataloged, the category of "trip" gives only the first. The
  // result is a set, so tests needn't care about the order of the records.
  std::set<std::string> filesIn(int32_t category) {
    const auto query = newQuery(table_name::kAssetRecords);
    CInterfacePtr<IAssetTagCollection> found;
    CInterfacePtr<IUnsortedIDList> ids;
    int32_t count = 0;
    // The order matters: the condition has to be in the query before the collection is made from
    // it, and the count has to be known before that many ids are fetched. The first failure skips
    // the rest.
    require(SUCCEEDED(query->addLinkCondition(Combination::kAnd, nullptr, table_name::kCategories,
                                              table_name::kRecordCategoryRelations, QueryOperator::kEqual, category,
                                              nullptr, 0)) &&
            SUCCEEDED(first.catalog->newAssetTagCollection(query, found.out())) &&
            SUCCEEDED(found->countRecords(&count)) && SUCCEEDED(found->getRecordIDs(0, count, ids.out())));
    std::set<std::string> names;
    const auto records = id_lists::read(ids);
    for (const int32_t id : *records) {
      // Cuts off the root of the test files and the separator after it, hence the 1. With a root
      // of 6 characters, "/tmp/x", the path "/tmp/x/trip/a.txt" is cut at 7 and gives
      // "trip/a.txt".
      names.insert(referencedFile(env, stored(first, id).as<IAssetTag>())->path.substr(files.path().size() + 1));
    }
    found->close();
    return names;
  }
  // Applies to names given afterwards, so a test calls it before it catalogs the folders whose
  // names are to collide.
  void keepNamesUnique() {
    CInterfacePtr<ICatalogProperties> properties;
    ASSERT_OK(first.catalog->getPropertiesObject(properties.out()));
    ASSERT_OK(properties->setKeepCategoryNamesUnique(true));
    ASSERT_OK(properties->save());
  }
  /// As the command does for a missing file that the user has located.
  void locate(const std::string& from, const std::string& to, RelocatedFiles* relocated) {
    // Looks for the record by its file, trying the ids 1 to 19. That is enough for the few files
    // of these tests; one that catalogs more before it calls this needs a higher limit.
    for (int32_t id = 1; id < 20; ++id) {
      SelectedRecord record{.session = session, .env = env, .catalog = first.catalog, .categories = tree};
      const ErrorSilencer mayHaveGone;
      if (FAILED(first.collection->peekIAssetTagCollection()->getAssetTagByID(id, nullptr, record.tag.out())) ||
          referencedFile(env, record.tag) != ReferencedFile{files / from}) {
        continue;
      }
      // Has to come before the update below: at this point the record still refers to the old
      // place, and the new one is passed beside it. Afterwards the record would name only the new
      // place.
      relocated->add(record, file(files / to));
      require(CCataloger(env, first.catalog, tree).UpdateAssetRef(record.tag, file(files / to), false));
      return;
    }
    // Reached only if none of the ids has a record that refers to the old place.
    require(false);
  }

  // Set while the fixture is constructed, which is before SetUp runs, so the collection has to be
  // open by then. It is a plain pointer and releases nothing.
  ICategories* const tree = first.collection->peekICategories();
};

// A folder's category isn't found by its bare name or path of names, so creating a category of
// that name makes a separate one. Asking for it a second time gives that one again, even where it
// had to be called "Rome 1".
TEST_F(FolderCategories, AreNotMeantByANameAlone) {
  // Unique names come second because the setting stays on once it has been saved. Each round has a
  // name of its own, so the categories of the first can't collide with those of the second.
  for (const bool unique : {false, true}) {
    if (unique) keepNamesUnique();
    const std::string name = unique ? "Rome" : "Trip";
    std::filesystem::create_directories(files / name);
    files.write(name + "/a.txt", "text");
    catalogPath(files / name);
    int32_t id = 0;
    int32_t again = 0;
    EXPECT_TRUE(FAILED(tree->findCategoryByName(name, &id)));
    EXPECT_TRUE(FAILED(tree->findCategoryByPath(name, kTopLevelCategory, &id)));
    ASSERT_OK(tree->createCategoryPath(name, &id, unique));
    ASSERT_OK(tree->createCategoryPath(name, &again, unique));
    EXPECT_NE(id, ofFolder(name));
    EXPECT_EQ(again, id);
    // The folder's category already has the name "Rome", so the one made by hand gets the number.
    // Without unique names both are called "Trip".
    EXPECT_EQ(nameOf(id), unique ? "Rome 1" : "Trip");
  }
}

TEST_F(FolderCategories, LeadToTheirFoldersAlsoWhenTheseHaveBeenRenamed) {
  std::filesystem::create_directories(files / "trip/old");
  files.write("trip/old/a.txt", "text");
  // Catalogs the whole of "trip" whichever folder is asked for, since the reference is to be
  // written or renewed by that run. The size stays 0 if there is no reference.
  const auto sizeOfReference = [&](const std::string& folder) {
    catalogPath(files / "trip");
    uint32_t size = 0;
    EXPECT_OK(tree->getBinarySize(ofFolder(folder), category_field_uid::kFolderReference, &size));
    return size;
  };
  EXPECT_GT(sizeOfReference("trip/old"), 0U);
  std::filesystem::rename(files / "trip/old", files / "trip/new");
  // Another folder takes the former name at once, so the path "trip/old" alone no longer tells
  // which folder the category was made for.
  std::filesystem::create_directory(files / "trip/old");
  files.write("trip/old/b.txt", "another text");
  EXPECT_GT(sizeOfReference("trip/new"), 0U);
  // One record for a.txt, which is now in trip/new, and one for b.txt. A third would mean that the
  // renamed folder's file had been cataloged as a new one.
  EXPECT_EQ(total(), 2);

  // As former versions left it.
  EXPECT_OK(tree->deleteFieldValue(ofFolder("trip/new"), category_field_uid::kFolderReference));
  // The category exists already and has lost only its reference; cataloging the folder again has
  // to put it back.
  EXPECT_GT(sizeOfReference("trip/new"), 0U);
}

TEST_F(FolderCategories, OfTheSameNameStayApartWhereNamesAreUnique) {
  keepNamesUnique();
  for (const char* folder : {"a/Rome", "b/Rome"}) {
    std::filesystem::create_directories(files / folder);
    files.write(std::string(folder) + "/x.txt", folder);
  }
  catalogPath(files / "a");
  catalogPath(files / "b");
  EXPECT_EQ(filesIn(ofFolder("a/Rome")), std::set<std::string>{"a/Rome/x.txt"});
  EXPECT_EQ(filesIn(ofFolder("b/Rome")), std::set<std::string>{"b/Rome/x.txt"});
  const int32_t second = ofFolder("b/Rome");
  // "Rome" was taken by the category of a/Rome, which was cataloged first.
  EXPECT_EQ(nameOf(second), "Rome 1");
  std::filesystem::rename(files / "a/Rome", files / "a/Oslo");
  catalogPath(files / "a");
  EXPECT_EQ(nameOf(ofFolder("a/Oslo")), "Oslo") << "which leaves the name to no other";

  // The category is still called "Rome 1" while its folder is "Rome". This difference comes from
  // the unique names and must not count as a name given by people, or the category would keep
  // x.txt after it has moved to the inner folder.
  std::filesystem::create_directories(files / "b/Rome/day");
  std::filesystem::rename(files / "b/Rome/x.txt", files / "b/Rome/day/x.txt");
  files.write("b/Rome/y.txt", "text");
  catalogPath(files / "b");
  EXPECT_EQ(filesIn(second), std::set<std::string>{"b/Rome/y.txt"});
  std::filesystem::rename(files / "b/Rome", files / "b/Paris");
  catalogPath(files / "b");
  // The folder's new name collides with no other, so the category follows and drops the number as
  // well.
  EXPECT_EQ(ofFolder("b/Paris"), second);
  EXPECT_EQ(nameOf(second), "Paris");
}

// People may put categories of their own below a folder's category. When an inner folder of the
// same name turns up later, it has to get another category and leave theirs as it was.
TEST_F(FolderCategories, LeaveFavouritesAlone) {
  std::filesystem::create_directories(files / "trip");
  files.write("trip/a.txt", "text");
  catalogPath(files / "trip");
  // "Best" holds the record itself, while "Years" is empty and holds it through its subcategory
  // "2019". Neither may be taken for the category of the new folder.
  for (const std::string name : {"Best", "Years"}) {
    int32_t own = 0;
    int32_t filled = 0;
    ASSERT_OK(tree->createCategory(ofFolder("trip"), name, &own));
    filled = own;
    if (name == "Years") {
      ASSERT_OK(tree->createCategory(own, "2019", &filled));
    }
    const auto record = stored(first, 1).as<IAssetTag>();
    ASSERT_OK(record.as<IAssetTagCategories>()->addCategory(filled));
    // Stores the assignment before the next run, which works on the catalog and not on this
    // object.
    ASSERT_OK(record->saveRecord());

    std::filesystem::create_directories(files / ("trip/" + name));
    files.write("trip/" + name + "/b.txt", "other text in " + name);
    catalogPath(files / "trip");
    EXPECT_NE(ofFolder("trip/" + name), own);
    EXPECT_EQ(filesIn(filled), std::set<std::string>{"trip/a.txt"});
    EXPECT_EQ(filesIn(ofFolder("trip/" + name)), std::set<std::string>{"trip/" + name + "/b.txt"});
  }
}

TEST_F(FolderCategories, ComeBackWithAllThatLieInTheirFolder) {
  std::filesystem::create_directories(files / "trip/day");
  for (const char* name : {"trip/a.txt", "trip/b.txt", "trip/day/c.txt"}) files.write(name, name);
  catalogPath(files / "trip");
  // Takes the category of trip/day along, as the next check shows. The files' records stay in the
  // catalog without these categories.
  ASSERT_OK(tree->deleteCategory(ofFolder("trip")));
  ASSERT_EQ(ofFolder("trip/day"), 0);
  // Only this file is new to the catalog. The three others are known already and yet have to be
  // put back into the categories that are made again.
  files.write("trip/day/d.txt", "new");
  catalogPath(files / "trip");
  EXPECT_EQ(filesIn(ofFolder("trip")), (std::set<std::string>{"trip/a.txt", "trip/b.txt"}));
  EXPECT_EQ(filesIn(ofFolder("trip/day")), (std::set<std::string>{"trip/day/c.txt", "trip/day/d.txt"}));
}

// Here single files are located instead of a folder being cataloged. One located file is enough to
// take the category along if the others of its folder are found beside it, but not if they have
// gone elsewhere.
TEST_F(FolderCategories, FollowTheirFolderOnlyWithAllThatItHeld) {
  for (const char* folder : {"split", "renamed"}) {
    std::filesystem::create_directories(files / folder);
    for (const char* name : {"/a.txt", "/b.txt"}) files.write(std::string(folder) + name, std::string(folder) + name);
    catalogPath(files / folder);
  }
  const int32_t split = ofFolder("split");
  const int32_t renamed = ofFolder("renamed");
  RelocatedFiles relocated;
  std::filesystem::rename(files / "renamed", files / "Paris");
  // Only b.txt is located. That a.txt lies in "Paris" too can be seen on the disk, so the category
  // moves and takes the new name.
  locate("renamed/b.txt", "Paris/b.txt", &relocated);
  EXPECT_EQ(ofFolder("Paris"), renamed);
  EXPECT_EQ(nameOf(renamed), "Paris");

  for (const char* part : {"one", "two"}) std::filesystem::create_directories(files / part);
  std::filesystem::rename(files / "split/a.txt", files / "one/a.txt");
  std::filesystem::rename(files / "split/b.txt", files / "two/b.txt");
  std::filesystem::remove(files / "split");
  // Finds a.txt in "one" but not b.txt, which is in "two". The category therefore stays at
  // "split", though that folder no longer exists.
  locate("split/a.txt", "one/a.txt", &relocated);
  EXPECT_NE(ofFolder("one"), split);
  EXPECT_EQ(ofFolder("split"), split);
  EXPECT_EQ(nameOf(split), "split");
}

// The inner folder that moved takes its own category along. The one around it must not follow to
// "stick", because year/match, which belonged to it as well, didn't go there.
TEST_F(FolderCategories, StayWhereTheyWereWhenOnlyTheFolderBesideThemHasMoved) {
  for (const char* folder : {"year/wedding", "year/match", "stick"}) {
    std::filesystem::create_directories(files / folder);
  }
  for (const char* name : {"year/wedding/a.txt", "year/match/b.txt"}) files.write(name, name);
  catalogPath(files / "year");
  const int32_t year = ofFolder("year");
  const int32_t match = ofFolder("year/match");
  const int32_t wedding = ofFolder("year/wedding");
  std::filesystem::rename(files / "year/wedding", files / "stick/wedding");
  // Nothing of "year" is left on the disk, so its categories can stay only because the catalog
  // keeps them, not because the folder is found again.
  std::filesystem::remove_all(files / "year");
  catalogPath(files / "stick");
  EXPECT_EQ(ofFolder("stick/wedding"), wedding);
  EXPECT_EQ(ofFolder("year"), year);
  EXPECT_EQ(nameOf(year), "year");
  EXPECT_EQ(ofFolder("year/match"), match);
}

// One category is followed through several changes in turn: a new name, a deeper place, a parent
// chosen by people and a deleted file. Each step starts from what the one before has left.
TEST_F(FolderCategories, FollowTheirFolderWhenItIsCatalogedAgain) {
  std::filesystem::create_directories(files / "trip");
  for (const char* name : {"trip/a.txt", "trip/b.txt"}) files.write(name, name);
  catalogPath(files / "trip");
  const int32_t trip = ofFolder("trip");
  std::filesystem::rename(files / "trip", files / "Rome");
  catalogPath(files / "Rome");
  EXPECT_EQ(ofFolder("Rome"), trip);
  EXPECT_EQ(nameOf(trip), "Rome");
  EXPECT_EQ(filesIn(trip), (std::set<std::string>{"Rome/a.txt", "Rome/b.txt"}));

  const auto parentOf = [&](int32_t category) {
    int32_t parent = 0;
    tree->getParent(category, &parent);
    return parent;
  };
  std::filesystem::create_directories(files / "disk/photos");
  std::filesystem::rename(files / "Rome", files / "disk/photos/Rome");
  catalogPath(files / "disk");
  EXPECT_EQ(ofFolder("disk/photos/Rome"), trip);
  // Makes sure that the category exists before it is compared as a parent; otherwise 0 could equal
  // 0.
  EXPECT_NE(ofFolder("disk/photos"), 0);
  EXPECT_EQ(parentOf(trip), ofFolder("disk/photos"));
  EXPECT_EQ(parentOf(ofFolder("disk/photos")), ofFolder("disk"));

  int32_t own = 0;
  ASSERT_OK(tree->createCategory(kTopLevelCategory, "Holidays", &own));
  // From here on the category has a parent that isn't the one of its folder. It still follows the
  // folder to disk/Rome, but keeps this parent instead of going below "disk".
  ASSERT_OK(tree->moveCategory(trip, own));
  std::filesystem::rename(files / "disk/photos/Rome", files / "disk/Rome");
  catalogPath(files / "disk");
  EXPECT_EQ(ofFolder("disk/Rome"), trip);
  EXPECT_EQ(parentOf(trip), own) << "where somebody has put it";

  // Only b.txt is left to recognize the folder by. A file that has been deleted is found nowhere
  // else, so it doesn't speak against the new place.
  std::filesystem::remove(files / "disk/Rome/a.txt");
  std::filesystem::rename(files / "disk/Rome", files / "disk/Roma");
  catalogPath(files / "disk");
  EXPECT_EQ(ofFolder("disk/Roma"), trip) << "also without what has been deleted there";

  for (const char* folder : {"job", "done"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"job/a.txt", "job/b.txt", "job/logo.txt"}) files.write(name, name);
  catalogPath(files / "job");
  const int32_t job = ofFolder("job");
  // Two of the three files go to "done" and only the logo stays in the folder that becomes "next".
  // Most of what the category held is thus elsewhere, and it must not follow the folder for the
  // sake of the rest.
  for (const char* name : {"/a.txt", "/b.txt"}) {
    std::filesystem::rename(files / ("job" + std::string(name)), files / ("done" + std::string(name)));
  }
  std::filesystem::rename(files / "job", files / "next");
  catalogPath(files / "next");
  EXPECT_NE(ofFolder("next"), job) << "which has only kept the folder";
}

/// Its program has named the disk of the folders by the label, and that of the files by the drive's letter.
TEST_F(FolderCategories, FollowTheirFolderFromAnotherSystem) {
  // Builds an asset for a place that needn't exist here. It first takes the reference of a real
  // folder, then loads over it a record that has nothing but the given path.
  const auto placeOf = [&](const CXString& path) {
    Pack place = Pack::record();
    CInterfacePtr<IAsset> asset;
    CInterfacePtr<IAssetRef> reference;
    require(place.putString("LocP"_fcc, path.view()) && upkSwap(place.get(), false) &&
            SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())) &&
            SUCCEEDED(asset->SetFromAssetAccess(file(files.path()))) &&
            SUCCEEDED(asset->GetRef(0, 0, reference.out())) &&
            SUCCEEDED(reference->LoadFromPack(newMemoryStream(place.bytes()))));
    return asset;
  };
  int32_t category = 0;
  ASSERT_OK(queryInterface<ICategories2>(tree)->findMasterCategory(u"$Sources", &category));
  // Each round creates its category below that of the round before, as the id is passed in as the
  // parent and comes back as the new one. After the loop it is that of "Ann".
  for (const auto& [name, below] : {std::pair("DATA", "\\"), {"Letters", "\\Letters"}, {"Ann", "\\Letters\\Ann"}}) {
    ASSERT_OK(tree->createWindowsDirectoryCategory(category, CXString("DATA") + below, name, &category));
    // The same folder is thus named in two ways: the category's path begins with "DATA", the saved
    // reference with "D:". The record added below uses the second form.
    const auto reference = *cataloging::saveAsset(placeOf(CXString("D:") + below));
    ASSERT_OK(tree->setBinaryValue(category, category_field_uid::kFolderReference, reference.data(),
                                   static_cast<uint32_t>(reference.size())));
  }
  const int32_t letter = first.add("1.txt", [&](IAssetTag* tag) {
    require(SUCCEEDED(tag->setAsset(placeOf(u"D:\\Letters\\Ann\\1.txt"))) &&
            SUCCEEDED(queryInterface<IAssetTagCategories>(tag)->addCategory(category)));
  });
  std::filesystem::create_directories(files / "home/Ann");
  // No folder is cataloged here. Handing over the one located file has to be enough to move the
  // category of "Ann" to home/Ann and below the category of "home".
  RelocatedFiles().add(recordOf(first, letter), file(files.write("home/Ann/1.txt", "text")));
  int32_t parent = 0;
  EXPECT_EQ(ofFolder("home/Ann"), category);
  EXPECT_OK(tree->getParent(category, &parent));
  EXPECT_EQ(parent, ofFolder("home"));
}

TEST_F(FolderCategories, LoseWhatHasMovedToAnotherFolder) {
  std::filesystem::create_directories(files / "trip/day");
  for (const char* name : {"trip/a.txt", "trip/b.txt"}) files.write(name, name);
  catalogPath(files / "trip");
  std::filesystem::rename(files / "trip/a.txt", files / "trip/day/a.txt");
  catalogPath(files / "trip");
  EXPECT_EQ(filesIn(ofFolder("trip")), std::set<std::string>{"trip/b.txt"});
  EXPECT_EQ(filesIn(ofFolder("trip/day")), std::set<std::string>{"trip/day/a.txt"});
  // Moves the files by the program instead of behind its back. a.txt lies in the target already,
  // so b.txt is the one to change its category, which leaves that of "trip" empty.
  EXPECT_TRUE(onAll(file(files / "trip/day")).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(filesIn(ofFolder("trip")), std::set<std::string>{});
  EXPECT_EQ(filesIn(ofFolder("trip/day")), (std::set<std::string>{"trip/day/a.txt", "trip/day/b.txt"}));
}

/// Where they can't follow, as to their inner folders that have gone.
TEST_F(FolderCategories, LoseWhatHasMovedWithTheirFolder) {
  for (const char* folder : {"offer/house/rejects", "sold"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"offer/house/a.txt", "offer/house/rejects/b.txt"}) files.write(name, name);
  catalogPath(files.path());
  const int32_t offer = ofFolder("offer/house");
  // The inner folder had a category as well and is gone before the outer one is renamed. It can't
  // be found below sold/house, so the category of offer/house stays behind and only gives up the
  // file.
  std::filesystem::remove_all(files / "offer/house/rejects");
  std::filesystem::rename(files / "offer/house", files / "sold/house");
  catalogPath(files.path());
  EXPECT_EQ(filesIn(offer), std::set<std::string>{});
  EXPECT_EQ(filesIn(ofFolder("sold/house")), std::set<std::string>{"sold/house/a.txt"});

  // Another folder may have got the place since.
  std::filesystem::create_directories(files / "offer/house/rejects");
  // New files at the old place, where the first category has stayed. When this folder moves away
  // too, that category has to give up c.txt just as it gave up a.txt.
  for (const char* name : {"offer/house/c.txt", "offer/house/rejects/d.txt"}) files.write(name, name);
  catalogPath(files.path());
  std::filesystem::remove_all(files / "offer/house/rejects");
  std::filesystem::rename(files / "offer/house", files / "sold/villa");
  catalogPath(files.path());
  EXPECT_EQ(filesIn(offer), std::set<std::string>{});
  EXPECT_EQ(filesIn(ofFolder("sold/villa")), std::set<std::string>{"sold/villa/c.txt"});
}

/// An archive has the job's folder from last time, and the job may come back. Only what no other name tells stays.
TEST_F(FolderCategories, LoseWhatHasMovedIntoAnotherFolderOfTheirName) {
  for (const char* folder : {"jobs/Rex/photos", "jobs/Rome/photos", "archive/Rex/photos", "archive/best/photos"}) {
    std::filesystem::create_directories(files / folder);
    files.write(folder + std::string("/a.txt"), folder);
  }
  catalogPath(files.path());
  const int32_t rex = ofFolder("jobs/Rex/photos");
  const int32_t rome = ofFolder("jobs/Rome/photos");
  // Ends in "Rex/photos" before and after, so the new folder's category tells as much as the old
  // one and the old one can let go. The file becomes b.txt because the archive has an a.txt
  // already.
  std::filesystem::rename(files / "jobs/Rex/photos/a.txt", files / "archive/Rex/photos/b.txt");
  // Here only "photos" is the same. That the file belonged to "Rome" is told by its former
  // category alone, so it stays in that one.
  std::filesystem::rename(files / "jobs/Rome/photos/a.txt", files / "archive/best/photos/b.txt");
  for (const char* folder : {"jobs/Rex", "jobs/Rome"}) std::filesystem::remove_all(files / folder);
  catalogPath(files.path());
  EXPECT_EQ(filesIn(rex), std::set<std::string>{});
  EXPECT_EQ(filesIn(ofFolder("archive/Rex/photos")).size(), 2U);
  EXPECT_EQ(filesIn(rome), std::set<std::string>{"archive/best/photos/b.txt"});
}

/// It gets no other one.
TEST_F(FolderCategories, KeepWhatHasMovedIfUpdatesLeaveCategoriesAlone) {
  CFieldDef field;
  // The field has to be saved before the folders are cataloged. New records still get their
  // categories; only the update of known ones leaves them as they are.
  ASSERT_TRUE(field.initialize(env, first.catalog, LayoutKind::kRecords, record_field_uid::kCategories) &&
              field.SetWhenUpdating(false) && field.Save());
  for (const std::string folder : {"archive/Rex", "best", "import", "jobs/Rex", "trip"}) {
    std::filesystem::create_directories(files / folder);
    for (const char* name : {"/1.txt", "/2.txt"}) files.write(folder + name, folder + name);
  }
  catalogPath(files.path());
  const int32_t former[] = {ofFolder("import"), ofFolder("jobs/Rex"), ofFolder("trip")};
  // Three ways to leave a folder: one that is then renamed, one that is removed, with the file
  // going to a folder of the same name, and one that stays. The new names 3.txt and 4.txt keep
  // clear of the files already there.
  std::filesystem::rename(files / "import/1.txt", files / "best/3.txt");
  std::filesystem::rename(files / "import", files / "rome");
  std::filesystem::rename(files / "jobs/Rex/1.txt", files / "archive/Rex/3.txt");
  std::filesystem::remove_all(files / "jobs/Rex");
  std::filesystem::rename(files / "trip/1.txt", files / "best/4.txt");
  catalogPath(files.path());
  EXPECT_EQ(filesIn(former[0]), (std::set<std::string>{"best/3.txt", "rome/2.txt"}));
  // jobs/Rex/2.txt was deleted with its folder, but its record remains, with its category and its
  // old place.
  EXPECT_EQ(filesIn(former[1]), (std::set<std::string>{"archive/Rex/3.txt", "jobs/Rex/2.txt"}));
  EXPECT_EQ(filesIn(former[2]), (std::set<std::string>{"best/4.txt", "trip/2.txt"}));
}

TEST_F(FolderCategories, LeaveWhatWasSortedOutBeforeTheirFolderWasRenamed) {
  for (const char* folder : {"best", "import", "work"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"a.txt", "b.txt", "c.txt", "d.txt"}) files.write("import/" + std::string(name), name);
  catalogPath(files.path());
  const int32_t import = ofFolder("import");
  // Half of the four files are sorted out before the rename. The two that remain are enough for
  // the category to follow to "rome", and it must not keep the two that went elsewhere.
  std::filesystem::rename(files / "import/a.txt", files / "best/a.txt");
  std::filesystem::rename(files / "import/b.txt", files / "work/b.txt");
  std::filesystem::rename(files / "import", files / "rome");
  catalogPath(files.path());
  EXPECT_EQ(ofFolder("rome"), import);
  EXPECT_EQ(filesIn(import), (std::set<std::string>{"rome/c.txt", "rome/d.txt"}));
  EXPECT_EQ(filesIn(ofFolder("best")), std::set<std::string>{"best/a.txt"});
  EXPECT_EQ(filesIn(ofFolder("work")), std::set<std::string>{"work/b.txt"});
}

/// Whichever comes first, the inner folder's category and that of the one around it follow together.
TEST_F(FolderCategories, LeaveWhatWasSortedIntoAnInnerFolderBeforeTheirsWasRenamed) {
  // By name, a.txt comes before the b.txt that was in "best" from the start, and c.txt after it.
  // So the file met first in the inner folder is once a newcomer and once one of its own.
  for (const std::string sorted : {"a.txt", "c.txt"}) {
    const std::string from = "import " + sorted;
    const std::string to = "rome " + sorted;
    std::filesystem::create_directories(files / (from + "/best"));
    for (const char* name : {"/best/b.txt", "/a.txt", "/c.txt", "/d.txt", "/e.txt"}) {
      files.write(from + name, from + name);
    }
    catalogPath(files / from);
    const int32_t import = ofFolder(from);
    const int32_t best = ofFolder(from + "/best");
    std::filesystem::rename(files / (from + '/' + sorted), files / (from + "/best/" + sorted));
    std::filesystem::rename(files / from, files / to);
    catalogPath(files / to);
    EXPECT_EQ(ofFolder(to), import);
    EXPECT_EQ(ofFolder(to + "/best"), best);
    // Of a, c, d and e one has gone to the inner folder, which leaves three.
    EXPECT_EQ(filesIn(import).size(), 3U);
    EXPECT_EQ(filesIn(best), (std::set<std::string>{to + "/best/b.txt", to + "/best/" + sorted}));
  }
}

TEST_F(FolderCategories, LeaveWhatWasSortedOutAlsoWhenThatIsCatalogedFirst) {
  for (const char* folder : {"best", "import"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"a.txt", "b.txt", "c.txt"}) files.write(std::string("import/") + name, name);
  catalogPath(files.path());
  const int32_t import = ofFolder("import");
  std::filesystem::rename(files / "import/a.txt", files / "best/a.txt");
  std::filesystem::rename(files / "import", files / "rome");
  // This run already gives a.txt its new place, while the category of "import" still waits for its
  // folder. The next run has to recognize "rome" by b.txt and c.txt and must not bring a.txt back.
  catalogPath(files / "best");
  catalogPath(files.path());
  EXPECT_EQ(ofFolder("rome"), import);
  EXPECT_EQ(filesIn(import), (std::set<std::string>{"rome/b.txt", "rome/c.txt"}));
  EXPECT_EQ(filesIn(ofFolder("best")), std::set<std::string>{"best/a.txt"});
}

/// Years often hold nothing but folders.
TEST_F(FolderCategories, FollowTheYearAroundThemWhateverWasSortedOut) {
  for (const char* folder : {"2024/best", "2024/import"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"2024/best/z.txt", "2024/import/a.txt", "2024/import/b.txt", "2024/import/c.txt"}) {
    files.write(name, name);
  }
  catalogPath(files / "2024");
  const int32_t year = ofFolder("2024");
  const int32_t best = ofFolder("2024/best");
  const int32_t import = ofFolder("2024/import");
  // Two of the three files leave "import", which would keep its category from following if it were
  // renamed alone. Here the folder around it has been renamed and the inner names are the same, so
  // the category follows all the same.
  for (const char* name : {"a.txt", "b.txt"}) {
    std::filesystem::rename(files / ("2024/import/" + std::string(name)), files / ("2024/best/" + std::string(name)));
  }
  std::filesystem::rename(files / "2024", files / "travel");
  catalogPath(files / "travel");
  EXPECT_EQ(ofFolder("travel"), year);
  EXPECT_EQ(ofFolder("travel/best"), best);
  EXPECT_EQ(ofFolder("travel/import"), import);
  EXPECT_EQ(filesIn(best), (std::set<std::string>{"travel/best/a.txt", "travel/best/b.txt", "travel/best/z.txt"}));
  EXPECT_EQ(filesIn(import), std::set<std::string>{"travel/import/c.txt"});
}

/// Whatever comes first in a renamed folder, this gets no second category.
TEST_F(FolderCategories, FollowFoldersThatAlsoHaveNewPhotos) {
  for (const char* folder : {"import", "2024/day"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"import/b.txt", "import/c.txt", "2024/day/b.txt"}) files.write(name, name);
  catalogPath(files.path());
  const int32_t import = ofFolder("import");
  const int32_t year = ofFolder("2024");
  std::filesystem::rename(files / "import", files / "rome");
  std::filesystem::rename(files / "2024", files / "travel");
  std::filesystem::create_directory(files / "travel/card");
  // By name, both new files come before the known ones: a.txt before b.txt, and "card" before
  // "day". When they are met first, nothing about them tells which folder this was, yet it must
  // not get a new category.
  for (const char* name : {"rome/a.txt", "travel/card/a.txt"}) files.write(name, name);
  catalogPath(files.path());
  EXPECT_EQ(ofFolder("rome"), import);
  EXPECT_EQ(ofFolder("travel"), year);
  EXPECT_EQ(filesIn(import), (std::set<std::string>{"rome/a.txt", "rome/b.txt", "rome/c.txt"}));
}

TEST_F(FolderCategories, KeepWhatWasSortedOutOnceTheirFolderGetsTheNameThatPeopleGaveThem) {
  for (const char* folder : {"best", "import"}) std::filesystem::create_directories(files / folder);
  for (const char* name : {"a.txt", "b.txt", "c.txt"}) files.write(std::string("import/") + name, name);
  catalogPath(files.path());
  const int32_t rome = ofFolder("import");
  // The category now has a name given by people, and the folder gets the same one only later. That
  // they agree in the end must not make the category give up a.txt, which left while the names
  // differed.
  ASSERT_OK(tree->renameCategory(rome, "rome"));
  std::filesystem::rename(files / "import/a.txt", files / "best/a.txt");
  std::filesystem::rename(files / "import", files / "rome");
  catalogPath(files.path());
  EXPECT_EQ(ofFolder("rome"), rome);
  EXPECT_EQ(filesIn(rome), (std::set<std::string>{"best/a.txt", "rome/b.txt", "rome/c.txt"}));
}

TEST_F(FolderCategories, KeepWhatHasMovedOncePeopleHaveMadeThemTheirOwn) {
  int32_t albums = 0;
  ASSERT_OK(tree->createCategory(kTopLevelCategory, "Albums", &albums));
  // The first category is renamed, the others are moved below "Albums". The last also loses the
  // category that was around it, so its former parent can't be looked up any more.
  for (const std::string name : {"renamed", "dragged", "empty/left"}) {
    std::filesystem::create_directories(files / (name + "/tidy"));
    for (const char* file : {"/a.txt", "/b.txt"}) files.write(name + file, name + file);
    catalogPath(files / name);
    const int32_t category = ofFolder(name);
    ASSERT_OK(name == "renamed" ? tree->renameCategory(category, "Wedding") : tree->moveCategory(category, albums));
    if (ofFolder("empty") != 0) {  // Where it was, people have tidied up.
      // Must come after the move to "Albums", as deleting a category takes those below it along.
      ASSERT_OK(tree->deleteCategory(ofFolder("empty")));
    }
    std::filesystem::rename(files / (name + "/a.txt"), files / (name + "/tidy/a.txt"));
    catalogPath(files / name);
    // The file is in two categories now: it gets that of its new folder and keeps the one that
    // people have made their own.
    EXPECT_EQ(filesIn(category), (std::set<std::string>{name + "/tidy/a.txt", name + "/b.txt"}));
    EXPECT_EQ(filesIn(ofFolder(name + "/tidy")), std::set<std::string>{name + "/tidy/a.txt"});
  }
}

TEST_F(FolderCategories, TakeOnlyWhatLiesDirectlyInTheirFolder) {
  std::filesystem::create_directories(files / "top/inner");
  for (const char* name : {"top/a.txt", "top/inner/b.txt"}) files.write(name, name);
  int32_t synchronized = 0;
  int32_t dropped = 0;
  ASSERT_OK(tree->createCategory(kTopLevelCategory, "Synchronized", &synchronized));
  ASSERT_OK(tree->createCategory(kTopLevelCategory, "Dropped", &dropped));
  // With this flag the given category stands for the folder itself, so what lies in an inner
  // folder stays out of it.
  catalogPath(files / "top", kCatalogingCategoryIsFolder, synchronized);
  EXPECT_EQ(filesIn(synchronized), std::set<std::string>{"top/a.txt"});
  // The same files again, without the flag: the category is then simply assigned to whatever is
  // cataloged, inner folders included, and also to files that the catalog knows already.
  catalogPath(files / "top", 0, dropped);
  EXPECT_EQ(filesIn(dropped), (std::set<std::string>{"top/a.txt", "top/inner/b.txt"}));
}

}  // namespace
