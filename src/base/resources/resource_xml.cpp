#include "base/resources/resource_xml.h"

#include "base/xml/xml_nodes.h"

namespace {

/// Descriptions mark their variants "win" or "mac"; ours is the first.
constexpr char16_t kOurPlatform[] = u"win";

bool isForThisPlatform(IDOMElement* element) {
  CXString platform;
  return FAILED(element->getAttribute(u"platform", &platform)) || platform == kOurPlatform;
}

}  // namespace

IDOMElement* getNextDOMElement(IDOMDocument* document, IDOMNode* parent, IDOMElement* current, CXString* name) {
  CInterfacePtr<IDOMElement> root;
  if (!current && !parent && document && SUCCEEDED(document->documentElement(root.out()))) parent = root;

  CInterfacePtr<IDOMElement> element;
  if (!(current ? xmlGetNextElement(current, element.out()) : xmlGetFirstElement(parent, element.out())))
    return nullptr;
  if (name) element->nodeName(name);
  return element.get();
}

bool getNodeValue_withAllSiblings(IDOMNode* first, CXString* text, bool trim) {
  CXString joined;
  if (!first || FAILED(first->nodeValue(&joined))) return false;
  for (auto node = xml::nextSibling(first); node && xml::typeOf(node) == DOMNodeType::kText;
       node = xml::nextSibling(node)) {
    joined += xml::valueOf(node);
  }
  *text = trim ? joined.trimmed() : std::move(joined);
  return true;
}

bool rsrcFindDialogTitle(IDOMDocument* document, CXString* title) {
  title->clear();
  CXString name;
  for (IDOMElement* element = nullptr; (element = getNextDOMElement(document, nullptr, element, &name));) {
    const auto first = xml::firstChild(element);
    if (name == u"title" && first && isForThisPlatform(element))
      return getNodeValue_withAllSiblings(first, title, true);
  }
  return false;
}
