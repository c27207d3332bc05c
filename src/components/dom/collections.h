// Lists and maps of DOM nodes. Each keeps the document of its nodes alive.
#pragma once

#include "components/dom/node.h"

namespace dom {

CInterfacePtr<IDOMNodeList> childrenOf(Node& parent);

/// The elements below `root` in document order. "*" matches any name or namespace.
CInterfacePtr<IDOMNodeList> elementsBelow(Node& root, const CXString& name);
CInterfacePtr<IDOMNodeList> elementsBelow(Node& root, const CXString& uri, const CXString& localName);

/// Stays empty for a node that is no element.
CInterfacePtr<IDOMNamedNodeMap> attributesOf(Node& node);

}  // namespace dom
