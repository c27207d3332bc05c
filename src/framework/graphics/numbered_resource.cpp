/*
 * Builds a resource's file name from its kind, number and extension, looks it up for the owning
 * module and reads the whole file. Pictures are decoded from those bytes; other kinds are returned
 * raw.
 */
#include "framework/graphics/numbered_resource.h"

#include "base/resources/resource_files.h"
#include "platform/system/file.h"
#include "platform/system/folders.h"

namespace graphics {
namespace {

constexpr uint8_t kLanguageInForce = 0;

std::vector<uint8_t> loadFile(std::string_view kind, int32_t number, std::string_view extension,
                              ResourceModule module) {
  const std::string name = std::string(kind) + ' ' + std::to_string(number) + std::string(extension);
  const osFileSpec owner(module.empty() ? platform::executablePath() : std::string(module));
  const std::optional<ResourceFile> file = findResourceFile(name, owner, kLanguageInForce);
  // A file that is not found and one that cannot be read both end as no bytes, so callers cannot
  // tell them apart.
  const std::string bytes = file ? platform::readFile(file->path.toUtf8()).value_or("") : "";
  return {bytes.begin(), bytes.end()};
}

}  // namespace

std::vector<uint8_t> loadResource(std::string_view kind, int32_t number) { return loadFile(kind, number, "", {}); }

gui::Image loadBitmap(int32_t number, ResourceModule module) {
  return gui::Image::decode(loadFile("Bitmap", number, ".png", module));
}

gui::Image loadIcon(int32_t number) { return gui::Image::decode(loadFile("Icon", number, ".png", {})); }

// The braces guarantee reading from left to right; as arguments in parentheses the three reads
// could come in any order.
ZT_RGBColor readColor(ByteReader& reader) { return {reader.u16(), reader.u16(), reader.u16()}; }

}  // namespace graphics
