/*
 * Converts real pictures through the module and compares the new files with what outside programs
 * make of the same source. Most tests write a source into one temporary folder, convert it into
 * another with the fixture's convert, and then read back the file whose name that call has stored.
 * A result must therefore be examined before the next conversion succeeds. Files pile up in the
 * result folder during a test, so later results get numbered names. DeepPicture serves the one
 * test that goes below the module, to rowsOf and WritePixmapToStream.
 */
#include "plugins/processors/pixel/pixel_converter.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "base/error/error_state.h"
#include "base/util/scope_guard.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "platform/media/still_image.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "services/utilities/identifiers.h"
#include "tests/support/asset_managers.h"
#include "tests/support/color_profiles.h"
#include "tests/support/results.h"
#include "tests/support/tagged_record.h"
#include "tests/support/temp_folder.h"

namespace {

// GoogleTest builds a new fixture for each test, so folders and managers are not shared between
// tests. A failed conversion leaves name as it was, which is why tests stop with ASSERT_OK before
// they read a result.
class PixelConversion : public testing::Test {
 protected:
  // EXPECT and not ASSERT, because ASSERT returns from the function, which a constructor does not
  // allow.
  PixelConversion() { EXPECT_OK(managers.stores->GetModule(CLSID_PixelConverter, module.out())); }

  std::string write(const std::string& name, const std::vector<uint8_t>& bytes) {
    return sources.write(name, std::string(bytes.begin(), bytes.end()));
  }

  // An empty text would open the dialog, so tests have to pass at least one parameter.
  HRESULT convert(const std::string& source, const CXString& parameters, IAssetInformation* record = nullptr) {
    CInterfacePtr<IAssetAccess> result;
    const HRESULT converted = module.as<IAssetConvert2>()->ConvertInto(managers.file(source), record, parameters,
                                                                       managers.file(results.path()), result.out());
    if (SUCCEEDED(converted)) result->GetName(&name);
    return converted;
  }

  /// As RGB samples that an outside program has read.
  std::vector<uint8_t> samples(const std::string& path, const std::string& changes = "") {
    const std::string bytes = readTestFile(path);
    // The changes are carried out by the outside program, so the source itself can yield the
    // expected picture of a crop or a turn.
    return convertPicture(bytesOf(bytes), changes + " -depth 8", "rgb");
  }
  std::vector<uint8_t> resultSamples() {
    const std::string path = results / name.toUtf8();
    if (!path.ends_with(".sct")) return samples(path);
    // The program knows this format by its extension alone.
    runTool({"convert", path, path + ".png"});
    return samples(path + ".png");
  }

  const AssetManagers managers;
  const TempFolder sources;
  const TempFolder results;
  CInterfacePtr<IPlugInModule> module;
  CXString name;
};

/// Of odd sizes, so that padded rows show.
std::vector<uint8_t> photo(const std::string& changes = "") {
  // The fixed seed gives the same picture on each call. The blur takes away hard edges, which JPEG
  // would reproduce worst.
  return makePicture("-size 61x43 -seed 7 plasma:red-blue -blur 0x4 " + changes + " -depth 8", "png");
}

TEST_F(PixelConversion, EveryFormatShowsTheSamePicture) {
  for (const std::string colors : {"", "-colorspace gray"}) {
    const std::string source = write("photo.tiff", photo(colors));
    const auto expected = samples(source);
    // The order matters for the names: the second PNG finds photo.png taken and becomes
    // photo1.png. Lossless formats must match to the bit, while JPEG may differ by 12 levels.
    for (const auto& [parameters, file, tolerance] : std::initializer_list<std::tuple<const char*, const char*, int>>{
             {"Format=PNG", "photo.png", 0},
             {"Format=PNG UseInterlace=1", "photo1.png", 0},
             {"Format=TIFF", "photo.tif", 0},
             {"Format=TIFF Compression=Flate", "photo1.tif", 0},
             {"Format=BMP", "photo.bmp", 0},
             {"Format=PCX", "photo.pcx", 0},
             {"Format=PCX Compression=RLE", "photo1.pcx", 0},
             {"Format=SCT", "photo.sct", 0},
             {"Format=JPEG", "photo.jpg", 12}}) {
      ASSERT_OK(convert(source, parameters));
      EXPECT_EQ(name, file);
      EXPECT_LE(largestDifference(resultSamples(), expected), tolerance) << parameters << colors;
    }
    // The numbering of names starts afresh for the grey round. The folder itself goes too, so it
    // has to be made again.
    std::filesystem::remove_all(results.path());
    std::filesystem::create_directory(results.path());
  }
}

/// The PNG library finds fault with the profile that most cameras and editors embed. This picture has it.
TEST_F(PixelConversion, TheCommonestProfileIsKept) {
  const auto source = makePicture("wizard: -resize 20x20", "jpg");
  const auto profile = convertPicture(source, "", "icc");
  // Checks the test's own material. Without a profile in the source, the comparisons below would
  // prove nothing.
  ASSERT_EQ(profile.size(), 3144u);
  for (const char* format : {"PNG", "TIFF", "JPEG"}) {
    ASSERT_OK(convert(write("wizard.jpg", source), CXString("Format=") + format)) << format;
    // exiftool writes the profile beside the result as wizard.icc, and the exclamation mark lets
    // it replace the one from the round before.
    runTool({"exiftool", "-q", "-b", "-ICC_Profile", "-w!", "icc", results / name.toUtf8()});
    // A plain comparison keeps thousands of binary bytes out of the message of a failure.
    EXPECT_TRUE(readTestFile(results / "wizard.icc") == std::string(profile.begin(), profile.end())) << format;
  }
}

TEST_F(PixelConversion, APdfPageShowsThePictureAndItsThumbnailIsPositive) {
  const std::string source = write("large.png", makePicture("-size 700x500 gradient:white-black", "png"));
  ASSERT_OK(convert(source, "Format=PDF Resolution=100"));
  const std::string path = results / name.toUtf8();
  runTool({"qpdf", "--check", path});
  // The page is drawn at the 100 dots an inch it was made with, so its pixels meet those of the
  // source one to one.
  runTool({"pdftoppm", "-r", "100", "-gray", "-singlefile", path, results / "page"});
  EXPECT_LE(largestDifference(samples(results / "page.pgm"), samples(source)), 12);

  const std::string pdf = readTestFile(path);
  // The last JPEG marker in the file is taken for the thumbnail, so this relies on the thumbnail
  // following the page's picture.
  const size_t thumbnail = pdf.rfind("\xFF\xD8\xFF");
  const auto small = convertPicture(bytesOf(pdf).subspan(thumbnail), "", "gray");
  // The gradient runs from white at the top to black at the bottom. In a negative the two ends
  // would change places.
  EXPECT_GT(small.front(), 200);
  EXPECT_LT(small.back(), 50);
}

TEST_F(PixelConversion, AnEnlargedPdfPageStaysSharp) {
  constexpr GUID kDrawPages = "2BF5FB01-6B05-11D5-B570-0050BAEBA6C7"_guid;
  // The setting has to be in place before the page is converted below.
  managers.settings->moduleValues[CLSID_PdfInspector.toString()][guidToLowerCaseString(kDrawPages)] = 1;
  ASSERT_OK(convert(write("print.png", makePicture("-size 700x500 pattern:checkerboard", "png")),
                    "Format=PDF SourceDPI=288"));
  const std::string page = results / name.toUtf8();
  // At 288 dots an inch, 700x500 pixels make a page of 175x125 points. The crop leaves 125x100 of
  // them, and 400% turns these into 500x400 pixels. The offset of 50 and 25 becomes 200 and 100,
  // as in the crop of the expected picture.
  ASSERT_OK(convert(page, "Format=PNG Width=400% Height=400% CropLeft=50 CropTop=25"));
  runTool({"pdftoppm", "-r", "288", "-singlefile", page, results / "page"});
  EXPECT_EQ(resultSamples(), samples(results / "page.ppm", "-crop 500x400+200+100 +repage"));
}

TEST_F(PixelConversion, CropsTurnsAndSizesAreThoseOfOtherPrograms) {
  const std::string source = write("photo.png", photo());
  // Of 61x43 pixels the first crop leaves 61-10-2 by 43-5-1, which is 49x37. Half of 61 is 30.5,
  // of which 31 are cut off and 30 stay. The fourth case shows that the turn comes before the
  // flip, and the last that a small picture is left alone when enlarging is off.
  for (const auto& [parameters, changes] : std::initializer_list<std::pair<const char*, const char*>>{
           {"CropLeft=10 CropTop=5 CropRight=2 CropBottom=1", "-crop 49x37+10+5"},
           {"CropLeft=50%", "-crop 30x43+31+0"},
           {"RotD=90", "-rotate 90"},
           {"RotD=-90 FlipH=1", "-rotate 270 -flop"},
           {"FlipV=1", "-flip"},
           {"Scale=1000 EnlargeImage=0", ""}}) {
    ASSERT_OK(convert(source, CXString(parameters) + u" Format=PNG"));
    // Without +repage the expected picture would keep the offset that -crop leaves in it.
    EXPECT_EQ(resultSamples(), samples(source, std::string(changes) + " +repage")) << parameters;
  }
  // The lambda returns a value, so it can use EXPECT_OK but not ASSERT_OK.
  const auto sizeOf = [&](const char* parameters) {
    EXPECT_OK(convert(source, CXString(parameters) + u" Format=PNG"));
    const auto size = convertPicture(bytesOf(readTestFile(results / name.toUtf8())), "-format %wx%h", "info");
    return std::string(size.begin(), size.end());
  };
  // Scale sets the longer side: 43 * 100 / 61 is 70.5 before rounding, just below the half, and
  // gives 70.
  EXPECT_EQ(sizeOf("Scale=100"), "100x70");
  // A height of 0 follows from the width in proportion. 50% of 61 is rounded up to 31.
  EXPECT_EQ(sizeOf("Width=50% Height=0"), "31x22");
  // Width and height are meant for the picture before its turn, so 40x20 comes out as 20x40.
  EXPECT_EQ(sizeOf("RotD=90 Width=40 Height=20"), "20x40");
  // One inch and 2.54 cm are the same length, and 50 pixels at this resolution.
  EXPECT_EQ(sizeOf("Width=1in Height=2.54cm Resolution=50"), "50x50");
}

TEST_F(PixelConversion, APictureKeepsItsWidthAndItsInks) {
  ASSERT_OK(convert(write("wide.png", makePicture("-size 6000x2 xc:red", "png")), "Format=PNG"));
  EXPECT_EQ(resultSamples().size(), 6000u * 2 * 3);
  ASSERT_OK(convert(sources / "wide.png", "Format=PNG Scale=100"));
  // In proportion the height would be 2 * 100 / 6000, which rounds to 0, yet one row has to
  // remain.
  EXPECT_EQ(resultSamples().size(), 100u * 1 * 3) << "something is left of its height";
  const auto inks = makePicture("-size 8x8 xc:cmyk(10,60,110,160)", "tiff");
  ASSERT_OK(convert(write("inks.tif", inks), "Format=JPEG Scale=16"));
  const auto converted = convertPicture(bytesOf(readTestFile(results / name.toUtf8())), "-depth 8", "cmyk");
  // The inks of the first pixel are enough, as the picture has one colour. The four values differ,
  // so swapped channels would show, and so would a negative, which turns 10 into 245.
  EXPECT_LE(largestDifference(ByteSpan(converted).first(4), std::array<uint8_t, 4>{10, 60, 110, 160}), 2);
}

TEST_F(PixelConversion, AProfileThatTheNewFileLacksIsApplied) {
  // saveAndClose ends the life of the profile handle, so a case can use its profile for one source
  // file only.
  struct Case {
    const char* space;
    cmsHPROFILE profile;
    std::vector<const char*> parameters;
  };
  // PNG gets no inks, and an ink profile no longer fits once the colours are RGB. For BMP, PCX and
  // UseICM=0 the profile is not stored, so its effect has to go into the samples.
  for (const auto& [space, profile, conversions] : std::initializer_list<Case>{
           {"-colorspace CMYK", inkProfile(), {"Format=PNG", "Format=PNG UseICM=0", "Format=TIFF ColorSpace=RGB"}},
           {"-type TrueColor", wideProfile(), {"Format=BMP", "Format=PCX", "Format=PNG UseICM=0"}}}) {
    const std::string gradient = "-size 8x30 gradient:#d04020-#3070a0 -depth 8 ";
    const std::string source = write("own.tif", makePicture(gradient + space, "tiff"));
    saveAndClose(profile, sources / "own.icc");
    embedProfile(sources / "own.icc", source);
    // tificc applies the embedded profile, so embedding has to come first. Its result is the
    // measure for the conversions below.
    runTool({"tificc", source, sources / "standard.tif"});
    const auto expected = samples(sources / "standard.tif");
    for (const char* parameters : conversions) {
      ASSERT_OK(convert(source, parameters));
      EXPECT_LE(largestDifference(resultSamples(), expected), 2) << space << ' ' << parameters;
    }
  }
}

/// Inks or levels of 16 bits with a profile.
class DeepPicture final : public ComObject<IColorSyncPixmap, IICCPixmap> {
 public:
  // The low bytes of 0x40FF and 0x00FF are full, so rounding would give 0x41 and 0x01 where
  // cutting off gives 0x40 and 0.
  static constexpr uint16_t kInks[] = {0x1020, 0x40FF, 0x8000, 0x00FF};

  explicit DeepPicture(std::vector<uint8_t> profile, IccColorSpace space = IccColorSpace::kCmyk)
      : profile_(std::move(profile)), space_(space) {}

  HRESULT getFormat(uint32_t* depth, uint32_t* width, uint32_t* height, IccColorSpace* space) override {
    *depth = pixelBits();
    *width = *height = 16;
    *space = space_;
    return S_OK;
  }
  HRESULT getProfile(std::vector<uint8_t>* profile) override { return *profile = profile_, S_OK; }
  HRESULT getSamples(const PixelRect& block, uint32_t size, void* buffer) override {
    // A row of 16 CMYK pixels needs 16 * 64 / 8 = 128 bytes. This catches a reader that passes the
    // number of samples instead of the size in bytes.
    if (!block.fitsBuffer(pixelBits(), size)) return E_FAIL;
    // The pattern restarts after four samples, so a CMYK pixel holds the whole pattern, while in
    // grey it spreads over four pixels.
    for (size_t at = 0; at < size / 2; ++at) static_cast<uint16_t*>(buffer)[at] = kInks[at % 4];
    return S_OK;
  }

 private:
  uint32_t pixelBits() const { return space_ == IccColorSpace::kCmyk ? 64 : 16; }

  const std::vector<uint8_t> profile_;
  const IccColorSpace space_;
};

TEST_F(PixelConversion, DeepSamplesAreNarrowedAndLongMetadataComesBackWhole) {
  // A JPEG segment holds less than 65536 bytes, so this much IPTC has to be split and joined
  // again.
  std::vector<uint8_t> iptc(70'000);
  std::vector<uint8_t> profile(32'001);
  // The pattern repeats only after 1280 bytes, so a lost or misplaced piece is unlikely to go
  // unnoticed.
  for (size_t at = 0; at < iptc.size(); ++at) iptc[at] = static_cast<uint8_t>(at * 7 / 5);
  std::copy_n(iptc.begin(), profile.size(), profile.begin());
  const auto source = rowsOf(makeObject<DeepPicture>(profile).as<IICCPixmap>());
  ASSERT_TRUE(source);
  const auto stream = newMemoryStream();
  CParameters parameters;
  // The size is that of the source, so no scaling blurs the samples that are compared below.
  parameters.width = parameters.height = 16;
  ASSERT_TRUE(WritePixmapToStream(*source, parameters, iptc, stream));

  EXPECT_EQ(metadata::findIptcDatasets(stream), iptc);
  const auto jpeg = streams::readAll(stream).value();
  media::MemorySource bytes(jpeg);
  auto image = media::StillImage::open(bytes);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->iccProfile(), profile);
  const auto picture = image->drawForProfile();
  constexpr std::array<uint8_t, 4> kNarrowed{0x10, 0x40, 0x80, 0};
  EXPECT_LE(largestDifference(ByteSpan(picture->pixels).first(4), kNarrowed), 2);

  // Grey from this kind of pixmap is light already and is not inverted, unlike that of an IPixmap.
  // PNG loses nothing, so the levels must match exactly.
  const auto grey = rowsOf(makeObject<DeepPicture>(std::vector<uint8_t>(), IccColorSpace::kGrey).as<IICCPixmap>());
  const auto png = newMemoryStream();
  parameters.format = OutputFormat::kPng;
  ASSERT_TRUE(grey && WritePixmapToStream(*grey, parameters, {}, png));
  const auto levels = convertPicture(streams::readAll(png).value(), "-depth 8", "gray");
  EXPECT_TRUE(std::ranges::equal(ByteSpan(levels).first(4), kNarrowed)) << "no negative";
}

TEST_F(PixelConversion, AFailureIsReportedAndLeavesNoFile) {
  const std::string source = write("photo.png", photo());
  // Two crops of 60% leave nothing of the width. 1e10 does not fit into 32 bits, and 70000 not
  // into the 16 bits that PCX has for a size. GIF has a row in the table of formats but is refused
  // as a target.
  for (const char* parameters :
       {"Format=XYZ Width=100", "CropLeft=60% CropRight=60%", "Scale=3000000", "Scale=1e10", "Width=0 Height=0",
        "Format=GIF", "Format=SCT Resolution=0", "Format=PCX Width=70000 Height=1"}) {
    EXPECT_TRUE(FAILED(convert(source, parameters))) << parameters;
    EXPECT_NE(pendingErrorCode(), 0) << parameters;
    // The error is cleared so that it cannot satisfy the check for a pending error in the next
    // round.
    uerIgnoreError();
  }
  // Half a picture would pass for a whole one.
  for (const char* format : {"png", "jpg", "tiff"}) {
    auto bytes = makePicture("-size 300x200 -seed 7 plasma:red-blue", format);
    bytes.resize(bytes.size() / 2);
    EXPECT_TRUE(FAILED(convert(write("damaged", bytes), "Format=PNG"))) << format;
    uerIgnoreError();
  }

  // A limit on the size of files stands in for a full disk.
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // By default this signal ends the process when a file grows past the limit. Ignored, it lets the
  // write fail with an error, as on a full disk.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  // Just the soft limit is lowered. With the hard limit unchanged, a process without privileges
  // may raise it again.
  const rlimit full{1000, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  // The limit holds for the whole process, so it must be lifted on every way out, or later tests
  // could not write their files.
  const ScopeGuard restore([&] {
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
  });
  for (const char* format : {"Format=JPEG", "Format=PNG", "Format=TIFF", "Format=PDF", "Format=BMP"}) {
    EXPECT_TRUE(FAILED(convert(source, format))) << format;
    uerIgnoreError();
  }
  // No conversion in this test succeeds, so one look at the folder covers all the rounds above.
  EXPECT_TRUE(std::filesystem::is_empty(results.path()));
}

TEST_F(PixelConversion, TheUserLearnsWhatALetterOrFilmHasLost) {
  write("letter.tif", makePicture("-size 8x8 xc:red xc:green xc:blue", "tiff"));
  write("page.tif", makePicture("-size 8x8 xc:red", "tiff"));
  write("dance.gif", makePicture("-size 8x8 xc:red xc:blue", "gif"));
  ASSERT_OK(convert(sources / "page.tif", u"Format=PDF"));
  const std::string page = results / name.toUtf8();
  // qpdf takes page 1 of the same file twice, which makes a letter of two pages.
  runTool({"qpdf", "--empty", "--pages", page, "1", page, "1", "--", sources / "letter.pdf"});
  std::filesystem::copy_file(page, sources / "page.pdf");
  const auto document = makeObject<TaggedRecord>();
  // The number itself is not read when the picture is described; that the field has a value marks
  // the record as a document.
  document->setLong(record_field_uid::kPageCount, 1);
  const auto film = makeObject<TaggedRecord>();
  film->setDouble(record_field_uid::kDuration, 4);
  const auto scene = makeObject<TaggedRecord>();
  scene->setDouble(record_field_uid::kDuration, 2);
  scene->setString(movie_field_uid::kSceneTime, u"00:00:02.000 - 00:00:04.000");
  // The last number is how many remarks the user should get. Further pages of a TIFF or PDF count
  // as a loss, the frames of a GIF do not. A single picture earns a remark when its record stands
  // for a document or a whole film, but not when it stands for a scene.
  const std::tuple<const char*, IAssetInformation*, int> cases[] = {
      {"letter.tif", nullptr, 1}, {"letter.pdf", document, 1}, {"page.tif", nullptr, 0},
      {"dance.gif", nullptr, 0},  {"page.pdf", document, 0},   {"page.tif", document, 1},  // As the preview of a text.
      {"page.tif", film, 1},      {"page.tif", scene, 0},
  };
  for (const auto& [file, record, remarks] : cases) {
    // A new collector for each round keeps the remarks of one case from being counted in the next.
    const ErrorCollector collecting;
    ASSERT_OK(convert(sources / file, u"Format=PNG", record));
    CInterfacePtr<IOrvidErrorList> collected;
    int32_t count = 0;
    ASSERT_TRUE(uerGetCollectedErrors(collected.out()));
    collected->getCount(&count);
    EXPECT_EQ(count, remarks) << file;
    uerResetError_func();
  }
}

TEST_F(PixelConversion, NoPictureIsTakenForAStranger) {
  const std::string source = write("photo.png", photo());
  // A file photo.tif would seem to own this XMP file, so the new picture has to take another name.
  results.write("photo.xmp", "of another picture");
  ASSERT_OK(convert(source, u"Format=TIFF"));
  EXPECT_EQ(name, u"photo1.tif");
  // On many computers, names that differ in nothing but case are one.
  results.write("PHOTO.JPG", "another picture");
  // With the XMP file gone, the name in capitals is the only thing left that can stand in the way
  // of photo.jpg.
  std::filesystem::remove(results / "photo.xmp");
  ASSERT_OK(convert(source, u"Format=JPEG"));
  EXPECT_EQ(name, u"photo1.jpg");

  // Beside its source, only the source's own XMP file may describe it.
  std::filesystem::copy(source, results / "photo.png");
  results.write("photo.xmp", "of the source");
  results.write("photo2.xmp", "of another picture");
  // The source's own XMP file does not block the name, and photo.tif is still free because the
  // first conversion took photo1.tif.
  ASSERT_OK(convert(results / "photo.png", u"Format=TIFF"));
  EXPECT_EQ(name, u"photo.tif");
  ASSERT_OK(convert(results / "photo.png", u"Format=JPEG"));
  // photo.jpg collides with PHOTO.JPG, photo1.jpg exists from above and photo2 has the XMP file of
  // another picture, so 3 is the first free number.
  EXPECT_EQ(name, u"photo3.jpg");
}

TEST_F(PixelConversion, AnExtensionIsReplacedOrAppended) {
  // What follows the last dot is replaced where it is a known extension. Endings such as .final,
  // .08 and . No belong to the name and stay.
  for (const auto& [source, target] :
       std::initializer_list<std::pair<const char*, const char*>>{{"a.tif", "a.pdf"},
                                                                  {"a.tiff", "a.pdf"},
                                                                  {"a", "a.pdf"},
                                                                  {"a.final", "a.final.pdf"},
                                                                  {"Talk 12.08", "Talk 12.08.pdf"},
                                                                  {"Dr. No", "Dr. No.pdf"}}) {
    // This name hides the one of the fixture. No file is converted here; the module is merely
    // asked for the target's name.
    CXString name, extension, type, creator;
    EXPECT_OK(
        module.as<IAssetConvert4>()->GetTargetInfoForName(source, u"Format=PDF", &name, &extension, &type, &creator));
    EXPECT_EQ(name, target);
  }
}

}  // namespace
