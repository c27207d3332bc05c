#include "base/xml/xml_reader.h"

#include "base/com/registry.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_parser.h"

namespace {

CInterfacePtr<IDOMImplementation> newImplementation() {
  return createInstance<IDOMImplementation>(CLSID_DOMImplementation);
}

/// An attribute in a namespace has the URI as its prefix, as far as a prefix can hold it.
CXString qualifiedName(const xml::Name& name) {
  if (name.uri.empty()) return name.local;
  // "urn:a#b" with "id" gives "urn:a#id": the URI is cut at its first #, so that the name holds
  // just one. `setAttributeNS` still receives the full URI.
  return CXString(name.uri.substr(0, name.uri.find('#'))) + u'#' + CXString(name.local);
}

class DocumentBuilder final : public xml::Handler {
 public:
  explicit DocumentBuilder(IDOMDocument* document) : document_(document), current_(document) {}

  bool startElement(const xml::Name& name, std::span<const xml::Attribute> attributes) override {
    CInterfacePtr<IDOMElement> element;
    if (FAILED(document_->createElementNS(name.uri, name.local, element.out()))) return false;
    for (const auto& [attribute, value] : attributes) {
      if (FAILED(element->setAttributeNS(attribute.uri, qualifiedName(attribute), value))) return false;
    }
    // This puts pending text into the parent, so `current_` may move to the new element only
    // afterwards.
    if (!append(element)) return false;
    current_ = element;
    return true;
  }

  bool endElement() override {
    // The collected text belongs to the element that closes, so it is placed before `current_`
    // moves up.
    if (!finishText()) return false;
    // Keeps the closing element alive while `current_`, now empty, receives its parent. After the
    // root that is the document again.
    const auto element = std::move(current_);
    return SUCCEEDED(element->parentNode(current_.out()));
  }

  bool characters(std::string_view piece) override {
    // Outside CDATA the pieces are only collected, so a run that expat splits still gives one
    // node. Inside, each piece becomes a section of its own.
    if (!inCDATA_) {
      text_ += xml::toSystemText(piece);
      return true;
    }
    CInterfacePtr<IDOMCDATASection> section;
    return SUCCEEDED(document_->createCDATASection(xml::toSystemText(piece), section.out())) && append(section);
  }

  bool comment(std::string_view text) override {
    CInterfacePtr<IDOMComment> node;
    return SUCCEEDED(document_->createComment(text, node.out())) && append(node);
  }

  bool startDoctype(std::string_view name, std::string_view publicId, std::string_view systemId) override {
    // From here to `endDoctype`, `otherMarkup` drops what it gets instead of keeping it as text.
    inDoctype_ = true;
    CInterfacePtr<IDOMImplementation> implementation;
    CInterfacePtr<IDOMDocumentType> type;
    return SUCCEEDED(document_->implementation(implementation.out())) &&
           SUCCEEDED(implementation->createDocumentType(name, publicId, systemId, type.out())) &&
           SUCCEEDED(queryInterface<IDOMDocumentPrivate>(document_)->setDoctype(type));
  }

  bool endDoctype() override { return set(inDoctype_, false); }
  bool startCDATA() override { return set(inCDATA_, true); }
  bool endCDATA() override { return set(inCDATA_, false); }

  bool otherMarkup(std::string_view text) override {
    // The XML declaration is dropped too. The rest, such as white space around the root, is kept
    // as text.
    return inDoctype_ || text.starts_with("<?xml") || characters(text);
  }

  /// Makes one node of the text that has come since the last node.
  bool finishText() { return text_.isEmpty() || xml::insertText(current_, text_.release()); }

 private:
  static bool set(bool& flag, bool value) {
    flag = value;
    return true;
  }

  bool append(IDOMNode* node) { return finishText() && SUCCEEDED(current_->appendChild(node)); }

  IDOMDocument* const document_;
  CInterfacePtr<IDOMNode> current_;
  CXString text_;
  bool inDoctype_ = false;
  bool inCDATA_ = false;
};

bool toDocument(CXMLReaderBase&& reader, IDOMDocument** result) {
  CInterfacePtr<IDOMDocument> document;
  if (!xmlCreateNewDocument(document.out())) return false;
  DocumentBuilder builder(document);
  // Text behind the root has no later node that would place it, so `finishText` is called once
  // more at the end.
  return reader.parse(builder) && builder.finishText() && SUCCEEDED(document.handOut(result));
}

}  // namespace

// Reads from the stream's start, wherever its position is.
bool xmlStreamToDocument(IDataStream* stream, IDOMDocument** document) {
  return toDocument(CXMLReaderStream(stream), document);
}

bool xmlBufferToDocument(const void* bytes, size_t size, IDOMDocument** document) {
  return toDocument(CXMLReaderPtr(bytes, size), document);
}

// Moves the stream's position, since the test rewinds and then reads the first bytes.
bool xmlIsXMLStream(IDataStream* stream) { return CXMLReaderStream(stream).isXML(); }

bool xmlIsXMLBuffer(const void* bytes, size_t size) { return CXMLReaderPtr(bytes, size).isXML(); }

bool xmlCreateNewDocument(IDOMDocument** document) {
  const auto implementation = newImplementation();
  return implementation && SUCCEEDED(implementation->createDocument(nullptr, document));
}

bool xmlCreateNewDocumentOfType(const CXString& name, const CXString& publicId, const CXString& systemId,
                                IDOMDocument** document) {
  const auto implementation = newImplementation();
  CInterfacePtr<IDOMDocumentType> type;
  return implementation && SUCCEEDED(implementation->createDocumentType(name, publicId, systemId, type.out())) &&
         SUCCEEDED(implementation->createDocument(type, document));
}
