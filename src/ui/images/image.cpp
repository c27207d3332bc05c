/*
 * Fills an image from a picture, pixels, encoded bytes, a pixmap or a module resource, and draws
 * it on a canvas. Pixels reach bitmap_ through keep, which also sets the size, while a picture is
 * merely referenced and draws itself. Turned pixels and the variant for dark backgrounds are made
 * when a drawing first needs them, and kept until cleanup or, for the turned ones, until another
 * rotation is asked for.
 */
#include "ui/images/image.h"

#include "base/bytes/byte_order.h"
#include "base/error/error.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/pixels/pixel_map.h"
#include "base/pixels/windows_bitmap.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "base/values/value_objects.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "platform/gui/screen.h"
#include "platform/gui/symbols.h"
#include "platform/system/file.h"

namespace {

constexpr uint32_t kQuarterTurn = 1;
constexpr uint32_t kHalfTurn = 2;
constexpr uint32_t kFullTurn = 4;

constexpr std::u16string_view kExtension = u".png";
constexpr std::u16string_view kFineEnding = u"@2x.png";
constexpr double kFineScale = 2;

/// The symbol in the file, or the same with more pixels if the screen has them.
gui::Image loadSymbol(const CXString& path, const std::string& file) {
  if (path.view().ends_with(kExtension) && gui::screenScale() > 1) {
    const CXString fine = CXString(path.view().substr(0, path.view().size() - kExtension.size())) + kFineEnding;
    if (const auto bytes = platform::readFile(nativePath(fine))) return gui::decodeSymbol(bytesOf(*bytes), kFineScale);
  }
  return gui::Image::decode(bytesOf(file));
}

/// A whole image that is turned also covers the line before the edges that its origin has moved across.
gui::Rect coveredBy(gui::Rect destination, uint32_t turns) {
  if (turns == kQuarterTurn || turns == kHalfTurn) --destination.left;
  if (turns == kHalfTurn) --destination.top;
  return destination;
}

}  // namespace

const osFileSpec* baseLibraryModule() { return &GetModuleRsrcFile()->module; }

// Assigning a fresh object also drops the turned and dark copies, which would otherwise go on
// showing the old pixels.
void CUI_Image::cleanup() { *this = CUI_Image(); }

bool CUI_Image::keep(const gui::Image& bitmap, const CXString& name) {
  if (bitmap.isNull()) return fail(ImageError::kNotAnImage, name);
  bitmap_ = bitmap;
  size_ = bitmap.size();
  return true;
}

bool CUI_Image::initialize(CUI_Picture* picture) {
  // The picture that the image has now must survive being given again.
  const ZT_Ref<CUI_Picture> previous = picture_;
  cleanup();
  if (!picture || !picture->determineSize()) return false;
  picture_ = picture;
  size_ = {picture->Width(), picture->Height()};
  return true;
}

bool CUI_Image::initialize(const gui::Image& bitmap) {
  cleanup();
  return keep(bitmap, {});
}

bool CUI_Image::initialize(const void* data, uint32_t length) {
  return initialize(gui::Image::decode({static_cast<const uint8_t*>(data), length}));
}

bool CUI_Image::initialize(const CXString& name, const osFileSpec* module) {
  cleanup();
  if (!module) return fail(Error::kBadArgument);
  // Has to follow cleanup, which resets the flag.
  isSymbol_ = true;
  // A file that cannot be read and one that cannot be decoded both yield false, so either sends
  // the search on to the next folder.
  const auto loadFrom = [&](ResourceFolder folder) {
    const CXString path = getResourceFileSpec(name, *module, uiuGetModuleDefaultLanguage(), folder);
    const auto bytes = platform::readFile(nativePath(path));
    return bytes ? keep(loadSymbol(path, *bytes), path) : reportError(Error::kFileNotFound, path);
  };
  {
    // The first two folders may fail without leaving an error; the last attempt runs outside this
    // scope, so its error is the one reported.
    const ErrorSilencer silence;
    if (loadFrom(ResourceFolder::kOfLanguage) || loadFrom(ResourceFolder::kCommon)) return true;
  }
  return loadFrom(ResourceFolder::kEnglish);
}

bool CUI_Image::setIPixmap(IPixmap* pixmap) {
  cleanup();
  return !pixmap || keep(opmImageFromPixmap(pixmap), {});
}

bool CUI_Image::getIPixmap(IPixmap** result, gui::Color background) const {
  if (bitmap_.isNull()) return fail(Error::kBadArgument);
  // Painting over a filled image of the same size and scale puts the background into the clear
  // places before the conversion.
  gui::Image opaque(bitmap_.size(), background, bitmap_.scale());
  gui::Port(opaque).drawImage(bitmap_, bitmap_.bounds(), opaque.bounds());
  IComponentsFactory* factory = componentsFactory();
  OwnedPixelMap map;
  CInterfacePtr<IPixmap> pixmap;
  if (!factory || !opmConvertFromWindowsBitmap(opaque, map) || !upmSetAlignment(map, RowAlignment::kByte) ||
      FAILED(factory->newPixmap(pixmap.out()))) {
    return false;
  }
  const auto operations = pixmap.as<IPixmapOperations>();
  // The result is handed out last, so a pixmap whose format or pixels could not be set does not
  // reach the caller.
  return operations && SUCCEEDED(operations->setFormat(map.depth, map.width, map.height)) &&
         SUCCEEDED(operations->setPixels(map.depth, map.width, map.height, map.byteCount(), map.row(0), 0, 0, map.width,
                                         map.height)) &&
         SUCCEEDED(pixmap.handOut(result));
}

const gui::Image& CUI_Image::turned(uint32_t quarterTurns) const {
  if (quarterTurns == 0) return bitmap_;
  // turnedBy_ starts at 0 and zero turns have returned above, so the first rotation is computed.
  // One result is kept: alternating between 1 and 3 rotates the pixels anew each time.
  if (std::exchange(turnedBy_, quarterTurns) != quarterTurns) turned_ = bitmap_.rotated(quarterTurns);
  return turned_;
}

const gui::Image& CUI_Image::shownOn(const ZT_Canvas& canvas, uint32_t quarterTurns) const {
  // A turned symbol keeps its ordinary colours even on a dark canvas.
  if (!isSymbol_ || quarterTurns != 0 || !theme::isDark(canvas.GetBackgroundColor())) return turned(quarterTurns);
  if (symbolOnDark_.isNull()) symbolOnDark_ = gui::symbolForDarkBackground(bitmap_);
  return symbolOnDark_;
}

void CUI_Image::Draw(ZT_Canvas* canvas, const ZT_Rect& destination, const ZT_Rect* source, uint32_t rotation) const {
  gui::Port* port = canvas ? canvas->GetPlatformPort() : nullptr;
  if (!port) return;
  if (picture_) return picture_->Draw(*canvas, destination);

  const uint32_t turns = rotation % kFullTurn;
  const gui::Image& shown = shownOn(*canvas, turns);
  if (source) {
    port->drawImage(shown, gui::ordered(*source), destination);
  } else {
    port->drawImage(shown, shown.bounds(), coveredBy(destination, turns));
  }
}

void CUI_Image::DrawCentered(ZT_Canvas* canvas, const ZT_Rect& area) const {
  // A 16 x 16 image in a 40 x 20 area is offset by 12 and 2; one much larger than the area gets
  // negative offsets.
  DrawAt(canvas, area.GetLeftTop() + ZT_Point((area.Width() - size_.width) / 2, (area.Height() - size_.height) / 2));
}
