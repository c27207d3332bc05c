// From a file on disk to a filled record, through both managers and the built plug-ins.
#include <gmock/gmock.h>
#include <sys/inotify.h>
#include <unistd.h>

#include "access/assets/asset/multi_type_asset.h"
#include "access/assets/common/asset_error.h"
#include "base/error/error_state.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/dom/dom.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "tests/support/asset_managers.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/tagged_record.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

int countOpenings(const std::string& path, const std::function<void()>& work) {
  const int watch = inotify_init1(IN_NONBLOCK);
  // Reads and closes are watched too, since equal events in a row are merged.
  inotify_add_watch(watch, path.c_str(), IN_OPEN | IN_ACCESS | IN_CLOSE);
  work();
  int openings = 0;
  for (inotify_event event{}; read(watch, &event, sizeof event) > 0;) openings += (event.mask & IN_OPEN) != 0;
  close(watch);
  return openings;
}

class LocalAssets : public testing::Test {
 protected:
  /// With a title in XMP.
  std::string writeJpeg() {
    const auto picture = makePicture(quadrantArguments(64, 48), "jpg");
    const std::string xmp = std::string("http://ns.adobe.com/xap/1.0/") + '\0' +
                            "<x:xmpmeta xmlns:x='adobe:ns:meta/'>"
                            "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
                            "<rdf:Description xmlns:dc='http://purl.org/dc/elements/1.1/'><dc:title><rdf:Alt>"
                            "<rdf:li xml:lang='x-default'>Harbour</rdf:li></rdf:Alt></dc:title>"
                            "</rdf:Description></rdf:RDF></x:xmpmeta>";
    const size_t length = xmp.size() + 2;
    std::string jpeg(picture.begin(), picture.end());
    jpeg.insert(2, std::string("\xFF\xE1") + static_cast<char>(length >> 8) + static_cast<char>(length) + xmp);
    return folder.write("photo.jpg", jpeg);
  }

  CInterfacePtr<IFormatEntry> entry(int32_t index) {
    CInterfacePtr<IFormatEntry> found;
    managers.filters->GetFormatEntry(index, found.out());
    return found;
  }

  const TempFolder folder;
  AssetManagers managers;
  const CInterfacePtr<TaggedRecord> record = makeObject<TaggedRecord>();
};

TEST_F(LocalAssets, AJpegFillsOneRecordFromTheStoreAndTheFiltersInTableOrder) {
  const std::string path = writeJpeg();
  const auto file = managers.file(path);
  const int openings = countOpenings(path, [&] {
    EXPECT_OK(managers.stores->GetAssetInformation(file, record));
    EXPECT_OK(managers.filters->GetAssetInformation(file, record));
  });
  RecordProperty("openings", openings);
  EXPECT_THAT(openings, testing::AllOf(testing::Ge(1), testing::Le(3)));

  EXPECT_EQ(record->texts[kAssetName].toUtf8(), "photo.jpg");
  EXPECT_EQ(record->writers[kAssetName], CLSID_WindowsFileStore);
  EXPECT_EQ(record->texts[kTitle].toUtf8(), "Harbour");
  EXPECT_EQ(record->writers[kTitle], CLSID_XmpPacketReader);
  EXPECT_NEAR(record->numbers[kWidth] * record->numbers[kHorizontalResolution], 64, 0.01);
  EXPECT_NEAR(record->numbers[kHeight] * record->numbers[kVerticalResolution], 48, 0.01);
  EXPECT_EQ(record->writers[kThumbnail], CLSID_QtMovieReader);
  EXPECT_LT(std::ranges::find(record->turns, CLSID_XmpPacketReader),
            std::ranges::find(record->turns, CLSID_QtMovieReader));
  EXPECT_EQ(record->turns.back(), CLSID_AnyFileReader);
  EXPECT_TRUE(record->source.isNull());

  CInterfacePtr<IPixmap> preview;
  EXPECT_OK(managers.filters->GetAssetObject(file, IPixmap::kIID, 0, 0, preview.outVoid(), nullptr));
  EXPECT_OK(managers.filters->WriteAssetInformation(record, file));
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(LocalAssets, ModulesSeeHowAFileBeginsAlsoAfterItHasChanged) {
  const auto shown = makeObject<CMultiTypeAsset>(managers.file(folder.write("Notes.TXT", "old")), nullptr, nullptr);
  const auto start = [&] { return std::string(shown->PeekHead().begin(), shown->PeekHead().end()); };
  EXPECT_EQ(start(), "old");
  CInterfacePtr<IDataStream> stream;
  ASSERT_OK(shown->OpenDataStream(StreamMode::kWrite, stream.out()));
  ASSERT_OK(stream->write("new and longer", 14));
  stream.release();
  EXPECT_EQ(start(), "new and longer");
  EXPECT_TRUE(shown->PeekExtension() == u"txt");
  EXPECT_EQ(shown->PeekPath(), folder / "Notes.TXT");
}

TEST_F(LocalAssets, AnUnknownFormatIsReadOnlyWhenTheSetAllowsIt) {
  const auto file = managers.file(folder.write("odd.zzz", std::string("\1\2\0\3\4\0\0\xFF", 8)));
  managers.settings->handlingSettings[HandlingSetting::kCatalogUnknownFormats] = 0;
  EXPECT_FAILS(managers.filters->GetAssetInformation(file, record), AssetError::kNoFilterSucceeded);
  managers.settings->handlingSettings[HandlingSetting::kCatalogUnknownFormats] = 1;
  EXPECT_FAILS(managers.filters.as<IFilterMgr3>()->GetAssetInformationNoGeneric(file, record),
               AssetError::kNoFilterSucceeded);
  EXPECT_OK(managers.filters->GetAssetInformation(file, record));
}

TEST_F(LocalAssets, OnlyACancelEndsTheWalk) {
  const auto file = managers.file(writeJpeg());
  record->onUse = [&] {
    if (record->source == CLSID_XmpPacketReader) throw std::runtime_error("a faulty filter");
  };
  EXPECT_OK(managers.filters->GetAssetInformation(file, record));
  EXPECT_NEAR(record->numbers[kWidth] * record->numbers[kHorizontalResolution], 64, 0.01);

  record->onUse = [] { reportError(Error::kUserCancel); };
  EXPECT_EQ(managers.filters->GetAssetInformation(file, record), E_ABORT);
  EXPECT_NE(record->turns.back(), CLSID_AnyFileReader);
  uerIgnoreError();
}

TEST_F(LocalAssets, AFailedWriteIsNotHiddenByTheFiltersBehindIt) {
  EXPECT_OK(managers.filters->WriteAssetInformation(record, managers.file(folder.write("a.txt", "nothing to write"))));
  record->onUse = [] { throw std::runtime_error("a faulty filter"); };
  const std::string datasets("\x1C\2\0\0\2\0\4\x1C\2\5\0\1T", 13);
  EXPECT_FAILS(managers.filters->WriteAssetInformation(record, managers.file(folder.write("a.iptc", datasets))),
               AssetError::kNoFilterSucceeded);
}

TEST_F(LocalAssets, TheStoredListKeepsItsChoicesAndItsMissingFilters) {
  CXString name;
  CLSID module;
  ASSERT_OK(entry(0)->GetFormatName(0, &name));
  ASSERT_OK(entry(0)->GetModuleClassID(&module));
  int32_t installed = 0;
  managers.filters->GetFormatCount(&installed);
  const auto stored = managers.settings->formats = newListPack();
  stored->listAppendPack(packs::record("FFFN"_fcc, CXString("Gone")));
  stored->listAppendPack(packs::record("FFFN"_fcc, name, "UID "_fcc, CXString(module.toString()), "FAct"_fcc, 0));

  for (const int32_t addNew : {1, 0}) {
    managers.settings->handlingSettings[HandlingSetting::kAddNewFormatsAutomatically] = addNew;
    managers.filters.as<IModulesReload>()->ReloadModules();
    int32_t count = 0;
    managers.filters->GetFormatCount(&count);
    EXPECT_EQ(count, addNew ? installed + 1 : 2);
  }
  // Also when the first thing asked of a manager is a merge.
  managers.filters->Shutdown();
  managers.filters.as<IFilterMgr2>()->Initialize2(managers.stores, managers.settings->wrapper());
  managers.settings->handlingSettings[HandlingSetting::kAddNewFormatsAutomatically] = 1;
  ASSERT_OK(managers.filters->UpdateFormatTable());
  const auto hasFilter = [&](int32_t index) {
    bool present = false;
    entry(index).as<IFormatEntry2>()->HasFilter(&present);
    return present;
  };
  // New formats of preferred filters come before the stored ones.
  int32_t first = 0;
  while (first < installed && hasFilter(first)) ++first;
  for (const int32_t index : {first, first + 1}) {
    bool active = true;
    entry(index)->IsActive(&active);
    EXPECT_FALSE(active);
    EXPECT_EQ(hasFilter(index), index != first);
  }
  EXPECT_FAILS(managers.filters->MoveFormatEntry(0, installed + 1), AccessError::kBadArgument);
  EXPECT_TRUE(entry(1));
}

TEST_F(LocalAssets, DataInMemoryBecomeOneTemporaryFileForAsLongAsTheFiltersNeedIt) {
  const auto data = newMemoryStream(std::vector<uint8_t>{'a', 'b', 'c'});
  CInterfacePtr<IAssetAccess> inMemory;
  ASSERT_OK(managers.stores->CreateStreamAssetAccess({.name = u"note.txt", .data = data}, inMemory.out()));
  auto wrapped = makeObject<CMultiTypeAsset>(inMemory, inMemory, managers.stores);
  CXString paths[2];
  for (CXString& path : paths) {
    CInterfacePtr<IAssetAccess> file;
    ASSERT_OK(wrapped->GetFileAccess(file.out(), &path));
  }
  EXPECT_EQ(paths[0], paths[1]);
  EXPECT_EQ(readTestFile(paths[0].toUtf8()), "abc");
  wrapped.release();
  EXPECT_NE(access(paths[0].toUtf8().c_str(), F_OK), 0);
}

CInterfacePtr<IAsset> load(const AssetManagers& managers, const std::vector<uint8_t>& reference) {
  CInterfacePtr<IAsset> asset;
  managers.stores->NewAsset(asset.out());
  return SUCCEEDED(asset->LoadFromStream(newMemoryStream(reference))) ? asset : nullptr;
}

TEST_F(LocalAssets, AnAssetSavedUnderAContainerIsItsNextLevel) {
  const auto outer = load(managers, managers.referenceTo(folder.write("outer", "")));
  const auto inner = load(managers, managers.referenceTo(folder.write("inner", "")));
  const auto stream = newMemoryStream();
  ASSERT_OK(inner.as<IAsset4>()->SaveToStreamUnder(outer, stream));
  CInterfacePtr<IAssetRef> innermost;
  CXString path;
  ASSERT_OK(load(managers, streams::readAll(stream).value())->GetRef(1, 0, innermost.out()));
  innermost.as<IWinFileAssetRef>()->GetPath(&path);
  EXPECT_EQ(path.toUtf8(), folder / "inner");
}

TEST_F(LocalAssets, AReferenceSurvivesItsXMLFormAndCanBeReplacedThroughIt) {
  const auto first = managers.referenceTo(folder.write("first", ""));
  const auto second = managers.referenceTo(folder.write("second", ""));
  const auto asset = load(managers, second);
  const auto saved = [&] {
    const auto stream = newMemoryStream();
    asset->SaveToStream(stream);
    return streams::readAll(stream).value();
  };
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMNode> node;
  ASSERT_OK(createInstance<IDOMImplementation>(CLSID_DOMImplementation)->createDocument(nullptr, document.out()));
  ASSERT_OK(load(managers, first).as<IAsset2>()->ToXMLNode(document, node.out()));
  ASSERT_OK(asset.as<IAsset2>()->FromXMLNode(node));
  EXPECT_EQ(saved(), first);
  ASSERT_OK(load(managers, second).as<IAsset2>()->RefToXMLNode(0, 0, document, node.out()));
  ASSERT_OK(asset.as<IAsset2>()->ReplaceRefFromXMLNode(0, 1, node));
  EXPECT_EQ(saved(), first);
  ASSERT_OK(asset.as<IAsset2>()->ReplaceRefFromXMLNode(0, 0, node));
  EXPECT_EQ(saved(), second);
}

const ProcessStep kResolve("resolve", [](const StepArguments& arguments) {
  const AssetManagers managers;
  const std::string saved = readTestFile(arguments[0]);
  CInterfacePtr<IAssetAccess> access;
  CInterfacePtr<IDataStream> data;
  ASSERT_OK(load(managers, {saved.begin(), saved.end()})->GetAssetAccess(0, access.out()));
  ASSERT_OK(access->OpenDataStream(StreamMode::kRead, data.out()));
  EXPECT_THAT(streams::readAll(data).value(), testing::ElementsAreArray(arguments[1]));
});

TEST_F(LocalAssets, ASavedReferenceResolvesInANewProcess) {
  auto reference = managers.referenceTo(folder.write("a.txt", "the bytes"));
  EXPECT_TRUE(kResolve.run({folder.write("saved", std::string(reference.begin(), reference.end())), "the bytes"}));

  managers.settings->listedModules.storages = {{CLSID_WindowsFileStore, false}};
  managers.stores.as<IModulesReload>()->ReloadModules();
  CInterfacePtr<IAssetAccess> access;
  EXPECT_FAILS(load(managers, reference)->GetAssetAccess(0, access.out()), AssetError::kStoreSwitchedOff);
  reference.resize(reference.size() / 2);
  EXPECT_FALSE(load(managers, reference));
  uerIgnoreError();
}

}  // namespace
