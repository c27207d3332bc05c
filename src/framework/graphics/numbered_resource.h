// The framework's numbered resources: files named "<kind> <number>" in a module's resource folder,
// such as "Icon 128.png" or "ZTtx 200". Any thread may load them.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/bytes/byte_reader.h"
#include "framework/graphics/rgb_color.h"
#include "platform/gui/image.h"

namespace graphics {

/// The path of a module's file; empty for the running program.
using ResourceModule = std::string_view;

/// Empty when the module has no such resource.
std::vector<uint8_t> loadResource(std::string_view kind, int32_t number);
gui::Image loadBitmap(int32_t number, ResourceModule module = {});
gui::Image loadIcon(int32_t number);

/// Three 16-bit components, as resources store a colour.
ZT_RGBColor readColor(ByteReader& reader);

}  // namespace graphics
