#include <map>

#include "base/bytes/byte_reader.h"
#include "plugins/sdk/metafile/objects.h"
#include "plugins/sdk/metafile/records.h"

namespace metafile {
namespace {

constexpr uint32_t kSignature = 0x464D4520;
constexpr size_t kHeaderSize = 88;
constexpr size_t kRecordHeaderSize = 8;
constexpr size_t kBoundsSize = 16;
constexpr size_t kTransformSize = 24;

enum Record : uint32_t {
  kHeader = 1,
  kCurves = 2,
  kPolygon = 3,
  kPolyline = 4,
  kCurvesTo = 5,
  kLinesTo = 6,
  kPolyPolyline = 7,
  kPolyPolygon = 8,
  kSetWindowExtent = 9,
  kSetWindowOrigin = 10,
  kSetViewportExtent = 11,
  kSetViewportOrigin = 12,
  kEnd = 14,
  kSetPixel = 15,
  kSetMapMode = 17,
  kOffsetClip = 26,
  kMoveTo = 27,
  kExcludeClipBox = 29,
  kIntersectClipBox = 30,
  kScaleViewportExtent = 31,
  kScaleWindowExtent = 32,
  kSetWorldTransform = 35,
  kModifyWorldTransform = 36,
  kSelectObject = 37,
  kCreatePen = 38,
  kCreateBrush = 39,
  kDeleteObject = 40,
  kAngleArc = 41,
  kEllipse = 42,
  kRectangle = 43,
  kRoundRectangle = 44,
  kArc = 45,
  kChord = 46,
  kPie = 47,
  kLineTo = 54,
  kArcTo = 55,
  kDrawPoints = 56,
  kSetArcDirection = 57,
  kBeginPath = 59,
  kEndPath = 60,
  kCloseFigure = 61,
  kFillPath = 62,
  kStrokeAndFillPath = 63,
  kStrokePath = 64,
  kClipToPath = 67,
  kAbortPath = 68,
  kClipToRegion = 75,
  kCopyBitmap = 76,
  kStretchCopyBitmap = 77,
  kMaskBitmap = 78,
  kSlantBitmap = 79,
  kSetBitmap = 80,
  kStretchBitmap = 81,
  kCreateFont = 82,
  kNarrowText = 83,
  kWideText = 84,
  kShortCurves = 85,
  kShortPolygon = 86,
  kShortPolyline = 87,
  kShortCurvesTo = 88,
  kShortLinesTo = 89,
  kShortPolyPolyline = 90,
  kShortPolyPolygon = 91,
  kShortDrawPoints = 92,
  kCreateMonoPattern = 93,
  kCreateBitmapPattern = 94,
  kCreateExtendedPen = 95,
  kSmallText = 108,
  kBlendBitmap = 114,
  kTransparentBitmap = 116,
};

constexpr StateRecords kStateRecords{.save = 33,
                                     .restore = 34,
                                     .backgroundMode = 18,
                                     .fillRule = 19,
                                     .mix = 20,
                                     .textAlignment = 22,
                                     .textColor = 24,
                                     .backgroundColor = 25};

/// Objects that no record creates have this bit.
constexpr uint32_t kStockObject = 0x80000000;

Object stockObject(uint32_t number) {
  constexpr uint8_t kGrays[] = {0xFF, 0xC0, 0x80, 0x40, 0x00};
  constexpr uint32_t kHollowBrush = 5;
  constexpr uint32_t kWhitePen = 6;
  constexpr uint32_t kBlackPen = 7;
  constexpr uint32_t kNoPen = 8;
  constexpr uint32_t kFirstFont = 10;
  constexpr uint32_t kLastFont = 17;
  if (number < std::size(kGrays)) return gui::Brush{.color = {kGrays[number], kGrays[number], kGrays[number]}};
  if (number == kHollowBrush) return gui::Brush{.hollow = true};
  if (number == kWhitePen) return gui::Stroke{.color = gui::kWhite};
  if (number == kBlackPen) return gui::Stroke{};
  if (number == kNoPen) return gui::Stroke{.style = gui::PenStyle::kNone};
  if (number >= kFirstFont && number <= kLastFont) return FontObject{};
  return {};
}

gui::PointF readPoint(ByteReader& reader) {
  const double x = reader.i32();
  return {x, double(reader.i32())};
}

Extent readExtent(ByteReader& reader) {
  const gui::PointF extent = readPoint(reader);
  return {extent.x, extent.y};
}

Bounds readBox(ByteReader& reader) {
  const gui::PointF start = readPoint(reader);
  const gui::PointF end = readPoint(reader);
  return {start.x, start.y, end.x, end.y};
}

gui::Transform readTransform(ByteReader& reader) {
  gui::Transform transform;
  for (double* value : {&transform.xx, &transform.yx, &transform.xy, &transform.yy, &transform.dx, &transform.dy}) {
    *value = reader.f32();
  }
  return transform;
}

std::vector<gui::PointF> readPoints(ByteReader& reader, uint32_t count, bool areShort) {
  std::vector<gui::PointF> points(reader.has(count, areShort ? 4 : 8) ? count : 0);
  for (gui::PointF& point : points) {
    if (areShort) {
      point.x = reader.i16();
      point.y = reader.i16();
    } else {
      point = readPoint(reader);
    }
  }
  return points;
}

/// The records that draw lists of points exist twice; their long forms come first.
uint32_t longForm(uint32_t record) {
  constexpr uint32_t kFromShort = kShortCurves - kCurves;
  if (record == kShortDrawPoints) return kDrawPoints;
  return record >= kShortCurves && record < kShortDrawPoints ? record - kFromShort : record;
}

/// Where a record keeps a bitmap, counted from its start.
struct BitmapPlace {
  uint32_t headerOffset = 0;
  uint32_t headerSize = 0;
  uint32_t pixelsOffset = 0;
  uint32_t pixelsSize = 0;
};

BitmapPlace readPlace(ByteReader& reader) {
  BitmapPlace place;
  for (uint32_t* value : {&place.headerOffset, &place.headerSize, &place.pixelsOffset, &place.pixelsSize}) {
    *value = reader.u32();
  }
  return place;
}

gui::Image readBitmap(Device& device, const ByteReader& record, const BitmapPlace& place) {
  const ByteSpan header = record.readerAt(place.headerOffset, place.headerSize).rest();
  const ByteSpan pixels = record.readerAt(place.pixelsOffset, place.pixelsSize).rest();
  return header.empty() || pixels.empty() ? gui::Image() : decodeBitmap(device, header, pixels);
}

class EnhancedPlayer {
 public:
  EnhancedPlayer(Device& device, int32_t pixelSize) : device_(device), pixelSize_(pixelSize) {}

  /// `reader` covers the whole record, and stands behind its size.
  void play(uint32_t record, ByteReader reader) {
    if (setState(record, reader) || setMapping(record, reader) || handleObject(record, reader)) return;
    if (handlePath(record, reader) || drawPoints(record, reader) || drawShape(record, reader)) return;
    if (!drawText(record, reader)) drawBitmap(record, reader);
  }

 private:
  bool setState(uint32_t record, ByteReader& reader);
  bool setMapping(uint32_t record, ByteReader& reader);
  bool handleObject(uint32_t record, ByteReader& reader);
  void createExtendedPen(ByteReader& reader);
  void createFont(ByteReader& reader);
  void createPattern(ByteReader& reader);
  bool handlePath(uint32_t record, ByteReader& reader);
  void clipToRegion(ByteReader& reader);
  bool drawPoints(uint32_t record, ByteReader& reader);
  void drawPolygons(bool closed, bool areShort, ByteReader& reader);
  void drawMixedPoints(bool areShort, ByteReader& reader);
  bool drawShape(uint32_t record, ByteReader& reader);
  void drawArc(uint32_t record, ByteReader& reader);
  bool drawText(uint32_t record, ByteReader& reader);
  void drawLongText(bool isWide, ByteReader& reader);
  void drawSmallText(ByteReader& reader);
  void drawBitmap(uint32_t record, ByteReader& reader);
  void copyBitmap(uint32_t record, ByteReader& reader);
  void maskBitmap(ByteReader& reader);
  void slantBitmap(ByteReader& reader);
  void stretchBitmap(uint32_t record, ByteReader& reader);

  Device& device_;
  const int32_t pixelSize_;
  std::map<uint32_t, Object> objects_;
};

bool EnhancedPlayer::setState(uint32_t record, ByteReader& reader) {
  if (changeState(kStateRecords, record, reader, device_)) return true;
  switch (record) {
    case kSetArcDirection:
      device_.state().clockwiseArcs = reader.u32() == 2;
      return true;
    case kOffsetClip:
      device_.offsetClip(readExtent(reader));
      return true;
    case kExcludeClipBox:
      device_.clipToBox(readBox(reader), ClipMode::kWithout);
      return true;
    case kIntersectClipBox:
      device_.clipToBox(readBox(reader), ClipMode::kAnd);
      return true;
    case kClipToRegion:
      clipToRegion(reader);
      return true;
    default:
      return false;
  }
}

void scale(Extent& extent, ByteReader& reader) {
  const double factors[] = {double(reader.i32()), double(reader.i32()), double(reader.i32()), double(reader.i32())};
  if (factors[0] != 0 && factors[1] != 0) extent.width *= factors[0] / factors[1];
  if (factors[2] != 0 && factors[3] != 0) extent.height *= factors[2] / factors[3];
}

void setExtent(Extent& extent, ByteReader& reader) {
  const Extent value = readExtent(reader);
  if (value.width != 0 && value.height != 0) extent = value;
}

void modify(gui::Transform& world, const gui::Transform& change, uint32_t mode) {
  enum { kReset = 1, kBefore, kBehind, kReplace };
  if (mode == kReset) world = {};
  if (mode == kBefore) world = change.then(world);
  if (mode == kBehind) world = world.then(change);
  if (mode == kReplace) world = change;
}

bool EnhancedPlayer::setMapping(uint32_t record, ByteReader& reader) {
  State& state = device_.state();
  switch (record) {
    case kSetMapMode:
      if (const uint32_t mode = reader.u32(); mode >= 1 && mode <= 8) state.mapMode = MapMode(mode);
      return true;
    case kSetWindowExtent:
      setExtent(state.window, reader);
      return true;
    case kSetWindowOrigin:
      state.windowOrigin = readPoint(reader);
      return true;
    case kSetViewportExtent:
      setExtent(state.viewport, reader);
      return true;
    case kSetViewportOrigin:
      state.viewportOrigin = readPoint(reader);
      return true;
    case kScaleViewportExtent:
      scale(state.viewport, reader);
      return true;
    case kScaleWindowExtent:
      scale(state.window, reader);
      return true;
    case kSetWorldTransform:
      state.world = readTransform(reader);
      return true;
    case kModifyWorldTransform: {
      const gui::Transform change = readTransform(reader);
      modify(state.world, change, reader.u32());
      return true;
    }
    default:
      return false;
  }
}

bool EnhancedPlayer::handleObject(uint32_t record, ByteReader& reader) {
  switch (record) {
    case kSelectObject: {
      const uint32_t number = reader.u32();
      if (number & kStockObject) device_.select(stockObject(number & ~kStockObject));
      if (const auto found = objects_.find(number); found != objects_.end()) device_.select(found->second);
      return true;
    }
    case kDeleteObject:
      objects_.erase(reader.u32());
      return true;
    case kCreatePen: {
      const uint32_t number = reader.u32();
      const uint32_t style = reader.u32();
      const double width = readPoint(reader).x;
      objects_[number] = makePen(style, width, readColor(reader));
      return true;
    }
    case kCreateBrush: {
      const uint32_t number = reader.u32();
      const uint32_t style = reader.u32();
      const gui::Color color = readColor(reader);
      objects_[number] = makeBrush(style, color, reader.u32(), device_, pixelSize_);
      return true;
    }
    case kCreateExtendedPen:
      createExtendedPen(reader);
      return true;
    case kCreateFont:
      createFont(reader);
      return true;
    case kCreateMonoPattern:
    case kCreateBitmapPattern:
      createPattern(reader);
      return true;
    default:
      return false;
  }
}

void EnhancedPlayer::createExtendedPen(ByteReader& reader) {
  constexpr uint32_t kGeometric = 0x10000;
  constexpr uint32_t kHollow = 1;
  const uint32_t number = reader.u32();
  reader.skip(sizeof(BitmapPlace));
  const uint32_t style = reader.u32();
  const uint32_t width = reader.u32();
  const bool isHollow = reader.u32() == kHollow;
  gui::Stroke pen = makePen(style, style & kGeometric ? width : 0, readColor(reader));
  if (isHollow) pen.style = gui::PenStyle::kNone;
  objects_[number] = pen;
}

void EnhancedPlayer::createFont(ByteReader& reader) {
  const uint32_t number = reader.u32();
  FontObject font{.height = double(reader.i32()), .width = double(reader.i32()), .angle = double(reader.i32())};
  reader.i32();
  font.weight = reader.i32();
  font.italic = reader.u8() != 0;
  font.underline = reader.u8() != 0;
  font.strikeOut = reader.u8() != 0;
  font.characterSet = reader.u8();
  reader.skip(4);
  font.family = reader.utf16(32);
  font.family.resize(std::min(font.family.find(u'\0'), font.family.size()));
  settleCharacterSet(font);
  if (reader.ok()) objects_[number] = std::move(font);
}

void EnhancedPlayer::createPattern(ByteReader& reader) {
  const uint32_t number = reader.u32();
  reader.u32();
  objects_[number] = makePatternBrush(device_, readBitmap(device_, reader, readPlace(reader)), pixelSize_);
}

bool EnhancedPlayer::handlePath(uint32_t record, ByteReader& reader) {
  switch (record) {
    case kBeginPath:
      device_.beginPath();
      return true;
    case kEndPath:
      device_.endPath();
      return true;
    case kCloseFigure:
      device_.closeFigure();
      return true;
    case kFillPath:
      device_.drawPath(true, false);
      return true;
    case kStrokeAndFillPath:
      device_.drawPath(true, true);
      return true;
    case kStrokePath:
      device_.drawPath(false, true);
      return true;
    case kClipToPath:
      device_.clipToPath(ClipMode(reader.u32()));
      return true;
    case kAbortPath:
      device_.abortPath();
      return true;
    default:
      return false;
  }
}

void EnhancedPlayer::clipToRegion(ByteReader& reader) {
  const uint32_t size = reader.u32();
  const ClipMode mode = ClipMode(reader.u32());
  if (size == 0) return device_.resetClip();
  const uint32_t headerSize = reader.u32();
  reader.u32();
  const uint32_t count = reader.u32();
  if (headerSize < 12 || !reader.skip(headerSize - 12)) return;
  std::vector<gui::Rect> rects(reader.has(count, kBoundsSize) ? count : 0);
  for (gui::Rect& rect : rects) rect = {reader.i32(), reader.i32(), reader.i32(), reader.i32()};
  device_.clip(device_.deviceRegion(rects), mode);
}

bool EnhancedPlayer::drawPoints(uint32_t record, ByteReader& reader) {
  const uint32_t form = longForm(record);
  const bool areShort = form != record;
  if (form < kCurves || (form > kPolyPolygon && form != kDrawPoints)) return false;
  reader.skip(kBoundsSize);
  if (form == kPolyPolyline || form == kPolyPolygon) {
    drawPolygons(form == kPolyPolygon, areShort, reader);
    return true;
  }
  if (form == kDrawPoints) {
    drawMixedPoints(areShort, reader);
    return true;
  }
  const std::vector<gui::PointF> points = readPoints(reader, reader.u32(), areShort);
  if (points.empty()) return true;
  if (form == kPolygon) device_.polygon(points);
  if (form == kPolyline) device_.polyline(points);
  if (form == kLinesTo) device_.linesTo(points);
  if (form == kCurvesTo) device_.curvesTo(points);
  if (form == kCurves) {
    // The current position stays where it is.
    const gui::PointF position = device_.state().position;
    device_.moveTo(points.front());
    device_.curvesTo(std::span(points).subspan(1));
    device_.state().position = position;
  }
  return true;
}

void EnhancedPlayer::drawPolygons(bool closed, bool areShort, ByteReader& reader) {
  const uint32_t count = reader.u32();
  reader.u32();
  std::vector<uint32_t> lengths(reader.has(count, 4) ? count : 0);
  for (uint32_t& length : lengths) length = reader.u32();
  std::vector<std::vector<gui::PointF>> outlines;
  for (const uint32_t length : lengths) {
    outlines.push_back(readPoints(reader, length, areShort));
    if (!closed) device_.polyline(outlines.back());
  }
  if (closed) device_.polygons(outlines);
}

/// Points with a byte each that says what leads to them.
void EnhancedPlayer::drawMixedPoints(bool areShort, ByteReader& reader) {
  enum { kClose = 1, kLine = 2, kCurve = 4, kMove = 6 };
  const std::vector<gui::PointF> points = readPoints(reader, reader.u32(), areShort);
  const ByteSpan types = reader.bytes(points.size());
  for (size_t i = 0; i < types.size(); ++i) {
    const int type = types[i] & ~kClose;
    if (type == kMove) device_.moveTo(points[i]);
    if (type == kLine) device_.linesTo(std::span(points).subspan(i, 1));
    if (type == kCurve && i + 2 < types.size()) {
      device_.curvesTo(std::span(points).subspan(i, 3));
      i += 2;
    }
    if (types[i] & kClose) device_.closeFigure();
  }
}

bool EnhancedPlayer::drawShape(uint32_t record, ByteReader& reader) {
  switch (record) {
    case kMoveTo:
      device_.moveTo(readPoint(reader));
      return true;
    case kLineTo:
      device_.linesTo(std::array{readPoint(reader)});
      return true;
    case kSetPixel: {
      const gui::PointF point = readPoint(reader);
      device_.setPixel(point, readColor(reader));
      return true;
    }
    case kEllipse:
      device_.ellipse(readBox(reader));
      return true;
    case kRectangle:
      device_.rectangle(readBox(reader));
      return true;
    case kRoundRectangle: {
      const Bounds box = readBox(reader);
      device_.roundRectangle(box, readExtent(reader));
      return true;
    }
    case kArc:
    case kChord:
    case kPie:
    case kArcTo:
      drawArc(record, reader);
      return true;
    case kAngleArc: {
      const gui::PointF center = readPoint(reader);
      const double radius = reader.u32();
      const double start = reader.f32();
      device_.angleArc(center, radius, start, reader.f32());
      return true;
    }
    default:
      return false;
  }
}

void EnhancedPlayer::drawArc(uint32_t record, ByteReader& reader) {
  const Bounds box = readBox(reader);
  const gui::PointF start = readPoint(reader);
  const gui::PointF end = readPoint(reader);
  ArcShape shape = ArcShape::kOpen;
  if (record == kChord) shape = ArcShape::kChord;
  if (record == kPie) shape = ArcShape::kPie;
  device_.arc(box, start, end, shape, record == kArcTo);
}

namespace text_option {

constexpr uint32_t kFillBox = 0x02;
constexpr uint32_t kClipToBox = 0x04;
constexpr uint32_t kGlyphs = 0x10;
constexpr uint32_t kWithoutBox = 0x100;
constexpr uint32_t kNarrow = 0x200;
constexpr uint32_t kPairs = 0x2000;

}  // namespace text_option

bool EnhancedPlayer::drawText(uint32_t record, ByteReader& reader) {
  if (record == kNarrowText || record == kWideText) {
    drawLongText(record == kWideText, reader);
  } else if (record == kSmallText) {
    drawSmallText(reader);
  } else {
    return false;
  }
  return true;
}

void EnhancedPlayer::drawLongText(bool isWide, ByteReader& reader) {
  using namespace text_option;
  reader.skip(kBoundsSize + 12);
  TextOutput output{.reference = readPoint(reader), .text = {}};
  const uint32_t length = reader.u32();
  const uint32_t offset = reader.u32();
  const uint32_t options = reader.u32();
  output.box = readBox(reader);
  output.fillBox = options & kFillBox;
  output.clipToBox = options & kClipToBox;
  const uint32_t advancesOffset = reader.u32();
  const FontObject& font = device_.state().font;
  if (!reader.ok()) return;
  // Numbers of glyphs mean nothing without the very font.
  if (!(options & kGlyphs)) {
    ByteReader text = reader.readerAt(offset, uint64_t{length} * (isWide ? 2 : 1));
    output.text = isWide ? decodeText(text.utf16(length), font) : decodeText(text.text(length), font);
  }
  const size_t stride = options & kPairs ? 8 : 4;
  ByteReader advances = reader.readerAt(advancesOffset, uint64_t{length} * stride);
  if (advancesOffset != 0 && advances.ok() && output.text.size() == length) {
    for (; !advances.atEnd(); advances.skip(stride - 4)) output.advances.push_back(advances.i32());
  }
  device_.drawText(output);
}

void EnhancedPlayer::drawSmallText(ByteReader& reader) {
  using namespace text_option;
  TextOutput output{.reference = readPoint(reader), .text = {}};
  const uint32_t length = reader.u32();
  const uint32_t options = reader.u32();
  reader.skip(12);
  if (!(options & kWithoutBox)) output.box = readBox(reader);
  output.fillBox = options & kFillBox;
  output.clipToBox = options & kClipToBox;
  const FontObject& font = device_.state().font;
  if (options & kGlyphs) return;
  output.text = options & kNarrow ? decodeText(reader.text(length), font) : decodeText(reader.utf16(length), font);
  device_.drawText(output);
}

void EnhancedPlayer::drawBitmap(uint32_t record, ByteReader& reader) {
  switch (record) {
    case kCopyBitmap:
    case kStretchCopyBitmap:
    case kBlendBitmap:
    case kTransparentBitmap:
      return copyBitmap(record, reader);
    case kMaskBitmap:
      return maskBitmap(reader);
    case kSlantBitmap:
      return slantBitmap(reader);
    case kSetBitmap:
    case kStretchBitmap:
      return stretchBitmap(record, reader);
    default:
      return;
  }
}

void EnhancedPlayer::copyBitmap(uint32_t record, ByteReader& reader) {
  reader.skip(kBoundsSize);
  const gui::PointF corner = readPoint(reader);
  const Extent size = readExtent(reader);
  const Bounds target = boxAt(corner, size);
  const uint32_t code = reader.u32();
  const gui::PointF from = readPoint(reader);
  reader.skip(kTransformSize + 8);
  const BitmapPlace place = readPlace(reader);
  const bool isPlainCopy = record == kCopyBitmap || record == kStretchCopyBitmap;
  if (isPlainCopy && place.headerSize == 0) {
    return device_.fillBox(target, device_.state().brush, mixWithoutImage(operationOf(code)));
  }
  const Bounds source = boxAt(from, record == kCopyBitmap ? size : readExtent(reader));
  gui::Image image = readBitmap(device_, reader, place);
  if (record == kTransparentBitmap) {
    image = image.withTransparent({uint8_t(code), uint8_t(code >> 8), uint8_t(code >> 16)});
  }
  ImageOutput output = placeImage(image, source, target, isPlainCopy ? operationOf(code) : kCopyImage, false);
  if (record == kBlendBitmap) output.opacity = (code >> 16 & 0xFF) / 255.0;
  device_.drawImage(output);
}

void EnhancedPlayer::maskBitmap(ByteReader& reader) {
  reader.skip(kBoundsSize);
  const gui::PointF corner = readPoint(reader);
  const Extent size = readExtent(reader);
  const uint8_t operation = operationOf(reader.u32());
  const gui::PointF from = readPoint(reader);
  reader.skip(kTransformSize + 8);
  const gui::Image image = readBitmap(device_, reader, readPlace(reader));
  reader.skip(12);
  const gui::Image mask = readBitmap(device_, reader, readPlace(reader));
  device_.drawImage(placeImage(masked(image, mask), boxAt(from, size), boxAt(corner, size), operation, false));
}

void EnhancedPlayer::slantBitmap(ByteReader& reader) {
  reader.skip(kBoundsSize);
  std::array<gui::PointF, 3> corners;
  for (gui::PointF& corner : corners) corner = readPoint(reader);
  const gui::PointF from = readPoint(reader);
  const Bounds source = boxAt(from, readExtent(reader));
  reader.skip(kTransformSize + 8);
  const gui::Image image = readBitmap(device_, reader, readPlace(reader));
  reader.skip(12);
  ImageOutput output =
      placeImage(masked(image, readBitmap(device_, reader, readPlace(reader))), source, source, kCopyImage, false);
  output.corners = corners;
  device_.drawImage(output);
}

void EnhancedPlayer::stretchBitmap(uint32_t record, ByteReader& reader) {
  reader.skip(kBoundsSize);
  const gui::PointF to = readPoint(reader);
  const gui::PointF from = readPoint(reader);
  const Extent sourceSize = readExtent(reader);
  const BitmapPlace place = readPlace(reader);
  reader.u32();
  uint8_t operation = kCopyImage;
  Extent size = sourceSize;
  if (record == kStretchBitmap) {
    operation = operationOf(reader.u32());
    size = readExtent(reader);
  }
  device_.drawImage(
      placeImage(readBitmap(device_, reader, place), boxAt(from, sourceSize), boxAt(to, size), operation, true));
}

}  // namespace

bool isEnhancedMetafile(ByteSpan bytes) {
  constexpr size_t kSignatureOffset = 40;
  return bytes.size() >= kHeaderSize && ByteReader(bytes).readerAt(kSignatureOffset, 4).u32() == kSignature;
}

std::optional<Frame> enhancedFrame(ByteSpan bytes) {
  constexpr size_t kFrameOffset = 24;
  constexpr size_t kDeviceOffset = 72;
  constexpr double kFrameUnitsPerMillimetre = 100;
  ByteReader reader = ByteReader(bytes).readerAt(kFrameOffset, 16);
  const Bounds frame = readBox(reader);
  reader = ByteReader(bytes).readerAt(kDeviceOffset, 16);
  const Extent pixels = readExtent(reader);
  const Extent millimetres = readExtent(reader);
  if (!reader.ok() || !(frame.width() > 0 && frame.height() > 0)) return std::nullopt;
  if (pixels.width <= 0 || pixels.height <= 0 || millimetres.width <= 0 || millimetres.height <= 0) return std::nullopt;
  const double across = pixels.width / millimetres.width;
  const double down = pixels.height / millimetres.height;
  const auto toPixels = [&](double value, double density) { return value / kFrameUnitsPerMillimetre * density; };
  return Frame{{toPixels(frame.left, across), toPixels(frame.top, down), toPixels(frame.right, across),
                toPixels(frame.bottom, down)},
               across};
}

void playEnhancedMetafile(ByteSpan bytes, int32_t pixelSize, Device& device) {
  EnhancedPlayer player(device, pixelSize);
  ByteReader reader(bytes);
  while (reader.has(kRecordHeaderSize)) {
    const size_t start = reader.position();
    const uint32_t record = reader.u32();
    const uint32_t size = reader.u32();
    if (record == kEnd || size < kRecordHeaderSize) return;
    ByteReader content = reader.readerAt(start, std::min<size_t>(size, bytes.size() - start));
    content.skip(kRecordHeaderSize);
    player.play(record, content);
    if (device.isOverAfter(size)) return;
    reader.skip(size - kRecordHeaderSize);
  }
}

}  // namespace metafile
