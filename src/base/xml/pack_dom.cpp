// Packs to and from DOM elements.
#include <algorithm>

#include "base/error/error.h"
#include "base/xml/pack_form.h"
#include "base/xml/pack_value_text.h"
#include "base/xml/pack_xml.h"
#include "base/xml/xml_nodes.h"

namespace pack_form {
namespace {

// Builds a DOM tree from the calls of the walk. The stack holds the open elements; each is
// appended to its parent when it closes, with its content complete, and the last one to close is
// the root.
class ElementBuilder final : public ElementSink {
 public:
  explicit ElementBuilder(IDOMDocument* document) : document_(document) {}

  bool open(std::string_view name, std::span<const Attribute> attributes) override {
    auto& element = open_.emplace_back();
    if (FAILED(document_->createElementNS(uri_, name, element.out()))) return false;
    return std::ranges::all_of(attributes, [&](const Attribute& attribute) {
      return SUCCEEDED(element->setAttributeNS(uri_, attribute.name, attribute.value));
    });
  }

  bool value(PackView leaf) override {
    std::u16string text;
    formatValue(leaf, [&](std::u16string_view piece) { text += piece; });
    return xml::insertText(open_.back(), std::move(text));
  }

  bool close(std::string_view, bool) override {
    // Taken off the stack first, so that back() is then the parent. The root has none and stays in
    // closed_ for the caller.
    closed_ = std::move(open_.back());
    open_.pop_back();
    return open_.empty() || SUCCEEDED(open_.back()->appendChild(closed_));
  }

  const CInterfacePtr<IDOMElement>& lastClosed() const { return closed_; }

 private:
  IDOMDocument* const document_;
  const CXString uri_ = kNamespace;
  std::vector<CInterfacePtr<IDOMElement>> open_;
  CInterfacePtr<IDOMElement> closed_;
};

std::optional<std::string> attributeOf(IDOMElement* element, std::string_view name) {
  CXString value;
  if (FAILED(element->getAttributeNS(kNamespace, name, &value))) return std::nullopt;
  return value.toUtf8();
}

// None refuses the element: its stored_as names no type or a container, or its byte order is
// neither of the two known words. A missing or malformed key is no failure here, since attach
// decides whether the parent needs one.
std::optional<Placement> placementOf(IDOMElement* element) {
  const auto key = decodeKey(attributeOf(element, kKeyAttribute).value_or(""));
  const auto storedAs = attributeOf(element, kStoredAsAttribute);
  if (!storedAs) return Placement{key};

  const auto outerType = typeOfElement(*storedAs);
  const std::string order = attributeOf(element, kByteOrderAttribute).value_or(std::string(kLittleEndian));
  if (!outerType || pack_type::isContainer(*outerType)) return std::nullopt;
  if (order != kLittleEndian && order != kBigEndian) return std::nullopt;
  return Placement{key, outerType, order == kBigEndian};
}

bool readInto(Pack& parent, IDOMElement* element, int depth);

// An empty pack means failure. The root has depth 0, so at most kMaxPackDepth containers can be
// nested, while a value may still lie inside the innermost.
Pack readValue(FourCC type, IDOMElement* element, int depth) {
  if (!pack_type::isContainer(type)) return parseValue(type, xml::textOf(element).view());
  if (depth >= kMaxPackDepth) return {};
  Pack container = type == pack_type::kRecord ? Pack::record() : Pack::list();
  for (IDOMElement* child : xml::childElements(element)) {
    if (!readInto(container, child, depth + 1)) return {};
  }
  return container;
}

// An element of a foreign namespace counts as success and is passed over with its content. An
// unknown name in the pack namespace fails the whole read.
bool readInto(Pack& parent, IDOMElement* element, int depth) {
  if (xml::namespaceOf(element) != kNamespace) return true;
  const auto type = typeOfElement(xml::nameOf(element).toUtf8());
  const auto placement = placementOf(element);
  return type && placement && attach(readValue(*type, element, depth), *placement, parent);
}

CInterfacePtr<IDOMElement> rootElementOf(IDOMNode* node) {
  const auto document = queryInterface<IDOMDocument>(node);
  if (!document) return queryInterface<IDOMElement>(node);
  CInterfacePtr<IDOMElement> root;
  if (FAILED(document->documentElement(root.out()))) xmlGetFirstElement(document, root.out());
  return root;
}

}  // namespace
}  // namespace pack_form

bool xmlPackToNode(ConstHandle pack, IDOMDocument* document, IDOMNode** node) {
  if (!document) return fail(Error::kBadArgument);
  pack_form::ElementBuilder builder(document);
  return pack_form::walk(PackView(pack), builder) && SUCCEEDED(builder.lastClosed().handOut(node));
}

bool xmlNodeToPack(IDOMNode* node, Handle* pack) {
  const auto root = pack_form::rootElementOf(node);
  // Reading the root as an item of a temporary list spares it a key and lets it take the same path
  // as its descendants. A foreign root leaves the list empty, which the count catches.
  Pack holder = Pack::list();
  return root && pack_form::readInto(holder, root, 0) && holder.view().count() == 1 &&
         upkListGetIndPack(holder.get(), 0, pack);
}
