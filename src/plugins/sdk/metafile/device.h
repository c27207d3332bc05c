// What the records of both kinds of metafile draw with: the state, and the operations on it. One thread at a time.
//
// Records give logical coordinates. The state maps them to the units of the device for which the metafile was made, and
// the device maps these to the image. A device without a painter draws nothing, and measures what would be drawn.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <variant>

#include "base/bytes/byte_order.h"
#include "platform/gui/vector_painter.h"
#include "plugins/sdk/canvas/drawing_patience.h"

namespace metafile {

struct FontObject {
  /// The character set of fonts that show signs in the place of letters.
  static constexpr uint8_t kSymbols = 2;

  double height = 0;  ///< Of the letters when negative, else of their cell.
  double width = 0;   ///< Of the average letter; 0 for the font's own.
  double angle = 0;   ///< In tenths of a degree, counterclockwise.
  int32_t weight = 400;
  bool italic = false;
  bool underline = false;
  bool strikeOut = false;
  uint8_t characterSet = 0;
  std::u16string family;
};

/// Rectangles in logical units.
using RegionObject = std::vector<gui::Rect>;
using Object = std::variant<std::monostate, gui::Stroke, gui::Brush, FontObject, RegionObject>;

enum class MapMode { kText = 1, kLoMetric, kHiMetric, kLoEnglish, kHiEnglish, kTwips, kIsotropic, kAnisotropic };
enum class ClipMode { kAnd = 1, kOr, kXor, kWithout, kCopy };
enum class ArcShape { kOpen, kChord, kPie };

struct Extent {
  double width = 1;
  double height = 1;
};

/// What records save and restore.
struct State {
  gui::Stroke pen;
  gui::Brush brush;
  FontObject font;
  gui::Color textColor = gui::kBlack;
  gui::Color backgroundColor = gui::kWhite;
  bool opaqueBackground = true;
  uint32_t textAlignment = 0;
  gui::BitMix mix = gui::BitMix::kCopy;
  gui::FillRule fillRule = gui::FillRule::kAlternate;
  bool clockwiseArcs = false;
  MapMode mapMode = MapMode::kText;
  gui::PointF windowOrigin;
  Extent window;
  gui::PointF viewportOrigin;
  Extent viewport;
  gui::Transform world;
  gui::PointF position;
  std::optional<gui::Region> clip;  ///< In pixels of the image.
};

struct Bounds {
  double left = 0;
  double top = 0;
  double right = 0;
  double bottom = 0;

  double width() const { return right - left; }
  double height() const { return bottom - top; }
};

struct TextOutput {
  gui::PointF reference;
  std::u16string text;
  std::vector<double> advances{};  ///< Empty, or one for each UTF-16 unit.
  std::optional<Bounds> box{};
  bool fillBox = false;
  bool clipToBox = false;
};

/// Bit 4 * brush + 2 * image + there of this number is the result.
inline constexpr uint8_t kCopyImage = 0xCC;

struct ImageOutput {
  gui::Image image;
  std::array<gui::PointF, 3> corners{};  ///< Top left, top right and bottom left, in logical units.
  uint8_t operation = kCopyImage;
  double opacity = 1;
};

class Device {
 public:
  struct Output {
    gui::VectorPainter* painter = nullptr;
    gui::Size size;
    gui::Transform placement;        ///< From the metafile's device to the image.
    double pixelsPerMillimetre = 4;  ///< Of the metafile's device.
    double hairline = 1;             ///< In pixels of the image.
    int64_t mostPixels = 0;          ///< Of all bitmaps and patterns together.
  };

  explicit Device(const Output& output) : output_(output) {}

  State& state() { return state_; }
  void save();
  /// Negative levels count from the last one saved.
  void restore(int32_t level);
  void select(const Object& object);

  /// These draw, or add to the path that is being recorded. Points are logical.
  void polyline(std::span<const gui::PointF> points);
  void polygon(std::span<const gui::PointF> points);
  void polygons(std::span<const std::vector<gui::PointF>> outlines);
  /// Three points a curve, from the current position, which moves on.
  void curvesTo(std::span<const gui::PointF> points);
  void linesTo(std::span<const gui::PointF> points);
  void moveTo(gui::PointF point);
  void rectangle(const Bounds& box);
  void roundRectangle(const Bounds& box, Extent corner);
  void ellipse(const Bounds& box);
  void arc(const Bounds& box, gui::PointF start, gui::PointF end, ArcShape shape, bool fromPosition = false);
  /// In degrees, counterclockwise.
  void angleArc(gui::PointF center, double radius, double start, double sweep);
  void setPixel(gui::PointF point, gui::Color color);
  void fillBox(const Bounds& box, const gui::Brush& brush, gui::BitMix mix);

  void beginPath();
  void endPath() { recording_ = false; }
  void closeFigure();
  void drawPath(bool filled, bool outlined);
  void clipToPath(ClipMode mode);
  void abortPath();

  void clip(const gui::Region& region, ClipMode mode);
  void clipToBox(const Bounds& box, ClipMode mode);
  void clipToRegion(const RegionObject& region);
  void offsetClip(Extent by);
  void resetClip() { state_.clip.reset(); }
  /// For regions that are stored in units of the device.
  gui::Region deviceRegion(std::span<const gui::Rect> rects) const;

  void drawText(const TextOutput& output);
  void drawImage(const ImageOutput& output);

  /// Asked before a bitmap is decoded or a pattern enlarged, since a few bytes can claim any size.
  bool mayMake(gui::Size size);

  /// Whether the records that are left go undrawn.
  bool isOverAfter(size_t recordSize) { return patience_.isOverAfter(recordSize); }

  /// What was drawn, in units of the metafile's device.
  const std::optional<Bounds>& extent() const { return extent_; }

 private:
  gui::Rect wholeImage() const { return gui::Rect::at({}, output_.size); }
  Extent pageScale() const;
  gui::Transform mapping() const;
  gui::PointF map(gui::PointF point) const;
  gui::Path outline(std::span<const gui::PointF> points, bool closed) const;
  gui::Path boxOutline(const Bounds& box) const;
  void appendArc(gui::Path& path, const Bounds& box, double start, double sweep) const;
  double sweepDirection() const;
  void draw(const gui::Path& path, bool filled);
  void fill(const gui::Path& path, const gui::Brush& brush, gui::BitMix mix);
  void outline(const gui::Path& path);
  void continuePath(const gui::Path& steps);
  bool startPainting();
  bool mayFill(const gui::Path& path);
  void measure(gui::PointF pixel);
  void drawLine(const TextOutput& output);
  void drawCharacters(gui::TextRun run, const TextOutput& output, double scale);
  bool fillCell(gui::PointF start, gui::PointF along, double width, const gui::Font& font);
  std::optional<gui::Font> pixelFont(double scale) const;
  void drawCombined(const ImageOutput& output, const gui::Transform& placement);

  const Output output_;
  State state_;
  std::vector<State> saved_;
  gui::Path path_;
  bool recording_ = false;
  std::optional<Bounds> extent_;
  double filledPixels_ = 0;
  int64_t madePixels_ = 0;
  DrawingPatience patience_;
};

}  // namespace metafile
