/*
 * Checks the conversion of packs to XML and back by comparing binary forms byte for byte. The
 * helpers wrap both writers and both readers, so that text from one route can be read by the
 * other. The reading helpers ignore the result of the call; a failed read leaves the pack empty
 * and shows up as an empty byte vector. Round trips come first, then the exact layout, then loose
 * and refused input, and last the packs that the writers refuse.
 */
#include "base/xml/pack_xml.h"

#include <gmock/gmock.h>

#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "base/xml/pack_form.h"
#include "tests/support/temp_folder.h"
#include "tests/support/xml_text.h"

namespace {

using Bytes = std::vector<uint8_t>;
using namespace pack_type;

Bytes bytesIn(const Pack& pack) { return {pack.bytes().begin(), pack.bytes().end()}; }

template <class T>
Pack leaf(FourCC type, std::vector<T> values) {
  return Pack::of(type, bytesOf(values));
}

Pack listOf(const Pack& item) {
  Pack list = Pack::list();
  list.appendPack(item);
  return list;
}

std::string streamed(const Pack& pack, XMLEncoding encoding = XMLEncoding::kUTF8, bool indent = false) {
  // Filled beforehand, so that a rest of the old content would show in the result.
  const auto stream = newMemoryStream(Bytes(5000, 'x'));
  if (!xmlPackToXMLDataStream(pack.get(), encoding, indent, stream)) return {};
  const Bytes bytes = streams::readAll(stream).value();
  return {bytes.begin(), bytes.end()};
}

CInterfacePtr<IDOMNode> nodeOf(const Pack& pack) {
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMNode> node;
  if (xmlCreateNewDocument(document.out())) xmlPackToNode(pack.get(), document, node.out());
  return node;
}

Bytes readDirectly(std::string_view text) {
  Pack pack;
  xmlDataStreamToPack(newMemoryStream(bytesOf(text)), pack.out());
  return bytesIn(pack);
}

Bytes readThroughDom(std::string_view text) {
  Pack pack;
  xmlNodeToPack(parseXml(text), pack.out());
  return bytesIn(pack);
}

// Binds the namespace as the default and to "p". Attributes need the prefix, because the default
// does not apply to them, and so does a pack element inside an element that changes the default.
std::string inRoot(const std::string& root, const std::string& content) {
  const std::string uri = "'" + std::string(pack_form::kNamespace) + "'";
  return "<" + root + " xmlns=" + uri + " xmlns:p=" + uri + ">" + content + "</" + root + ">";
}

Pack everyType() {
  Pack inner = Pack::record();
  inner.putLong("Size"_fcc, 5);
  const Pack foreign = Pack::copyOf(inner);
  // Now in the opposite byte order, which makes the writer mark it as such when it is stored as
  // bytes below.
  upkSwap(foreign.get(), false);

  Pack items = Pack::list();
  items.appendPack(leaf<int16_t>(kShort, {INT16_MIN, 7}));
  // Must come back as an empty array, not as a single 0.
  items.appendPack(leaf<int32_t>(kLong, {}));
  items.appendPack(leaf<int64_t>(kInt64, {INT64_MIN, INT64_MAX}));
  // In units of 1/65536: -2 takes the short form, -1 is the smallest step below zero, 98304 is
  // 1.5, and the last two are the limits.
  items.appendPack(leaf<int32_t>(kFixed, {-131072, -1, 98304, INT32_MAX, INT32_MIN}));
  // 2 takes the short form, and -3e9 is whole but below the int32 range. 5e-324 is the smallest
  // positive double, followed by the largest finite one and infinity.
  items.appendPack(leaf<double>(kDouble, {2, 0.1, -3e9, 5e-324, 1.7976931348623157e308, INFINITY}));
  items.appendPack(leaf<uint8_t>(kBool, {1, 0}));
  items.appendGUID("{0C512990-5EC8-11D2-8F1F-0000C0E166DC}"_guid);
  // The 99 letters put the high surrogate at unit 100, where a piece would otherwise end. There is
  // no LF, since it would come back as CR.
  items.appendString(std::u16string(99, u'x') + u"\U0001F600 <&\"'> \t\r\r ");
  // 301 bytes fill two lines of 128 and leave 45 for a third.
  for (const FourCC type : {kText, kByte, kHandle, kFileSpec, kAlias}) items.append(type, Bytes(301, 0xA5));
  items.appendPack(Pack::record());
  items.append(kHandle, inner.bytes());
  // Embedded twice: the outer bytes are a binary pack whose data is the record's binary form. Only
  // the outer embedding is shown by attributes, and the record stays hex.
  items.append(kByte, Pack::of(kByte, inner.bytes()).bytes());

  Pack pack = Pack::record();
  // The key has bytes that need escaping, and so does the key 0 below.
  pack.putPack("!a %"_fcc, items);
  pack.putBytes("Data"_fcc, foreign.bytes());
  pack.putPack(0, listOf(Pack::list()));
  return pack;
}

TEST(PackXml, EveryTypeSurvivesBothRoutes) {
  const Pack pack = everyType();
  const TempFolder folder;
  for (const std::string& text : {streamed(pack), streamed(pack, XMLEncoding::kUTF16, true), xmlTextOf(nodeOf(pack))}) {
    // Both readers get the text of both writers, so an error that a matching pair would hide still
    // shows.
    EXPECT_EQ(readDirectly(text), bytesIn(pack));
    EXPECT_EQ(readThroughDom(text), bytesIn(pack));
    // A separate parser judges whether the text is well formed. The test needs xmllint on the
    // search path.
    EXPECT_EQ(std::system(("xmllint --noout " + folder.write("pack.xml", text)).c_str()), 0);
  }
}

TEST(PackXml, BytesThatMerelyBeginLikeAPackComeBackUnchanged) {
  Pack padded = Pack::of(kLong, Bytes(4, 1));
  Bytes withRest = bytesIn(padded);
  // A complete pack with one byte more, so what is read back differs from the item and the bytes
  // stay hex.
  withRest.push_back(7);
  for (const Bytes& bytes : {Bytes{'B', 'o', 'o', 'l', 'e', 'a', 'n', ' ', 'a', 'l', 'g', 'e', 'b', 'r', 'a'},
                             Bytes{'l', 'o', 'o', 'B', 2, 3}, withRest}) {
    Pack pack = Pack::record();
    pack.putBytes("Data"_fcc, bytes);
    EXPECT_EQ(readDirectly(streamed(pack)), bytesIn(pack));
    EXPECT_EQ(readThroughDom(xmlTextOf(nodeOf(pack))), bytesIn(pack));
  }
}

TEST(PackXml, WritesTheStoredLayout) {
  Pack inner = Pack::record();
  inner.putLong("Fix "_fcc, 5);
  upkSwap(inner.get(), false);
  Pack pack = Pack::record();
  pack.putBytes("Data"_fcc, inner.bytes());
  // The declaration ends with CR LF, the lines of the elements with LF alone. The embedded record
  // stands in place of the "Data" item, and its swapped byte order appears as "motorola".
  EXPECT_EQ(streamed(pack, XMLEncoding::kUTF8, true),
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
            "<ns:record xmlns:ns=\"http://www.orvid.example/XML/ns/Package/1.0\">\n"
            "\t<ns:record ns:stored_as=\"binary\" ns:byte_order=\"motorola\" ns:key=\"Data\">\n"
            "\t\t<ns:int32 ns:key=\"Fix%20\">5</ns:int32>\n"
            "\t</ns:record>\n"
            "</ns:record>");

  // Covers both sides of each switch of form: 2 against 0.5 and 3e9, and 128 bytes on one line
  // against 129 with breaks.
  const std::pair<Pack, std::string> values[] = {
      {leaf<double>(kDouble, {2, 0.5, 3e9}), "2 5.0000000000000000e-01 3.0000000000000000e+09"},
      {leaf<int32_t>(kFixed, {131072, 98304, -131072}), "2 1.500000000000e+00 -2"},
      {leaf(kByte, Bytes(128, 0xAA)), std::string(256, 'A')},
      {leaf(kByte, Bytes(129, 0xAA)), "\n" + std::string(256, 'A') + "\nAA"},
  };
  for (const auto& [value, text] : values) EXPECT_EQ(xml::textOf(nodeOf(value)).toUtf8(), text);
}

TEST(PackXml, BothReadersAcceptLooseText) {
  // In the int16 case "+3x" stops at the letter, 65537 wraps to 1 and "y" has no digits. In the
  // last case the foreign element hides the pack element inside it, so the inner list stays empty.
  const std::pair<const char*, Pack> cases[] = {
      {"<int32> </int32>", leaf<int32_t>(kLong, {0})},
      {"<int16>+3x\n65537 -1 y</int16>", leaf<int16_t>(kShort, {3, 1, -1, 0})},
      {"<float>1,5 2.5</float>", leaf<double>(kDouble, {1.5, 2.5})},
      {"<fixed>-1,5 1e99</fixed>", leaf<int32_t>(kFixed, {-98304, INT32_MAX})},
      {"<bool>true TRUE 1</bool>", leaf<uint8_t>(kBool, {1, 0, 0})},
      {"<chars>a B-c0 f</chars>", leaf<uint8_t>(kText, {0xAB, 0xC0})},
      {"<list><x xmlns='other'><p:int32>1</p:int32></x></list>", Pack::list()},
  };
  for (const auto& [text, value] : cases) {
    EXPECT_EQ(readDirectly(inRoot("list", text)), bytesIn(listOf(value))) << text;
    EXPECT_EQ(readThroughDom(inRoot("list", text)), bytesIn(listOf(value))) << text;
  }
}

TEST(PackXml, BothReadersRefuseWhatIsNoPack) {
  std::string deep;
  // Together with the root from inRoot this is one container more than the limit. The last text
  // below is refused because its root is in no namespace.
  for (int i = 0; i < kMaxPackDepth; ++i) deep = "<list>" + deep + "</list>";
  for (const std::string& text : {inRoot("list", "<wrong/><int32>1</int32>"), inRoot("list", "<guid>{12}</guid>"),
                                  inRoot("list", deep), std::string("<list/>")}) {
    EXPECT_EQ(readDirectly(text), Bytes());
    EXPECT_EQ(readThroughDom(text), Bytes());
  }
}

TEST(PackXml, ReadersDifferOnKeysAndRoots) {
  // No key, one too short, one too long, one with a raw "!" at the end, and one without a prefix,
  // which is in no namespace. The direct reader drops the item and keeps the record, while the DOM
  // reader refuses the whole.
  for (const char* key : {"", "p:key='ab'", "p:key='abcde'", "p:key='abc!'", "key='abcd'"}) {
    const std::string text = inRoot("record", "<int32 " + std::string(key) + ">1</int32>");
    EXPECT_EQ(readDirectly(text), bytesIn(Pack::record())) << key;
    EXPECT_EQ(readThroughDom(text), Bytes()) << key;
  }
  EXPECT_EQ(readDirectly(inRoot("int32", "1")), Bytes());
  EXPECT_EQ(readThroughDom(inRoot("int32", "1")), bytesIn(leaf<int32_t>(kLong, {1})));
}

TEST(PackXml, WritersRefuseUnknownTypesAndDamage) {
  Pack damaged = listOf(leaf<int32_t>(kLong, {1}));
  // Cuts two bytes off the only item, so that the walk meets a damaged child.
  ommResizeHdl(damaged.get(), damaged.bytes().size() - 2);
  // kPack has no element name, and the last case is no pack at all.
  const Pack cases[] = {listOf(leaf<int32_t>(kPack, {1})), std::move(damaged), Pack()};
  for (const Pack& pack : cases) {
    EXPECT_EQ(streamed(pack), "");
    EXPECT_FALSE(nodeOf(pack));
  }
}

}  // namespace
