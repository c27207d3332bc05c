// Draws outlines, text and images between the pixels, for recorded drawings that bring their own coordinates. Edges are
// not smoothed, so that neighbouring shapes meet; draw larger and reduce the result for smooth ones. Any thread.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "platform/gui/port.h"

class QPainter;

namespace gui {

struct PointF {
  double x = 0;
  double y = 0;
};

/// x' = xx * x + xy * y + dx, and likewise y'.
struct Transform {
  double xx = 1;
  double yx = 0;
  double xy = 0;
  double yy = 1;
  double dx = 0;
  double dy = 0;

  PointF map(PointF point) const { return {xx * point.x + xy * point.y + dx, yx * point.x + yy * point.y + dy}; }
  /// First this one, then `next`.
  Transform then(const Transform& next) const;
};

struct PathStep {
  enum class Kind { kMove, kLine, kCurve, kClose };

  Kind kind = Kind::kMove;
  PointF end;
  PointF firstControl;   ///< Of a cubic curve.
  PointF secondControl;  ///< Of a cubic curve.
};
using Path = std::vector<PathStep>;

/// How drawn bits combine with those that are there: bit 2 * drawn + there of this number is the result.
enum class BitMix : uint8_t { kBlack = 0, kNot = 5, kXor = 6, kAnd = 8, kKeep = 10, kCopy = 12, kOr = 14, kWhite = 15 };

enum class LineCap { kRound, kSquare, kFlat };
enum class LineJoin { kRound, kBevel, kMiter };

struct Stroke {
  Color color = kBlack;
  double width = 1;
  PenStyle style = PenStyle::kSolid;
  LineCap cap = LineCap::kRound;
  LineJoin join = LineJoin::kRound;
};

/// A line of text along a baseline.
struct TextRun {
  PointF start;
  double angle = 0;  ///< In degrees, clockwise.
  double stretch = 1;
  Font font{};
  Color color = kBlack;
};

/// What lies inside the outline, as far as it matters for the area.
Region pathRegion(const Path& path, FillRule rule, const Rect& area);

class VectorPainter {
 public:
  /// The image must outlive the painter, and is not used otherwise meanwhile.
  explicit VectorPainter(Image& image);
  ~VectorPainter();
  VectorPainter(const VectorPainter&) = delete;
  VectorPainter& operator=(const VectorPainter&) = delete;

  /// In place of the earlier clip.
  void setClip(const Region& clip);
  void fill(const Path& path, const Brush& brush, FillRule rule, BitMix mix = BitMix::kCopy);
  void stroke(const Path& path, const Stroke& stroke, BitMix mix = BitMix::kCopy);
  void drawText(const TextRun& run, std::u16string_view text);
  /// `placement` maps the image's pixels.
  void drawImage(const Image& image, const Transform& placement, BitMix mix = BitMix::kCopy, double opacity = 1);

 private:
  const std::unique_ptr<QPainter> painter_;
};

}  // namespace gui
