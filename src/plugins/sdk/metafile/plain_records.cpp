/*
 * Recognises plain metafiles, finds the size of their picture and plays their records on a Device.
 * forEachRecord cuts the bytes into records, and PlainPlayer offers each to its handlers for
 * state, objects, shapes and pictures in turn until one takes it. Created objects go into a table
 * whose indexes later records use to select or delete them, so the records must be played in order
 * and by one player. playPlainMetafile first looks through the records for a window extent,
 * because the mapping has to be set before anything is drawn.
 */
#include <set>

#include "base/bytes/byte_reader.h"
#include "plugins/sdk/metafile/objects.h"
#include "plugins/sdk/metafile/records.h"

namespace metafile {
namespace {

// The header is 9 words of 2 bytes. Each record starts with 4 bytes of size and 2 of number.
constexpr size_t kHeaderSize = 18;
constexpr size_t kHeaderWords = 9;
constexpr size_t kRecordHeaderSize = 6;

enum Record : uint16_t {
  kEnd = 0x0000,
  kCreatePalette = 0x00F7,
  kSetMapMode = 0x0103,
  kSelectClipRegion = 0x012C,
  kSelectObject = 0x012D,
  kCreateBitmapPattern = 0x0142,
  kDeleteObject = 0x01F0,
  kCreatePattern = 0x01F9,
  kSetWindowOrigin = 0x020B,
  kSetWindowExtent = 0x020C,
  kOffsetWindowOrigin = 0x020F,
  kLineTo = 0x0213,
  kMoveTo = 0x0214,
  kOffsetClip = 0x0220,
  kCreatePen = 0x02FA,
  kCreateFont = 0x02FB,
  kCreateBrush = 0x02FC,
  kPolygon = 0x0324,
  kPolyline = 0x0325,
  kScaleWindowExtent = 0x0410,
  kExcludeClipBox = 0x0415,
  kIntersectClipBox = 0x0416,
  kEllipse = 0x0418,
  kRectangle = 0x041B,
  kSetPixel = 0x041F,
  kText = 0x0521,
  kPolyPolygon = 0x0538,
  kRoundRectangle = 0x061C,
  kFillWithPattern = 0x061D,
  kCreateRegion = 0x06FF,
  kArc = 0x0817,
  kPie = 0x081A,
  kChord = 0x0830,
  kCopyBitmap = 0x0940,
  kSpacedText = 0x0A32,
  kStretchCopyBitmap = 0x0B41,
  kSetBitmap = 0x0D33,
  kStretchBitmap = 0x0F43,
};

constexpr StateRecords kStateRecords{.save = 0x001E,
                                     .restore = 0x0127,
                                     .backgroundMode = 0x0102,
                                     .fillRule = 0x0106,
                                     .mix = 0x0104,
                                     .textAlignment = 0x012E,
                                     .textColor = 0x0209,
                                     .backgroundColor = 0x0201};

/// Coordinates come in the reverse order of the calls.
gui::PointF readReversedPoint(ByteReader& reader) {
  // y is stored first, so it needs a statement of its own; reading both inside the braces would
  // swap them. The bytes 05 00 0A 00 give x 10 and y 5.
  const double y = reader.i16();
  return {double(reader.i16()), y};
}

Extent readReversedExtent(ByteReader& reader) {
  const gui::PointF extent = readReversedPoint(reader);
  return {extent.x, extent.y};
}

Bounds readReversedBox(ByteReader& reader) {
  // The whole box is reversed: bottom, right, top, left.
  const gui::PointF end = readReversedPoint(reader);
  const gui::PointF start = readReversedPoint(reader);
  return {start.x, start.y, end.x, end.y};
}

Bounds readBox(ByteReader& reader) {
  Bounds box;
  // Unlike the boxes of shapes, this one is stored in the plain order, from left to bottom.
  for (double* edge : {&box.left, &box.top, &box.right, &box.bottom}) *edge = reader.i16();
  return box;
}

std::vector<gui::PointF> readPoints(ByteReader& reader, size_t count) {
  // A point takes 4 bytes. When fewer are left than the count claims, the result is empty rather
  // than partly filled, and nothing is allocated for the claim. Here x comes before y.
  std::vector<gui::PointF> points(reader.has(count, 4) ? count : 0);
  for (gui::PointF& point : points) {
    point.x = reader.i16();
    point.y = reader.i16();
  }
  return points;
}

/// Calls `visit` with the number and the parameters of each record, until it answers false.
void forEachRecord(ByteSpan bytes, const auto& visit) {
  ByteReader reader(bytes);
  reader.skip(kHeaderSize);
  while (reader.has(kRecordHeaderSize)) {
    // The size counts words and includes the header: 7 words are 14 bytes, which leaves 8 for the
    // parameters. Doubling in 64 bits can't overflow.
    const uint64_t size = uint64_t{reader.u32()} * 2;
    const uint16_t number = reader.u16();
    // A size below the header's would wrap round in the subtraction below.
    if (number == kEnd || size < kRecordHeaderSize) return;
    // The last record may be cut off.
    if (!visit(number, reader.subReader(std::min<uint64_t>(size - kRecordHeaderSize, reader.remaining())))) return;
  }
}

class PlainPlayer {
 public:
  PlainPlayer(Device& device, int32_t pixelSize, bool hasWindow)
      : device_(device), pixelSize_(pixelSize), hasWindow_(hasWindow) {}

  // A handler that answers false must not have read from `reader`, since the next one goes on from
  // the same place.
  void play(uint16_t record, ByteReader reader) {
    if (!setState(record, reader) && !handleObject(record, reader) && !drawShape(record, reader)) {
      drawPicture(record, reader);
    }
  }

 private:
  bool setState(uint16_t record, ByteReader& reader);
  void setWindow(uint16_t record, ByteReader& reader);
  bool handleObject(uint16_t record, ByteReader& reader);
  void create(Object object);
  Object readPen(ByteReader& reader) const;
  Object readBrush(ByteReader& reader) const;
  Object readPatternBrush(ByteReader& reader) const;
  bool drawShape(uint16_t record, ByteReader& reader);
  void drawPolygons(ByteReader& reader);
  void drawArc(ArcShape shape, ByteReader& reader);
  void drawPicture(uint16_t record, ByteReader& reader);
  void drawText(ByteReader& reader);
  void drawSpacedText(ByteReader& reader);
  void copyBitmap(uint16_t record, ByteReader& reader);
  void setBitmap(ByteReader& reader);
  void fillWithPattern(ByteReader& reader);

  Device& device_;
  const int32_t pixelSize_;
  const bool hasWindow_;
  // The index is the number by which records name an object. A deleted object stays here until
  // another takes its place.
  std::vector<Object> objects_;
  // Kept sorted, so that the first entry is the lowest free number; deleting twice adds nothing.
  std::set<size_t> freeObjects_;
};

bool PlainPlayer::setState(uint16_t record, ByteReader& reader) {
  if (changeState(kStateRecords, record, reader, device_)) return true;
  switch (record) {
    // Modes 1 to 6 have a fixed scale. The others, such as 7 and 8, whose scale comes from the
    // window, leave the mode as it is.
    case kSetMapMode:
      // A window that is fitted into the picture leaves nothing to the mode.
      if (const uint16_t mode = reader.u16(); !hasWindow_ && mode >= 1 && mode <= 6)
        device_.state().mapMode = MapMode(mode);
      return true;
    case kSetWindowOrigin:
    case kSetWindowExtent:
    case kOffsetWindowOrigin:
    case kScaleWindowExtent:
      setWindow(record, reader);
      return true;
    case kOffsetClip:
      device_.offsetClip(readReversedExtent(reader));
      return true;
    case kExcludeClipBox:
      device_.clipToBox(readReversedBox(reader), ClipMode::kWithout);
      return true;
    case kIntersectClipBox:
      device_.clipToBox(readReversedBox(reader), ClipMode::kAnd);
      return true;
    default:
      return false;
  }
}

void PlainPlayer::setWindow(uint16_t record, ByteReader& reader) {
  State& state = device_.state();
  if (record == kScaleWindowExtent) {
    const Extent divisor = readReversedExtent(reader);
    const Extent factor = readReversedExtent(reader);
    // Each side is scaled by itself, so a factor of 3 and a divisor of 2 turn a width of 200 into
    // 300. A zero in either leaves that side alone, as it would make the window empty or infinite.
    if (divisor.width != 0 && factor.width != 0) state.window.width *= factor.width / divisor.width;
    if (divisor.height != 0 && factor.height != 0) state.window.height *= factor.height / divisor.height;
    return;
  }
  const gui::PointF value = readReversedPoint(reader);
  if (record == kSetWindowOrigin) state.windowOrigin = value;
  if (record == kOffsetWindowOrigin)
    state.windowOrigin = {state.windowOrigin.x + value.x, state.windowOrigin.y + value.y};
  // An extent with a zero side is ignored, by the same rule as in plainFrame, because coordinates
  // can't be scaled by it.
  if (record == kSetWindowExtent && value.x != 0 && value.y != 0) state.window = {value.x, value.y};
}

/// Each takes the first free number, also those that are never drawn with.
void PlainPlayer::create(Object object) {
  // After 0, 1 and 2 are created and 2 and 0 deleted, the next objects get 0, then 2, then 3. The
  // file counts on this order, so any other would make later records select the wrong object.
  if (freeObjects_.empty()) {
    objects_.push_back(std::move(object));
  } else {
    objects_[freeObjects_.extract(freeObjects_.begin()).value()] = std::move(object);
  }
}

Object PlainPlayer::readPen(ByteReader& reader) const {
  const uint16_t style = reader.u16();
  const int16_t width = reader.i16();
  // The width is stored as a point, of which only x counts.
  reader.i16();
  return makePen(style, width, readColor(reader));
}

Object PlainPlayer::readBrush(ByteReader& reader) const {
  const uint16_t style = reader.u16();
  const gui::Color color = readColor(reader);
  return makeBrush(style, color, reader.u16(), device_, pixelSize_);
}

Object PlainPlayer::readPatternBrush(ByteReader& reader) const {
  // Steps past the words for the style and the use of colours. The bitmap behind them has its
  // header and pixels in one piece, as decodeBitmap expects without a second span.
  reader.skip(4);
  return makePatternBrush(device_, decodeBitmap(device_, reader.rest()), pixelSize_);
}

Object readFont(ByteReader& reader) {
  // The braces fix the order of the three reads. The angle of single characters comes next and is
  // passed over.
  FontObject font{.height = double(reader.i16()), .width = double(reader.i16()), .angle = double(reader.i16())};
  reader.i16();
  font.weight = reader.i16();
  font.italic = reader.u8() != 0;
  font.underline = reader.u8() != 0;
  font.strikeOut = reader.u8() != 0;
  font.characterSet = reader.u8();
  reader.skip(4);
  // The name has up to 32 bytes, but a record may end sooner. What follows a zero byte is cut off
  // below.
  const std::string_view name = reader.text(std::min<size_t>(reader.remaining(), 32));
  const bool isOfSigns = font.characterSet == FontObject::kSymbols;
  // The name itself is in letters even when the font shows signs. Decoded with its own set,
  // "Symbol" would become "Σψμβολ" and match no family.
  font.family = decodeText(name.substr(0, name.find('\0')), isOfSigns ? FontObject() : font);
  // Has to follow the decoding, since it goes by the family's name.
  settleCharacterSet(font);
  return font;
}

Object readRegion(ByteReader& reader) {
  reader.skip(10);
  const uint16_t scans = reader.u16();
  // Steps past the size of the largest scan and the box around the region; the scans themselves
  // follow.
  reader.skip(10);
  RegionObject region;
  // The check of the reader ends the loop early when the record claims more scans than it holds.
  for (uint16_t i = 0; i < scans && reader.ok(); ++i) {
    const uint16_t count = reader.u16();
    const int32_t top = reader.i16();
    const int32_t bottom = reader.i16();
    // `count` is the number of edges, not of pairs: 4 edges make two boxes, which share the top
    // and bottom of their scan.
    for (uint16_t edge = 0; edge + 1 < count && reader.has(4); edge += 2) {
      const int32_t left = reader.i16();
      region.push_back({left, top, reader.i16(), bottom});
    }
    // The count is stored once more behind the edges of each scan.
    reader.u16();
  }
  return region;
}

bool PlainPlayer::handleObject(uint16_t record, ByteReader& reader) {
  switch (record) {
    case kCreatePen:
      create(readPen(reader));
      return true;
    case kCreateBrush:
      create(readBrush(reader));
      return true;
    case kCreateFont:
      create(readFont(reader));
      return true;
    case kCreateBitmapPattern:
      create(readPatternBrush(reader));
      return true;
    case kCreateRegion:
      create(readRegion(reader));
      return true;
    case kCreatePalette:
    case kCreatePattern:
      // An empty object holds the number. Without it, whatever is created next would sit one place
      // too low for the records that select it.
      create({});
      return true;
    case kDeleteObject:
      // Only marks the number as free. Numbers outside the table are ignored, so that create never
      // writes to a place that isn't there.
      if (const uint16_t index = reader.u16(); index < objects_.size()) freeObjects_.insert(index);
      return true;
    case kSelectObject:
    case kSelectClipRegion: {
      const uint16_t index = reader.u16();
      // The old clip goes even when the number names no region, so such a record leaves the
      // drawing without a clip.
      if (record == kSelectClipRegion) device_.resetClip();
      // A record too short for its number mustn't select whatever object the failed read happens
      // to name.
      if (reader.ok() && index < objects_.size()) {
        const bool isRegion = std::holds_alternative<RegionObject>(objects_[index]);
        if (isRegion || record == kSelectObject) device_.select(objects_[index]);
      }
      return true;
    }
    default:
      return false;
  }
}

bool PlainPlayer::drawShape(uint16_t record, ByteReader& reader) {
  switch (record) {
    case kMoveTo:
      device_.moveTo(readReversedPoint(reader));
      return true;
    case kLineTo:
      device_.linesTo(std::array{readReversedPoint(reader)});
      return true;
    case kPolygon:
      // The count is read before readPoints starts, so the points follow right behind it.
      device_.polygon(readPoints(reader, reader.u16()));
      return true;
    case kPolyline:
      device_.polyline(readPoints(reader, reader.u16()));
      return true;
    case kPolyPolygon:
      drawPolygons(reader);
      return true;
    case kRectangle:
      device_.rectangle(readReversedBox(reader));
      return true;
    case kEllipse:
      device_.ellipse(readReversedBox(reader));
      return true;
    case kRoundRectangle: {
      // The size of the corners is stored ahead of the box, so it can't be read within the call,
      // where the order of arguments isn't fixed.
      const Extent corner = readReversedExtent(reader);
      device_.roundRectangle(readReversedBox(reader), corner);
      return true;
    }
    case kArc:
      drawArc(ArcShape::kOpen, reader);
      return true;
    case kPie:
      drawArc(ArcShape::kPie, reader);
      return true;
    case kChord:
      drawArc(ArcShape::kChord, reader);
      return true;
    case kSetPixel: {
      // Read ahead of the call for the same reason: the colour comes before the point.
      const gui::Color color = readColor(reader);
      device_.setPixel(readReversedPoint(reader), color);
      return true;
    }
    default:
      return false;
  }
}

void PlainPlayer::drawPolygons(ByteReader& reader) {
  // The number of outlines is only peeked at here, and the next line steps past it. All counts
  // come before all points: counts of 3 and 4 are followed by 7 points, or 28 bytes.
  std::vector<uint16_t> counts(reader.peek<uint16_t>());
  reader.u16();
  for (uint16_t& count : counts) count = reader.u16();
  std::vector<std::vector<gui::PointF>> outlines;
  for (const uint16_t count : counts) {
    // Once a read has failed, no further outlines are added, but those before it are still drawn.
    if (reader.ok()) outlines.push_back(readPoints(reader, count));
  }
  device_.polygons(outlines);
}

void PlainPlayer::drawArc(ArcShape shape, ByteReader& reader) {
  // The record is reversed as a whole: the end of the arc, its start, then the box.
  const gui::PointF end = readReversedPoint(reader);
  const gui::PointF start = readReversedPoint(reader);
  device_.arc(readReversedBox(reader), start, end, shape);
}

void PlainPlayer::drawPicture(uint16_t record, ByteReader& reader) {
  switch (record) {
    case kText:
      return drawText(reader);
    case kSpacedText:
      return drawSpacedText(reader);
    case kCopyBitmap:
    case kStretchCopyBitmap:
    case kStretchBitmap:
      return copyBitmap(record, reader);
    case kSetBitmap:
      return setBitmap(reader);
    case kFillWithPattern:
      return fillWithPattern(reader);
    default:
      return;
  }
}

void PlainPlayer::drawText(ByteReader& reader) {
  const uint16_t length = reader.u16();
  const std::string_view bytes = reader.text(length);
  // Text is padded to whole words, so 5 bytes are followed by one more before the point.
  reader.alignTo(2);
  device_.drawText({readReversedPoint(reader), decodeText(bytes, device_.state().font)});
}

void PlainPlayer::drawSpacedText(ByteReader& reader) {
  constexpr uint16_t kFillBox = 2;
  constexpr uint16_t kClipToBox = 4;
  const gui::PointF reference = readReversedPoint(reader);
  const uint16_t length = reader.u16();
  const uint16_t options = reader.u16();
  TextOutput output{.reference = reference, .text = {}};
  output.fillBox = options & kFillBox;
  output.clipToBox = options & kClipToBox;
  // The box is in the record only with one of these options. Reading it without them would take 8
  // bytes of the text.
  if (output.fillBox || output.clipToBox) output.box = readBox(reader);
  const std::string_view bytes = reader.text(length);
  if (!reader.ok()) return;
  output.text = decodeText(bytes, device_.state().font);
  // One advance a byte, of which a character may take two.
  if (length % 2 != 0 && !reader.atEnd()) reader.u8();
  // The advances are optional, and an incomplete set is ignored as a whole.
  if (reader.has(length, 2)) {
    // `i` counts characters and `byte` the bytes behind them. In code page 932, the bytes 82 A0 41
    // are two characters; with advances of 12, 12 and 10 they get 24 and 10.
    size_t byte = 0;
    for (size_t i = 0; i < output.text.size() && byte < length; ++i) {
      double advance = reader.i16();
      // Fewer characters than bytes show that some take two. Otherwise a byte from 80 up, such as
      // an accented letter, is a character of its own.
      const bool isDouble = output.text.size() < length && static_cast<uint8_t>(bytes[byte]) >= 0x80;
      if (isDouble && ++byte < length) advance += reader.i16();
      ++byte;
      output.advances.push_back(advance);
    }
  }
  device_.drawText(output);
}

void PlainPlayer::copyBitmap(uint16_t record, ByteReader& reader) {
  const uint8_t operation = operationOf(reader.u32());
  // This record alone has a word for the use of colours behind the operation.
  if (record == kStretchBitmap) reader.u16();
  Extent sourceSize;
  if (record != kCopyBitmap) sourceSize = readReversedExtent(reader);
  const gui::PointF from = readReversedPoint(reader);
  // Without a bitmap, the record has an unused word here, and ends behind the target.
  const bool hasBitmap = reader.remaining() > 10;
  // The limit of 10 is the unused word plus 4 bytes each for the size and the corner of the
  // target. kStretchBitmap has no unused word.
  if (!hasBitmap && record != kStretchBitmap) reader.u16();
  const Extent size = readReversedExtent(reader);
  const gui::PointF to = readReversedPoint(reader);
  // Such a record has no size for the source, as it copies without scaling.
  if (record == kCopyBitmap) sourceSize = size;
  const Bounds target = boxAt(to, size);
  // With no picture to combine, the current brush fills the target, and the operation is reduced
  // to how brush and background mix.
  if (!hasBitmap) return device_.fillBox(target, device_.state().brush, mixWithoutImage(operation));
  device_.drawImage(placeImage(decodeBitmap(device_, reader.rest()), boxAt(from, sourceSize), target, operation,
                               record == kStretchBitmap));
}

void PlainPlayer::setBitmap(ByteReader& reader) {
  // Steps past the use of colours, the number of rows and the first row.
  reader.skip(6);
  const gui::PointF from = readReversedPoint(reader);
  const Extent size = readReversedExtent(reader);
  const gui::PointF to = readReversedPoint(reader);
  // Source and target share one size, so nothing is scaled, and the rows count from the bottom.
  device_.drawImage(
      placeImage(decodeBitmap(device_, reader.rest()), boxAt(from, size), boxAt(to, size), kCopyImage, true));
}

void PlainPlayer::fillWithPattern(ByteReader& reader) {
  // For 00F00021 the operation is F0, which becomes 0 | (3C & 12) = 12, the same mix as mixOf(13).
  const gui::BitMix mix = mixWithoutImage(operationOf(reader.u32()));
  const Extent size = readReversedExtent(reader);
  const gui::PointF corner = readReversedPoint(reader);
  device_.fillBox(boxAt(corner, size), device_.state().brush, mix);
}

}  // namespace

bool isPlainMetafile(ByteSpan bytes) {
  ByteReader reader(bytes);
  const uint16_t type = reader.u16();
  // Four bytes are read by now, so 14 more must be there to complete the header.
  return reader.u16() == kHeaderWords && type <= 2 && reader.has(kHeaderSize - 4);
}

std::optional<Frame> plainFrame(ByteSpan bytes) {
  std::optional<Frame> frame;
  forEachRecord(bytes, [&](uint16_t record, ByteReader reader) {
    if (record != kSetWindowExtent) return true;
    const Extent extent = readReversedExtent(reader);
    // Extents may be negative to turn an axis round, but the frame needs a size: -200 by 100 gives
    // 200 by 100. The first extent without a zero side ends the search.
    if (extent.width != 0 && extent.height != 0) frame = {{0, 0, std::abs(extent.width), std::abs(extent.height)}};
    return !frame;
  });
  return frame;
}

void playPlainMetafile(ByteSpan bytes, int32_t pixelSize, Device& device) {
  const auto frame = plainFrame(bytes);
  if (frame) {
    device.state().mapMode = MapMode::kAnisotropic;
    // With viewport and window alike, the scale starts at 1. Later records change the window while
    // the viewport keeps the size of the frame, so the drawing is fitted into it.
    device.state().viewport = device.state().window = {frame->bounds.width(), frame->bounds.height()};
  }
  PlainPlayer player(device, pixelSize, frame.has_value());
  forEachRecord(bytes, [&](uint16_t record, const ByteReader& reader) {
    player.play(record, reader);
    // The header is counted too, so even a record without parameters adds 6 bytes to what the
    // device is told. Playing ends as soon as the device says that it is over.
    return !device.isOverAfter(kRecordHeaderSize + reader.size());
  });
}

}  // namespace metafile
