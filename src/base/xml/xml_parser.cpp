/*
 * Feeds a stream or a buffer to expat piece by piece and passes what it reports to an
 * `xml::Handler`. The base class drives the loop, while its subclasses rewind and supply bytes.
 * `Parse` lives for one run, and its `relay` functions turn expat's C callbacks into member calls.
 * A handler that answers false sets `refused_`, which silences later callbacks and makes `feed`
 * fail.
 */
#include "base/xml/xml_parser.h"

#include <expat.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "base/text/utf8.h"

using namespace std::string_view_literals;

namespace {

constexpr char kNameSeparator = '#';

/// An XML declaration's first characters in each encoding that is recognised.
constexpr std::string_view kSignatures[] = {
    "<?xml"sv,
    "\xEF\xBB\xBF<?xml"sv,
    "\xFE\xFF\0<\0?\0x\0m\0l"sv,
    "\xFF\xFE<\0?\0x\0m\0l\0"sv,
    "\xFF\xFE\0\0<\0\0\0?\0\0\0x\0\0\0m\0\0\0l\0\0\0"sv,
    "\0\0\xFE\xFF\0\0\0<\0\0\0?\0\0\0x\0\0\0m\0\0\0l"sv,
};
constexpr size_t kShortestDocument = 6;
// Must not be less than the longest entry above: `isXML` reads at most this many bytes, so a
// longer signature could never match.
constexpr size_t kLongestSignature = 24;

/// A URI may hold the separator itself, but a local name cannot.
xml::Name splitName(std::string_view name) {
  // "urn:a#b#item" gives the URI "urn:a#b" and the local name "item". Without a separator the URI
  // is empty.
  const size_t separator = name.rfind(kNameSeparator);
  if (separator == std::string_view::npos) return {{}, name};
  return {name.substr(0, separator), name.substr(separator + 1)};
}

bool declaresPrefix(std::string_view attribute) { return attribute == "xmlns" || attribute.starts_with("xmlns:"); }

// expat passes null for an absent identifier, and a `string_view` must not be built from null.
std::string_view orEmpty(const char* text) { return text ? text : ""; }

/// One run of expat, whose callbacks it passes to a handler.
class Parse {
 public:
  Parse(xml::Handler& handler, xml::Names names)
      : areLocal_(names == xml::Names::kLocal),
        parser_(areLocal_ ? XML_ParserCreate(nullptr) : XML_ParserCreateNS(nullptr, kNameSeparator), XML_ParserFree),
        handler_(handler) {
    if (parser_) install(parser_.get());
  }

  bool feed(const char* bytes, size_t count, bool isLast) {
    // The cast to `int` loses nothing, because `pieceSize` limits the count. With `isLast` expat
    // also fails a document that is still unfinished.
    return parser_ && XML_Parse(parser_.get(), bytes, static_cast<int>(count), isLast) == XML_STATUS_OK && !refused_;
  }

 private:
  /// The callback that calls `method`. Exceptions must not pass through expat, and a stopped parser may still call.
  template <auto method, class... Args>
  static void relay(void* context, Args... args) {
    Parse& self = *static_cast<Parse*>(context);
    if (self.refused_) return;
    try {
      self.refused_ = !(self.*method)(args...);
    } catch (const std::bad_alloc&) {
      self.refused_ = true;
    }
    if (self.refused_) XML_StopParser(self.parser_.get(), XML_FALSE);
  }

  void install(XML_Parser parser) {
    // expat hands this pointer to each callback, so the object must stay where it is for the whole
    // run.
    XML_SetUserData(parser, this);
    XML_SetElementHandler(parser, relay<&Parse::startElement>, relay<&Parse::endElement>);
    XML_SetCharacterDataHandler(parser, relay<&Parse::characters>);
    XML_SetCommentHandler(parser, relay<&Parse::comment>);
    XML_SetDoctypeDeclHandler(parser, relay<&Parse::startDoctype>, relay<&Parse::endDoctype>);
    XML_SetCdataSectionHandler(parser, relay<&Parse::startCDATA>, relay<&Parse::endCDATA>);
    // Unlike `XML_SetDefaultHandler`, this variant leaves the expansion of internal entities on.
    XML_SetDefaultHandlerExpand(parser, relay<&Parse::otherMarkup>);
    XML_SetParamEntityParsing(parser, XML_PARAM_ENTITY_PARSING_ALWAYS);
    // Answering success without parsing anything skips the external entity; 0 would end the parse
    // with an error.
    XML_SetExternalEntityRefHandler(
        parser, [](XML_Parser, const char*, const char*, const char*, const char*) -> int { return XML_STATUS_OK; });
  }

  bool startElement(const char* name, const char** pairs) {
    attributes_.clear();
    for (; *pairs; pairs += 2) {
      // With local names expat does not process namespaces, so their declarations arrive as plain
      // attributes. They are dropped before the attributes are counted.
      if (!areLocal_ || !declaresPrefix(pairs[0])) attributes_.push_back({nameOf(pairs[0]), pairs[1]});
    }
    // Level 512 passes and level 513 is refused. The depth need not be restored then, as the parse
    // is over.
    if (++depth_ > xml::kMaxDepth || attributes_.size() > xml::kMaxAttributes) return false;
    return handler_.startElement(nameOf(name), attributes_);
  }
  bool endElement(const char*) {
    --depth_;
    return handler_.endElement();
  }
  bool characters(const char* text, int length) { return handler_.characters({text, text + length}); }
  bool comment(const char* text) { return handler_.comment(text); }
  bool startDoctype(const char* name, const char* systemId, const char* publicId, int) {
    // expat gives the system identifier first, while the handler takes the public one first.
    return handler_.startDoctype(name, orEmpty(publicId), orEmpty(systemId));
  }
  bool endDoctype() { return handler_.endDoctype(); }
  bool startCDATA() { return handler_.startCDATA(); }
  bool endCDATA() { return handler_.endCDATA(); }
  bool otherMarkup(const char* text, int length) { return handler_.otherMarkup({text, text + length}); }

  xml::Name nameOf(std::string_view name) const {
    // "w:p" gives "p". Without a colon `find` answers npos, and adding 1 wraps to 0, which keeps
    // the whole name.
    return areLocal_ ? xml::Name{{}, name.substr(name.find(':') + 1)} : splitName(name);
  }

  const bool areLocal_;
  const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser_;
  xml::Handler& handler_;
  std::vector<xml::Attribute> attributes_;
  int depth_ = 0;
  bool refused_ = false;
};

}  // namespace

CXString xml::toSystemText(std::string_view text) {
  std::u16string units = text::fromUtf8(text);
  const auto isOneBreak = [](char16_t a, char16_t b) { return a == u'\r' && b == u'\n'; };
  size_t kept = 0;
  char16_t previous = 0;
  for (const char16_t unit : units) {
    // `previous` holds the unit as read, not as written. Otherwise the second of two LFs would
    // seem to follow a CR and be lost. The text never grows, so it is rewritten in place.
    if (!isOneBreak(std::exchange(previous, unit), unit)) units[kept++] = unit == u'\n' ? u'\r' : unit;
  }
  units.resize(kept);
  return units;
}

// Input without a declaration is answered with false, even if `parse` would accept it.
bool CXMLReaderBase::isXML() {
  uint64_t size = 0;
  if (!rewind(&size) || size < kShortestDocument) return false;
  const size_t count = std::min<uint64_t>(size, kLongestSignature);
  const char* bytes = readBytes(count);
  return bytes && std::ranges::any_of(kSignatures, [&](std::string_view signature) {
           return std::string_view(bytes, count).starts_with(signature);
         });
}

bool CXMLReaderBase::parse(xml::Handler& handler, xml::Names names) {
  uint64_t left = 0;
  if (!rewind(&left) || left == 0) return false;
  Parse parse(handler, names);
  while (left > 0) {
    // A stream of 70000 bytes goes in as 32768, 32768 and 4464, and only the last piece is marked
    // as final.
    const size_t count = std::min<uint64_t>(left, pieceSize());
    left -= count;
    const char* bytes = readBytes(count);
    if (!bytes || !parse.feed(bytes, count, left == 0)) return false;
  }
  return true;
}

bool CXMLReaderStream::rewind(uint64_t* size) {
  return stream_ && SUCCEEDED(stream_->setPosition(0)) && SUCCEEDED(stream_->getSize(size));
}

const char* CXMLReaderStream::readBytes(size_t count) {
  return SUCCEEDED(stream_->read(buffer_, count)) ? buffer_ : nullptr;
}

bool CXMLReaderPtr::rewind(uint64_t* size) {
  consumed_ = 0;
  *size = size_;
  return bytes_ != nullptr;
}

// Points into the caller's bytes and does not check for their end, so callers must rewind first
// and ask for no more than the size they were told.
const char* CXMLReaderPtr::readBytes(size_t count) { return bytes_ + std::exchange(consumed_, consumed_ + count); }

size_t CXMLReaderPtr::pieceSize() const {
  constexpr size_t kLargestPiece = 16 << 20;  // expat copies each piece
  return kLargestPiece;
}
