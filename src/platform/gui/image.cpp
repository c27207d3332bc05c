#include "platform/gui/image.h"

#include <QApplication>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QStyle>
#include <cmath>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

constexpr QImage::Format kOpaqueFormat = QImage::Format_RGB32;
constexpr QImage::Format kAlphaFormat = QImage::Format_ARGB32_Premultiplied;

QImage::Format formatOf(PixelLayout layout) {
  switch (layout) {
    case PixelLayout::kGray8:
      return QImage::Format_Grayscale8;
    case PixelLayout::kRgb24:
      return QImage::Format_RGB888;
    case PixelLayout::kBgr24:
      return QImage::Format_BGR888;
    case PixelLayout::kRgba32:
      return QImage::Format_RGBA8888;
    case PixelLayout::kBgra32:
    case PixelLayout::kBgrx32:
      break;
  }
  return QImage::Format_ARGB32;
}

QStyle::StandardPixmap pixmapOf(StandardIcon icon) {
  switch (icon) {
    case StandardIcon::kApplication:
      return QStyle::SP_DesktopIcon;
    case StandardIcon::kError:
      return QStyle::SP_MessageBoxCritical;
    case StandardIcon::kQuestion:
      return QStyle::SP_MessageBoxQuestion;
    case StandardIcon::kWarning:
      return QStyle::SP_MessageBoxWarning;
    case StandardIcon::kInformation:
      return QStyle::SP_MessageBoxInformation;
    case StandardIcon::kFolder:
      return QStyle::SP_DirIcon;
    case StandardIcon::kFile:
      break;
  }
  return QStyle::SP_FileIcon;
}

/// The stored pixel in the middle of a logical one.
QPoint storedPixel(const QImage& image, Point point) {
  const auto middle = [&](int32_t value) {
    return static_cast<int>(std::floor((value + 0.5) * image.devicePixelRatio()));
  };
  return {middle(point.x), middle(point.y)};
}

}  // namespace

Image::Image() : native_(std::make_unique<QImage>()) {}

Image::Image(Size size, Color fill, double scale)
    : native_(std::make_unique<QImage>(static_cast<int>(std::ceil(size.width * scale)),
                                       static_cast<int>(std::ceil(size.height * scale)), kOpaqueFormat)) {
  native_->setDevicePixelRatio(scale);
  native_->fill(toQt(fill));
}

Image::Image(const QImage& native)
    : native_(
          std::make_unique<QImage>(native.convertToFormat(native.hasAlphaChannel() ? kAlphaFormat : kOpaqueFormat))) {}

Image::Image(const Image& other) : native_(std::make_unique<QImage>(*other.native_)) {}
Image::~Image() = default;

Image& Image::operator=(const Image& other) {
  *native_ = *other.native_;
  return *this;
}

Image Image::fromPixels(Size size, PixelLayout layout, std::span<const uint8_t> pixels, size_t rowBytes) {
  if (size.height <= 0 || rowBytes > pixels.size() / size.height) return {};
  const QImage borrowed(pixels.data(), size.width, size.height, static_cast<qsizetype>(rowBytes), formatOf(layout));
  // The borrowed format is never a stored one, so the conversion copies.
  return Image(layout == PixelLayout::kBgrx32 ? borrowed.convertToFormat(kOpaqueFormat) : borrowed);
}

Image Image::decode(std::span<const uint8_t> file) {
  ensureApplication();  // It knows the decoders, and another thread may be about to start it.
  for (const char* format : {"PNG", "JPEG", "BMP"}) {
    const QImage image = QImage::fromData(QByteArrayView(file.data(), std::ssize(file)), format);
    if (!image.isNull()) return Image(image);
  }
  return {};
}

Image Image::standardIcon(StandardIcon icon, int32_t edge) {
  ensureApplication();
  return Image(QApplication::style()->standardIcon(pixmapOf(icon)).pixmap(edge).toImage());
}

bool Image::isNull() const { return native_->isNull(); }
double Image::scale() const { return native_->devicePixelRatio(); }

Size Image::size() const {
  return {static_cast<int32_t>(native_->width() / scale()), static_cast<int32_t>(native_->height() / scale())};
}

Color Image::pixel(Point point) const {
  const QPoint stored = storedPixel(*native_, point);
  return native_->valid(stored) ? fromQt(native_->pixelColor(stored)) : kBlack;
}

void Image::setPixel(Point point, Color color) {
  if (!isNull()) QPainter(canvasOf(*native_)).fillRect(point.x, point.y, 1, 1, toQt(color));
}

std::span<const uint8_t> Image::pixels() const {
  return {native_->constBits(), static_cast<size_t>(native_->sizeInBytes())};
}

bool Image::operator==(const Image& other) const { return *native_ == *other.native_; }

Image Image::cropped(const Rect& area) const {
  return Image(native_->copy(QRect(toQt(area).topLeft() * scale(), toQt(area.size()) * scale())));
}

Image Image::withTransparent(Color color) const {
  QImage masked = native_->convertToFormat(kAlphaFormat);
  const QRgb key = toQt(color).rgb();
  for (int y = 0; y < masked.height(); ++y) {
    QRgb* row = reinterpret_cast<QRgb*>(masked.scanLine(y));
    std::replace(row, row + masked.width(), key, QRgb{0});
  }
  return Image(masked);
}

Image Image::rotated(int32_t quarterTurns) const {
  constexpr double kQuarterTurn = 90;
  return Image(native_->transformed(QTransform().rotate(kQuarterTurn * quarterTurns)));
}

Image Image::tinted(Color color) const {
  if (isNull()) return {};
  QImage mixed = native_->convertToFormat(kAlphaFormat);
  QPainter painter(canvasOf(mixed));
  painter.setCompositionMode(QPainter::CompositionMode_SourceAtop);
  painter.setOpacity(0.5);
  painter.fillRect(mixed.rect(), toQt(color));
  painter.end();
  return Image(mixed);
}

}  // namespace gui
