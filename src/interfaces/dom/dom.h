// XML documents as trees of nodes. A document and its nodes are for one thread at a time.
//
// Nodes live as long as their document, and a reference to any node keeps the whole document alive. A getter of
// something that is not there (a first child, an attribute) answers E_FAIL and reports no error. A qualified name is
// a prefix, "#" and a local name, or a local name alone; ":" has no meaning.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IDOMDocument;
struct IDOMElement;
struct IDOMNode;

inline constexpr CLSID CLSID_DOMImplementation = "{323D0961-040A-11D5-B50B-0050BAEBA6C7}"_guid;

enum class DOMNodeType : int32_t {
  kElement = 1,
  kAttribute = 2,
  kText = 3,
  kCDATASection = 4,
  kEntityReference = 5,
  kEntity = 6,
  kProcessingInstruction = 7,
  kComment = 8,
  kDocument = 9,
  kDocumentType = 10,
  kDocumentFragment = 11,
  kNotation = 12,
};

/// The nodes that were found when the list was made.
struct IDOMNodeList : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{A58C39F1-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT item(int32_t index, IDOMNode** node) = 0;
  virtual HRESULT length(int32_t* count) = 0;
};

/// An element's attributes, in the order in which they were first set. It follows later changes.
struct IDOMNamedNodeMap : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{A58C39F5-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT getNamedItem(const CXString& name, IDOMNode** node) = 0;
  virtual HRESULT setNamedItem(IDOMNode* node) = 0;
  virtual HRESULT removeNamedItem(const CXString& name) = 0;
  virtual HRESULT item(int32_t index, IDOMNode** node) = 0;
  virtual HRESULT getNamedItemNS(const CXString& uri, const CXString& localName, IDOMNode** node) = 0;
  virtual HRESULT setNamedItemNS(IDOMNode* node) = 0;
  virtual HRESULT removeNamedItemNS(const CXString& uri, const CXString& localName) = 0;
  virtual HRESULT length(int32_t* count) = 0;
};

struct IDOMNode : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{A58C39F2-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  /// Moves a node of the same document (of a fragment: its children) in front of `reference`, or to the end.
  virtual HRESULT insertBefore(IDOMNode* child, IDOMNode* reference) = 0;
  virtual HRESULT replaceChild(IDOMNode* child, IDOMNode* old) = 0;
  virtual HRESULT removeChild(IDOMNode* child) = 0;
  virtual HRESULT appendChild(IDOMNode* child) = 0;
  virtual HRESULT hasChildNodes(bool* result) = 0;
  /// Fails for documents and document types.
  virtual HRESULT cloneNode(bool deep, IDOMNode** clone) = 0;
  /// Joins adjacent text nodes and drops empty ones, in the whole subtree.
  virtual HRESULT normalize() = 0;
  virtual HRESULT isSupported(const CXString& feature, const CXString& version, bool* result) = 0;
  virtual HRESULT hasAttributes(bool* result) = 0;

  /// Empty for text, comments and CDATA sections.
  virtual HRESULT nodeName(CXString* name) = 0;
  virtual HRESULT nodeValue(CXString* value) = 0;
  virtual HRESULT setNodeValue(const CXString& value) = 0;
  virtual HRESULT nodeType(DOMNodeType* type) = 0;
  virtual HRESULT parentNode(IDOMNode** node) = 0;
  virtual HRESULT childNodes(IDOMNodeList** nodes) = 0;
  virtual HRESULT firstChild(IDOMNode** node) = 0;
  virtual HRESULT lastChild(IDOMNode** node) = 0;
  virtual HRESULT previousSibling(IDOMNode** node) = 0;
  virtual HRESULT nextSibling(IDOMNode** node) = 0;
  virtual HRESULT attributes(IDOMNamedNodeMap** map) = 0;
  /// A document answers itself.
  virtual HRESULT ownerDocument(IDOMDocument** document) = 0;
  virtual HRESULT namespaceURI(CXString* uri) = 0;
  virtual HRESULT prefix(CXString* prefix) = 0;
  virtual HRESULT localName(CXString* name) = 0;
};

struct IDOMAttr : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{A58C39F6-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT name(CXString* name) = 0;
  virtual HRESULT value(CXString* value) = 0;
  virtual HRESULT setValue(const CXString& value) = 0;
  virtual HRESULT specified(bool* result) = 0;
  virtual HRESULT ownerElement(IDOMElement** element) = 0;
};

struct IDOMElement : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{A58C39F9-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT getAttribute(const CXString& name, CXString* value) = 0;
  virtual HRESULT setAttribute(const CXString& name, const CXString& value) = 0;
  virtual HRESULT removeAttribute(const CXString& name) = 0;
  virtual HRESULT getAttributeNode(const CXString& name, IDOMAttr** attribute) = 0;
  /// Replaces the attribute of the same namespace and local name.
  virtual HRESULT setAttributeNode(IDOMAttr* attribute) = 0;
  virtual HRESULT removeAttributeNode(IDOMAttr* attribute) = 0;
  /// The descendants of that name in document order; "*" matches any.
  virtual HRESULT getElementsByTagName(const CXString& name, IDOMNodeList** elements) = 0;
  virtual HRESULT getAttributeNS(const CXString& uri, const CXString& localName, CXString* value) = 0;
  virtual HRESULT setAttributeNS(const CXString& uri, const CXString& qualifiedName, const CXString& value) = 0;
  virtual HRESULT removeAttributeNS(const CXString& uri, const CXString& localName) = 0;
  virtual HRESULT getAttributeNodeNS(const CXString& uri, const CXString& localName, IDOMAttr** attribute) = 0;
  virtual HRESULT setAttributeNodeNS(IDOMAttr* attribute) = 0;
  virtual HRESULT getElementsByTagNameNS(const CXString& uri, const CXString& localName, IDOMNodeList** elements) = 0;
  /// These two also answer E_FAIL when the result is false.
  virtual HRESULT hasAttribute(const CXString& name, bool* result) = 0;
  virtual HRESULT hasAttributeNS(const CXString& uri, const CXString& localName, bool* result) = 0;
  virtual HRESULT tagName(CXString* name) = 0;
};

struct IDOMText : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{1D9AD976-C691-11D4-B4D7-0050BAEBA6C7}"_guid;
};

struct IDOMComment : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{1D9AD977-C691-11D4-B4D7-0050BAEBA6C7}"_guid;
};

struct IDOMCDATASection : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{5E0B7C52-9A41-4F0D-8B6E-2C7D31A4F901}"_guid;
};

struct IDOMDocumentFragment : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{1D9AD972-C691-11D4-B4D7-0050BAEBA6C7}"_guid;
};

struct IDOMEntity : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{1D9AD974-C691-11D4-B4D7-0050BAEBA6C7}"_guid;
};

struct IDOMProcessingInstruction : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{1D9AD973-C691-11D4-B4D7-0050BAEBA6C7}"_guid;

  virtual HRESULT target(CXString* target) = 0;
  virtual HRESULT data(CXString* data) = 0;
};

/// Belongs to no document's tree. Internal subsets are not kept, so both maps and the subset are empty.
struct IDOMDocumentType : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{A58C39F4-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT name(CXString* name) = 0;
  virtual HRESULT entities(IDOMNamedNodeMap** map) = 0;
  virtual HRESULT notations(IDOMNamedNodeMap** map) = 0;
  virtual HRESULT publicId(CXString* id) = 0;
  virtual HRESULT systemId(CXString* id) = 0;
  virtual HRESULT internalSubset(CXString* subset) = 0;
};

struct IDOMImplementation : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{A58C39FA-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT hasFeature(const CXString& feature, const CXString& version, bool* result) = 0;
  virtual HRESULT createDocumentType(const CXString& name, const CXString& publicId, const CXString& systemId,
                                     IDOMDocumentType** type) = 0;
  /// An empty document; `type` may be null.
  virtual HRESULT createDocument(IDOMDocumentType* type, IDOMDocument** document) = 0;
};

struct IDOMDocument : IDOMNode {
  using Base = IDOMNode;
  static constexpr IID kIID = "{A58C39F3-C605-11D4-B4D6-0050BAEBA6C7}"_guid;

  virtual HRESULT createElement(const CXString& name, IDOMElement** element) = 0;
  virtual HRESULT createDocumentFragment(IDOMDocumentFragment** fragment) = 0;
  virtual HRESULT createTextNode(const CXString& data, IDOMText** text) = 0;
  virtual HRESULT createComment(const CXString& data, IDOMComment** comment) = 0;
  virtual HRESULT createCDATASection(const CXString& data, IDOMCDATASection** section) = 0;
  virtual HRESULT createProcessingInstruction(const CXString& target, const CXString& data,
                                              IDOMProcessingInstruction** instruction) = 0;
  virtual HRESULT createAttribute(const CXString& name, IDOMAttr** attribute) = 0;
  virtual HRESULT createEntityReference(const CXString& name, IDOMNode** reference) = 0;
  virtual HRESULT getElementsByTagName(const CXString& name, IDOMNodeList** elements) = 0;
  /// A copy of another document's node that belongs to this one.
  virtual HRESULT importNode(IDOMNode* node, bool deep, IDOMNode** copy) = 0;
  virtual HRESULT createElementNS(const CXString& uri, const CXString& qualifiedName, IDOMElement** element) = 0;
  virtual HRESULT createAttributeNS(const CXString& uri, const CXString& qualifiedName, IDOMAttr** attribute) = 0;
  virtual HRESULT getElementsByTagNameNS(const CXString& uri, const CXString& localName, IDOMNodeList** elements) = 0;
  /// The first element whose attribute "id" has that value.
  virtual HRESULT getElementById(const CXString& id, IDOMElement** element) = 0;
  virtual HRESULT doctype(IDOMDocumentType** type) = 0;
  virtual HRESULT implementation(IDOMImplementation** implementation) = 0;
  /// The first child element that was named like the document type. Without a document type there is none: use
  /// `xmlGetFirstElement` for the root of any document.
  virtual HRESULT documentElement(IDOMElement** element) = 0;
};

/// What a parser needs to build a document.
struct IDOMDocumentPrivate : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{07E2CFB1-08AC-11D5-A086-0080AD783050}"_guid;

  virtual HRESULT setDoctype(IDOMDocumentType* type) = 0;
  virtual HRESULT setDocumentElement(IDOMElement* element) = 0;
};
