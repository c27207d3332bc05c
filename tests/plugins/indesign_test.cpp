// InDesign documents with the notes that InDesign leaves beside them, on the real host.
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/assets/multi_page_asset.h"
#include "interfaces/catalog/referenced_assets.h"
#include "model/fields/plug_in_fields.h"
#include "plugins/sdk/references/referenced_assets.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/silent_asset.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

// The mark fills the first four bytes and "DOCUMENT" follows at offset 16 (4 + 12). The 200 zeros
// behind it bring the length to 224 bytes, since the reader refuses the same head cut off at 128.
std::string document() {
  std::string bytes("\x06\x06\xED\xF5", 4);
  return bytes + std::string(12, '\0') + "DOCUMENT" + std::string(200, '\0');
}

/// As InDesign writes it for a document that no catalog has yet.
std::string tagFile(const Pack& notes) {
  Pack tags = Pack::record();
  tags.putPack("CMet"_fcc, Pack::list());
  tags.putPack("Indd"_fcc, notes);
  const auto stream = newMemoryStream();
  // An EXPECT, as an ASSERT returns nothing and would not compile in a function that has a result.
  EXPECT_TRUE(WritePackToStream(stream, tags));
  const auto bytes = streams::readAll(stream);
  return {bytes->begin(), bytes->end()};
}

Pack texts(std::initializer_list<std::u16string_view> lines) {
  Pack list = Pack::list();
  for (const auto line : lines) list.appendString(line);
  return list;
}

/// Three pages, which are red, green and blue.
Pack threePages() {
  Pack pages = Pack::list();
  // "lime" is full green (0, 255, 0), so the strongest channel of a page has the same index as the
  // page: red 0, green 1, blue 2.
  for (const std::string color : {"red", "lime", "blue"}) {
    Pack page = Pack::record();
    page.putBytes("JPGP"_fcc, makePicture("-size 40x60 xc:" + color, "jpg"));
    // In points: 612 / 72 makes the width of 8.5 inches that the record has to show.
    page.putLong("Wid "_fcc, 612);
    page.putLong("Hei "_fcc, 792);
    pages.appendPack(page);
  }
  return pages;
}

class InDesignDocuments : public CatalogingTest {
 protected:
  // Makes a new reader at each call, so options have to be filled in before they are passed, and
  // nothing carries over from one call to the next.
  CInterfacePtr<IPlugInModule> reader(const CInterfacePtr<IOptions>& options = makeObject<MemoryOptions>()) const {
    const auto module = createInstance<IPlugInModule>(CLSID_InddReader);
    module->Initialize(env_->assetStoreMgr, options);
    return module;
  }
};

// Takes the long way through the host: run() catalogs the folder, and the record then has to hold
// what the notes beside the document say, since the document itself is zeros but for its head.
TEST_F(InDesignDocuments, ShowWhatTheirTagFilesSay) {
  Pack notes = Pack::record();
  notes.putPack("FONT"_fcc, texts({u"Garamond", u"", u"Futura"}));
  notes.putPack("PagL"_fcc, threePages());
  // Unlike the number of pages, so that the two cannot be mistaken for each other when the page
  // count of 3 is checked.
  notes.putLong("NLay"_fcc, 4);
  notes.putLong("MajV"_fcc, 2);
  notes.putLong("MinV"_fcc, 1);
  // Longer than a record takes: 16000 of these 20000 characters arrive.
  notes.putString("DTxt"_fcc, std::u16string(20000, u'x'));
  files_.write("Report.indd", document());
  files_.write("Report.indd.tag", tagFile(notes));
  addPlugInFields(catalog());
  const auto reports = run("");
  ASSERT_EQ(reports.size(), 1u) << "the tag file is no document of its own";
  const auto tag = record(reports[0].recordID);
  EXPECT_EQ(text(tag, kFileFormat), u"InDesign Document");
  // The empty name between the two is dropped and leaves no empty line.
  EXPECT_EQ(text(tag, kFonts), u"Garamond\rFutura");
  EXPECT_EQ(text(tag, kSoftware), u"Adobe InDesign 2.1");
  EXPECT_EQ(text(tag, kDocumentText).length(), 16000u);
  const auto values = tag.as<IAssetInformation>();
  int32_t pages = 0;
  EXPECT_OK(values->getLong(kPageCount, &pages));
  EXPECT_EQ(pages, 3);
  double width = 0;
  EXPECT_OK(values->getDouble(kWidth, &width));
  EXPECT_EQ(width, 8.5);

  CInterfacePtr<IPixmap> preview;
  ASSERT_OK(env_->filterMgr->GetAssetObject(access("Report.indd"), IPixmap::kIID, 0, 0, preview.outVoid(), nullptr));
  const auto pager = preview.as<IMultiPage>();
  ASSERT_TRUE(pager);
  uint32_t count = 0;
  EXPECT_OK(pager->GetPageCount(&count));
  EXPECT_EQ(count, 3u);
  // Out of order, so that going back is tried as well as going on. The preview and the pager are
  // one object, which is why the pixels change with SetPage.
  for (const uint32_t page : {0u, 2u, 1u}) {
    EXPECT_OK(pager->SetPage(page));
    const auto color = ReadPixels(preview).at(20, 30);
    // Compares the index of the strongest channel and not exact colours, because JPEG does not
    // keep those.
    EXPECT_EQ(std::ranges::max_element(color) - color.begin(), page);
  }
  EXPECT_EQ(pager->SetPage(5), E_FAIL);
  EXPECT_EQ(ReadPixels(preview).width, 40u) << "the page stays";
}

// Calls the filter directly on four heads, of which the first two are good. No tag file lies
// beside them, so the head alone decides.
TEST_F(InDesignDocuments, AreRecognisedByTheirHeadsAlone) {
  const auto filter = reader().as<IFilter>();
  std::string early(200, '\0');
  // The older head spreads its letters over fixed offsets and has "DOCUMENT" at 92 instead of 16.
  constexpr std::pair<size_t, char> kMarks[] = {{4, 'V'},  {16, 'A'}, {20, 'L'}, {24, 'I'},
                                                {32, 'D'}, {40, 'A'}, {48, 'T'}, {56, '1'}};
  for (const auto& [offset, mark] : kMarks) early[offset] = mark;
  early.replace(92, 8, "DOCUMENT");
  // The third has both marks but is too short. The fourth starts with the newer mark, but its
  // "DOCUMENT" lies at 96 (92 + 4), where neither kind of head has it.
  const std::string cases[] = {document(), early, document().substr(0, 128), "\x06\x06\xED\xF5" + early};
  for (size_t i = 0; i < std::size(cases); ++i) {
    files_.write("a.indd", cases[i]);
    const auto noted = makeObject<NotingRecord>();
    EXPECT_EQ(filter->GetAssetInformation(access("a.indd"), 0, noted), i < 2 ? S_OK : E_FAIL) << i;
    EXPECT_EQ(filter->GetAssetInformation(access("a.indd"), 1, noted), E_FAIL) << "a file is no page";
    EXPECT_EQ(noted->texts.size(), i < 2 ? 1u : 0u) << "without a tag file, only the format is known";
  }
}

/// As a record of a served catalog, which takes references.
class ReferringRecord final : public ComDerived<NotingRecord, IReferencedAssets> {
 public:
  std::vector<CXString> files;
  int32_t links = 0;

  HRESULT AddAssets(IAssetAccessCollection* assets) override {
    int32_t count = 0;
    assets->GetCount(&count);
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetAccess> asset;
      EXPECT_OK(assets->GetItem(index, asset.out()));
      // The name goes straight into the new last element, so the order of the files is that in
      // which the reader offers them.
      asset->GetName(&files.emplace_back());
    }
    CInterfacePtr<IAssetAccess> none;
    // One past the end has to be refused, which also holds for an empty collection.
    EXPECT_EQ(assets->GetItem(count, none.out()), E_INVALIDARG);
    return S_OK;
  }
  HRESULT AddFromMetadata(IPack* assets) override {
    links = packs::count(assets);
    return S_OK;
  }
  // The reader has to hand over its files together through AddAssets; these two ways of adding
  // single ones fail.
  HRESULT AddAsset(IAssetAccess*) override { return E_FAIL; }
  HRESULT AddReference(const CXString&, std::span<const uint8_t>, int32_t) override { return E_FAIL; }
};

TEST_F(InDesignDocuments, TellTheRecordWhichFilesTheyPlace) {
  files_.write("a.indd", document());
  // The backslash belongs to the name of one file, which works where only the slash separates
  // folders.
  for (const char* name : {"docs/a.indd", "docs/Harbour.tif", "docs/boat.eps", "docs/b\\c.jpg", "elsewhere/sea.jpg"}) {
    files_.write(name, document());
  }
  const CXString elsewhere = files_ / "elsewhere/sea.jpg";
  Pack notes = Pack::record();
  notes.putPack("RLNK"_fcc, texts({u"one", u"two"}));
  // The first four paths are looked for by name beside the document: "harbour.TIF" finds
  // Harbour.tif whatever the case, and three spellings lead to one boat.eps. A path with slashes
  // keeps its backslash in the name. "/gone/sea.jpg" has nothing beside the document and is
  // dropped, while the last path exists as it stands.
  notes.putPack("PLNK"_fcc, texts({u"Macintosh HD:Jobs:harbour.TIF", u"C:\\Jobs\\boat.eps", u"boat.eps", u"C:boat.eps",
                                   u"/gone/b\\c.jpg", u"/gone/sea.jpg", elsewhere}));
  files_.write("docs/a.indd.tag", tagFile(notes));
  const auto referring = makeObject<ReferringRecord>();
  EXPECT_OK(reader().as<IFilter>()->GetAssetInformation(access("docs/a.indd"), 0, referring));
  EXPECT_EQ(referring->links, 2);
  // The last path comes first, and a file that several paths lead to comes once.
  EXPECT_EQ(referring->files, (std::vector<CXString>{u"sea.jpg", u"b\\c.jpg", u"boat.eps", u"Harbour.tif"}));
}

/// A page that a store offers from inside a document.
class Page final : public ComDerived<SilentAsset, IAssetAccessInAsset, IMultiPageAssetAccess> {
 public:
  explicit Page(CInterfacePtr<IAssetAccess> document) : document_(std::move(document)) {}

  std::vector<int32_t> askedKinds;

  HRESULT GetContainerAsset(IAssetAccess** container) override {
    // Hands out a temporary copy of the pointer, so that the page keeps its own for the next call.
    return CInterfacePtr<IAssetAccess>(document_).handOut(container);
  }
  HRESULT GetPageIndex(int32_t* index) override { return put(index, 0); }
  HRESULT GetText(CXString* text) override { return put(text, u"Low tide"); }
  HRESULT GetPageInfo(double* width, double* height, double* horizontal, double* vertical, int32_t* mode) override {
    put(width, 8.5), put(height, 11), put(horizontal, 300), put(vertical, 300);
    return put(mode, color_mode::kGrayscale);
  }
  // Notes the kind and fails, which makes the reader go on to the next kind and so reveals its
  // whole order.
  HRESULT GetPreview(int32_t kind, int32_t, IPixmap**) override {
    askedKinds.push_back(kind);
    return E_FAIL;
  }
  HRESULT GetReferencedFiles(CXString*) override { return E_FAIL; }
  HRESULT GetFonts(CXString* names) override { return put(names, u"Futura"); }

  HRESULT GetName(CXString* name) override { return put(name, u"Page 1"); }

 private:
  static HRESULT put(auto* target, const auto& value) {
    *target = value;
    return S_OK;
  }

  const CInterfacePtr<IAssetAccess> document_;
};

// The page answers for itself, and the reader has to take its text, fonts, resolution and color
// mode from there, although the document has no tag file.
TEST_F(InDesignDocuments, HavePagesThatSpeakForThemselves) {
  files_.write("a.indd", document());
  const auto options = makeObject<MemoryOptions>();
  // The wanted kind of preview. With 2 the reader asks for 2, 0 and 1.
  options->setOptionIntegerValue("C50D5C31-68B5-11D2-8F2A-0000C0E166DC"_guid, 2);
  const auto page = makeObject<Page>(access("a.indd"));
  const auto noted = makeObject<NotingRecord>();
  // The same 1 that fails for a file is right for a page.
  ASSERT_OK(reader(options).as<IFilter>()->GetAssetInformation(page, 1, noted));
  EXPECT_EQ(noted->texts[kFileFormat], u"InDesign Page");
  EXPECT_EQ(noted->texts[kDocumentText], u"Low tide");
  EXPECT_EQ(noted->texts[kFonts], u"Futura");
  EXPECT_EQ(noted->numbers[kHorizontalResolution], 300);
  EXPECT_EQ(noted->numbers[kColorMode], color_mode::kGrayscale);
  EXPECT_EQ(page->askedKinds, (std::vector{2, 0, 1})) << "the wanted kind first, and then the others";
}

}  // namespace
