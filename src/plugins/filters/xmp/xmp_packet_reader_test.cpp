#include "interfaces/fields/plug_in_fields.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using press_field_uid::kCity;

TEST(XmpFilter, ReadsThePacketOfEachContainerAndNeverWrites) {
  const TempFolder folder;
  const auto filter = loadFilter(CLSID_XmpPacketReader);
  for (const std::string format : {"jpg", "tif", "psd", "png", "gif"}) {
    SCOPED_TRACE(format);
    const auto plain = makePicture("-size 8x8 xc:red", format);
    EXPECT_FALSE(readWith(filter, memoryAsset(u"a", plain)));
    const std::string path = folder.write("a." + format, std::string(plain.begin(), plain.end()));
    runTool({"exiftool", "-q", "-XMP:Subject=Möwe", "-XMP:Subject=sea", "-XMP:Description=Calm", path});
    const auto asset = memoryAsset(u"a", bytesOf(readTestFile(path)));
    const auto record = readWith(filter, asset);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kKeywords], u"Möwe\rsea");
    EXPECT_EQ(record->texts[kCaption], u"Calm");
    EXPECT_EQ(filter.as<IFilter3>()->WriteAssetInformation(record, 0, asset), E_NOTIMPL);
  }
  const auto bigTiff = convertPicture(bytesOf(folder.read("a.tif")), "", "tiff64");
  EXPECT_TRUE(readWith(filter, memoryAsset(u"a", bigTiff)));
}

TEST(XmpFilter, ReadsCompressedExtendedAndMoviePackets) {
  const TempFolder folder;
  const auto picture = [](const char* format) {
    const auto bytes = makePicture("-size 8x8 xc:red", format);
    return std::string(bytes.begin(), bytes.end());
  };
  const auto movie = [](std::string_view brand) {
    ByteWriter boxes(ByteOrder::kBig);
    boxes.u32(20).text("ftyp").text(brand).u32(0).text(brand);
    boxes.u32(116).text("moov").u32(108).text("mvhd").zeros(100).u32(8).text("mdat");
    return std::string(boxes.view().begin(), boxes.view().end());
  };
  const std::string caption(70000, 'c');  // More than one JPEG segment holds.
  for (const auto& [name, bytes] : {std::pair{"a.png", picture("png")},
                                    {"a.jpg", picture("jpg")},
                                    {"a.mp4", movie("mp42")},
                                    {"a.mov", movie("qt  ")}}) {
    SCOPED_TRACE(name);
    const std::string path = folder.write(name, bytes);
    runTool({"exiftool", "-q", "-z", "-XMP:Subject=sea", "-XMP:Description=" + caption, path});
    const auto record = readWith(loadFilter(CLSID_XmpPacketReader), memoryAsset(u"a", bytesOf(readTestFile(path))));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kKeywords], u"sea");
    EXPECT_EQ(record->texts[kCaption].length(), caption.size());
  }
}

TEST(XmpFilter, FindsTheTextsBesideALongListOfAncestors) {
  const TempFolder folder;
  std::string ancestors;
  while (ancestors.size() < 17 << 20) ancestors += "<rdf:li>xmp.did:0123456789abcdef0123456789abcdef</rdf:li>\n";
  const std::string packet = folder.write(
      "a.xmp", R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/"
 xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/"><photoshop:DocumentAncestors><rdf:Bag>)" +
                   ancestors + R"(</rdf:Bag></photoshop:DocumentAncestors>
<dc:subject><rdf:Bag><rdf:li>sea</rdf:li></rdf:Bag></dc:subject></rdf:Description></rdf:RDF></x:xmpmeta>)");
  for (const std::string format : {"tif", "psd"}) {
    const auto plain = makePicture("-size 8x8 xc:red", format);
    const std::string path = folder.write("a." + format, std::string(plain.begin(), plain.end()));
    runTool({"exiftool", "-q", "-XMP<=" + packet, path});
    const auto record = readWith(loadFilter(CLSID_XmpPacketReader), memoryAsset(u"a", bytesOf(readTestFile(path))));
    ASSERT_TRUE(record) << format;
    EXPECT_EQ(record->texts[kKeywords], u"sea") << format;
  }
}

TEST(XmpFilter, TakesWhatAnotherProgramHasChangedInIptcAlone) {
  const TempFolder folder;
  const std::string caption(2500, 'c');  // More than IPTC holds.
  for (const std::string format : {"jpg", "tif", "psd"}) {
    SCOPED_TRACE(format);
    const auto plain = makePicture("-size 8x8 xc:red", format);
    const std::string path = folder.write("a." + format, std::string(plain.begin(), plain.end()));
    const auto read = [&] {
      const auto record = readWith(loadFilter(CLSID_XmpPacketReader), memoryAsset(u"a", bytesOf(readTestFile(path))));
      return record ? record->texts : std::map<GUID, CXString>();
    };
    runTool({"exiftool", "-q", "-m", "-overwrite_original", "-XMP:Description=" + caption, "-XMP:City=Bonn",
             "-XMP:Subject=sea", "-XMP:Source=Archive", "-IPTC:Caption-Abstract=" + caption, "-IPTC:City=Bonn",
             "-IPTC:Keywords=sea", path});
    const auto change = [&](const std::string& city) {
      runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:City=" + city, path});
    };
    change("Kiel");
    EXPECT_EQ(read()[kCity], u"Bonn");  // Nothing tells which one is newer.
    runTool({"exiftool", "-q", "-overwrite_original", "-Photoshop:IPTCDigest=new", path});
    EXPECT_EQ(read()[kCity], u"Bonn");
    change("Ulm");
    auto texts = read();
    EXPECT_EQ(texts[kCity], u"Ulm");
    EXPECT_EQ(texts[kKeywords], u"sea");
    EXPECT_EQ(texts[kSource], u"Archive");
    EXPECT_EQ(texts[kCaption].length(), caption.size());
    // Programs that save TIFF files may cut off the end of IPTC.
    const std::string whole = readTestFile(path);
    std::string cut = whole;
    cut[cut.find("\x1C\x02\x78") + 3] = '\x7F';
    folder.write("a." + format, cut);
    EXPECT_EQ(read()[kCity], u"Bonn");
    folder.write("a." + format, whole);
    change("   ");
    EXPECT_EQ(read()[kCity], u"Bonn");
  }
}

TEST(XmpFilter, PassesOverBlanksAndASecondPacket) {
  constexpr char kSignature[] = "http://ns.adobe.com/xap/1.0/";
  const std::string packet = R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?><x:xmpmeta xmlns:x="adobe:ns:meta/">
    <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
    xmlns:p="http://ns.adobe.com/photoshop/1.0/" p:Source="Archive" p:City="   "/></rdf:RDF></x:xmpmeta><?xpacket end="w"?>)";
  ByteWriter jpeg(ByteOrder::kBig);
  jpeg.u16(0xFFD8);
  for (int copy = 0; copy < 2; ++copy) {
    jpeg.u16(0xFFE1).u16(2 + sizeof kSignature + packet.size()).text({kSignature, sizeof kSignature}).text(packet);
  }
  const auto record = readWith(loadFilter(CLSID_XmpPacketReader), memoryAsset(u"a", jpeg.view()));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts.size(), 1u);
  EXPECT_EQ(record->texts[kSource], u"Archive");
}

TEST(XmpFilter, ReadsLettersThatAreWrittenAsReferences) {
  const std::string packet = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
    <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
    xmlns:p="http://ns.adobe.com/photoshop/1.0/" p:City="K&#xF6;ln" p:Source="&#26085;&#x1F600; &#38;lt; &#60;&amp;#xE9;"/>
    </rdf:RDF></x:xmpmeta>)";
  const auto record = readWith(loadFilter(CLSID_XmpPacketReader), memoryAsset(u"a", bytesOf(packet)));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kCity], u"K\u00F6ln");
  EXPECT_EQ(record->texts[kSource], u"\u65E5\U0001F600 &lt; <&#xE9;");
}

TEST(XmpFilter, ReadsABarePacketAndRefusesABrokenOne) {
  const std::string packet = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
    <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description rdf:about="" xmlns:p="http://ns.adobe.com/photoshop/1.0/" p:Source="Archive"/></rdf:RDF></x:xmpmeta>)";
  const auto filter = loadFilter(CLSID_XmpPacketReader);
  const auto record = readWith(filter, memoryAsset(u"a", bytesOf(packet)));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kSource], u"Archive");
  const auto broken = readWith(filter, memoryAsset(u"a", bytesOf(packet.substr(0, 150))));
  EXPECT_TRUE(!broken || broken->texts.empty());
}

TEST(XmpFilter, SurvivesDeepNestingAndKeepsTheFirstOfRepeatedProperties) {
  const auto packet = [](const std::string& properties) {
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
      <rdf:Description rdf:about="" xmlns:p="http://ns.adobe.com/photoshop/1.0/" p:City="Kiel">)" +
           properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
  };
  const auto filter = loadFilter(CLSID_XmpPacketReader);
  std::string deep;
  for (int level = 0; level < 100000; ++level) deep += "<p:Source>";
  for (int level = 0; level < 100000; ++level) deep += "</p:Source>";
  EXPECT_FALSE(readWith(filter, memoryAsset(u"a", bytesOf(packet(deep)))));

  const std::string strayQuote = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
      xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">don't<rdf:Description/'a b'></rdf:RDF></x:xmpmeta>)";
  const auto unpaired = readWith(filter, memoryAsset(u"a", bytesOf(strayQuote)));
  EXPECT_TRUE(!unpaired || unpaired->texts.empty());

  const std::string repeated = packet("<p:Source>Archive</p:Source><p:City>Bonn</p:City><p:Source>Other</p:Source>");
  testing::internal::CaptureStderr();
  const auto record = readWith(filter, memoryAsset(u"a", bytesOf(repeated)));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kSource], u"Archive");
  EXPECT_EQ(record->texts.size(), 2u);
}

TEST(XmpFilter, ReadsTextsOfProgramsThatGiveTheFileDifferentNames) {
  const std::string packet = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
    <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns:p="http://ns.adobe.com/photoshop/1.0/">
    <rdf:Description rdf:about="uuid:1" p:Source="Archive"/><rdf:Description rdf:about="uuid:2" p:City="Kiel"/>
    </rdf:RDF></x:xmpmeta>)";
  const auto record = readWith(loadFilter(CLSID_XmpPacketReader), memoryAsset(u"a", bytesOf(packet)));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kSource], u"Archive");
  EXPECT_EQ(record->texts[kCity], u"Kiel");
}

}  // namespace
