/*
 * Recognises a JDF job ticket in a stream and takes the root element, the full text and the
 * template names from it. openJobTicket looks at raw bytes first and parses the XML only when the
 * root's name and the size fit, so other files cost little. Its root element then goes to
 * templatesOf, while readJobTicketText reads the stream by itself and does its own decoding.
 * Failures end in null or empty results.
 */
#include "plugins/filters/quark/job_ticket.h"

#include "base/bytes/byte_order.h"
#include "base/error/error.h"
#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "base/values/stream_access.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

using namespace std::string_view_literals;

constexpr uint64_t kLargestTicket = 64 << 20;

/// Of the first element, in small letters. Empty when the text does not begin as XML does.
std::string rootNameIn(std::string_view text) {
  constexpr auto kBlanks = " \t\r\n"sv;
  while (true) {
    // The minimum is for text of blanks alone, where the search returns npos and removing that
    // many characters would be undefined.
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    if (!text.starts_with('<')) return {};
    const bool isComment = text.starts_with("<!--");
    if (!isComment && !text.starts_with("<?") && !text.starts_with("<!")) break;
    // A comment may hold ">" itself, so only "-->" ends it; "<!-- <a> -->" would otherwise stop
    // after "<a>".
    const auto end = isComment ? "-->"sv : ">"sv;
    const size_t found = text.find(end);
    if (found == text.npos) return {};
    text.remove_prefix(found + end.size());
  }
  std::string name(text.substr(1, text.find_first_of(" \t\r\n/>", 1) - 1));
  // Drops a namespace prefix, so "x:JDF" gives "JDF". Without a colon npos + 1 is 0, and nothing
  // is erased.
  name.erase(0, name.find(':') + 1);
  for (char& c : name) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
  return name;
}

/// Without decoding: names of elements are the same in all encodings but for zero bytes.
std::string rootNameOf(IDataStream* stream) {
  constexpr uint64_t kTested = 64 << 10;
  constexpr uint64_t kFirstLook = 8;
  // Eight bytes are enough for the longest mark and one character: in big-endian UTF-32 the mark
  // takes four and "<" is the last byte of the next four.
  const auto first = filter::readHead(stream, kFirstLook);
  // Most files are something else, which shows at once.
  if (!first || std::ranges::find(*first, '<') == first->end()) {
    const bool mayStartWithBlanks = first && !first->empty() && " \t\r\n"sv.find(first->front()) != std::string::npos;
    if (!mayStartWithBlanks) return {};
  }
  const auto head = filter::readHead(stream, kTested);
  if (!head) return {};
  std::string text;
  // Without its zero bytes UTF-16 or UTF-32 text reads like ASCII. The UTF-32 marks shrink to the
  // two bytes of the UTF-16 ones, so three marks cover all five.
  for (const uint8_t byte : *head) {
    if (byte != 0) text += static_cast<char>(byte);
  }
  for (const auto mark : {"\xEF\xBB\xBF"sv, "\xFF\xFE"sv, "\xFE\xFF"sv}) {
    if (text.starts_with(mark)) text.erase(0, mark.size());
  }
  return rootNameIn(text);
}

/// Of units of 2 or 4 bytes, the low 16 bits.
template <class Unit>
CXString decodeUnits(ByteSpan bytes, ByteOrder order) {
  // The division drops an incomplete unit at the end: 7 bytes give three units of 2.
  std::u16string text(bytes.size() / sizeof(Unit), u'\0');
  for (size_t i = 0; i < text.size(); ++i) {
    text[i] = static_cast<char16_t>(loadValue<Unit>(bytes.data() + i * sizeof(Unit), order));
  }
  return text;
}

}  // namespace

CInterfacePtr<IDOMElement> openJobTicket(IDataStream* stream) {
  const ErrorSilencer silence;
  // A stream of unknown size counts as too large. The name is tested first, so the size matters
  // only for likely tickets.
  if (rootNameOf(stream) != "jdf" || streams::size(stream).value_or(UINT64_MAX) > kLargestTicket) return nullptr;
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  CXString name;
  if (!xmlStreamToDocument(stream, document.out()) || !xmlGetFirstElement(document, root.out()) ||
      FAILED(root->tagName(&name)) || !name.equals(u"JDF", kCompareIgnoreCase)) {
    return nullptr;
  }
  // Both attributes must be there, but their values are not looked at.
  for (const char16_t* attribute : {u"Version", u"Type"}) {
    bool has = false;
    if (FAILED(root->hasAttribute(attribute, &has)) || !has) return nullptr;
  }
  return root;
}

CXString readJobTicketText(IDataStream* stream) {
  const ErrorSilencer silence;
  const auto bytes = streams::readAll(stream, kLargestTicket);
  if (!bytes) return {};
  const std::string_view text(reinterpret_cast<const char*>(bytes->data()), bytes->size());
  const auto behind = [&](std::string_view mark) { return ByteSpan(*bytes).subspan(mark.size()); };
  constexpr auto kUtf8 = "\xEF\xBB\xBF"sv;
  constexpr auto kUtf16Big = "\xFE\xFF"sv;
  constexpr auto kUtf32Little = "\xFF\xFE\0\0"sv;
  constexpr auto kUtf16Little = "\xFF\xFE"sv;
  constexpr auto kUtf32Big = "\0\0\xFE\xFF"sv;
  if (text.starts_with(kUtf8)) return CXString(text::fromUtf8(text.substr(kUtf8.size())));
  if (text.starts_with(kUtf16Big)) return decodeUnits<uint16_t>(behind(kUtf16Big), ByteOrder::kBig);
  // Must come before the UTF-16 test, whose mark is the first two bytes of this one.
  if (text.starts_with(kUtf32Little)) return decodeUnits<uint32_t>(behind(kUtf32Little), ByteOrder::kLittle);
  if (text.starts_with(kUtf16Little)) return decodeUnits<uint16_t>(behind(kUtf16Little), ByteOrder::kLittle);
  if (text.starts_with(kUtf32Big)) return decodeUnits<uint32_t>(behind(kUtf32Big), ByteOrder::kBig);
  // Without a mark, only a declaration in this spelling, capitals and double quotes included,
  // selects UTF-8.
  const bool isUtf8 = text.find("encoding=\"UTF-8") != text.npos;
  return CXString(isUtf8 ? text::fromUtf8(text) : text::fromForeign(text));
}

CXString templatesOf(IDOMElement* ticket) {
  const ErrorSilencer silence;
  std::u16string names;
  // Only direct children of the ticket count, in document order.
  for (const auto& child : xml::childElements(ticket)) {
    CXString tag;
    CXString name;
    if (FAILED(child->tagName(&tag)) || tag != u"JobTicketTemplate" || FAILED(child->getAttribute(u"Name", &name))) {
      continue;
    }
    if (!names.empty()) names += u'\r';
    names += name.view();
  }
  return names;
}
