/*
 * Runs the filter on assets built in memory and checks the fields it stores. One group of tests
 * feeds it plain files, with a document's first bytes, a resource fork or a job ticket; the other
 * uses ServedAsset, which plays a store that offers a document or one of its pages. Each call of
 * read loads the filter with fresh options, so settings do not carry over from one case to the
 * next.
 */
#include "base/values/pack_access.h"
#include "interfaces/assets/multi_page_asset.h"
#include "interfaces/assets/quark_asset.h"
#include "plugins/filters/quark/quark_options.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/silent_asset.h"

namespace {

using namespace record_field_uid;
using namespace std::string_literals;

// The s suffix keeps the leading zero bytes, at which a plain C string would end.
const std::string kDocument = "\0\0MMXPR3 and what follows"s;

CInterfacePtr<NotingRecord> read(IAssetAccess* asset, const tQXPSettings& settings = {}) {
  const auto options = makeObject<MemoryOptions>();
  // The settings have to be saved before the filter is loaded with these options.
  kQXPSettings.save(options, settings);
  return readWith(loadFilter(CLSID_QuarkDocReader, options), asset);
}

/// A resource fork with the page's width and height as texts.
std::vector<uint8_t> pageSizeFork(const std::string& width, const std::string& height) {
  // The data and the map are written side by side, because each map entry needs the offset its
  // text has in the data.
  ByteWriter data(ByteOrder::kBig);
  ByteWriter map(ByteOrder::kBig);
  // 24 zeros and two offsets make 28, where the type list starts. The fork stores counts less one:
  // 0 for one type, 1 for two resources. Their entries begin 10 bytes into the list and take 12
  // bytes each, so the map ends at 38 + 24 = 62, the offset given for names.
  map.zeros(24).u16(28).u16(62).u16(0).u32("STR "_fcc).u16(1).u16(10);
  int16_t id = 10000;
  for (const std::string& text : {width, height}) {
    // The -1 stands for a resource without a name.
    map.i16(id++).i16(-1).u32(static_cast<uint32_t>(data.size())).u32(0);
    // Each text has two lengths before it: four bytes for the resource, then one for the Pascal
    // string. For 4 characters these are 5 and 4, and the next resource starts at 9.
    data.u32(static_cast<uint32_t>(text.size() + 1)).u8(static_cast<uint8_t>(text.size())).text(text);
  }
  const auto size = static_cast<uint32_t>(data.size());
  ByteWriter fork(ByteOrder::kBig);
  // The header takes 16 bytes, so the data starts there and the map right behind it.
  fork.u32(16).u32(16 + size).u32(size).u32(static_cast<uint32_t>(map.size()));
  return fork.bytes(data.view()).bytes(map.view()).take();
}

TEST(QuarkFilter, TakesThePageSizeInAnyUnit) {
  const auto sizeOf = [](const std::string& width, const std::string& height) {
    const auto record = read(memoryAsset(u"a.qxd", bytesOf(kDocument), pageSizeFork(width, height)));
    return std::pair(record->numbers[kWidth], record->numbers[kHeight]);
  };
  EXPECT_EQ(sizeOf("8.5\"", "254 mm"), std::pair(8.5, 10.0));
  EXPECT_EQ(sizeOf("2.54 cm", "11\""), std::pair(1.0, 11.0));
  // A decimal comma spoils the width, and the valid height of 11 inches is dropped with it. Fields
  // not stored read as 0.
  EXPECT_EQ(sizeOf("8,5\"", "11\""), std::pair(0.0, 0.0));
  EXPECT_EQ(sizeOf("cm", "11\""), std::pair(0.0, 0.0));
}

TEST(QuarkFilter, ReadsTheResourceForkOfADocument) {
  const auto fork = makeResourceFork({{"STR#"_fcc, "\0\1\3red"s}, {"TEXT"_fcc, "some text"}});
  const auto record = read(memoryAsset(u"a.qxd", bytesOf(kDocument), fork), {.limitText = true, .maxTextLength = 4});
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kFileFormat], u"QuarkXPress Document");
  EXPECT_EQ(record->texts[kDocumentText], u"some");
  // The first of these is the document's opening 8 bytes and nothing more, which is too little;
  // the second differs from it in one letter.
  for (const std::string& other : {kDocument.substr(0, 8), "\0\0MIXPR3 and"s, "\xFF\xD8\xFF and the rest"s}) {
    EXPECT_FALSE(read(memoryAsset(u"a.qxd", bytesOf(other))));
  }
}

TEST(QuarkFilter, ReadsJobTickets) {
  // The comment holds a tag to show that the search for the root skips it whole, and the root is
  // in small letters to show that case does not matter.
  const std::string ticket =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!-- <a> -->\n<jdf Version='1' Type='x'>"
      "<JobTicketTemplate Name='A'/><X Name='no'/><JobTicketTemplate Name='B\xC3\xA4'/></jdf>";
  const auto record = read(memoryAsset(u"a.xml", bytesOf(ticket)));
  ASSERT_TRUE(record);
  // Only the names of JobTicketTemplate elements are taken, so "no" is missing.
  EXPECT_EQ(record->texts["D3710EDC-CB49-423F-825E-43E866CB758F"_guid], u"A\rBä");
  EXPECT_EQ(record->texts[kDocumentText], CXString(ticket));
  // A ticket without a Type is refused although its root fits.
  EXPECT_FALSE(read(memoryAsset(u"a.xml", bytesOf("<JDF Version='1'/>"s))));
  EXPECT_FALSE(read(memoryAsset(u"a.xml", bytesOf("<html Version='1' Type='x'/>"s))));
}

/// A document that a store offers, or one page of it.
class ServedAsset final : public ComDerived<SilentAsset, IQuarkDDSAssetAccess, IMultiPageAssetAccess> {
 public:
  ServedAsset(IPack* contents, int32_t page) : contents_(contents), page_(page) {}

  HRESULT GetDocumentRecord(IPack** record) override { return contents_.handOut(record); }
  // Layouts count from 1, so this picks the second entry of the list.
  HRESULT GetLayoutNumber(int32_t* layout) override { return put(layout, 2); }
  HRESULT GetPageIndex(int32_t* index) override { return put(index, page_); }
  HRESULT GetText(CXString* text) override { return put(text, u"the text"); }
  // The calls that fail show that a record is still made without page data, previews, fonts or
  // placed files.
  HRESULT GetPageInfo(double*, double*, double*, double*, int32_t*) override { return E_FAIL; }
  HRESULT GetPreview(int32_t, int32_t, IPixmap**) override { return E_FAIL; }
  HRESULT GetReferencedFiles(CXString*) override { return E_FAIL; }
  HRESULT GetFonts(CXString*) override { return E_FAIL; }

  HRESULT GetName(CXString* name) override { return put(name, u"served"); }
  HRESULT GetExtension(CXString* extension) override { return put(extension, u"qxd"); }

 private:
  static HRESULT put(auto* target, const auto& value) {
    *target = value;
    return S_OK;
  }

  const CInterfacePtr<IPack> contents_;
  const int32_t page_;
};

CInterfacePtr<IPack> texts(std::initializer_list<std::u16string> lines) {
  auto list = newListPack();
  for (const auto& line : lines) {
    // The length is in bytes: "Black" has 5 units and takes 10.
    list->listAppendData("UChr"_fcc, line.data(), static_cast<int32_t>(line.size() * sizeof(char16_t)));
  }
  return list;
}

TEST(QuarkFilter, StoresWhatAServedDocumentSaysOfTheChosenLayout) {
  const auto layout = [](int32_t resolution, const std::u16string& color) {
    const auto size = packs::record("WIDT"_fcc, 600, "HEIG"_fcc, 300, "HRES"_fcc, resolution, "VRES"_fcc, resolution);
    return packs::record("SIZE"_fcc, size.get(), "CLRS"_fcc, texts({color, u"", u"Black"}).get(), "NPag"_fcc, 7);
  };
  const auto layouts = newListPack();
  // A resolution of 0 and another colour make it show if the first layout were used by mistake.
  layouts->listAppendPack(layout(0, u"Red"));
  layouts->listAppendPack(layout(150, u"Blue"));
  const auto contents = packs::record("LAYS"_fcc, layouts.get(), "FONT"_fcc, texts({u"Futura"}).get());

  // Page index -1 asks for the whole document, and 3 is the number of characters to keep.
  const auto record = read(makeObject<ServedAsset>(contents, -1), {.limitText = true, .maxTextLength = 3});
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kFileFormat], u"QuarkXPress Server Document");
  // 600 units at 150 to the inch are 4 inches, and 300 are 2.
  EXPECT_EQ(record->numbers[kWidth], 4);
  EXPECT_EQ(record->numbers[kHeight], 2);
  // The layout's own count has replaced the 1 that the filter stores first.
  EXPECT_EQ(record->numbers[kPageCount], 7);
  // The empty name between the two colours leaves no blank line.
  EXPECT_EQ(record->texts[kColors], u"Blue\r\nBlack");
  EXPECT_EQ(record->texts[kFonts], u"Futura");
  EXPECT_EQ(record->texts[kDocumentText], u"the");
  // The same contents with a page index other than -1 are taken for a page.
  EXPECT_EQ(read(makeObject<ServedAsset>(contents, 3))->texts[kFileFormat], u"QuarkXPress Page");
}

}  // namespace
