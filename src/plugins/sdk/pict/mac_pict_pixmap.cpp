/*
 * Plays the operations of a QuickDraw picture onto a 24-bit canvas. Render finds where the
 * operations start, opens the canvas in the size of the frame and calls PictRenderer::step until
 * the end opcode or a failure. The renderer keeps one reader, which has to stand exactly behind an
 * operation's operands before the next step, even when nothing is drawn. Colors, pen, text
 * position and the last shapes persist from one operation to the next. Failures travel as
 * exceptions up to the two catchFailure calls in Render.
 */
#include "plugins/sdk/pict/mac_pict_pixmap.h"

#include "base/text/code_page.h"
#include "platform/media/importers/failure.h"
#include "platform/media/importers/pict_operations.h"
#include "platform/media/still_image.h"
#include "plugins/sdk/canvas/canvas_drawing.h"
#include "plugins/sdk/canvas/drawing_budget.h"

namespace {

using namespace media::pict;
using media::PictBitmap;
using media::PictRect;
using media::require;
using media::SourceReader;

// 67,108,864 pixels, which a square of 8192 x 8192 just reaches. It bounds both the canvas and
// each picture placed on it.
constexpr uint64_t kMostPixels = 64 << 20;

struct Start {
  SourceReader operations;
  PictRect frame;
  bool isVersion1;
};

/// Behind the version and any extended header, which gives the frame in the units of the operations.
Start findStart(media::ByteSource& source) {
  constexpr uint64_t kFileHeaderBytes = 512;
  constexpr uint16_t kExtended = 0xFFFE;
  // The operations may begin at once or behind a file header, so both places are tried and the
  // version words decide.
  for (const uint64_t start : {uint64_t{0}, kFileHeaderBytes}) {
    // Two bytes, a frame of eight, the version and the word after it make 14, and at least one
    // byte of operations has to follow.
    if (source.size() <= start + 14) break;
    SourceReader reader(source, std::endian::big, start);
    reader.skip(sizeof(uint16_t));
    PictRect frame = PictRect::read(reader);
    const uint16_t version = reader.u16();
    if (version == 0x1101) return {reader, frame, true};
    if (version != 0x0011 || reader.u16() != 0x02FF) continue;
    // The header is examined through a copy. The reader that is returned still stands before it,
    // so step() passes over it like another operation.
    if (SourceReader header = reader; header.u16() == kHeader && header.u16() == kExtended) {
      header.skip(sizeof(uint16_t) + 2 * sizeof(uint32_t));
      frame = PictRect::read(header);
    }
    return {reader, frame, false};
  }
  // Reached when neither place has a known version; Render then fails before it opens a canvas.
  throw media::Failure{media::Status::kUnknownFormat};
}

// Holds the drawing state and carries out one operation per step(). The canvas is borrowed and
// must outlive the renderer.
class PictRenderer {
 public:
  PictRenderer(const Start& start, tCanvas& canvas)
      : reader_(start.operations), frame_(start.frame), isVersion1_(start.isVersion1), canvas_(canvas) {
    CanvasClipRect(canvas_, canvas_.bounds());
  }

  bool hasDrawn() const { return hasDrawn_; }

  bool step() {
    // Outside version 1, opcodes lie at even positions. A text of two letters has 2 + 2 + 1 + 2 =
    // 7 bytes of operands, so one filler byte is passed over here.
    if (!isVersion1_) reader_.skip(reader_.position() % 2);
    const uint16_t opcode = isVersion1_ ? reader_.u8() : reader_.u16();
    if (opcode == kEnd) return false;
    // The handlers are asked in turn, and one that answers false has read nothing. That lets the
    // next one, or skipOperands at last, start at the first operand.
    if (!setState(opcode) && !drawLine(opcode) && !drawText(opcode) && !drawShape(opcode) && !drawPixels(opcode)) {
      skipOperands(reader_, opcode);
    }
    return true;
  }

 private:
  enum State : uint16_t {
    kPenSize = 0x07,
    kOvalSize = 0x0B,
    kTextSize = 0x0D,
    kForeground = 0x1A,
    kBackground = 0x1B,
    kFontName = 0x2C,
  };
  enum Line : uint16_t { kLine = 0x20, kLineFrom = 0x21, kShortLine = 0x22, kShortLineFrom = 0x23 };
  enum Text : uint16_t { kLongText = 0x28, kTextRight = 0x29, kTextDown = 0x2A, kTextRightAndDown = 0x2B };
  enum Shape : uint16_t { kRectangle = 0x30, kRoundRectangle = 0x40, kOval = 0x50, kPolygon = 0x70 };
  enum Verb : uint16_t { kFrame, kPaint, kErase, kInvert, kFill, kVerbs };

  // ---- Values
  int32_t i16() { return static_cast<int16_t>(reader_.u16()); }
  int32_t i8() { return static_cast<int8_t>(reader_.u8()); }
  gui::Point point() {
    // The vertical coordinate comes first in the data, so it has to be read before the braces read
    // the horizontal one.
    const int32_t y = i16();
    return {i16(), y};
  }
  gui::Color color() {
    // Red and green are read in statements of their own because the order in which call arguments
    // are evaluated is not fixed.
    const uint16_t red = reader_.u16();
    const uint16_t green = reader_.u16();
    return CanvasRGBColor(red, green, reader_.u16());
  }
  gui::Point map(gui::Point at) const {
    return {at.x - static_cast<int32_t>(frame_.left), at.y - static_cast<int32_t>(frame_.top)};
  }
  gui::Rect map(const PictRect& rect) const {
    // Sides are cut to 1,048,576 units either way, so that they fit 32 bits and widths and heights
    // can be taken from them without overflow.
    constexpr int64_t kFarAway = 1 << 20;
    const auto side = [&](int64_t at, int64_t from) {
      return static_cast<int32_t>(std::clamp(at - from, -kFarAway, kFarAway));
    };
    return {side(rect.left, frame_.left), side(rect.top, frame_.top), side(rect.right(), frame_.left),
            side(rect.bottom(), frame_.top)};
  }

  /// Answers whether any of the area is on the canvas. Ends the drawing when too much has been painted.
  bool spend(const gui::Rect& area) {
    // Charged before the visibility test, so areas off the canvas go through the budget too.
    require(budget_.spend(canvas_, area), media::Status::kTooLarge);
    return !area.isEmpty() && area.left < canvas_.width && area.top < canvas_.height && area.right > 0 &&
           area.bottom > 0;
  }

  // ---- Operations. Each answers whether the opcode was its own.
  bool setState(uint16_t opcode) {
    if (opcode == kClip) {
      setClip();
    } else if (opcode == kOrigin) {
      // Moves the corner that map() subtracts. With the left side at 5, an origin change of 10
      // makes it 15, and a point at 15 then lands in column 0.
      frame_.left += i16();
      frame_.top += i16();
    } else if (opcode == kPenSize) {
      const gui::Point size = point();
      // The canvas has one pen width for both directions, so the larger counts: 3 x 2 gives 3, and
      // 0 x 0 gives 1.
      CanvasSetPenSize(canvas_, std::max({size.x, size.y, 1}));
    } else if (opcode == kOvalSize) {
      const gui::Point size = point();
      oval_ = {size.x, size.y};
    } else if (opcode == kTextSize) {
      CanvasSetFontSize(canvas_, std::clamp(i16(), 0, 4096));
    } else if (opcode == kForeground) {
      foreground_ = color();
    } else if (opcode == kBackground) {
      background_ = color();
    } else if (opcode == kFontName) {
      const std::vector<uint8_t> name = reader_.block(reader_.u16());
      constexpr size_t kNumberAndLength = 3;
      // A block with nothing behind the number and the length byte leaves the font as it was.
      if (name.size() > kNumberAndLength) {
        CanvasSetFontName(canvas_, std::string(name.begin() + kNumberAndLength, name.end()));
      }
    } else if (opcode >= kFirstPixelPattern && opcode <= kLastPixelPattern) {
      skipPixelPattern(reader_);
    } else {
      return false;
    }
    return true;
  }

  void setClip() {
    constexpr uint16_t kRectangleOnly = 10;
    // The copy reads inside the region while reader_ moves behind the whole of it, whatever its
    // size.
    SourceReader region = reader_;
    skipShape(reader_);
    // Ten bytes are the size word and one rectangle. A region of another size leaves the clip
    // unchanged.
    if (region.u16() == kRectangleOnly) CanvasClipRect(canvas_, map(PictRect::read(region)));
  }

  bool drawLine(uint16_t opcode) {
    if (opcode < kLine || opcode > kShortLineFrom) return false;
    // The other two forms start where the last line ended, which pen_ remembers in the picture's
    // units.
    if (opcode == kLine || opcode == kShortLine) pen_ = point();
    gui::Point to;
    if (opcode == kLine || opcode == kLineFrom) {
      to = point();
    } else {
      // Short lines give signed distances of one byte, the horizontal one first, unlike point().
      to.x = pen_.x + i8();
      to.y = pen_.y + i8();
    }
    const gui::Point from = map(pen_);
    const gui::Point end = map(to);
    // Both calls serve the budget alone. Their answers are dropped, so a line is drawn even where
    // its box misses the canvas.
    if (canvas_.penWidth > 1) spend(DrawingBudget::boundsOf({from, end}));
    spend({});
    CanvasSetPenColor(canvas_, foreground_);
    CanvasMoveTo(canvas_, from);
    CanvasLineTo(canvas_, end);
    pen_ = to;
    hasDrawn_ = true;
    return true;
  }

  bool drawText(uint16_t opcode) {
    if (opcode < kLongText || opcode > kTextRightAndDown) return false;
    if (opcode == kLongText) text_ = point();
    // The distances are unsigned and count from the start of the previous text, not from its end,
    // because drawing leaves text_ alone.
    if (opcode == kTextRight || opcode == kTextRightAndDown) text_.x += reader_.u8();
    if (opcode == kTextDown || opcode == kTextRightAndDown) text_.y += reader_.u8();
    const std::vector<uint8_t> bytes = reader_.block(reader_.u8());
    constexpr uint32_t kMacRoman = 10000;
    const auto decoded = text::fromCodePage(kMacRoman, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    // The bytes have been read by now, so the opcode counts as handled even when there is nothing
    // to draw.
    if (!decoded || decoded->empty()) return true;
    const gui::Point pen = map(text_);
    const auto length = static_cast<int32_t>(decoded->size());
    // An estimate of one font size in width for each unit of the decoded text: "MM" at size 16 is
    // charged as 32 x 16.
    spend({pen.x, pen.y - canvas_.fontSize, pen.x + canvas_.fontSize * length, pen.y});
    CanvasSetFillColor(canvas_, foreground_);
    CanvasMoveTo(canvas_, pen);
    CanvasDrawText(canvas_, text::toForeign(*decoded));
    hasDrawn_ = true;
    return true;
  }

  /// The low digit of the opcode is the verb, from 8 on for the same shape again.
  bool drawShape(uint16_t opcode) {
    // For example, 0x31 paints a new rectangle, and 0x39 paints the last one again and has no
    // operands.
    constexpr uint16_t kAgain = 8;
    const auto shape = static_cast<uint16_t>(opcode & 0xFFF0);
    const auto verb = static_cast<uint16_t>(opcode & 7);
    const bool isNew = !(opcode & kAgain);
    // Verbs 5 to 7 are refused before anything is read, which leaves their operands to
    // skipOperands.
    if (verb >= kVerbs) return false;
    if (shape == kPolygon) {
      if (isNew) readPolygon();
      CanvasPolygon corners;
      for (const gui::Point& corner : polygon_) corners.push_back(map(corner));
      paint(verb, DrawingBudget::boundsOf(corners),
            [&](uint32_t flags) { CanvasShapePolygon(canvas_, corners, flags); });
      return true;
    }
    if (shape != kRectangle && shape != kRoundRectangle && shape != kOval) return false;
    // Each kind of shape remembers its own rectangle, in the picture's units. A repeat after a
    // change of origin therefore lands elsewhere.
    PictRect& last = shape == kRectangle ? rectangle_ : shape == kOval ? ovalBox_ : roundRectangle_;
    if (isNew) last = PictRect::read(reader_);
    const gui::Rect area = map(last);
    paint(verb, area, [&](uint32_t flags) {
      if (shape == kRectangle) CanvasShapeRect(canvas_, area, flags);
      if (shape == kRoundRectangle) CanvasShapeRoundRect(canvas_, area, oval_, flags);
      if (shape == kOval) CanvasShapeOval(canvas_, area, flags);
    });
    return true;
  }

  template <class Draw>
  void paint(uint16_t verb, const gui::Rect& area, Draw draw) {
    // A shape off the canvas does not count as drawn, so a picture made of nothing else makes
    // Render answer false.
    if (!spend(area)) return;
    CanvasSetPenColor(canvas_, foreground_);
    // Patterns are not kept, so painting and filling look alike, both in the foreground color.
    CanvasSetFillColor(canvas_, verb == kErase ? background_ : foreground_);
    draw(verb == kFrame ? shape_flag::kFrame : verb == kInvert ? shape_flag::kInvert : shape_flag::kFill);
    hasDrawn_ = true;
  }

  void readPolygon() {
    constexpr uint16_t kSizeAndBox = 10;
    constexpr uint16_t kPointBytes = 4;
    const uint16_t length = reader_.u16();
    // The length includes its own two bytes and a box of eight. A length of 22 leaves 12 bytes,
    // which are three corners.
    require(length >= kSizeAndBox && (length - kSizeAndBox) % kPointBytes == 0);
    PictRect::read(reader_);
    polygon_.resize((length - kSizeAndBox) / kPointBytes);
    for (gui::Point& corner : polygon_) corner = point();
  }

  // ---- Pictures within the picture
  bool drawPixels(uint16_t opcode) {
    using enum PictBitmap::Storage;
    if (opcode == kBits || opcode == kBitsInRegion) {
      drawBitmap(kPlain, opcode == kBitsInRegion);
    } else if (opcode == kPackedBits || opcode == kPackedBitsInRegion) {
      drawBitmap(kPacked, opcode == kPackedBitsInRegion);
    } else if (opcode == kDirectBits || opcode == kDirectBitsInRegion) {
      drawBitmap(kDirect, opcode == kDirectBitsInRegion);
    } else if (opcode == kCompressed) {
      drawCompressed();
    } else {
      return false;
    }
    return true;
  }

  void drawBitmap(PictBitmap::Storage storage, bool hasRegion) {
    PictBitmap bitmap(reader_, storage);
    const PictRect part = PictRect::read(reader_);
    const gui::Rect place = map(PictRect::read(reader_));
    reader_.skip(sizeof(uint16_t));
    if (hasRegion) skipShape(reader_);
    // What follows a compressed picture is the notice for programs that cannot show it.
    if (hasCompressed_ || place.isEmpty() || !spend(place)) return bitmap.skipRows(reader_);
    media::RowSink sink(sizeOf(place), 3);
    bitmap.decode(reader_, part, sink);
    show(sink.finish(), place);
  }

  void drawCompressed() {
    const CompressedPicture found = readCompressedPicture(reader_);
    media::MemorySource source(found.data);
    auto image = media::StillImage::open(source);
    // Leaves hasCompressed_ false, so a bitmap that follows is still drawn in place of the one
    // that could not be opened.
    if (!image) return;
    const gui::Rect place = map(found.destination(image->info().size));
    if (place.isEmpty() || !spend(place)) return;
    auto picture = image->draw(sizeOf(place));
    if (!picture) return;
    show(*picture, place);
    hasCompressed_ = true;
  }

  // Callers rule out an empty place first, so neither side is negative when it is cast. The check
  // comes before pixels are allocated.
  static media::Size sizeOf(const gui::Rect& place) {
    const media::Size size{static_cast<uint32_t>(place.width()), static_cast<uint32_t>(place.height())};
    require(size.area() <= kMostPixels, media::Status::kTooLarge);
    return size;
  }

  void show(const media::Picture& picture, const gui::Rect& place) {
    const gui::Size size{static_cast<int32_t>(picture.size.width), static_cast<int32_t>(picture.size.height)};
    std::vector<uint8_t> colors;
    // Gray levels are tripled because the image is made from three bytes a pixel: 40 becomes 40,
    // 40, 40.
    if (picture.channels == 1) {
      colors.reserve(3 * picture.pixels.size());
      for (const uint8_t level : picture.pixels) colors.insert(colors.end(), 3, level);
    }
    const auto& pixels = colors.empty() ? picture.pixels : colors;
    const auto image = gui::Image::fromPixels(size, gui::PixelLayout::kRgb24, pixels, size_t{3} * picture.size.width);
    canvas_.surface->port.drawImage(image, image.bounds(), place);
    hasDrawn_ = true;
  }

  SourceReader reader_;
  PictRect frame_;
  const bool isVersion1_;
  tCanvas& canvas_;
  gui::Color foreground_ = gui::kBlack;
  gui::Color background_ = gui::kWhite;
  gui::Point pen_;
  gui::Point text_;
  gui::Size oval_;
  PictRect rectangle_;
  PictRect roundRectangle_;
  PictRect ovalBox_;
  CanvasPolygon polygon_;
  bool hasCompressed_ = false;
  bool hasDrawn_ = false;
  DrawingBudget budget_;
};

}  // namespace

bool CMacPictPixmap::Render(media::ByteSource& picture) {
  bool hasDrawn = false;
  const auto done = media::catchFailure([&] {
    const Start start = findStart(picture);
    const media::Size size = start.frame.size;
    // An empty frame fails here, before Open is asked for a canvas without pixels.
    require(!size.empty() && size.area() <= kMostPixels);
    require(SUCCEEDED(Open(static_cast<int32_t>(size.width), static_cast<int32_t>(size.height), 24)));
    PictRenderer renderer(start, canvas());
    // A failure among the operations is caught here so that the line below still learns whether
    // something was drawn. An earlier one goes to the outer catch and leaves hasDrawn false.
    const auto played = media::catchFailure([&] {
      while (renderer.step()) {
      }
      return true;
    });
    hasDrawn = renderer.hasDrawn();
    return static_cast<bool>(played);
  });
  return done && hasDrawn;
}
