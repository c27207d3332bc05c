/*
 * Walks a DOM tree recursively and sends it as markup to an output object, whose success is asked
 * for once at the end. Prefixes are not taken over as they stand: each namespace is looked up in a
 * chain of scopes, one per open element, and is declared when it is new there. For a document
 * element the whole tree is searched first, so that the root carries the declarations.
 */
#include "base/xml/xml_writer.h"

#include "base/error/error.h"
#include "base/xml/namespace_defs.h"
#include "base/xml/xml_nodes.h"

namespace {

// Attribute escaping also replaces quotation marks, so a value cannot end its literal early.
CXString quoted(const CXString& value) { return u'"' + xml::escape(value.view(), XMLEscape::kAttribute) + u'"'; }

/// Identifiers know no character references, so one that holds a quotation mark stands in apostrophes.
CXString quotedIdentifier(const CXString& id) {
  const CXString mark = id.indexOf(u'"') == CXString::kNotFound ? u"\"" : u"'";
  return mark + id + mark;
}

struct QualifiedName {
  CXString name;
  /// Empty when the namespace was in scope already.
  CXString declaration;
};

// Changes the scope when the namespace is new, so a second call for the same node returns no
// declaration and the caller must write out the first. If ns already stands for u, a node c in v
// gives the name ns1:c and a declaration of ns1.
QualifiedName resolve(IDOMNode* node, CNamespaceDefs& scope) {
  CXString local;
  node->localName(&local);
  const CXString uri = xml::namespaceOf(node);
  // Declarations made here always bind a prefix and never a default namespace, so a bare name
  // stays outside every namespace.
  if (uri.isEmpty()) return {local};
  if (const CXString* known = scope.findPrefix(uri)) return {*known + u':' + local};

  CXString preferred;
  node->prefix(&preferred);
  const CXString prefix = scope.declareNamespace(uri, preferred);
  return {prefix + u':' + local, u"xmlns:" + prefix + u'=' + quoted(uri)};
}

// An empty part leaves no separator behind, so callers can pass a declaration without testing
// whether there is one.
void appendPart(CXString& text, char16_t separator, const CXString& part) {
  if (part.isEmpty()) return;
  if (!text.isEmpty()) text += separator;
  text += part;
}

// One scope serves the whole walk, so a namespace is declared once however often it occurs. The
// recursion goes as deep as the tree.
void declareAllNamespaces(IDOMNode* element, CNamespaceDefs& scope, CXString& declarations) {
  appendPart(declarations, u'\n', resolve(element, scope).declaration);
  for (IDOMNode* attribute : xml::attributesOf(element)) {
    appendPart(declarations, u'\n', resolve(attribute, scope).declaration);
  }
  for (IDOMElement* child : xml::childElements(element)) declareAllNamespaces(child, scope, declarations);
}

// Compares object identity. A document without a type has no document element, so even its root
// gives false, and namespaces are then declared where they are used.
bool isDocumentElement(IDOMNode* element) {
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  return SUCCEEDED(element->ownerDocument(document.out())) && SUCCEEDED(document->documentElement(root.out())) &&
         root.get() == element;
}

class NodeWriter {
 public:
  explicit NodeWriter(CXMLOutput& output) : output_(output) {}

  void write(IDOMNode* node, const CNamespaceDefs& scope) {
    using enum DOMNodeType;
    // Elements and documents return at once because they write their own children. The other kinds
    // go on to the common loop below.
    switch (xml::typeOf(node)) {
      case kElement:
        return writeElement(node, scope);
      case kDocument:
        return writeDocument(node, scope);
      case kText:
        output_.writeString(xml::valueOf(node).view(), XMLEscape::kText);
        break;
      case kCDATASection:
        writeCDATA(xml::valueOf(node));
        break;
      case kProcessingInstruction:
        markup(u"<?" + xml::nameOf(node) + u' ' + xml::valueOf(node) + u"?>");
        break;
      case kComment:
        writeComment(xml::valueOf(node));
        break;
      default:
        break;
    }
    writeChildren(node, scope);
  }

 private:
  void markup(const CXString& text) { output_.writeString(text.view()); }

  void writeChildren(IDOMNode* parent, const CNamespaceDefs& scope) {
    // Stops once the output has failed, as the rest could not be saved either.
    for (auto child = xml::firstChild(parent); child && output_.good(); child = xml::nextSibling(child)) {
      write(child, scope);
    }
  }

  void writeElement(IDOMNode* element, const CNamespaceDefs& outer) {
    // Refers to the outer scope, which must outlive it. Declarations made here end with the
    // element, so a sibling repeats them unless an outer element made them.
    CNamespaceDefs scope(&outer);
    CXString collected;
    // Must precede the resolving of names, which then finds the namespaces known and adds no
    // further declarations.
    if (isDocumentElement(element)) declareAllNamespaces(element, scope, collected);
    const QualifiedName own = resolve(element, scope);

    CXString tag = u"<" + own.name;
    appendPart(tag, u' ', collected);
    appendPart(tag, u' ', own.declaration);
    for (IDOMNode* attribute : xml::attributesOf(element)) {
      const auto [name, declaration] = resolve(attribute, scope);
      appendPart(tag, u' ', declaration);
      appendPart(tag, u' ', name + u'=' + quoted(xml::valueOf(attribute)));
    }
    markup(tag + u'>');
    writeChildren(element, scope);
    markup(u"</" + own.name + u'>');
  }

  /// Around the root element, text is white space or processing instructions, and references are not allowed.
  void writeDocument(IDOMNode* document, const CNamespaceDefs& scope) {
    CInterfacePtr<IDOMDocumentType> type;
    if (SUCCEEDED(queryInterface<IDOMDocument>(document)->doctype(type.out()))) writeDoctype(type);
    for (auto child = xml::firstChild(document); child; child = xml::nextSibling(child)) {
      if (xml::typeOf(child) == DOMNodeType::kText) {
        CXString text = xml::valueOf(child);
        // Text escaping would turn CR into a character reference, so the line break goes out raw.
        text.replaceAllSubstrings(u"\n", u"\r");
        markup(text);
      } else {
        write(child, scope);
      }
    }
  }

  void writeDoctype(IDOMDocumentType* type) {
    CXString publicId;
    CXString systemId;
    type->publicId(&publicId);
    type->systemId(&systemId);

    CXString text = u"<!DOCTYPE";
    appendPart(text, u' ', xml::nameOf(type));
    // XML demands a system identifier after a public one, so an empty one is still written, as an
    // empty literal.
    if (!publicId.isEmpty()) {
      text += u" PUBLIC " + quotedIdentifier(publicId) + u' ' + quotedIdentifier(systemId);
    } else if (!systemId.isEmpty()) {
      text += u" SYSTEM " + quotedIdentifier(systemId);
    }
    markup(text + u'>');
  }

  void writeCDATA(CXString text) {
    // The end mark cannot be escaped within a section, so it is split over two: a]]>b becomes one
    // section with a]] and another with >b.
    text.replaceAllSubstrings(u"]]>", u"]]]]><![CDATA[>");
    markup(u"<![CDATA[");
    markup(text);
    markup(u"]]>");
  }

  // Comments may not hold two hyphens in a row. Three need a second pass: --- becomes - -- and
  // then - - -. The space before the closing mark keeps a final hyphen apart from it.
  void writeComment(CXString text) {
    while (text.contains(u"--")) text.replaceAllSubstrings(u"--", u"- -");
    markup(u"<!-- ");
    output_.writeString(text.view(), XMLEscape::kText);
    markup(u" -->");
  }

  CXMLOutput& output_;
};

bool writeWhole(IDOMNode* node, CXMLOutput&& output) {
  if (!node) return fail(Error::kBadArgument);
  // The output is finished even if the declaration failed, since that call delivers the verdict on
  // all writes.
  if (output.writeDeclaration()) NodeWriter(output).write(node, CNamespaceDefs());
  return output.finish();
}

}  // namespace

bool xmlNodeToStream(IDOMNode* node, XMLEncoding encoding, IDataStream* stream) {
  if (!stream) return fail(Error::kBadArgument);
  return writeWhole(node, CXMLStreamOutput(encoding, stream));
}

bool xmlNodeToNewHdl(IDOMNode* node, XMLEncoding encoding, Handle* text) {
  // Handed out after the writing has succeeded, so a failure gives the caller no half-written
  // text.
  OwnedHandle handle = OwnedHandle::create();
  return handle && writeWhole(node, CXMLHdlOutput(encoding, handle)) && handle.handOut(text);
}
