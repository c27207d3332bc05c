/*
 * Walks, searches and lays out DOM trees. The loops rest on `firstChild` and `nextSibling`, which
 * answer null for a null node, so a search below a missing parent simply finds nothing. The
 * searches for elements share `findElement` and differ in where they start and in their predicate.
 * Beautifying runs in two passes, `xmlCompactNode` and then `indent`, and changes the caller's
 * tree.
 */
#include "base/xml/xml_nodes.h"

#include <algorithm>

namespace {

CXString readText(IDOMNode* node, HRESULT (IDOMNode::*getter)(CXString*)) {
  CXString text;
  if (node) (node->*getter)(&text);
  return text;
}

CInterfacePtr<IDOMNode> readNode(IDOMNode* node, HRESULT (IDOMNode::*getter)(IDOMNode**)) {
  CInterfacePtr<IDOMNode> related;
  if (node) (node->*getter)(related.out());
  return related;
}

std::vector<CInterfacePtr<IDOMNode>> itemsOf(IDOMNamedNodeMap* map) {
  // Without a map the count stays 0 and the list is empty.
  int32_t count = 0;
  if (map) map->length(&count);
  std::vector<CInterfacePtr<IDOMNode>> items(count);
  for (int32_t i = 0; i < count; ++i) map->item(i, items[i].out());
  return items;
}

/// Searches `node` and its following siblings.
template <class Predicate>
bool findElement(CInterfacePtr<IDOMNode> node, IDOMElement** element, Predicate wanted) {
  for (; node; node = xml::nextSibling(node)) {
    if (xml::typeOf(node) == DOMNodeType::kElement && wanted(node)) {
      return SUCCEEDED(node.as<IDOMElement>().handOut(element));
    }
  }
  return false;
}

bool anyElement(IDOMNode*) { return true; }

// Comparing counts is enough for `exactCount`, since each wanted attribute must also be found. If
// the pattern has only a=1, a node with a=1 and b=2 matches, but with `exactCount` the counts 2
// and 1 differ and it fails.
bool hasAttributesLike(IDOMNode* node, IDOMNamedNodeMap* pattern, bool exactCount) {
  CInterfacePtr<IDOMNamedNodeMap> attributes;
  if (FAILED(node->attributes(attributes.out()))) return false;
  const auto wanted = itemsOf(pattern);
  if (exactCount && itemsOf(attributes).size() != wanted.size()) return false;
  return std::ranges::all_of(wanted, [&](IDOMNode* model) {
    CInterfacePtr<IDOMNode> attribute;
    return SUCCEEDED(attributes->getNamedItem(xml::nameOf(model), attribute.out())) &&
           xml::valueOf(attribute).equals(xml::valueOf(model), kCompareIgnoreCase);
  });
}

CXString newLine(size_t depth) { return u'\n' + std::u16string(depth, u'\t'); }

// Puts a break before each child element and, one level shallower, before the parent's end tag.
// For a document whose root a holds b, a gets LF at depth 0, b gets LF and one tab at depth 1, and
// the end of a gets LF again. The elements are listed first, so the inserted texts do not disturb
// the walk.
bool indent(IDOMNode* node, size_t depth) {
  const auto elements = xml::childElements(node);
  for (IDOMElement* element : elements) {
    if (!xml::insertText(node, newLine(depth), element) || !indent(element, depth + 1)) return false;
  }
  // Without child elements the node's text stays untouched. If something else follows the last
  // element, such as a comment, no closing break is added.
  if (elements.empty() || xml::nextSibling(elements.back())) return true;
  return xml::insertText(node, depth > 0 ? newLine(depth - 1) : CXString());
}

}  // namespace

bool xmlGetFirstElement(IDOMNode* parent, IDOMElement** element) {
  return findElement(xml::firstChild(parent), element, anyElement);
}

bool xmlGetNextElement(IDOMNode* node, IDOMElement** element) {
  // Starts behind `node`, so passing in the last result steps through the elements without finding
  // the same one twice.
  return findElement(xml::nextSibling(node), element, anyElement);
}

bool xmlGetElementByName(IDOMNode* parent, const CXString& name, IDOMElement** element) {
  return findElement(xml::firstChild(parent), element, [&](IDOMNode* node) { return xml::nameOf(node) == name; });
}

bool xmlGetElementByNameNS(IDOMNode* parent, const CXString& uri, const CXString& name, IDOMElement** element) {
  return findElement(xml::firstChild(parent), element,
                     [&](IDOMNode* node) { return xml::nameOf(node) == name && xml::namespaceOf(node) == uri; });
}

bool xmlGetNamedChildNode(const CXString& name, IDOMNamedNodeMap* pattern, bool exactCount, IDOMNode* parent,
                          IDOMNode** child) {
  // Nodes of every type are looked at, so without a pattern the match need not be an element.
  for (auto node = xml::firstChild(parent); node; node = xml::nextSibling(node)) {
    if (!xml::nameOf(node).equals(name, kCompareIgnoreCase)) continue;
    if (!pattern || hasAttributesLike(node, pattern, exactCount)) return SUCCEEDED(node.handOut(child));
  }
  return false;
}

bool xmlCompactNode(IDOMNode* node) {
  const auto elements = xml::childElements(node);
  // Text that has no element beside it is content and stays.
  if (elements.empty()) return node != nullptr;
  for (auto next = xml::firstChild(node); next;) {
    // The next sibling is fetched before the removal, because a removed child no longer leads to
    // it.
    const auto child = std::exchange(next, xml::nextSibling(next));
    if (xml::typeOf(child) == DOMNodeType::kText && FAILED(node->removeChild(child))) return false;
  }
  return std::ranges::all_of(elements, xmlCompactNode);
}

// Compacting first removes the breaks of an earlier call, which would otherwise pile up.
bool xmlBeautifyNode(IDOMNode* node) { return xmlCompactNode(node) && indent(node, 0); }

namespace xml {

DOMNodeType typeOf(IDOMNode* node) {
  DOMNodeType type{};
  if (node) node->nodeType(&type);
  return type;
}

CXString nameOf(IDOMNode* node) { return readText(node, &IDOMNode::nodeName); }
CXString namespaceOf(IDOMNode* node) { return readText(node, &IDOMNode::namespaceURI); }
CXString valueOf(IDOMNode* node) { return readText(node, &IDOMNode::nodeValue); }

// Text inside child elements is left out: x, then an element holding y, then z gives xz.
CXString textOf(IDOMNode* node) {
  CXString text;
  for (auto child = firstChild(node); child; child = nextSibling(child)) {
    if (typeOf(child) == DOMNodeType::kText) text += valueOf(child);
  }
  return text;
}

CInterfacePtr<IDOMNode> firstChild(IDOMNode* parent) { return readNode(parent, &IDOMNode::firstChild); }
CInterfacePtr<IDOMNode> nextSibling(IDOMNode* node) { return readNode(node, &IDOMNode::nextSibling); }

std::vector<CInterfacePtr<IDOMElement>> childElements(IDOMNode* parent) {
  std::vector<CInterfacePtr<IDOMElement>> elements;
  for (auto child = firstChild(parent); child; child = nextSibling(child)) {
    // The cast answers null for a node that is not an element, which serves as the type test.
    if (auto element = child.as<IDOMElement>()) elements.push_back(std::move(element));
  }
  return elements;
}

std::vector<CInterfacePtr<IDOMNode>> attributesOf(IDOMNode* element) {
  CInterfacePtr<IDOMNamedNodeMap> map;
  if (element) element->attributes(map.out());
  return itemsOf(map);
}

// The parent's own document creates the text node, so both belong to the same tree.
bool insertText(IDOMNode* parent, const CXString& text, IDOMNode* before) {
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMText> node;
  return parent && SUCCEEDED(parent->ownerDocument(document.out())) &&
         SUCCEEDED(document->createTextNode(text, node.out())) && SUCCEEDED(parent->insertBefore(node, before));
}

}  // namespace xml
