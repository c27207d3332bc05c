/*
 * Keeps the style values of a text and fills them from arguments, another trait or a resource.
 * Constructor and loader both pass the name through SetFontName, as the dialog font also decides
 * size and face.
 */
#include "framework/graphics/text_trait.h"

#include "framework/graphics/numbered_resource.h"

namespace {

constexpr int16_t kDialogFontSize = 10;
constexpr size_t kMaxFontNameLength = 255;

}  // namespace

ZT_TextTrait::ZT_TextTrait(int16_t fontNumber) : style_{.fontNumber = fontNumber} {}

ZT_TextTrait::ZT_TextTrait(const CXString& fontName, int16_t size, int16_t fontNumber, uint8_t style,
                           int16_t justification, int16_t transferMode, const ZT_RGBColor& color)
    : style_{fontNumber, {}, size, style, justification, transferMode, color} {
  // Comes after the other values are in place, since it may override size and face.
  SetFontName(fontName);
}

ZT_TextTrait& ZT_TextTrait::operator=(const ZT_TextTrait& other) {
  style_ = other.style_;
  return *this;
}

void ZT_TextTrait::SetFontName(const CXString& name) {
  style_.fontName = name;
  if (name.view() != kZT_DialogFontName) return;
  style_.size = kDialogFontSize;
  style_.face = kFace_Plain;
}

void ZT_TextTrait::LoadTextTrait(int16_t resourceNumber) {
  const std::vector<uint8_t> bytes = graphics::loadResource("ZTtx", resourceNumber);
  ByteReader reader(bytes);
  // Read into a local style and checked once after the last field, so that incomplete data leaves
  // this trait as it was.
  Style loaded{.fontNumber = kNone};
  reader.skip(sizeof(int16_t));
  loaded.size = reader.i16();
  loaded.face = reader.u8();
  // The face ends at offset 5, and the next field starts at 6.
  reader.alignTo(sizeof(int16_t));
  loaded.justification = reader.i16();
  loaded.transferMode = reader.i16();
  loaded.color = graphics::readColor(reader);
  const std::string_view name = reader.zeroTerminatedText().substr(0, kMaxFontNameLength);
  if (!reader.ok()) return;
  style_ = loaded;
  SetFontName(name);
  resourceNumber_ = resourceNumber;
}
