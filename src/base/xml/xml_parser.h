// Runs the XML parser over a stream or a buffer and reports what it finds. A reader belongs to one thread.
//
// External entities are never loaded, and entity expansion and nesting are bounded. All texts are UTF-8.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "base/text/cxstring.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

namespace xml {

/// The deepest nesting of elements that is read, so that code which walks a document may recurse.
inline constexpr int kMaxDepth = 512;
/// The most attributes of one element that are read, since they are looked up one by one.
inline constexpr size_t kMaxAttributes = 4096;

struct Name {
  std::string_view uri;
  std::string_view local;
};

/// Local names come without their URIs, and without the attributes that declare these. That is a good deal faster.
enum class Names { kComplete, kLocal };

struct Attribute {
  Name name;
  std::string_view value;
};

/// Answering false ends the parse with failure. Texts are valid during the call.
class Handler {
 public:
  virtual bool startElement(const Name& name, std::span<const Attribute> attributes) = 0;
  virtual bool endElement() = 0;
  /// One run of text may arrive in several pieces.
  virtual bool characters(std::string_view text) = 0;

  virtual bool comment(std::string_view /*text*/) { return true; }
  virtual bool startDoctype(std::string_view /*name*/, std::string_view /*publicId*/, std::string_view /*systemId*/) {
    return true;
  }
  virtual bool endDoctype() { return true; }
  virtual bool startCDATA() { return true; }
  virtual bool endCDATA() { return true; }
  /// Whatever else there is, as written: declarations, processing instructions, white space around the root.
  virtual bool otherMarkup(std::string_view /*text*/) { return true; }

 protected:
  ~Handler() = default;
};

/// Parsed text with the system's line break: LF and CR LF become CR.
CXString toSystemText(std::string_view text);

}  // namespace xml

class CXMLReaderBase {
 public:
  /// Whether the input begins with an XML declaration, in UTF-8 or behind a byte-order mark.
  bool isXML();
  bool parse(xml::Handler& handler, xml::Names names = xml::Names::kComplete);

 protected:
  ~CXMLReaderBase() = default;

  /// Goes back to the start and tells the size of the input.
  virtual bool rewind(uint64_t* size) = 0;
  /// The next `count` bytes, valid until the next call; null when they cannot be read.
  virtual const char* readBytes(size_t count) = 0;
  /// The most bytes to ask for at once.
  virtual size_t pieceSize() const = 0;
};

class CXMLReaderStream final : public CXMLReaderBase {
 public:
  explicit CXMLReaderStream(IDataStream* stream) : stream_(stream) {}

 private:
  bool rewind(uint64_t* size) override;
  const char* readBytes(size_t count) override;
  size_t pieceSize() const override { return sizeof(buffer_); }

  CInterfacePtr<IDataStream> stream_;
  char buffer_[32768];
};

/// Reads the caller's bytes, which must outlive it.
class CXMLReaderPtr final : public CXMLReaderBase {
 public:
  CXMLReaderPtr(const void* bytes, size_t size) : bytes_(static_cast<const char*>(bytes)), size_(size) {}

 private:
  bool rewind(uint64_t* size) override;
  const char* readBytes(size_t count) override;
  size_t pieceSize() const override;

  const char* bytes_;
  size_t size_;
  size_t consumed_ = 0;
};
