// Writes a pack as XML text without building a DOM.
#include "base/error/error.h"
#include "base/xml/pack_form.h"
#include "base/xml/pack_value_text.h"
#include "base/xml/pack_xml.h"

namespace pack_form {
namespace {

class TextWriter final : public ElementSink {
 public:
  TextWriter(CXMLOutput& output, bool indent) : output_(output), indent_(indent) {}

  bool open(std::string_view name, std::span<const Attribute> attributes) override {
    std::string tag = newLine().append("<ns:").append(name);
    for (const Attribute& attribute : attributes) {
      // The values need no escaping: they are type names, byte order words, or keys in which
      // encodeKey leaves only letters, digits and "%".
      tag.append(" ns:").append(attribute.name).append("=\"").append(attribute.value).append("\"");
    }
    if (depth_++ == 0) tag.append(" xmlns:ns=\"").append(kNamespace).append("\"");
    return output_.writeChars(tag += '>');
  }

  bool value(PackView leaf) override {
    formatValue(leaf, [&](std::u16string_view piece) { output_.writeString(piece, XMLEscape::kText); });
    // The callback cannot report a failure, so the output is asked once after the last piece.
    return output_.good();
  }

  bool close(std::string_view name, bool isContainer) override {
    // Lowered before newLine runs, so that the end tag lines up with its start tag. The end tag of
    // a value follows the text directly, as a line break there would become part of a string.
    --depth_;
    return output_.writeChars((isContainer ? newLine() : "").append("</ns:").append(name).append(">"));
  }

 private:
  std::string newLine() const { return indent_ ? '\n' + std::string(depth_, '\t') : ""; }

  CXMLOutput& output_;
  const bool indent_;
  size_t depth_ = 0;
};

}  // namespace
}  // namespace pack_form

bool xmlPackToXMLDataStream(ConstHandle pack, XMLEncoding encoding, bool indent, IDataStream* stream) {
  if (!stream) return fail(Error::kBadArgument);
  // Emptied before the pack is looked at, so the old content is gone even when the walk fails.
  if (FAILED(stream->setSize(0)) || FAILED(stream->setPosition(0))) return false;
  CXMLStreamOutput output(encoding, stream);
  pack_form::TextWriter writer(output, indent);
  return output.writeDeclaration() && pack_form::walk(PackView(pack), writer) && output.finish();
}
