// The operations on selected records together with plug-ins, dialogs and other programs.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <deque>
#include <filesystem>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/values/pack_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "framework/controls/combo_popup_menu.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/opi_processor.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/values/progress.h"
#include "model/collection/collection_edits.h"
#include "operations/dialogs/use_asset_action_dialog.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/selection_test_support.h"
#include "services/sets/asset_actions.h"
#include "tests/support/gui.h"
#include "tests/support/memory_options.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_resources.h"
#include "tests/workers/sample_converter.h"

namespace {

using namespace selection_testing;
using std::filesystem::exists;
using testing::ElementsAre;

// Tests use this module directly as a converter and as the packing step of an action.
constexpr CLSID kZipPackager = "E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid;

// Being the first base of Operations, this is constructed before SelectionTest, so the modules are
// registered by the time that one sets itself up. The static does the work once per process; a
// failure is remembered and stops each later test at `require`.
struct WithPlugIns {
  WithPlugIns() {
    static const bool registered = comregUnregister(CLSID_ProgressDialog) &&
                                   comregRegisterModule(OPERATIONS_PLUG_INS) && comregRegisterModule(SAMPLE_CONVERTER);
    require(registered);
  }
};

// Looks at one level: a subfolder counts as a single name and its content is left out. The set
// sorts the names, so expectations don't depend on the order in which the directory lists them.
std::set<std::string> namesIn(const TempFolder& folder) {
  std::set<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(folder.path())) names.insert(entry.path().filename());
  return names;
}

// Builds a list with a single step. The tests hand such lists to createSet as processing ("AAPr"),
// packing ("AAPa") or storing ("AASa").
CInterfacePtr<IPack> onlyStep(const CXString& module, IPack* configuration) {
  const auto steps = newListPack();
  steps->listAppendPack(
      packs::record("Pos "_fcc, 0, option_key::kModuleID, module, "Conf"_fcc, configuration, "ShUI"_fcc, 0));
  return steps;
}

/// That of an asset action which copies into the folder, and catalogs the copies if there is a catalog's name.
CInterfacePtr<IPack> storingIn(const TempFolder& folder, const CXString& catalog = {}) {
  // An empty catalog name switches "CatA" off, so the action then just copies.
  const auto place = packs::record("Path"_fcc, CXString(folder.path()));
  const auto cataloging = packs::record("CatN"_fcc, catalog);
  return onlyStep(u"{E187FB27-635D-46FE-B601-510C7226ABDB}",
                  packs::record("WPrm"_fcc, place.get(), "CatA"_fcc, !catalog.isEmpty(), "CatS"_fcc, cataloging.get()));
}

/// Puts the desktop's programs into PATH as scripts that write their names and arguments into a pipe.
class DesktopPrograms {
 public:
  // The script prints each argument in its own brackets, because printf repeats its format until
  // the arguments are used up. Calling xdg-open with "/x/a b" gives "[xdg-open][/x/a b]", whereas
  // a name split at the blank would give "[/x/a][b]".
  DesktopPrograms() {
    mkfifo((folder_ / "pipe").c_str(), S_IRWXU);
    const std::string script = "#!/bin/sh\nprintf '[%s]' \"${0##*/}\" \"$@\" > '" + folder_ / "pipe" + "'\n";
    for (const char* name : {"xdg-open", "xdg-email", "lp", "editor"})
      chmod(folder_.write(name, script).c_str(), S_IRWXU);
    // PATH is replaced, not extended, so a program without a script here isn't found, and the
    // desktop's real ones cannot start by mistake. The scripts name their shell by its full path
    // and don't depend on PATH.
    setenv("PATH", folder_.path().c_str(), 1);
  }
  ~DesktopPrograms() { setenv("PATH", searchPath_.c_str(), 1); }

  std::string pathOf(std::string_view program) const { return folder_ / program; }
  // Opening the pipe waits for a writer, so this also works if the program was started without
  // waiting for it. If none was started, it blocks; call it only after the operation has reported
  // success.
  std::string nextCall() const { return folder_.read("pipe"); }

 private:
  const TempFolder folder_;
  // Initialized before the constructor's body changes PATH, and so holds the value that the
  // destructor restores.
  const std::string searchPath_ = std::getenv("PATH");
};

class Operations : WithPlugIns, public SelectionTest {
 protected:
  // Gives names without folders. A multiset keeps duplicates, so a file that was packed twice
  // shows up twice and fails the comparison. If there is no parser for the archive, the result is
  // empty.
  std::multiset<std::string> membersOf(const std::string& archive) {
    std::multiset<std::string> members;
    const auto parser = cataloging::parserOf(env, file(archive));
    AssetPtr member;
    for (GUID type; parser && parser->Next(member.out(), &type) == S_OK;) {
      CXString name;
      member->GetName(&name);
      members.insert(name.toUtf8());
    }
    return members;
  }

  /// The record that the user cancels at, between a protected one and one of the other catalog.
  void addRecordsAroundACancel() {
    // Only the second record's name becomes "last". Its file is still "b", which is the name that
    // the tests look for in the folders.
    add(first, "a", "data", true);
    const auto last = stored(first, add(first, "b"));
    require(SUCCEEDED(last->setString(uid::kRecordName, "last")) && SUCCEEDED(last.as<IAssetTag>()->saveRecord()));
    untouched = add(second, "c");
  }

  /// "Catalog", which copies into the target folder and catalogs the copies.
  void addCatalogingAction() {
    // A failed ASSERT leaves just this method, not the test that called it. Callers therefore wrap
    // the call in ASSERT_NO_FATAL_FAILURE.
    CXString name;
    CRefPtr<CAssetActions> actions;
    ASSERT_OK(first.catalog->getCatalogName(&name));
    ASSERT_TRUE(CAssetActions::createAssetActions(session, false, actions.out()));
    ASSERT_TRUE(actions->createSet("Catalog", false, packs::record("AASa"_fcc, storingIn(target, name).get())));
  }

  /// A record waits for the file.
  void deleteCataloged(const std::string& path) {
    second.add(platform::fileName(path), [&](IAssetTag* tag) {
      CInterfacePtr<IAsset> asset;
      require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
      require(SUCCEEDED(asset->SetFromAssetAccess(file(path))) && SUCCEEDED(tag->setAsset(asset)));
    });
    // The file must exist up to here, as the record is made from it and then updated. Removing it
    // afterwards leaves a record in the second catalog that refers to a missing file.
    require(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    std::filesystem::remove(path);
  }

  /// A record of the first catalog.
  std::vector<tRecordRec> ofFirst(int32_t id) {
    // Record IDs are unique within a catalog only, so a working list needs the catalog's ID with
    // each of them. Index 0 is the first catalog of the window.
    int32_t catalogID = 0;
    require(SUCCEEDED(records()->getIndCatalog(0, nullptr, &catalogID, nullptr, nullptr)));
    return {{catalogID, id}};
  }

  // ID of the record of "c" in the second catalog, set by addRecordsAroundACancel.
  int32_t untouched = 0;
};

// The three operations build on each other: copying leaves the originals in `files`, moving takes
// "a" and "b" to `target`, and deleting then works on them there. The cancel lets "b" be finished
// and comes before "c" each time.
TEST_F(Operations, ACancelEndsCopyingMovingAndDeletingBetweenTwoRecords) {
  addRecordsAroundACancel();
  const TempFolder copies;
  onAll(file(copies.path())).CopySelectedAssets(false, nullptr);
  EXPECT_THAT(namesIn(copies), ElementsAre("a", "b"));

  auto move = onAll(file(target.path()));
  move.MoveSelectedAssets(false, nullptr);
  // The entry that wasn't reached is still in the list, so it has one element after two of three
  // files have moved.
  EXPECT_EQ(move.GetWorkingList().size(), 1u);
  EXPECT_THAT(namesIn(target), ElementsAre("a", "b"));
  EXPECT_THAT(namesIn(files), ElementsAre("c"));

  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_THAT(namesIn(target), ElementsAre("a"));
  // Of three records just that of "b" is gone: "a" is protected, and "c" comes after the cancel.
  EXPECT_EQ(total(), 2);
  EXPECT_EQ(pathOf(second, untouched), files / "c");
}

// The file exists before the export begins. A cancelled export must return false and leave the old
// content whole, instead of a file with the records written so far.
TEST_F(Operations, ACancelledExportKeepsTheFormerFile) {
  addRecordsAroundACancel();
  EXPECT_FALSE(onAll().ExportSelectedAssetTags(env, target.write("records.kre", "former"), false, false, true));
  EXPECT_EQ(target.read("records.kre"), "former");
}

// Only "a" has a record; "a.tag" merely lies beside it, so each operation has to find it by
// itself. The last check deletes the pair from the place where the move has put it.
TEST_F(Operations, SideFilesGoWhereTheirAssetsGo) {
  add(first, "a");
  files.write("a.tag", "side");
  const TempFolder copies;
  onAll(file(copies.path())).CopySelectedAssets(false, nullptr);
  EXPECT_THAT(namesIn(copies), ElementsAre("a", "a.tag"));
  onAll(file(target.path())).MoveSelectedAssets(false, nullptr);
  EXPECT_THAT(namesIn(target), ElementsAre("a", "a.tag"));
  EXPECT_THAT(namesIn(files), ElementsAre());
  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_THAT(namesIn(target), ElementsAre());
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(Operations, ALowResolutionFileStandsInForAMissingAssetOnlyIfWanted) {
  const std::vector ids{add(first, "missing"), add(first, "present")};
  std::filesystem::remove(files / "missing");
  setenv("LOW_RESOLUTION_FILE", files.write("low", "small").c_str(), 1);
  // A copy with options of its own, so that the preference holds for the first run only. The
  // second run uses `env`, which doesn't have it.
  CAppEnv preferringLow = *env;
  const auto options = std::make_shared<MemoryOptions>();
  options->moduleValues[CLSID_OPIConverter.toString()][guidToLowerCaseString(kOPIResolutionOption)] =
      static_cast<int32_t>(OPIResolution::kLow);
  preferringLow.options = options->wrapper();
  const auto into = [&](const TempFolder& folder, CAppEnv* handling) {
    return CSelectionHelper(session, handling, first.catalog, first.collection->peekIAssetTagCollection(), nullptr,
                            &ids, file(folder.path()), false);
  };
  const TempFolder copies;
  into(copies, &preferringLow).CopySelectedAssets(false, nullptr);
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_THAT(namesIn(copies), ElementsAre("low", "present"));
  into(target, env).CopySelectedAssets(false, nullptr);
  // Without the preference the missing file is an error, but it doesn't keep the next record's
  // file from being copied.
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
  EXPECT_THAT(namesIn(target), ElementsAre("present"));
  // The environment belongs to the whole process, so later tests would see the variable too.
  unsetenv("LOW_RESOLUTION_FILE");
}

TEST_F(Operations, ConvertsWithAPlugInAndWithAnAction) {
  const int32_t source = add(first, "a");
  add(second, "b");
  const TempFolder converted;
  AssetPtr last;
  // Of several converters the user would have to choose one.
  constexpr CLSID kSlideProcessor = "0EB6F116-D812-4534-8F9C-927A6EBCB3CC"_guid;
  for (const CLSID& other : {kZipPackager, kSlideProcessor, CLSID_PixelConverter}) {
    env->assetStoreMgr.as<IAssetStoreMgr7>()->SetModuleRole(other, ModuleRole::kProcessor, false);
  }
  // No converter is passed, so the helper has to find the one that is left. `last` receives the
  // result of the last record, which is "b" from the second catalog.
  ASSERT_TRUE(onAll(file(converted.path())).ConvertSelectedAssets(nullptr, nullptr, last.out()));
  EXPECT_THAT(namesIn(converted), ElementsAre("a", "b"));
  EXPECT_EQ(localFilePath(last), osFileSpec(converted / "b"));

  const auto processors = onlyStep(CLSID_SampleConverter.toString(), newRecordPack());
  const auto destination = storingIn(target);
  CRefPtr<CAssetActions> actions;
  ASSERT_TRUE(CAssetActions::createAssetActions(session, false, actions.out()));
  ASSERT_TRUE(
      actions->createSet("Copy", false, packs::record("AAPr"_fcc, processors.get(), "AASa"_fcc, destination.get())));
  ASSERT_TRUE(onAll().AssetActionForSelectedAssets("Copy"));
  EXPECT_THAT(namesIn(target), ElementsAre("a", "b"));

  // A record whose file has gone waits for it, and shows no result in its place.
  deleteCataloged(target / "a");
  // The name "a" is free in the folder but still claimed by the waiting record. Both ways must
  // succeed and put their result under another name, or that record would suddenly show a file
  // that isn't its own.
  for (const bool byAction : {false, true}) {
    CSelectionHelper helper(both, nullptr, true, file(target.path()));
    helper.SetExternalWorkingList(ofFirst(source));
    EXPECT_TRUE(byAction ? helper.AssetActionForSelectedAssets("Copy")
                         : helper.ConvertSelectedAssets(nullptr, nullptr, nullptr));
    EXPECT_FALSE(exists(target / "a")) << byAction;
  }
  EXPECT_TRUE(first.record(source)->doAction("Copy", nullptr, both, nullptr));
  EXPECT_FALSE(exists(target / "a"));
  // "b" from before, and one result under a new name from each of the three runs: two in the loop
  // and one by doAction.
  EXPECT_EQ(namesIn(target).size(), 4u);
}

TEST_F(Operations, AnActionOnASingleRecordCatalogsItsResultAlsoWithoutAWindow) {
  const int32_t source = add(first, "a");
  ASSERT_NO_FATAL_FAILURE(addCatalogingAction());
  ASSERT_TRUE(first.record(source)->doAction("Catalog", nullptr, nullptr, nullptr));
  // The copy's record is the next one made in this catalog, hence source + 1.
  EXPECT_EQ(pathOf(first, source + 1), target / "a");
}

// The stranger occupies "a.jpg" only, yet "a.cr2" and "a.jpg.json" get the number as well, since
// files of one photo are recognized by their common name. "b.jpg" has no conflict and stays as it
// is. The JSON file is added first, so the names may not depend on the order of the records.
TEST_F(Operations, AnActionNamesARawPictureLikeItsJpegWhereAnotherPhotoHasItsName) {
  for (const char* name : {"a.jpg.json", "a.cr2", "b.jpg", "a.jpg"}) add(first, name);
  target.write("a.jpg", "stranger");
  ASSERT_NO_FATAL_FAILURE(addCatalogingAction());
  EXPECT_TRUE(onAll().AssetActionForSelectedAssets("Catalog"));
  EXPECT_THAT(namesIn(target), ElementsAre("a.jpg", "a1.cr2", "a1.jpg", "a1.jpg.json", "b.jpg"));
}

TEST_F(Operations, WhatAnActionCatalogsIsKeptInTheSavedCollectionThatShowsIt) {
  const int32_t source = add(first, "a");
  ASSERT_NO_FATAL_FAILURE(addCatalogingAction());
  int32_t catalogID = 0;
  ASSERT_OK(records()->getIndCatalog(0, nullptr, &catalogID, nullptr, nullptr));
  const tRecordRec copy{catalogID, source + 1};
  const auto edits = std::make_shared<CollectionEdits>([] {});
  // Noting starts after the source was added and before the action runs, so the edits cover what
  // the action does and nothing earlier.
  both->noteEditsIn(edits);
  EXPECT_TRUE(onAll().AssetActionForSelectedAssets("Catalog"));
  std::vector<tRecordRec> shown;
  EXPECT_TRUE(both->getFoundRecords(&shown));
  EXPECT_EQ(std::ranges::count(shown, copy), 1);
  std::vector<tRecordRec> kept;
  // Applied to an empty list, the edits must yield the copy alone. The source would turn up here
  // if the action had noted more than its own result.
  for (const CollectionEdit& edit : edits->take()) edit.applyTo(kept);
  EXPECT_THAT(kept, ElementsAre(copy));
  both->noteEditsIn(nullptr);
}

TEST_F(Operations, AnArchiveIsDeletedAlsoAfterMoreHasBeenPackedIntoItFromAnyCatalogOfTheWindow) {
  const CXString parameters = u"ZipFile=\"all\"";
  CInterfacePtr<IPlugInModule> packager;
  ASSERT_OK(env->assetStoreMgr->GetModule(kZipPackager, packager.out()));
  int32_t firstID = 0;
  ASSERT_OK(records()->getIndCatalog(0, nullptr, &firstID, nullptr, nullptr));
  for (OpenCatalog* const owner : {&first, &second}) {
    const int32_t picture = add(first, "a");
    const auto pack = [&](const TempFolder& folder) {
      CSelectionHelper helper = onAll(file(folder.path()));
      auto records = *helper.CreateWorkingList(false);
      // By the second packing the selection may also hold the archive's own record, so the list is
      // cut down to the picture. Both IDs are compared because a record of the other catalog can
      // have the same record ID.
      std::erase_if(
          records, [&](const tRecordRec& record) { return record.recordID != picture || record.catalogID != firstID; });
      helper.SetExternalWorkingList(std::move(records));
      return helper.ConvertSelectedAssets(packager.as<IAssetConvert2>(), &parameters, nullptr);
    };
    ASSERT_TRUE(pack(target));
    const std::string archive = target.read("all.zip");
    add(*owner, "all.zip", archive);
    // Brings the record up to date with the archive as it is now. The packing that follows changes
    // the file behind the record's back, and deleting must still accept it as the record's asset.
    ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
    ASSERT_TRUE(pack(files));
    // The second packing goes into the recorded archive itself; its greater size shows that
    // something was added.
    EXPECT_GT(files.read("all.zip").size(), archive.size());
    EXPECT_TRUE(onAll().DeleteSelectedAssetTagsAndAssets());
    EXPECT_TRUE(namesIn(files).empty());
  }
}

/// Whoever has packed them may delete the pictures, and these files go then.
TEST_F(Operations, AnArchiveTakesTheXmpFilesOfItsPicturesAlong) {
  CInterfacePtr<IPlugInModule> packager;
  ASSERT_OK(env->assetStoreMgr->GetModule(kZipPackager, packager.out()));
  const CXString parameters = u"ZipFile=\"all\"";
  files.write("a.xmp", "development of both");
  files.write("a.jpg.xmp", "development of the JPEG");
  const std::vector<std::vector<const char*>> cases{
      {"a.raw", "a.jpg"}, {"a.xmp", "a.raw", "a.jpg"}, {"a.raw", "a.jpg", "a.xmp"}};
  for (const auto& recorded : cases) {
    // Three rounds with the same four files on disk: the XMP file has no record, one before the
    // pictures or one after them. In each round it must be packed exactly once.
    for (const char* name : recorded) add(first, name);
    const TempFolder folder;
    EXPECT_TRUE(onAll(file(folder.path())).ConvertSelectedAssets(packager.as<IAssetConvert2>(), &parameters, nullptr));
    EXPECT_EQ(pendingErrorCode(), 0);
    EXPECT_THAT(membersOf(folder / "all.zip"), ElementsAre("a.jpg", "a.jpg.xmp", "a.raw", "a.xmp"));
    // Passing false removes the records and leaves the files, which the next round needs again.
    require(onAll().DeleteSelectedAssetTags(false));
  }

  // From another archive.
  runTool({"zip", "-q", "-j", files / "from.zip", files / "a.jpg", files / "a.xmp"});
  CInterfacePtr<IAssetAccessCollection> assets;
  require(duGetIAssetAccessCollection(file(files / "from.zip"), assets.out()));
  require(CCataloger(env, first.catalog, first.collection->peekICategories())
              .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  EXPECT_TRUE(onAll(file(target.path())).ConvertSelectedAssets(packager.as<IAssetConvert2>(), &parameters, nullptr));
  // "a.jpg.xmp" still lies in `files`, but there it is a neighbour of "from.zip". The picture
  // inside that archive has just "a.xmp" beside it, so this one alone comes along.
  EXPECT_THAT(membersOf(target / "all.zip"), ElementsAre("a.jpg", "a.xmp", "from.zip"));
}

TEST_F(Operations, AFileNameReachesAnotherProgramAsOneArgument) {
  // To a shell the blank would split this name, the quote would end a quoted string, the semicolon
  // would end the command and $(x) would be run. The name must arrive unchanged between one pair
  // of brackets.
  const std::string name = "a b\"; $(x) -o";
  add(first, name);
  const DesktopPrograms desktop;
  const osFileSpec editor = desktop.pathOf("editor");
  const std::string operand = "[" + files / name + "]";
  // Printing with a chosen program puts "-p" before the file. Revealing passes the folder and not
  // the file.
  const std::pair<std::function<bool()>, std::string> cases[] = {
      {[&] { return onAll().OpenSelectedAssetsWithApp(nullptr); }, "[xdg-open]" + operand},
      {[&] { return onAll().OpenSelectedAssetsWithApp(&editor); }, "[editor]" + operand},
      {[&] { return onAll().PrintSelectedAssetsWithApp(nullptr); }, "[lp]" + operand},
      {[&] { return onAll().PrintSelectedAssetsWithApp(&editor); }, "[editor][-p]" + operand},
      {[&] { return onAll().RevealSelectedAssets(); }, "[xdg-open][" + files.path() + "]"},
  };
  for (const auto& [operation, call] : cases) {
    // Checked before the pipe is read, because nextCall would wait forever if the operation had
    // started no program.
    ASSERT_TRUE(operation() && pendingErrorCode() == 0) << call;
    EXPECT_EQ(desktop.nextCall(), call);
  }
}

TEST_F(Operations, ChecksOutAndInThroughAVersioningStore) {
  addVersionFields();
  const int32_t id = add(first, "plan.ver", "draft");
  // Written for the sake of its folder: this creates "copies", where the working copy will go.
  target.write("copies/other", "");
  const std::string workingCopy = target / "copies/plan.ver";
  const auto checkOut = [&] {
    onAll(file(target / "copies")).CheckOutSelectedAssets();
    return SavedError::take().code();
  };
  ASSERT_EQ(checkOut(), 0);
  EXPECT_EQ(readTestFile(workingCopy), "draft");
  // As long as the working copy is out, the same asset can't be checked out again.
  EXPECT_NE(checkOut(), 0);

  writeTestFile(workingCopy, "final");
  const CXString comment = "finished";
  onAll().CheckInSelectedAssets(nullptr, nullptr, &comment, false);
  ASSERT_EQ(pendingErrorCode(), 0);
  EXPECT_EQ(files.read("plan.ver"), "final");
  // Checking in keeps the former content under a numbered name. The new version becomes number 2,
  // with which the history then begins.
  EXPECT_EQ(files.read("plan.ver.1"), "draft");
  CXString history;
  stored(first, id)->getString(uid::kVersionHistory, &history);
  EXPECT_TRUE(history.startsWith("2\t") && history.contains(comment)) << history.toUtf8();

  // This works again only because checking in has ended the first check-out. Undoing it removes
  // the working copy.
  ASSERT_EQ(checkOut(), 0);
  onAll().UndoCheckOutSelectedAssets();
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(exists(workingCopy));
}

// Both records go, but only the file of "own.ver". That the other file was kept is reported as a
// pending error, which stops neither the removal of its record nor the deletion of the second
// asset.
TEST_F(Operations, AnAssetOfAnotherCatalogOutlivesItsRecord) {
  add(first, "foreign.ver");
  add(first, "own.ver");
  onAll().DeleteSelectedAssetTagsAndAssets();
  EXPECT_EQ(pendingErrorCode(), 46072);
  EXPECT_EQ(total(), 0);
  EXPECT_THAT(namesIn(files), ElementsAre("foreign.ver"));
}

// TestProgram stands before Operations, so it is constructed first and destroyed last, and the
// fixture lives entirely within it. The flag for a user interface is global; the destructor clears
// it so that later tests in this process run without a user again.
class OperationsWithAUser : TestProgram, public Operations {
 protected:
  OperationsWithAUser() { setHasUI(true); }
  ~OperationsWithAUser() override { setHasUI(false); }

  static void setHasUI(bool hasUI) {
    ProductInfo product = productInfo();
    product.hasUI = hasUI;
    updSetInfo(product);
  }

  /// Ends each dialog with the next of the buttons. All of them must be needed.
  void answering(std::deque<int32_t> buttons, const std::function<void()>& operation) {
    // The timer fires while a dialog runs its own event loop inside `operation`. With {4, 1}, the
    // first visible dialog ends with 4 and the next with 1. A dialog too many is reported and
    // cancelled, as it would otherwise stay open and block the test.
    gui::Timer user([&] {
      CUI_Dialog* dialog = frontDialog();
      if (!dialog || !dialog->GetWindow()->IsVisible()) return;
      EXPECT_FALSE(buttons.empty());
      dialog->EndDialog(buttons.empty() ? kDialogCancel : buttons.front());
      if (!buttons.empty()) buttons.pop_front();
    });
    user.start(std::chrono::milliseconds(20));
    operation();
    EXPECT_THAT(buttons, ElementsAre());
  }

  /// An action that makes an archive "all.zip" in `target`.
  void definePacking(const CXString& name = u"Pack") {
    const auto packing = onlyStep(kZipPackager.toString(), packs::record("Parm"_fcc, CXString(u"ZipFile=\"all\"")));
    const auto destination = storingIn(target);
    CRefPtr<CAssetActions> actions;
    ASSERT_TRUE(CAssetActions::createAssetActions(session, false, actions.out()));
    ASSERT_TRUE(
        actions->createSet(name, false, packs::record("AAPa"_fcc, packing.get(), "AASa"_fcc, destination.get())));
  }
};

TEST_F(OperationsWithAUser, MailsTheOriginalsWithTheirSideFiles) {
  add(first, "a b");
  files.write("a b.tag", "side");
  const DesktopPrograms desktop;
  bool sent = false;
  // OK without any other choice in the dialog mails the originals.
  answering({kDialogOK}, [&] { sent = onAll().MailSelectedAssets(false); });
  ASSERT_TRUE(sent);
  EXPECT_EQ(desktop.nextCall(),
            "[xdg-email][--utf8][--attach][" + files / "a b.tag" + "][--attach][" + files / "a b" + "]");
}

TEST_F(OperationsWithAUser, MailedFilesOfOneNameStayWithTheirSideFiles) {
  for (const char* name : {"1/IMG.jpg", "2/IMG.jpg"}) add(first, name);
  files.write("2/IMG.xmp", "second");
  const DesktopPrograms desktop;
  answering({kDialogOK}, [&] { EXPECT_TRUE(onAll().MailSelectedAssets(false)); });
  // The second picture can't have the same name in one mail, so it gets a number, and its side
  // file gets the same one. The first is attached from where it lies.
  EXPECT_THAT(desktop.nextCall(), testing::MatchesRegex(".*/1/IMG.jpg\\].*/IMG1.xmp\\].*/IMG1.jpg\\]"));

  std::filesystem::remove(files / "2/IMG.xmp");
  require(onAll().DeleteSelectedAssetTags(false));
  for (const char* name : {"1/IMG.jpg", "2/IMG.cr2", "2/IMG.jpg", "2/IMG.jpg.json"}) add(first, name);
  answering({kDialogOK}, [&] { EXPECT_TRUE(onAll().MailSelectedAssets(false)); });
  // "IMG.cr2" alone would have no conflict, but it belongs to the photo whose JPEG must be
  // renamed. All three files of folder "2" thus become "IMG1".
  EXPECT_THAT(desktop.nextCall(),
              testing::MatchesRegex(".*/1/IMG.jpg\\].*/IMG1.jpg\\].*/IMG1.jpg.json\\].*/IMG1.cr2\\]"));
}

TEST_F(OperationsWithAUser, AMailedArchiveHoldsASideFileOnceAndBesideNoStranger) {
  enum Item : int32_t { kAction = 5, kActionMenu = 6 };
  for (const char* name : {"1/IMG.cr2", "1/IMG.jpg"}) add(first, name);
  const int32_t last = add(first, "2/IMG.jpg");
  files.write("1/IMG.xmp", "first");
  definePacking();
  const auto mailPacked = [](CSelectionHelper& helper) {
    // Works only as long as it exists, and so stands in the same scope as the call that opens the
    // dialog.
    const WhenDialogShows choosing([](CUI_Dialog& dialog) {
      dialog.SetRadioValue(kAction, 1);
      dialog.GetItemPane<ZT_ComboPopupMenu>(kActionMenu)->SetText_Unicode(u"Pack");
      dialog.EndDialog(kDialogOK);
    });
    return helper.MailSelectedAssets(false);
  };
  const DesktopPrograms desktop;
  CSelectionHelper all = onAll();
  ASSERT_TRUE(mailPacked(all));
  EXPECT_THAT(desktop.nextCall(), testing::HasSubstr("all.zip"));
  // Both pictures of folder "1" share "IMG.xmp", which is packed once. The JPEG of folder "2"
  // becomes "IMG1.jpg"; under its old name it would seem to belong to that side file.
  EXPECT_THAT(membersOf(target / "all.zip"), ElementsAre("IMG.cr2", "IMG.jpg", "IMG.xmp", "IMG1.jpg"));

  // The next one is no record's former archive.
  deleteCataloged(target / "all.zip");
  CSelectionHelper again(both, nullptr, true, nullptr);
  again.SetExternalWorkingList(ofFirst(last));
  ASSERT_TRUE(mailPacked(again));
  EXPECT_THAT(desktop.nextCall(), testing::HasSubstr("all1.zip"));
  // "all.zip" is gone from the folder, but a record still waits for it. The new archive therefore
  // has to take the next name.
  EXPECT_THAT(namesIn(target), ElementsAre("all1.zip"));
}

TEST_F(OperationsWithAUser, ProposesTheActionThatWasMailedWithLast) {
  enum Item : int32_t { kAction = 5, kActionMenu = 6 };
  add(first, "a");
  // "A" comes first both by its name and by its creation. A dialog that simply offered the first
  // action would fail at the end.
  definePacking(u"A");
  definePacking(u"Small pictures");
  bool originals = false;
  CXString action;
  const auto ask = [&](const std::function<void(CUI_Dialog&)>& steps) {
    const WhenDialogShows choosing([&](CUI_Dialog& dialog) {
      steps(dialog);
      dialog.EndDialog(kDialogOK);
    });
    require(SUCCEEDED(records()->findAllRecords()) && SUCCEEDED(selection()->selectAll(true)));
    EXPECT_EQ(CUseAssetActionDialog::DoUseAssetActionDialog({}, session, records(), &originals, &action), kDialogOK);
  };
  ask([](CUI_Dialog& dialog) {
    dialog.SetRadioValue(kAction, 1);
    dialog.GetItemPane<ZT_ComboPopupMenu>(kActionMenu)->SetText_Unicode(u"Small pictures");
  });
  // Nothing is chosen this time, so what OK returns is the dialog's own proposal.
  ask([](CUI_Dialog&) {});
  EXPECT_FALSE(originals);
  EXPECT_EQ(action, u"Small pictures");
}

TEST_F(OperationsWithAUser, ACancelledPasswordLeavesNoArchiveOfTheOtherFilesOnly) {
  add(first, "a");
  const std::string archive = files / "locked.zip";
  files.write("secret.txt", "data");
  ASSERT_EQ(std::system(("zip -qj -P word '" + archive + "' '" + files / "secret.txt" + "'").c_str()), 0);
  // The record is prepared without a user, since no one answers dialogs until `answering` is
  // called below.
  setHasUI(false);
  AssetPtr member;
  GUID type;
  ASSERT_OK(cataloging::parserOf(env, file(archive))->Next(member.out(), &type));
  first.add("secret.txt", [&](IAssetTag* tag) {
    CInterfacePtr<IAsset> asset;
    require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())) && SUCCEEDED(asset->SetFromAssetAccess(member)) &&
            SUCCEEDED(tag->setAsset(asset)));
  });
  setHasUI(true);

  definePacking();
  // "a" could be packed without the password, but an archive with it alone would look complete.
  // Cancelling has to make the action fail and leave nothing in the folder.
  answering({kDialogCancel}, [&] { EXPECT_FALSE(onAll().AssetActionForSelectedAssets("Pack")); });
  EXPECT_THAT(namesIn(target), ElementsAre());
}

// Return presses the default button, so that button must not be the one that discards the copy.
TEST_F(OperationsWithAUser, TheReturnKeyAloneLosesNoWorkingCopy) {
  addVersionFields();
  add(first, "plan.ver", "draft");
  target.write("copies/other", "");
  ASSERT_TRUE(onAll(file(target / "copies")).CheckOutSelectedAssets());
  const WhenDialogShows hastyUser([](CUI_Dialog&) { pressKey("Return"); });
  EXPECT_FALSE(onAll().UndoCheckOutSelectedAssets());
  EXPECT_TRUE(exists(target / "copies/plan.ver"));
}

TEST_F(OperationsWithAUser, NothingIsDeletedBeforeTheLastQuestionIsAnswered) {
  // The values belong to different dialogs: 1 cancels the second question but means yes in the
  // third.
  enum Button : int32_t { kCancel = 1, kConfirm = 2, kWithAssets = 4, kYes = 1, kKeep = 3 };
  const int32_t part = add(first, "part");
  const int32_t whole = add(first, "whole");
  const int32_t foreign = add(first, "foreign");
  const auto container = stored(first, whole).as<IAssetTag>();
  records_testing::linksTo({part, foreign})(container);
  ASSERT_OK(container->saveRecord());
  const auto inner = stored(first, part).as<IAssetTag>();
  // Of the two linked records just "part" names "whole" as its master. This decides what goes
  // along with the container: "part" does, "foreign" stays.
  CAssetXRefField masters;
  masters.appendAssetXRefThisCatalog("whole", whole, kContainmentRelation);
  ASSERT_TRUE(masters.saveToAssetTagField(inner, uid::kRelatedMasterAssets));
  ASSERT_OK(inner->saveRecord());
  const std::vector chosen{whole};
  const auto deleteWhole = [&] {
    CSelectionHelper(session, env, first.catalog, first.collection->peekIAssetTagCollection(), nullptr, &chosen,
                     nullptr, false)
        .DeleteSelectedAssetTags(true);
  };
  // The first run stops at the second question, the next one declines the third. After both, all
  // three records and the file must still be there; the last run confirms everything, and of three
  // records only "foreign" remains.
  answering({kWithAssets, kCancel}, deleteWhole);
  answering({kWithAssets, kConfirm, kKeep}, deleteWhole);
  EXPECT_TRUE(total() == 3 && exists(files / "whole"));
  answering({kWithAssets, kConfirm, kYes}, deleteWhole);
  EXPECT_TRUE(total() == 1 && !exists(files / "whole"));
  EXPECT_EQ(pathOf(first, foreign), files / "foreign");
}

}  // namespace
