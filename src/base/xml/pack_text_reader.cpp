// Reads XML text into a pack without building a DOM.
#include "base/xml/pack_form.h"
#include "base/xml/pack_value_text.h"
#include "base/xml/pack_xml.h"
#include "base/xml/xml_parser.h"

namespace pack_form {
namespace {

/// Values that mean nothing here are no failure.
Placement placementOf(std::span<const xml::Attribute> attributes) {
  // An unknown stored_as, or one that names a container, leaves a plain item. Every byte order
  // other than "intel" counts as big endian.
  Placement placement;
  for (const auto& [name, value] : attributes) {
    if (name.uri != kNamespace) continue;
    if (name.local == kKeyAttribute) placement.key = decodeKey(value);
    if (name.local == kStoredAsAttribute) placement.storedAs = typeOfElement(value);
    if (name.local == kByteOrderAttribute) placement.bigEndian = value != kLittleEndian;
  }
  if (placement.storedAs && pack_type::isContainer(*placement.storedAs)) placement.storedAs.reset();
  return placement;
}

/// Keeps only the open elements and the text of the current value. Foreign elements may lie around the root; inside
/// it they are skipped with their content.
class CParametersPack final : public xml::Handler {
 public:
  bool startElement(const xml::Name& name, std::span<const xml::Attribute> attributes) override {
    // After the root has closed, further elements are skipped. Child elements of a value are
    // skipped too, but the text on both sides of them still belongs to the value.
    if (skippedDepth_ > 0 || result_ || inValue()) return skip();
    // A foreign element around the root leaves no trace here; its end tag finds open_ empty and is
    // ignored in the same way.
    if (name.uri != kNamespace) return open_.empty() || skip();

    const auto type = typeOfElement(name.local);
    if (!type || (open_.empty() && !pack_type::isContainer(*type))) return false;
    const Placement placement = placementOf(attributes);
    // Caught before the element is opened, because attach would refuse it at the end tag and fail
    // the whole read.
    if (!open_.empty() && open_.back().type == pack_type::kRecord && !placement.key) return skip();
    return push(*type, placement);
  }

  bool characters(std::string_view piece) override {
    if (skippedDepth_ == 0 && inValue()) text_ += xml::toSystemText(piece);
    return true;
  }

  bool endElement() override {
    if (skippedDepth_ > 0) {
      --skippedDepth_;
      return true;
    }
    return open_.empty() || pop();
  }

  bool handOut(Handle* pack) { return result_.handOut(pack); }

 private:
  struct OpenElement {
    FourCC type;
    Placement placement;
    Pack content;
  };

  bool inValue() const { return !open_.empty() && !pack_type::isContainer(open_.back().type); }

  // Counts nested elements, so that the end tag of the outermost skipped one is recognised.
  bool skip() {
    ++skippedDepth_;
    return true;
  }

  bool push(FourCC type, const Placement& placement) {
    open_.push_back({type, placement});
    if (inValue()) return true;
    open_.back().content = type == pack_type::kRecord ? Pack::record() : Pack::list();
    // The new element is already counted, so exactly kMaxPackDepth nested containers are allowed.
    // Values have returned above and do not count.
    return open_.back().content && open_.size() <= kMaxPackDepth;
  }

  bool pop() {
    if (inValue()) open_.back().content = parseValue(open_.back().type, text_.release());
    OpenElement closed = std::move(open_.back());
    open_.pop_back();
    if (!open_.empty()) return attach(std::move(closed.content), closed.placement, open_.back().content);
    // The root has no parent to be stored in, so its placement is dropped and a stored_as on it
    // has no effect.
    result_ = std::move(closed.content);
    return true;
  }

  std::vector<OpenElement> open_;
  int skippedDepth_ = 0;
  // One buffer is enough, since no second value can open inside a value.
  CXString text_;
  Pack result_;
};

bool toPack(CXMLReaderBase&& reader, Handle* pack) {
  CParametersPack builder;
  // Nothing is handed out until the parser has accepted the whole text, so an error after the end
  // of the root still fails the read.
  return reader.parse(builder) && builder.handOut(pack);
}

}  // namespace
}  // namespace pack_form

bool xmlDataStreamToPack(IDataStream* stream, Handle* pack) {
  return pack_form::toPack(CXMLReaderStream(stream), pack);
}

bool xmlBufferToPack(const void* bytes, size_t size, Handle* pack) {
  return pack_form::toPack(CXMLReaderPtr(bytes, size), pack);
}
