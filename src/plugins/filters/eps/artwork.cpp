/*
 * Turns the operators of Illustrator artwork into canvas drawing, or collects the text they show.
 * Both classes build on ArtworkReader, whose run leads to execute for the operators; execute first
 * offers a name to readTextState and treats it as its own only when that declines. The renderer
 * needs a box before its first operator, since the box sets the scale from document units to
 * pixels. Path operators gather points in polygon_ until a painting operator uses them up, while
 * colours, line width and text modes stay until changed.
 */
#include "plugins/filters/eps/artwork.h"

#include <cmath>

#include "plugins/filters/eps/artwork_reader.h"
#include "plugins/sdk/canvas/canvas_drawing.h"
#include "plugins/sdk/canvas/drawing_budget.h"

namespace {

constexpr gui::Color kPatternGrey{127, 127, 127};

class ArtworkRenderer final : public ArtworkReader {
 public:
  ArtworkRenderer(CPSData& reader, tCanvas& canvas, const gui::Rect& area)
      : ArtworkReader(reader), canvas_(canvas), area_(area) {
    CanvasClipRect(canvas_, area_);
  }

  // False also for artwork that was read to its end without painting anything, so the caller can
  // tell an empty result from a picture.
  bool draw() { return run() && hasDrawn_; }

 private:
  using Action = void (ArtworkRenderer::*)(char name);
  struct Operator {
    std::string_view names;  ///< Of one letter each.
    Action action;
  };
  static const Operator kOperators[];

  struct DocumentPoint {
    double x = 0;
    double y = 0;
  };

  void boxChanged(const Box& box) override {
    box_ = box;
    const double width = box.right - box.left;
    const double height = box.top - box.bottom;
    // The smaller ratio makes the whole box fit: 200 by 100 units in 100 by 100 pixels give
    // min(100 / 100, 100 / 200) = 0.5. An empty or inverted box gives 0, at which execute fails.
    scale_ = width > 0 && height > 0 ? std::min(area_.height() / height, area_.width() / width) : 0;
  }

  void execute(std::string_view name) override;

  void executeLong(std::string_view name) {
    if (name == "*u") {
      startCompound();
    } else if (name == "*U") {
      paintCompound();
    } else if (name == "Xa" || name == "XA") {
      const Numbers rgb = popNumbers(3);
      setColor(name == "Xa", AIRGBColor(rgb[0], rgb[1], rgb[2]));
    } else if (name == "Bg") {
      useGradient();
    } else if (name == "BB") {
      if (popNumber() == 2) closePath();
    } else if (name == "XR") {
      isEvenOdd_ = popNumber() == 1;
    } else if (name == "Tr") {
      // Clamped before rounding, so that no operand can overflow the int. Modes 4 to 6 paint as 0
      // to 2 do: fill, stroke, both. Mode 3 and those from 7 on paint nothing.
      const auto mode = static_cast<int>(std::lround(std::clamp(popNumber(), 0.0, 9.0)));
      fillsText_ = mode == 0 || mode == 2 || mode == 4 || mode == 6;
      strokesText_ = mode == 1 || mode == 2 || mode == 5 || mode == 6;
    } else if (name == "TV" || name == "Tv") {
      isVertical_ = popNumber() > (name == "TV" ? 0 : 0.5);
    } else if (name == "Td") {
      const Numbers by = popNumbers(2);
      // Here current_ is an offset in text space, which moveToText sends through the text matrix;
      // Td adds to it and To sets it back to the origin.
      current_ = {current_.x + by[0], current_.y + by[1]};
      moveToText();
    } else if (name == "T*") {
      current_.y -= textState().leading;
      moveToText();
    } else if (name == "TX" || name == "Tj" || name == "Tx") {
      drawText(false);
    } else if (name == "To") {
      current_ = {};
    }
  }

  // ---- Paths
  gui::Point map(DocumentPoint point) const {
    // The limit keeps the conversion to int32_t defined and leaves room for adding the area's
    // offset; infinities and NaN become 0.
    constexpr double kFarAway = 1 << 20;
    const auto clamp = [&](double value) {
      return std::isfinite(value) ? static_cast<int32_t>(std::clamp(value, -kFarAway, kFarAway)) : 0;
    };
    // Document y grows upwards and canvas y downwards, so y is taken from the bottom edge. At
    // scale 0.5, with the box at the origin and an area of 100 by 100 at 0, the point (50, 20)
    // lands on (25, 90).
    return {clamp((point.x - box_.left) * scale_) + area_.left, area_.bottom - clamp((point.y - box_.bottom) * scale_)};
  }

  void AIAddPathPoint(DocumentPoint point) {
    constexpr size_t kMostPoints = 1 << 20;
    // Ends the drawing after 1,048,576 points in one path, which bounds the memory that a file can
    // claim.
    if (polygon_.size() == kMostPoints) return fail();
    polygon_.push_back(map(point));
    current_ = point;
  }

  void moveTo(char) {
    polygon_.clear();
    lineTo('L');
  }
  void lineTo(char) {
    const Numbers to = popNumbers(2);
    AIAddPathPoint({to[0], to[1]});
  }
  void curveTo(char name) {
    const DocumentPoint from = current_;
    // Six numbers give both control points and the end. The four-number forms leave one out: "v"
    // starts with the current point as first control point and reads the second, "y" reads the
    // first and uses the end as the second.
    const Numbers values = popNumbers(name == 'c' || name == 'C' ? 6 : 4);
    const DocumentPoint end{values[values.size() - 2], values.back()};
    const DocumentPoint first{values[0], values[1]};
    const bool startsStraight = name == 'v' || name == 'V';
    const bool endsStraight = name == 'y' || name == 'Y';
    drawCurve(from, startsStraight ? from : first,
              startsStraight ? first
              : endsStraight ? end
                             : DocumentPoint{values[2], values[3]},
              end);
  }
  void drawCurve(DocumentPoint a, DocumentPoint b, DocumentPoint c, DocumentPoint d) {
    constexpr int kSteps = 16;
    // Sixteen straight pieces stand for the curve. Step 0 is left out because the start is already
    // in the polygon; at step 16 u is 0, so the last point is exactly d. The points come in by
    // value, as AIAddPathPoint changes current_ each time.
    for (int step = 1; step <= kSteps; ++step) {
      const double t = static_cast<double>(step) / kSteps;
      const double u = 1 - t;
      const auto at = [&](double p, double q, double r, double s) {
        return u * u * u * p + 3 * u * u * t * q + 3 * u * t * t * r + t * t * t * s;
      };
      AIAddPathPoint({at(a.x, b.x, c.x, d.x), at(a.y, b.y, c.y, d.y)});
    }
  }
  void closePath() {
    if (!polygon_.empty()) polygon_.push_back(polygon_.front());
  }

  void paintClosed(char name) {
    // The lower-case painting operators come here and close the path first; the upper-case ones go
    // straight to paint.
    closePath();
    paint(name);
  }
  void paint(char name) {
    uint32_t flags = 0;
    if (std::string_view("fFHbB").find(name) != std::string_view::npos) flags |= shape_flag::kFill;
    if (std::string_view("sShbB").find(name) != std::string_view::npos) flags |= shape_flag::kFrame;
    if (isCompound_) {
      // Inside a compound nothing is drawn yet: the subpath waits in subpaths_ and its flags join
      // those of the others until "*U". The clear below makes the moved-from polygon usable again.
      subpaths_.push_back(std::move(polygon_));
      compoundFlags_ |= flags;
    } else {
      drawShape(polygon_, flags);
    }
    polygon_.clear();
    current_ = {};
  }
  void drawShape(const CanvasPolygon& polygon, uint32_t flags) {
    // Each shape is charged by its bounds before it is drawn, so that a file with endless large
    // shapes ends in a failure instead of taking endless time.
    if (!budget_.spend(canvas_, DrawingBudget::boundsOf(polygon))) return fail();
    CanvasSetFillColor(canvas_, hasPattern_ ? kPatternGrey : fill_);
    CanvasSetPenColor(canvas_, stroke_);
    constexpr double kWidestPen = 10000;
    // At least one pixel, so that a line of width 0 or a strongly reduced one still shows.
    CanvasSetPenSize(canvas_, static_cast<int32_t>(std::clamp(lineWidth_ * scale_, 1.0, kWidestPen)));
    CanvasShapePolygon(canvas_, polygon, flags | (isEvenOdd_ ? 0 : shape_flag::kWinding));
    hasDrawn_ = true;
  }
  void discard(char) { polygon_.clear(); }
  void clip(char) {
    closePath();
    // The path stays in polygon_ after clipping, so a painting operator may still use it; "n"
    // drops it.
    CanvasClipPolygon(canvas_, polygon_);
  }
  // There is no stack of clips: "q" and "Q" both go back to the whole area.
  void unclip(char) { CanvasClipRect(canvas_, area_); }

  void startCompound() {
    subpaths_.clear();
    compoundFlags_ = 0;
    isCompound_ = true;
  }
  void paintCompound() {
    // One polygon holds all subpaths, so that the fill rule sees them together and an inner one
    // can cut a hole. The fill comes before the frames, which would otherwise be partly covered.
    if (compoundFlags_ & shape_flag::kFill) {
      // The way back to the first point runs along the way there, so that neither shows.
      CanvasPolygon joined;
      // For closed subpaths A and B this gives A, a1, B, a1, where a1 is the first point of A. The
      // line from a1 to B is thus walked once each way.
      for (const CanvasPolygon& subpath : subpaths_) {
        joined.insert(joined.end(), subpath.begin(), subpath.end());
        if (!joined.empty()) joined.push_back(CanvasPolygon::value_type(joined.front()));
      }
      drawShape(joined, shape_flag::kFill);
    }
    if (compoundFlags_ & shape_flag::kFrame) {
      // Framed one by one, since the joined polygon would show its connecting lines.
      for (const CanvasPolygon& subpath : subpaths_) drawShape(subpath, shape_flag::kFrame);
    }
    subpaths_.clear();
    isCompound_ = false;
  }

  // ---- Colours
  void setColor(bool isFill, gui::Color color) {
    (isFill ? fill_ : stroke_) = color;
    // A new fill colour ends a pattern; a stroke colour does not.
    if (isFill) hasPattern_ = false;
  }
  void setGrey(char name) {
    const double grey = popNumber();
    setColor(name == 'g', AIRGBColor(grey, grey, grey));
  }
  void setInks(char name) {
    const Numbers inks = popNumbers(4);
    setColor(name == 'k', AICMYKColor(inks[0], inks[1], inks[2], inks[3]));
  }
  void setCustomInks(char name) {
    // Operands come off the stack from the last: tint, name, then four inks. The name is popped
    // only to reach the inks. A tint of 0.25 leaves a share of 0.75, so an ink of 0.8 becomes 0.6.
    const double share = 1 - popNumber();
    popString();
    const Numbers inks = popNumbers(4);
    setColor(name == 'x', AICMYKColor(inks[0] * share, inks[1] * share, inks[2] * share, inks[3] * share));
  }
  void setPattern(char) { hasPattern_ = true; }
  void setLineWidth(char) { lineWidth_ = popNumber(); }
  void useGradient() {
    // One plain colour stands for the gradient: the first string operand that names a known
    // gradient decides. Without one the fill stays as it was.
    for (const Operand& operand : operands()) {
      const auto* name = std::get_if<std::string>(&operand);
      const gui::Color* color = name ? gradientColor(*name) : nullptr;
      if (color) return setColor(true, *color);
    }
  }

  // ---- Text
  void textStateChanged(std::string_view name) {
    if (name == "z" || name == "Tf") CanvasSetFontName(canvas_, textState().font);
    if (name == "Tp") moveToText();
    if (name != "Tm" && name != "a" && name != "e" && name != "o" && name != "r") return;
    // "a" fills and strokes, "e" fills, "r" strokes and "o" does neither.
    fillsText_ = name == "a" || name == "e";
    strokesText_ = name == "a" || name == "r";
    current_ = {};
    moveToText();
  }
  void moveToText() {
    const auto& [a, b, c, d, e, f] = textState().matrix;
    CanvasMoveTo(canvas_, map({a * current_.x + b * current_.y + e, c * current_.x + d * current_.y + f}));
  }
  void drawTextLine(char) { drawText(true); }
  void drawText(bool isLine) {
    constexpr int32_t kSmallestFont = 7;
    constexpr double kLargestFont = 4096;
    std::string text = popString();
    if (text.ends_with('\r')) text.pop_back();
    if (text.empty() || !(fillsText_ || strokesText_)) return;
    const double exact = textState().size * scale_ * textState().matrix[3];
    const auto size = static_cast<int32_t>(std::clamp(std::floor(exact + 0.5), 0.0, kLargestFont));
    // Sizes below 7 are measured at 7 and then scaled down. At size 3 a width of 140 becomes (3 *
    // 140 + 3) / 7 = 60; adding half the font size rounds to the nearest pixel.
    const int32_t font = std::max(size, kSmallestFont);
    CanvasSetFontSize(canvas_, font);
    CanvasSetTextMode(canvas_, isVertical_ ? CanvasTextMode::kVertical : CanvasTextMode::kHorizontal);
    const gui::Size measured = CanvasMeasureText(canvas_, text);
    if (!budget_.spend(canvas_, gui::Rect::at(CanvasGetPen(canvas_), measured))) return fail();
    const auto scaled = [&](int64_t side) { return static_cast<int32_t>((size * side + font / 2) / font); };
    const gui::Size run{scaled(measured.width), scaled(measured.height)};
    // Alignment 1 centres the line on the pen and 2 ends it there, so the pen moves back before
    // anything is drawn. This holds for "t" only; other runs start at the pen.
    if (isLine && textState().alignment == 1) CanvasMove(canvas_, {-run.width / 2, 0});
    if (isLine && textState().alignment == 2) CanvasMove(canvas_, {-run.width, 0});

    if (fillsText_ && !hasPattern_ && size >= kSmallestFont) {
      CanvasSetFillColor(canvas_, fill_);
      CanvasDrawText(canvas_, text);
      hasDrawn_ = true;
    } else if (fillsText_ && !hasPattern_ && size > 0) {
      drawBar(run);
    }
    if (!isLine) return;
    // A "t" takes a whole line, so the next one starts lower by the font size, even when this one
    // was too small to paint.
    current_.y -= textState().size;
    moveToText();
  }
  /// In place of a text that is too small to be read.
  void drawBar(gui::Size run) {
    const gui::Point pen = CanvasGetPen(canvas_);
    // Horizontal text stands on the pen, so its bar reaches up from there; vertical text hangs
    // down from it. The pen then moves past the bar, so that the next run follows on.
    const int32_t top = isVertical_ ? pen.y : pen.y - run.height;
    CanvasSetFillColor(canvas_, kPatternGrey);
    CanvasShapeRect(canvas_, gui::Rect::at({pen.x, top}, run), shape_flag::kFill);
    CanvasMove(canvas_, isVertical_ ? gui::Point{0, run.height} : gui::Point{run.width, 0});
    hasDrawn_ = true;
  }

  tCanvas& canvas_;
  const gui::Rect area_;
  Box box_;
  double scale_ = 0;  ///< Pixels for each unit of the document.
  bool hasDrawn_ = false;
  DrawingBudget budget_;
  /// Text keeps its place within its line here.
  DocumentPoint current_;
  CanvasPolygon polygon_;
  std::vector<CanvasPolygon> subpaths_;
  uint32_t compoundFlags_ = 0;
  bool isCompound_ = false;
  bool isEvenOdd_ = false;
  gui::Color fill_;
  gui::Color stroke_;
  // While set, paths fill with kPatternGrey and text is not painted.
  bool hasPattern_ = false;
  double lineWidth_ = 0;
  bool fillsText_ = false;
  bool strokesText_ = false;
  bool isVertical_ = false;
};

constexpr ArtworkRenderer::Operator ArtworkRenderer::kOperators[] = {
    {"m", &ArtworkRenderer::moveTo},         {"lL", &ArtworkRenderer::lineTo},
    {"cCvVyY", &ArtworkRenderer::curveTo},   {"bfhs", &ArtworkRenderer::paintClosed},
    {"BFHS", &ArtworkRenderer::paint},       {"nN", &ArtworkRenderer::discard},
    {"W", &ArtworkRenderer::clip},           {"qQ", &ArtworkRenderer::unclip},
    {"gG", &ArtworkRenderer::setGrey},       {"kK", &ArtworkRenderer::setInks},
    {"xX", &ArtworkRenderer::setCustomInks}, {"pP", &ArtworkRenderer::setPattern},
    {"w", &ArtworkRenderer::setLineWidth},   {"t", &ArtworkRenderer::drawTextLine},
};

void ArtworkRenderer::execute(std::string_view name) {
  // Stops artwork whose operators come before a usable box, as nothing could be placed.
  if (scale_ <= 0) return fail();
  if (readTextState(name)) return textStateChanged(name);
  if (name.size() > 1) return executeLong(name);
  for (const Operator& each : kOperators) {
    // Looks for the letter within each group, so a letter must stand in one group only; one that
    // stands in none is ignored.
    if (each.names.find(name.front()) != each.names.npos) return (this->*each.action)(name.front());
  }
}

class TextCollector final : public ArtworkReader {
 public:
  using ArtworkReader::ArtworkReader;

  // Puts the largest text first, so that a cut at the limit, counted in bytes with the line ends,
  // costs the smallest. A failed run gives an empty string.
  std::string take(size_t limit) {
    std::string all;
    if (!run()) return all;
    for (const auto& [size, texts] : texts_) {
      if (all.size() >= limit) break;
      all += texts + "\n\r";
    }
    all.resize(std::min(all.size(), limit));
    return all;
  }

 private:
  void execute(std::string_view name) override {
    if (readTextState(name)) return;
    // Joins the next piece to the one before: "Wa", Tk, "ve" gives "Wave", where without Tk it
    // would be "Wa ve". The blank returns after the next piece that is not empty.
    if (name == "Tk") needsBlank_ = false;
    if (name != "t" && name != "Tj" && name != "Tx") return;
    std::string text = popString();
    if (text.ends_with('\r')) text.pop_back();
    if (text.empty()) return;
    constexpr double kLargest = 1e6;
    const double size = std::floor(textState().matrix[3] * textState().size + 0.5);
    // Pieces of equal rounded size share a group in order of appearance, wherever they stand on
    // the page. The clamp keeps the conversion to int32_t defined.
    std::string& group = texts_[static_cast<int32_t>(std::clamp(size, -kLargest, kLargest))];
    if (!group.empty() && needsBlank_) group += ' ';
    group += text;
    needsBlank_ = true;
  }

  std::map<int32_t, std::string, std::greater<>> texts_;  ///< By size.
  bool needsBlank_ = true;
};

}  // namespace

// Leaves the canvas with the clip and drawing settings of the last operators; only the renderer's
// own state ends with the call.
bool RenderIllustrator(CPSData& reader, tCanvas& canvas, const gui::Rect& area) {
  return ArtworkRenderer(reader, canvas, area).draw();
}

std::string ExtractIllustratorText(CPSData& reader, size_t limit) { return TextCollector(reader).take(limit); }
