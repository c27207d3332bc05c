// On documents that LibreOffice wrote, and on packages that are made up here.
#include <gmock/gmock.h>

#include "base/values/stream_access.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/session/app_env.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/stores/opendocument/class_ids.h"
#include "plugins/stores/opendocument/document/values.h"
#include "plugins/stores/opendocument/text_options.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace record_field_uid;
using namespace document_field_uid;
using testing::ElementsAre;
using AssetPtr = CInterfacePtr<IAssetAccess>;

std::string fixture(const std::string& name) { return readTestFile(OPENDOCUMENT_FIXTURES "/" + name); }

// Gives a marker instead of failing, for a missing asset as well as for one whose data can't be
// read, so that tests can expect either outcome with a plain comparison.
std::string contentOf(IAssetAccess* asset) {
  const auto stream = asset ? filter::openData(asset) : nullptr;
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  return bytes ? std::string(bytes->begin(), bytes->end()) : "(unreadable)";
}

/// As a record of a served catalog, which takes references.
class ReferringRecord final : public ComDerived<NotingRecord, IReferencedAssets, IAssetInformationSrc2> {
 public:
  std::vector<std::string> references;

  // Notes the bare names, so that expectations such as "one.png" hold wherever the temporary
  // folder lies.
  HRESULT AddAssets(IAssetAccessCollection* assets) override {
    int32_t count = 0;
    assets->GetCount(&count);
    for (int32_t index = 0; index < count; ++index) {
      AssetPtr asset;
      CXString name;
      assets->GetItem(index, asset.out());
      asset->GetName(&name);
      references.push_back(name.toUtf8());
    }
    return S_OK;
  }
  HRESULT setSource(const CLSID&, IFieldSupport*) override { return S_OK; }
  HRESULT getSource(CLSID*, IFieldSupport**) override { return E_FAIL; }
  // The other ways to add references fail, and `references` would stay empty if the filter took
  // one of them.
  HRESULT AddAsset(IAssetAccess*) override { return E_FAIL; }
  HRESULT AddFromMetadata(IPack*) override { return E_FAIL; }
  HRESULT AddReference(const CXString&, std::span<const uint8_t>, int32_t) override { return E_FAIL; }
};

/// The parts of a package; those that are not given are sound and say nothing.
struct Package {
  // The order of the members matters: tests give the media type alone as {sheet}, and named
  // initialisers must follow the order of declaration.
  std::string mediaType = "application/vnd.oasis.opendocument.text";
  std::string content = "<document-content><body/></document-content>";
  std::string styles = "<document-styles/>";
  std::string meta = "<document-meta><meta/></document-meta>";
  std::map<std::string, std::string> pictures{};
};

// Gives each test a started model and a folder of its own. `pack` builds a document from its
// parts, `read` sends it through the filter, and `picturesIn` walks its pictures through the
// environment's stores.
class OpenDocument : public testing::Test {
 protected:
  OpenDocument() {
    for (const char* name : {"report.odt", "stock.ods", "tour.odp"}) folder_.write(name, fixture(name));
    OdfTextOptions everything = OdfTextOptions::load(nullptr);
    // Turns the text on without a limit for five groups, so that the tests don't hang on the
    // default options.
    for (size_t group = 0; group < 5; ++group) everything[static_cast<OdfTextGroup>(group)] = {true, false};
    everything.save(options_);
  }

  AssetPtr file(const std::string& name) const { return cataloging::accessFromString(env_, folder_ / name); }

  AssetPtr pack(const std::string& name, const Package& package) const {
    const TempFolder parts;
    const auto write = [&](const std::string& part, const std::string& xml) {
      // An empty string leaves the part out of the package altogether, which is how a test asks
      // for a document without styles or metadata.
      if (!xml.empty()) parts.write(part, "<?xml version=\"1.0\"?>" + xml);
    };
    // The entry for "/" carries the media type of the whole package, from which its kind is told.
    write("META-INF/manifest.xml", "<manifest><file-entry full-path='/' media-type='" + package.mediaType +
                                       "'/><file-entry full-path='content.xml' media-type='text/xml'/>"
                                       "</manifest>");
    write("content.xml", package.content);
    write("styles.xml", package.styles);
    write("meta.xml", package.meta);
    for (const auto& [path, bytes] : package.pictures) parts.write(path, bytes);
    // Runs inside the folder of the parts, so that the paths in the archive are relative to it. If
    // the archive exists already, zip replaces and adds members but keeps the others; a test that
    // packs fewer parts under the same name has to remove the old file first.
    const std::string command = "cd '" + parts.path() + "' && zip -qrX '" + folder_ / name + "' .";
    EXPECT_EQ(std::system(command.c_str()), 0);
    return file(name);
  }

  // Offers the asset to one format after the other and returns at the first that takes it, or null
  // if none does. All of them get the same record, so a format that refuses must not have written
  // to it.
  CInterfacePtr<ReferringRecord> read(IAssetAccess* asset) const {
    const auto filter = loadFilter(CLSID_OpenDocumentFilter);
    // The filter gets the very options that the constructor and textOf save to, so these must be
    // saved before the call.
    filter.as<IPlugInModule>()->Initialize(env_->assetStoreMgr, options_);
    const auto record = makeObject<ReferringRecord>();
    int32_t count = 0;
    filter->GetFormatCount(&count);
    for (int32_t format = 0; format < count; ++format) {
      if (SUCCEEDED(filter->GetAssetInformation(asset, format, record))) return record;
    }
    return nullptr;
  }

  // Wraps the body in a minimal text document and returns the text that the filter copies from it.
  // Each call packs under a new number, so that no archive inherits members from an earlier one.
  std::string textOf(const std::string& body, DocumentTextOptions chosen = {true, false}) {
    OdfTextOptions options = OdfTextOptions::load(nullptr);
    options[OdfTextGroup::kText] = chosen;
    options.save(options_);
    const auto record =
        read(pack("text" + std::to_string(++packed_) + ".odt",
                  {.content = "<document-content><body><text>" + body + "</text></body></document-content>"}));
    // Keeps a document that was refused apart from one whose text is empty.
    return record ? record->texts[kDocumentText].toUtf8() : "(refused)";
  }

  std::vector<AssetPtr> picturesIn(IAssetAccess* document) const {
    std::vector<AssetPtr> pictures;
    const auto parser = cataloging::parserOf(env_, document);
    GUID type;
    // Ends at the first result other than S_OK, so an error in the middle looks like a shorter
    // list. Without a parser the list is empty.
    for (AssetPtr picture; parser && parser->Next(picture.out(), &type) == S_OK;) pictures.push_back(picture);
    return pictures;
  }

  static std::string copyName(IAssetAccess* picture) {
    CXString name;
    queryInterface<IAssetAccess2>(picture)->GetCopyName(&name);
    return name.toUtf8();
  }

  // Members are made in this order and destroyed in reverse: env_ is taken from the session of
  // model_, and the body of the constructor already needs folder_ and options_.
  const StartedModel model_;
  CAppEnv* const env_ = cataloging::environmentOf(model_.session, {});
  const TempFolder folder_;
  const CInterfacePtr<MemoryOptions> options_ = makeObject<MemoryOptions>();
  int packed_ = 0;
};

TEST_F(OpenDocument, IsReadAsItsProgramWroteIt) {
  // The file to which the link in report.odt must lead; it is expected among the references at the
  // end of the test.
  folder_.write("logo.png", "x");
  struct Case {
    const char* name;
    const char* format;
    const char* title;
    const char* text;
    // Sizes are in inches and come without a value where the record must not have the field at
    // all.
    std::optional<double> width;
    std::optional<double> height;
    std::optional<double> pages;
  };
  // A paragraph ends with "\r" and a cell with "\t", so a row of two cells reads "a\tb\t\r". The
  // page of the presentation is 28 cm by 15.75 cm, converted with the factor that odfParseLength
  // uses.
  const Case cases[] = {
      {"report.odt", "OpenDocument Text", "Harbour Report", "The harbour\ropened in spring.\rГавань открыта.\r\r",
       8.2681, 11.6929, 1},
      {"stock.ods", "OpenDocument Spreadsheet", "Stock", "a\tb\t\rc\td\t\r", std::nullopt, std::nullopt, std::nullopt},
      {"tour.odp", "OpenDocument Presentation", "Harbour Tour", "Welcome aboard\rFarewell\r", 28 * 0.3937,
       15.75 * 0.3937, std::nullopt},
  };
  // Expected for the slides of all three documents, the presentation included.
  constexpr std::optional<double> kNothing;
  for (const Case& each : cases) {
    SCOPED_TRACE(each.name);
    const auto record = read(file(each.name));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kFileFormat], CXString(each.format));
    EXPECT_EQ(record->texts[kTitle], CXString(each.title));
    EXPECT_EQ(record->texts[kDocumentText].toUtf8(), each.text);
    EXPECT_EQ(record->texts[kKeywords], u"quay\rtide");
    EXPECT_EQ(record->texts[kAuthor], u"Ida Larsen");
    EXPECT_EQ(record->numbers[kCreated], 1556965230);  // 2019-05-04 10:20:30
    // What the document doesn't state stays empty.
    for (const auto& [field, value] : {std::pair(kWidth, each.width), std::pair(kHeight, each.height),
                                       std::pair(kPageCount, each.pages), std::pair(kSlideCount, kNothing)}) {
      // Has to come before the next line, because operator[] would add a missing field with the
      // value 0.
      ASSERT_EQ(record->numbers.contains(field), value.has_value());
      EXPECT_NEAR(value ? record->numbers[field] : 0, value.value_or(0), 0.0001);
    }
    EXPECT_GT(ReadPixels(record->pictures[kThumbnail]).width, 100u);
  }
  const auto report = read(file("report.odt"));
  EXPECT_TRUE(report->texts[kFonts].contains(u"DejaVu Serif")) << report->texts[kFonts].toUtf8();
  EXPECT_EQ(report->numbers[kWordCount], 7);
  EXPECT_THAT(report->references, ElementsAre("logo.png"));
}

TEST_F(OpenDocument, IsTakenOnlyByTheFormatOfItsExtensionAndKind) {
  const std::string sheet = "application/vnd.oasis.opendocument.spreadsheet";
  // The formats must match in extension and kind; "a.ODS" shows that the case of the extension
  // doesn't matter.
  const std::pair<const char*, Package> taken[] = {
      {"a.ods", {sheet}},
      {"a.ODS", {sheet}},
      {"a.sxw", {"application/vnd.sun.xml.writer"}},
      // As programs write them today: without styles.
      {"a.odb", {.mediaType = "application/vnd.oasis.opendocument.base", .styles = "", .meta = ""}},
      {"a.odf", {.mediaType = "application/vnd.oasis.opendocument.formula", .styles = ""}},
  };
  for (const auto& [name, package] : taken) {
    const auto record = read(pack(name, package));
    ASSERT_TRUE(record) << name;
    // These packages contain no thumbnail, so SetThumbnailField has to fall back on the icon of
    // the format.
    EXPECT_EQ(ReadPixels(record->pictures[kThumbnail]).width, 256u) << name;  // An icon of ours.
  }
  // Each is refused for a reason of its own: a kind that belongs to another extension, an unknown
  // extension, a template of the older format, a media type in the wrong case, styles that are
  // never closed, and metadata without its inner element.
  const std::pair<const char*, Package> refused[] = {
      {"b.odt", {sheet}},
      {"b.xyz", {sheet}},
      {"b.stw", {"application/vnd.sun.xml.writer.template"}},
      {"c.odt", {.mediaType = "application/vnd.oasis.opendocument.Text"}},
      {"d.odt", {.styles = "<document-styles>"}},
      {"e.odt", {.meta = "<document-meta/>"}},
  };
  for (const auto& [name, package] : refused) EXPECT_FALSE(read(pack(name, package))) << name;
  // The right extension on a file that is no archive at all.
  folder_.write("plain.odt", "words");
  EXPECT_FALSE(read(file("plain.odt")));
}

TEST_F(OpenDocument, IsPreviewedByItsOwnThumbnailAlone) {
  // The position of "odt" in the filter's table of formats.
  constexpr int32_t kText = 0;
  const auto filter = loadFilter(CLSID_OpenDocumentFilter);
  filter.as<IPlugInModule>()->Initialize(env_->assetStoreMgr, options_);
  CInterfacePtr<IPixmap> preview;
  EXPECT_OK(filter->GetAssetObject(file("report.odt"), kText, IPixmap::kIID, 0, 0, preview.outVoid()));
  EXPECT_GT(ReadPixels(preview).width, 100u);
  // In a record such a document gets an icon; asked for directly, the missing thumbnail is a
  // failure.
  EXPECT_EQ(filter->GetAssetObject(pack("plain.odt", {}), kText, IPixmap::kIID, 0, 0, preview.outVoid()), E_FAIL);
  // An interface other than that of a picture is not offered, even for a document that has a
  // thumbnail.
  EXPECT_EQ(filter->GetAssetObject(file("report.odt"), kText, IAssetAccess::kIID, 0, 0, preview.outVoid()), E_NOTIMPL);
}

TEST_F(OpenDocument, GivesItsTextInLines) {
  // The empty paragraph adds no line of its own.
  EXPECT_EQ(textOf("<p>one</p><p/><p>two</p>"), "one\rtwo\r");
  // Two line breaks in a row count as one, a tab stays a tab, and the text of spans and links runs
  // on within the line.
  EXPECT_EQ(textOf("<p>a<line-break/><line-break/>b<tab/><span>c &amp; d</span> <a>e</a></p>"), "a\rb\tc & d e\r");
  // The note is joined to its paragraph by a space, and both paragraphs then end their line.
  // Inside a cell, paragraphs and line breaks become spaces, and only the end of the cell adds a
  // tab.
  EXPECT_EQ(
      textOf("<p>a<note><p>b</p></note></p><table><table-cell><p>c</p><p>d<line-break/>e</p></table-cell></table>"),
      "a b\r\rc d e\t");
  // Fields and inputs belong to the text, and the empty element between them gives a space. Of the
  // annotation only the paragraph is taken, not the name of its creator.
  EXPECT_EQ(textOf("<p>Dear <user-field-get>Ida</user-field-get><s/><text-input>Holm</text-input><annotation>"
                   "<creator>Eva</creator><p>sent</p></annotation></p>"),
            "Dear Ida Holm sent\r\r");
  // The limit of 3 is reached within "five!", which is still finished together with its line;
  // "six" is dropped.
  EXPECT_EQ(textOf("<p>five!</p><p>six</p>", {true, true, 3}), "five!\r");
  EXPECT_EQ(textOf("<p>five!</p>", {false}), "");
  // One text, however many pieces the parser makes of it.
  const std::string longText(100'000, 'x');
  // Compared outside the macro, since EXPECT_EQ would print all 100,000 characters on a failure.
  EXPECT_TRUE(textOf("<p>" + longText + "</p><p>no more</p>", {true, true, 3}) == longText + '\r');
}

TEST_F(OpenDocument, ListsEachFontOnce) {
  // The first name has quotes within the attribute, which must not show up in the list.
  const std::string declared =
      "<font-face-decls><font-face font-family=\"'Old Face'\"/><font-face font-family='B'/></font-face-decls>";
  const std::string styles =
      "<styles><style><text-properties font-family='C'/></style></styles><automatic-styles><style>"
      "<properties font-family='B'/></style></automatic-styles>";
  // Where the styles declare fonts, the ones their text properties use don't count, so C is
  // missing from the first result. Without declarations the used ones are taken: C and B. The
  // content then adds its own, but B isn't listed twice.
  const std::tuple<std::string, std::string, const char16_t*> cases[] = {
      {declared + styles, "<font-face-decls><font-face font-family='D'/></font-face-decls><body/>", u"Old Face\rB\rD"},
      {styles, declared + "<body/>", u"C\rB\rOld Face"},
  };
  for (const auto& [inStyles, inContent, fonts] : cases) {
    const auto record = read(pack("fonts" + std::to_string(++packed_) + ".odt",
                                  {.content = "<document-content>" + inContent + "</document-content>",
                                   .styles = "<document-styles>" + inStyles + "</document-styles>"}));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kFonts], fonts);
  }
}

TEST_F(OpenDocument, HidesNothingFromItsRecordWhenItsContentIsTooDeep) {
  std::string deep;
  // None of the elements is closed, so the content is both too deep and broken off.
  for (int i = 0; i < 100'000; ++i) deep += "<p>";
  const Package package{.content = "<document-content><body>" + deep,
                        .meta = "<document-meta><meta><title>Deep</title></meta></document-meta>",
                        .pictures = {{"Pictures/a.png", ""}}};
  const auto asset = pack("deep.odt", package);
  const auto record = read(asset);
  ASSERT_TRUE(record);
  // The title is in another part of the package and must survive the trouble with the content.
  EXPECT_EQ(record->texts[kTitle], u"Deep");
  // The package does have a picture, but its name would need a walk through the content. As that
  // fails, the store offers no picture rather than one without its name.
  EXPECT_TRUE(picturesIn(asset).empty());
}

TEST_F(OpenDocument, LeadsToTheFilesThatItLinks) {
  // The document will be docs/links.odt, so these files lie beside it, in a neighbouring folder
  // and further up.
  for (const char* name : {"docs/one.png", "sub/Two (ü).png", "docs/three.odt", "images/far.png"}) {
    folder_.write(name, "x");
  }
  const std::string content =
      "<document-content><body><text><frame name='A'> <image href='Pictures/in.png'/></frame>"
      "<image href='../ONE.png'/><image href='file://" +
      folder_.path() +
      "/sub/Two%20(%C3%BC).png'/>"
      "<image href='../../images/far.png'/><section><section-source href='../three.odt'/></section>"
      "<image href='http://a.example/four.png'/><image href='./ObjectReplacements/one.png'/></text></body>"
      "</document-content>";
  const auto record = makeObject<ReferringRecord>();
  // Goes through the filter manager, so the format is found without the loop in `read`.
  EXPECT_OK(env_->filterMgr->GetAssetInformation(pack("docs/links.odt", {.content = content}), record));
  EXPECT_THAT(record->references, testing::UnorderedElementsAre("one.png", "Two (ü).png", "far.png", "three.odt"));
}

TEST(OpenDocumentValues, AreReadAsTheyAreWritten) {
  // The expected values follow from the factors: 21.001 cm times 0.3937 is 8.2680937, and 51 pc
  // divided by 6 is 8.5. The percent sign is no unit of length and gives 0.
  const std::pair<const char16_t*, double> lengths[] = {
      {u"21.001cm", 8.2680937}, {u"210mm", 8.2677}, {u"8.5in", 8.5}, {u"8.5inch", 8.5},
      {u"595pt", 8.263889},     {u"51pc", 8.5},     {u"100%", 0}};
  for (const auto& [text, inches] : lengths) EXPECT_NEAR(odfParseLength(text), inches, 0.00001);
  EXPECT_EQ(odfParseCount(u"12.5"), 13);
  // The fraction of a second is dropped. This moment is 37,230 seconds after the next one, which
  // is 10:20:30 counted from midnight.
  EXPECT_EQ(odfParseDate(u"2006-12-07T10:20:30.12"), 1165486830u);
  EXPECT_EQ(odfParseDate(u"2006-12-07"), 1165449600u);
  EXPECT_EQ(odfParseDate(u"1969-12-07"), std::nullopt);
  // The last two have no complete escape, or one for the character 0, and must come back
  // unchanged.
  const std::pair<const char16_t*, const char16_t*> links[] = {
      {u"a%20b", u"a b"}, {u"%C3%BC", u"ü"}, {u"50%", u"50%"}, {u"%zz%00", u"%zz%00"}};
  for (const auto& [text, decoded] : links) EXPECT_EQ(odfPercentDecode(text), decoded);
  // The first link stays in the package; the other two are spellings of the same file beside it
  // and must come out alike.
  EXPECT_EQ(odfNormalizeHref(u"#Pictures/a.png"), u"Pictures/a.png");
  EXPECT_EQ(odfNormalizeHref(u"./a.png"), u"../a.png");
  EXPECT_EQ(odfNormalizeHref(u"a.png"), u"../a.png");
  EXPECT_EQ(odfResolveHref(u"/docs/sub/Report.odt", u"../../a.png"), u"/docs/a.png");
}

/// Takes a saved reference and the file whose content the asset must have.
const ProcessStep kResolve("resolvePicture", [](const StepArguments& arguments) {
  // Starts a model of its own, so the picture must be found from the saved bytes alone, without
  // anything that the test itself holds in memory.
  const StartedModel model;
  CAppEnv* const env = cataloging::environmentOf(model.session, {});
  const std::string saved = readTestFile(arguments[0]);
  const auto picture = cataloging::accessOf(cataloging::loadAsset(env, bytesOf(saved)), 0);
  EXPECT_EQ(contentOf(picture), readTestFile(arguments[1]));
});

TEST_F(OpenDocument, GivesAwayItsPicturesUnderTheNamesOfTheirFrames) {
  const auto pictures = picturesIn(file("report.odt"));
  ASSERT_EQ(pictures.size(), 2u);
  std::vector<std::string> names;
  for (const AssetPtr& picture : pictures) {
    names.push_back(copyName(picture));
    CXString member;
    picture->GetName(&member);
    const std::string original = folder_ / "original.png";
    // Unzip fetches the same member independently of the store, as the measure for the content
    // that the store delivers.
    const std::string command =
        "unzip -p '" + folder_ / "report.odt" + "' 'Pictures/" + member.toUtf8() + "' > '" + original + "'";
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(contentOf(picture), readTestFile(original));
    // Saves the reference to a file, since the step that resolves it takes only paths.
    const auto reference = cataloging::saveAsset(cataloging::assetOf(env_, picture));
    ASSERT_TRUE(reference);
    const std::string saved = folder_.write("reference", std::string(reference->begin(), reference->end()));
    EXPECT_TRUE(kResolve.run({saved, original}));
  }
  EXPECT_THAT(names, testing::UnorderedElementsAre("Lighthouse", "Image1"));
}

TEST_F(OpenDocument, NamesItsPicturesAnewWhenItHasChanged) {
  // Both rounds pack to the same path, so names kept from the first document would show in the
  // second if the change went unnoticed.
  for (const std::string name : {"Old", "New"}) {
    const std::string content =
        "<document-content><body><image href='Pictures/x.png' name='" + name + "'/></body></document-content>";
    const auto document = pack("plan.odt", {.content = content, .pictures = {{"Pictures/x.png", ""}}});
    EXPECT_TRUE(read(document));  // With its pictures, whose names are kept.
    const auto pictures = picturesIn(document);
    ASSERT_EQ(pictures.size(), 1u);
    EXPECT_EQ(copyName(pictures[0]), name);
  }
}

TEST_F(OpenDocument, TellsByItsStateWhetherAPictureHasChanged) {
  const auto stateWith = [this](const std::string& title, const std::string& pixels) {
    // Without this, zip would update the old archive instead of writing a new one.
    std::filesystem::remove(folder_ / "plan.odt");
    const Package package{.meta = "<document-meta><meta><title>" + title + "</title></meta></document-meta>",
                          .pictures = {{"Pictures/x.png", pixels}}};
    const auto record = makeObject<ReferringRecord>();
    EXPECT_OK(env_->assetStoreMgr->GetAssetInformation(picturesIn(pack("plan.odt", package)).at(0), record));
    return record->texts[kAssetModificationID];
  };
  const CXString state = stateWith("Draft", "red");
  EXPECT_FALSE(state.isEmpty());
  // A new title changes the document but not the picture, so the state has to stay the same.
  EXPECT_EQ(stateWith("Final", "red"), state);
  // "tan" is as long as "red", so a state that went by the size alone would miss the change.
  EXPECT_NE(stateWith("Final", "tan"), state);
}

TEST_F(OpenDocument, FindsItsPicturesAfterAProgramHasNumberedThemAnew) {
  // Keyed by the content of the pictures, because their names are what changes.
  std::map<std::string, std::vector<uint8_t>> references;
  const Package before{
      .pictures = {{"Pictures/1.png", "red"}, {"Pictures/2.png", "blue"}, {"Pictures/3.png", "green"}}};
  for (const AssetPtr& picture : picturesIn(pack("plan.odt", before))) {
    references[contentOf(picture)] = cataloging::saveAsset(cataloging::assetOf(env_, picture)).value();
  }
  // Otherwise Pictures/2.png would stay in the archive and could still be found under its old
  // name.
  std::filesystem::remove(folder_ / "plan.odt");
  // The blue picture has moved to the name that the red one had, the green one keeps its name with
  // new content, and the red one is gone.
  pack("plan.odt", {.pictures = {{"Pictures/1.png", "blue"}, {"Pictures/3.png", "edited"}}});
  const auto found = [&](const char* picture) {
    const ErrorSilencer quiet;
    return cataloging::accessOf(cataloging::loadAsset(env_, references.at(picture)), 0);
  };
  // Pictures/1.png exists, but it now holds the blue picture, so the reference to the red one must
  // find nothing.
  EXPECT_FALSE(found("red"));
  // Found by its content, under a new name.
  EXPECT_EQ(contentOf(found("blue")), "blue");
  // Found by its name, since its old content is nowhere in the package.
  EXPECT_EQ(contentOf(found("green")), "edited");
}

TEST_F(OpenDocument, FindsItsPicturesAgainAfterItCouldNotBeRead) {
  const auto pictures = picturesIn(pack("plan.odt", {.pictures = {{"Pictures/1.png", "red"}}}));
  const auto reference = cataloging::saveAsset(cataloging::assetOf(env_, pictures.at(0))).value();
  const std::string path = folder_ / "plan.odt";
  const std::string bytes = readTestFile(path);
  // Both files written below get this same time, and they have the same size as well. A failure
  // remembered by time and size would therefore hide the sound document that follows.
  const auto saved = std::filesystem::last_write_time(path) + std::chrono::seconds(5);
  const auto pictureIn = [&](const std::string& document) {
    folder_.write("plan.odt", document);
    std::filesystem::last_write_time(path, saved);
    const ErrorSilencer quiet;
    return contentOf(cataloging::accessOf(cataloging::loadAsset(env_, reference), 0));
  };
  // Zeros in place of the archive: it can't be read, but this must not be held against the
  // reference later.
  EXPECT_EQ(pictureIn(std::string(bytes.size(), '\0')), "(unreadable)");
  EXPECT_EQ(pictureIn(bytes), "red");
}

TEST_F(OpenDocument, TellsPicturesOfOneNameApart) {
  const std::string content =
      "<document-content><body><image href='Pictures/a/x.png' name='First'/></body></document-content>";
  // Two members are called x.png in different folders below Pictures. The other two lie outside
  // it, one of them only by the case of its first letter.
  const auto pictures = picturesIn(pack(
      "two.odt",
      {.content = content,
       .pictures = {
           {"Pictures/a/x.png", ""}, {"Pictures/b/x.png", ""}, {"Thumbnails/x.png", ""}, {"pictures/x.png", ""}}}));
  ASSERT_EQ(pictures.size(), 2u);
  std::vector<std::string> names{copyName(pictures[0]), copyName(pictures[1])};
  EXPECT_THAT(names, testing::Contains("First"));
  // The picture that no frame names gets a name made from its number.
  EXPECT_THAT(names, testing::Contains(testing::StartsWith("Picture ")));
  // Preset to the opposite of what is expected, here and by the outcome of the first call below,
  // so a call that leaves it untouched is noticed.
  bool same = true;
  EXPECT_OK(pictures[0]->IsSameAsset(pictures[1], &same));
  EXPECT_FALSE(same);
  EXPECT_OK(pictures[0]->IsSameAsset(pictures[0], &same));
  EXPECT_TRUE(same);
}

}  // namespace
