/*
 * Feeds short literal texts through the XML reader, writer, node search and file functions and
 * compares the results with literal expectations. The writer tests parse their input first and
 * partly read the output back, so they depend on a working reader. Failing storage is produced in
 * two ways: by a stream that refuses one chosen call, and by a process-wide file size limit that
 * has to be lifted again before the test goes on.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "base/xml/xml_files.h"
#include "base/xml/xml_parser.h"
#include "platform/com/com_object.h"
#include "tests/support/printers.h"
#include "tests/support/temp_folder.h"
#include "tests/support/xml_text.h"

namespace {

using namespace std::string_view_literals;

std::string repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(XmlReader, RecognisesDeclarations) {
  // The sv suffix keeps the zero bytes, which would end a plain C string. The UTF-32 sample starts
  // with the same FF FE as the little-endian UTF-16 one, so a check that stops after two bytes
  // would misread it.
  for (const auto yes : {"<?xml "sv, "\xEF\xBB\xBF<?xml"sv, "\xFF\xFE<\0?\0x\0m\0l\0"sv, "\xFE\xFF\0<\0?\0x\0m\0l"sv,
                         "\xFF\xFE\0\0<\0\0\0?\0\0\0x\0\0\0m\0\0\0l\0\0\0"sv}) {
    EXPECT_TRUE(xmlIsXMLBuffer(yes.data(), yes.size()));
    EXPECT_TRUE(xmlIsXMLStream(newMemoryStream(bytesOf(yes))));
  }
  // The bare five-byte opening is refused here, though it passes after a byte order mark above.
  // The last sample is UTF-16 without a mark.
  for (const auto no : {"<?xml"sv, "<root/>"sv, "\xEF\xBB\xBF<?xm"sv, "<\0?\0x\0m\0l\0 \0"sv}) {
    EXPECT_FALSE(xmlIsXMLBuffer(no.data(), no.size()));
  }
}

TEST(XmlReader, RefusesDamagedAndHostileText) {
  // Each entity stands for ten of the one before, so e11 would expand to 10 to the power of 11
  // copies of a five-letter word, or 500 billion characters.
  std::string laughs = "<!DOCTYPE r [<!ENTITY e0 'laugh'>";
  for (int i = 1; i < 12; ++i) {
    laughs += "<!ENTITY e" + std::to_string(i) + " '" + repeated("&e" + std::to_string(i - 1) + ";", 10) + "'>";
  }
  const std::string cases[] = {"",
                               "<a>",
                               "<a></b>",
                               "<a>&unknown;</a>",
                               "<a>\xFF</a>",
                               laughs + "]><r>&e11;</r>",
                               repeated("<a>", 100000) + repeated("</a>", 100000)};
  for (const std::string& text : cases) EXPECT_FALSE(parseXml(text)) << text.substr(0, 40);
  // The false result is the whole report; no error may stay pending for later code to find.
  EXPECT_EQ(pendingErrorCode(), 0);

  const TempFolder folder;
  // The entity names a file that does exist, so the empty text below shows that external entities
  // are left out, not that the file was missing.
  const std::string external = "<!DOCTYPE r [<!ENTITY e SYSTEM '" + folder.write("secret", "secret") + "'>]><r>&e;</r>";
  EXPECT_EQ(xml::textOf(parseXmlRoot(external)), u"");
}

TEST(XmlReader, MakesOneNodeOfTextThatSpansBuffers) {
  // The repeated piece takes nine bytes in UTF-8, which makes 270007 bytes in all. Wherever a
  // buffer ends, the text must land in one node, with a single CR for each CR LF pair.
  const std::string text = "<r>" + repeated("ä&amp;\r\n", 30000) + "</r>";
  CInterfacePtr<IDOMDocument> document;
  ASSERT_TRUE(xmlStreamToDocument(newMemoryStream(bytesOf(text)), document.out()));
  EXPECT_EQ(xml::valueOf(xml::firstChild(xml::firstChild(document))), repeated("ä&\r", 30000));
}

TEST(XmlReader, GivesLocalNamesWithoutTheirDeclarations) {
  // Notes the events as one string, so a namespace declaration passed on as an attribute would
  // show up as an extra entry.
  struct Notes final : xml::Handler {
    bool startElement(const xml::Name& name, std::span<const xml::Attribute> attributes) override {
      text += std::string(name.local) + "(";
      for (const xml::Attribute& each : attributes)
        text += std::string(each.name.local) + "=" + std::string(each.value);
      return true;
    }
    // The string cannot be empty after the append, so this yields true.
    bool endElement() override { return !(text += ")").empty(); }
    bool characters(std::string_view) override { return true; }
    std::string text;
  };
  constexpr std::string_view kText = "<a:r xmlns:a='u' xmlns='v' a:id='1'><p id='2'/></a:r>";
  for (const auto names : {xml::Names::kComplete, xml::Names::kLocal}) {
    Notes notes;
    EXPECT_TRUE(CXMLReaderPtr(kText.data(), kText.size()).parse(notes, names));
    EXPECT_EQ(notes.text, "r(id=1p(id=2))");
  }
}

TEST(XmlWriter, RewritesWhatWasRead) {
  // The fourth pair has no document type, so each namespace is declared where it is first used.
  // The fifth has one, and both declarations gather on the root.
  const std::pair<const char*, const char*> cases[] = {
      {"<?xml version='1.0'?><a/>", "<a></a>"},
      {"<a b='&lt;&quot;&#10;'>'&amp;>\n&#13;</a>", "<a b=\"&#x3C;&#x22;\n\">'&#x26;&#x3E;&#x0D;&#x0D;</a>"},
      {"<a>x<?pi y?><!--c--><![CDATA[<]]></a>", "<a>x&#x3C;?pi y?&#x3E;<!-- c --><![CDATA[<]]></a>"},
      {"<a xmlns='u'><b/><c xmlns='v'/></a>",
       R"(<ns:a xmlns:ns="u"><ns:b></ns:b><ns1:c xmlns:ns1="v"></ns1:c></ns:a>)"},
      {"<!DOCTYPE a PUBLIC 'p' 's'><a xmlns='u'><c xmlns='v'/></a>",
       "<!DOCTYPE a PUBLIC \"p\" \"s\"><ns:a xmlns:ns=\"u\"\nxmlns:ns1=\"v\"><ns1:c></ns1:c></ns:a>"},
      {"<!DOCTYPE a SYSTEM 's' [<!ENTITY e 'x'>]>\n<a>&e;</a>\n", "<!DOCTYPE a SYSTEM \"s\">\r<a>x</a>\r"},
      {"<a xmlns:r='http://x/y?a&amp;b#' r:about='1' xml:lang='de'/>",
       R"(<a xmlns:ns="http://x/y?a&#x26;b#" ns:about="1" xml:lang="de"></a>)"},
  };
  for (const auto& [read, written] : cases) {
    EXPECT_EQ(xmlTextOf(parseXml(read)), written);
    EXPECT_TRUE(parseXml(written)) << written;
  }
}

TEST(XmlWriter, KeepsForbiddenCharactersOutOfBothEncodings) {
  const auto root = parseXmlRoot("<a/>");
  // U+0001 and U+001B are not allowed in XML 1.0, and D800 is half a surrogate pair. These become
  // U+FFFD, while the tab and the complete pair survive.
  root->setAttribute(u"b", u"\x01");
  xml::insertText(root, u"\x1B\t\xD800\U0001F600");
  for (const XMLEncoding encoding : {XMLEncoding::kUTF8, XMLEncoding::kUTF16}) {
    OwnedHandle bytes;
    CInterfacePtr<IDOMDocument> document;
    ASSERT_TRUE(xmlNodeToNewHdl(root, encoding, bytes.out()));
    ASSERT_TRUE(xmlBufferToDocument(bytes.data(), bytes.size(), document.out()));
    EXPECT_EQ(xmlTextOf(xml::childElements(document)[0]), "<a b=\"\uFFFD\">\uFFFD\t\uFFFD\U0001F600</a>");
  }
  OwnedHandle bytes;
  EXPECT_FALSE(xmlNodeToNewHdl(root, static_cast<XMLEncoding>(2), bytes.out()));
  EXPECT_EQ(pendingErrorCode(), 505);
}

/// Fails one of its writes and flushes, counted from 0.
struct FailingStream final : ComObject<IDataStream> {
  explicit FailingStream(int step) : stepsLeft(step) {}
  // A write uses up a step like a flush, so both share one countdown.
  HRESULT write(const void*, uint64_t) override { return flush(); }
  // With 2 left, two calls succeed and the third fails. The counter then turns negative and later
  // calls succeed again, so a writer that forgot the failure would report success.
  HRESULT flush() override { return toResult(stepsLeft-- != 0); }
  HRESULT getSize(uint64_t*) override { return E_FAIL; }
  HRESULT setSize(uint64_t) override { return E_FAIL; }
  HRESULT getPosition(uint64_t*) override { return E_FAIL; }
  HRESULT setPosition(uint64_t) override { return E_FAIL; }
  HRESULT move(int64_t) override { return E_FAIL; }
  HRESULT read(void*, uint64_t) override { return E_FAIL; }

  int stepsLeft;
};

TEST(XmlWriter, ReportsEveryFailedWriteAndFlush) {
  // Saving this takes three calls on the stream, so step 3 lies past the end and the save
  // succeeds.
  const auto document = parseXml("<a>" + std::string(1500, 'x') + "</a>");
  for (const int step : {0, 1, 2, 3}) {
    EXPECT_EQ(xmlNodeToStream(document, XMLEncoding::kUTF8, makeObject<FailingStream>(step)), step == 3) << step;
  }
}

TEST(XmlNodes, FindsChildren) {
  const auto root = parseXmlRoot("<r>t<!--c--><a k='x' more='1'>1</a><a xmlns='u' k='X'>2</a></r>");
  CInterfacePtr<IDOMElement> element;
  ASSERT_TRUE(xmlGetElementByNameNS(root, u"u", u"a", element.out()));
  EXPECT_EQ(xml::textOf(element), u"2");
  EXPECT_FALSE(xmlGetElementByName(root, u"A", element.out()));

  const auto search = [&](const char* model, bool exactCount) {
    CInterfacePtr<IDOMNamedNodeMap> pattern;
    parseXmlRoot(model)->attributes(pattern.out());
    CInterfacePtr<IDOMNode> child;
    xmlGetNamedChildNode(u"A", pattern, exactCount, root, child.out());
    return xml::textOf(child);
  };
  // Values match regardless of case here, as does the element name, so the first child is found.
  EXPECT_EQ(search("<p k='X'/>", false), u"1");
  // The first child has a second attribute and drops out. The declaration on the other one does
  // not count as an attribute.
  EXPECT_EQ(search("<p k='x'/>", true), u"2");
  // Attribute names, unlike values, must match in case.
  EXPECT_EQ(search("<p K='x'/>", false), u"");
}

TEST(XmlFiles, WritesIndentedAndKeepsTheOldFileOnFailure) {
  const TempFolder folder;
  // The name holds a byte that is not valid UTF-8 and must reach the file system unchanged.
  const std::string path = folder / "ä\xFF.xml";
  const std::string expected = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\r<r>\r\t<a> t </a>\r\t<b></b>\r</r>";
  ASSERT_TRUE(xmlWriteFile(parseXml("<r> mixed <a> t </a><b/></r>"), path));
  EXPECT_EQ(readTestFile(path), expected);

  CInterfacePtr<IDOMDocument> document;
  // Writing the indented file again must not add a second layer of breaks and tabs.
  ASSERT_TRUE(xmlReadFile(path, document.out()));
  ASSERT_TRUE(xmlWriteFile(document, path));
  EXPECT_EQ(readTestFile(path), expected);

  rlimit usual{};
  getrlimit(RLIMIT_FSIZE, &usual);
  // Ten bytes are fewer than the declaration needs. The hard limit stays as it was, because an
  // ordinary process could not raise it again.
  const rlimit fullDisk{10, usual.rlim_max};
  // Exceeding the limit raises this signal, which ends the process by default. Once it is ignored,
  // the write fails with an error instead.
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &fullDisk);
  const bool written = xmlWriteFile(parseXml("<other/>"), path);
  // Lifted before the checks, whose own output may go to a file.
  setrlimit(RLIMIT_FSIZE, &usual);
  EXPECT_FALSE(written);
  EXPECT_EQ(readTestFile(path), expected);
}

}  // namespace
