// Finding one's way in a DOM tree, and laying it out. No state. Out arguments are set only on success, and a null node
// has no children.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/dom/dom.h"
#include "platform/com/interface_ptr.h"

/// The first child, and the first following sibling, that is an element.
bool xmlGetFirstElement(IDOMNode* parent, IDOMElement** element);
bool xmlGetNextElement(IDOMNode* node, IDOMElement** element);

bool xmlGetElementByName(IDOMNode* parent, const CXString& name, IDOMElement** element);
bool xmlGetElementByNameNS(IDOMNode* parent, const CXString& uri, const CXString& name, IDOMElement** element);

/// The first child of that name that has all attributes of `pattern` (which may be null), and with `exactCount` no
/// others. The child's name and the attributes' values are compared without case.
bool xmlGetNamedChildNode(const CXString& name, IDOMNamedNodeMap* pattern, bool exactCount, IDOMNode* parent,
                          IDOMNode** child);

/// Removes all text that lies beside elements.
bool xmlCompactNode(IDOMNode* node);
/// Compacts, then puts each element on a line of its own, indented by tabs.
bool xmlBeautifyNode(IDOMNode* node);

/// Short forms, which answer an empty value for what is not there.
namespace xml {

DOMNodeType typeOf(IDOMNode* node);
CXString nameOf(IDOMNode* node);
CXString namespaceOf(IDOMNode* node);
CXString valueOf(IDOMNode* node);
/// The node's own text children, joined.
CXString textOf(IDOMNode* node);

CInterfacePtr<IDOMNode> firstChild(IDOMNode* parent);
CInterfacePtr<IDOMNode> nextSibling(IDOMNode* node);
std::vector<CInterfacePtr<IDOMElement>> childElements(IDOMNode* parent);
std::vector<CInterfacePtr<IDOMNode>> attributesOf(IDOMNode* element);

/// Adds a text node in front of `before`, or at the end.
bool insertText(IDOMNode* parent, const CXString& text, IDOMNode* before = nullptr);

}  // namespace xml
