/*
 * Reads a set of drawing defaults from a resource and hands them to a canvas's pen, brush and
 * colours.
 */
#include "framework/graphics/canvas_environment.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/numbered_resource.h"

void ZT_CanvasEnvironment::Load(int16_t resourceNumber) {
  constexpr size_t kRecordSize = 26;
  const std::vector<uint8_t> bytes = graphics::loadResource("ZTen", resourceNumber);
  // A record that is too short is refused before any field is written, so the settings are never
  // half old and half new.
  if (bytes.size() < kRecordSize) return;
  ByteReader reader(bytes);
  penSize_ = reader.u16();
  for (ZT_RGBColor* color : {&penColor_, &brushColor_, &foreground_, &background_})
    *color = graphics::readColor(reader);
  resourceNumber_ = resourceNumber;
}

void ZT_CanvasEnvironment::ApplyTo(ZT_Canvas& canvas) const {
  canvas.GetPen()->SetSize(penSize_);
  canvas.GetPen()->SetColor(penColor_);
  canvas.GetBrush()->SetColor(brushColor_);
  canvas.SetBackgroundColor(background_);
  canvas.SetForegroundColor(foreground_);
}
