// A place to draw, together with the state of drawing there: origin, clip, pen, brush, font and
// colours. One thread at a time may use a port; those of widgets belong to the main thread.
//
// Rectangles leave out their right and bottom edges, and lines leave out their last pixel.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/gui/font.h"
#include "platform/gui/image.h"
#include "platform/gui/region.h"

class QPainter;

namespace gui {

/// How the pen and the brush combine with what is there.
enum class MixMode { kNot = 6, kXor = 7, kNotXor = 10, kCopy = 13 };
/// How an image combines with what is there.
enum class CopyMode { kCopy, kAnd, kOr, kXor, kInverted };
enum class TextBackground { kTransparent = 1, kOpaque = 2 };
enum class PenStyle { kSolid, kDash, kDot, kDashDot, kDashDotDot, kNone, kInsideFrame };
enum class FillRule { kAlternate, kWinding };
enum class Edge { kLeft, kTop, kRight, kBottom };
enum class Relief { kRaised, kSunken };

struct Pen {
  Color color = kBlack;
  int32_t width = 1;
  PenStyle style = PenStyle::kSolid;
};

struct Brush {
  Color color = kWhite;
  std::shared_ptr<const Image> pattern{};  ///< Tiled in place of the colour when set.
  bool hollow = false;                     ///< Leaves the inside of shapes alone.
};

class Port {
 public:
  struct State {
    Point origin;                ///< The point that is drawn at the top left corner.
    std::optional<Region> clip;  ///< Not moved by the origin.
    Pen pen;
    Brush brush;
    Font font;
    Color textColor = kBlack;
    Color backgroundColor = kWhite;
    TextBackground textBackground = TextBackground::kOpaque;
    MixMode mixMode = MixMode::kCopy;
    Point position;  ///< Where the next lineTo() starts.
  };

  /// Draws into `image`, which must outlive the port.
  explicit Port(Image& image) : image_(&image) {}
  /// Draws through a painter that is active whenever the port is drawn on.
  explicit Port(QPainter& painter, bool isPrinter = false) : painter_(&painter), isPrinter_(isPrinter) {}
  virtual ~Port() = default;
  Port(const Port&) = delete;
  Port& operator=(const Port&) = delete;

  /// A printer's unit is the point, and y grows downward as everywhere else.
  bool isPrinter() const { return isPrinter_; }
  /// Stored pixels for each logical one.
  virtual double scale() const;

  State& state() { return state_; }
  const State& state() const { return state_; }
  /// Answers the level to give to restore().
  int save();
  void restore(int level);
  /// Narrows the clip to `area`, which is given like any other drawing coordinate.
  void intersectClip(const Rect& area);

  void setPixel(Point point, Color color);
  Color pixel(Point point);
  void moveTo(Point point) { state_.position = point; }
  void lineTo(Point point);
  /// These four are outlined with the pen and filled with the brush.
  void drawRectangle(const Rect& rect);
  void drawRoundedRectangle(const Rect& rect, Size corner);
  void drawEllipse(const Rect& rect);
  void drawPolygon(std::span<const Point> corners, FillRule rule = FillRule::kAlternate);
  /// With the pen alone, and not closed.
  void drawPolyline(std::span<const Point> corners);

  void fill(const Rect& rect, const Brush& brush);
  void fill(const Region& region, const Brush& brush);
  void frame(const Region& region, const Brush& brush, int32_t thickness);
  void invert(const Rect& rect);
  /// A dotted frame that a second call takes away again.
  void drawFocusRect(const Rect& rect);

  /// One line, with the top left corner of its first cell at `corner`.
  void drawText(Point corner, std::u16string_view text);
  void drawText(const Rect& box, std::u16string_view text, const TextFormat& format);

  void drawImage(const Image& image, const Rect& source, const Rect& destination, CopyMode mode = CopyMode::kCopy,
                 double opacity = 1);

  /// Parts in the desktop's style. Main thread only.
  void drawButton(const Rect& rect, bool pushed);
  void drawEdge(const Rect& rect, Edge edge, Relief relief);

  /// Runs `draw` with a painter that is set to the port's origin and clip.
  void paint(const std::function<void(QPainter&)>& draw);

 protected:
  /// Called before each access to the image; `changing` is false for a mere read.
  virtual void prepareImage(bool /*changing*/) {}
  /// A clip that lies outside the state: the area of the paint message in hand.
  virtual const QRegion* paintArea() const { return nullptr; }

 private:
  void paintMixed(const std::function<void(QPainter&)>& draw);

  Image* image_ = nullptr;
  QPainter* painter_ = nullptr;
  bool isPrinter_ = false;
  State state_;
  std::vector<State> saved_;
};

/// Puts a port's state back at the end of a scope.
class PortStateGuard {
 public:
  explicit PortStateGuard(Port& port) : port_(port), level_(port.save()) {}
  ~PortStateGuard() { port_.restore(level_); }
  PortStateGuard(const PortStateGuard&) = delete;
  PortStateGuard& operator=(const PortStateGuard&) = delete;

 private:
  Port& port_;
  const int level_;
};

}  // namespace gui
