/*
 * Judges whether two files or two thumbnails show the same picture, a worked-over one, or
 * different ones. File checks compare bytes, drawn pixels and the moment of the photo. Thumbnail
 * checks copy a pixmap to 8-bit grey, where 0 is white and higher is darker, and reduce it to a
 * coarse grid of 16 by 16 means or a fine one of 128 by 128. The fine grid is compared pixel by
 * pixel or as normalized tiles, the coarse one also turned and mirrored. Where a picture cannot be
 * read, the thumbnail checks answer false, so false may also mean unknown.
 */
#include "cataloging/run/other_photo.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <ranges>
#include <vector>

#include "base/file/path.h"
#include "base/security/md5.h"
#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "operations/selection/asset_copy.h"
#include "platform/media/photo_moment.h"
#include "platform/media/still_image.h"

namespace cataloging {
namespace {

// Answers the pixels alone, without their width and height. Nothing comes back for a file that
// cannot be opened, lacks the page or cannot be drawn, so callers must tell that apart from a
// picture that differs.
std::optional<std::vector<uint8_t>> pixelsOf(const std::string& path, uint32_t page = 0) {
  constexpr media::Size kEnough{512, 512};
  const auto source = media::openFileSource(path);
  if (!source) return std::nullopt;
  auto image = media::StillImage::open(*source);
  if (!image || (page > 0 && image->selectPage(page) != media::Status::kOk)) return std::nullopt;
  image->requireWholePicture();
  auto picture = image->draw(kEnough);
  return picture ? std::optional(std::move(picture->pixels)) : std::nullopt;
}

/// Of a scan. The frames of a film would take long to draw.
uint32_t countPages(const std::string& path) {
  const auto source = media::openFileSource(path);
  // A file that cannot be opened becomes a failed status and so counts as one page.
  // holdSamePicture then still tries that page, and pixelsOf fails for it.
  auto image = source ? media::StillImage::open(*source) : media::Status::kUnknownFormat;
  return image && image->info().format == media::ImageFormat::kTiff ? image->pageCount() : 1;
}

// Gives a new pixmap of the wanted depth and the same size, or null if any step fails. Callers
// crop and rotate in place, so they need a copy to leave the pixmap they were given unchanged.
CInterfacePtr<IPixmap> copyOf(IPixmap* picture, uint32_t depth) {
  uint32_t formerDepth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  CInterfacePtr<IPixmap> copy;
  if (FAILED(picture->getDimensions(&formerDepth, &width, &height)) ||
      FAILED(componentsFactory()->newPixmap(copy.out()))) {
    return nullptr;
  }
  const auto operations = copy.as<IPixmapOperations>();
  const bool isCopied = SUCCEEDED(operations->setFormat(depth, width, height)) &&
                        SUCCEEDED(operations->copyFromPixmap(picture, 0, 0, width, height));
  return isCopied ? copy : nullptr;
}

CInterfacePtr<IPixmap> turned(IPixmap* picture, int32_t quarterTurns) {
  auto copy = copyOf(picture, 24);
  // Only S_OK counts. Another success code, such as S_FALSE, gives null too, as the copy may then
  // not be turned.
  return copy && copy.as<IPixmapOperations>()->rotate(quarterTurns) == S_OK ? copy : nullptr;
}

constexpr int kSide = 16;
// Must stay a multiple of kSide: 128 / 16 = 8 serves both as the number of tiles along a side in
// forEachPart and as the pixels to a sixteenth in isPartLike and evensOut.
constexpr int kFineSide = 128;
using FineShades = std::array<uint8_t, kFineSide * kFineSide>;

/// Calls `add` with each of the parts in which a pixel of a side lies, and how much of it does.
template <class Add>
void forEachShare(uint64_t pixel, uint64_t count, Add add) {
  // Counts in units of which a pixel has kSide and a part has `count`, so no fractions arise. With
  // 24 pixels, pixel 1 covers units 16 to 32 and part 0 ends at 24, so parts 0 and 1 get 8 each.
  // With fewer than 16 pixels, one pixel reaches over several parts.
  const uint64_t end = (pixel + 1) * kSide;
  for (uint64_t start = pixel * kSide; start < end;) {
    const uint64_t part = start / count;
    const uint64_t next = std::min(end, (part + 1) * count);
    add(part, next - start);
    start = next;
  }
}

/// The exact mean of each part. Parts of whole pixels lie elsewhere in a thumbnail of another size, such as the records
/// of an older catalog have.
bool reduce(IPixmap* picture, Shades& shades) {
  uint32_t depth = 8;
  uint32_t width = 0;
  uint32_t height = 0;
  const auto grey = picture ? copyOf(picture, depth) : nullptr;
  if (!grey || FAILED(grey->getDimensions(&depth, &width, &height))) return false;
  const size_t rowBytes = packedRowBytes(depth, width);
  std::vector<uint8_t> pixels(rowBytes * height);
  // A picture without rows leaves the buffer empty and ends here, before the sums are divided by
  // the height.
  if (pixels.empty() ||
      FAILED(grey->getPixels(0, 0, width, height, static_cast<uint32_t>(pixels.size()), pixels.data()))) {
    return false;
  }
  // The first pass shares the rows out to 16, still at full width, and the second shares the
  // columns of these. This costs far less than spreading each pixel over both directions at once.
  std::vector<uint64_t> columns(kSide * width);
  for (size_t y = 0; y < height; ++y) {
    forEachShare(y, height, [&](size_t part, uint64_t share) {
      for (size_t x = 0; x < width; ++x) columns[part * width + x] += share * pixels[y * rowBytes + x];
    });
  }
  std::array<uint64_t, kSide * kSide> sums{};
  for (size_t x = 0; x < width; ++x) {
    forEachShare(x, width, [&](size_t part, uint64_t share) {
      for (size_t row = 0; row < kSide; ++row) sums[row * kSide + part] += share * columns[row * width + x];
    });
  }
  // The shares in a part add up to the height in one direction and to the width in the other, so
  // dividing by both gives the mean, rounded down. It cannot exceed 255.
  std::ranges::transform(sums, shades.begin(),
                         [&](uint64_t sum) { return static_cast<uint8_t>(sum / width / height); });
  return true;
}

/// Turns the picture first, as what is reduced lies a little to one side.
bool reduce(IPixmap* picture, int32_t quarterTurns, FineShades& shades) {
  // Width and height are both brought to 128 whatever the proportions, so equal places in two
  // results mean equal fractions of the pictures. `shades` holds a result only if the answer is
  // true.
  const CInterfacePtr<IPixmap> upright = quarterTurns == 0 ? CInterfacePtr(picture) : turned(picture, quarterTurns);
  CInterfacePtr<IPixmap> reduced;
  if (!upright || FAILED(componentsFactory()->newPixmap(reduced.out()))) return false;
  const auto operations = reduced.as<IPixmapOperations>();
  return SUCCEEDED(operations->setFormat(8, kFineSide, kFineSide)) &&
         SUCCEEDED(operations->copyFromPixmap(upright, 0, 0, kFineSide, kFineSide)) &&
         SUCCEEDED(reduced->getPixels(0, 0, kFineSide, kFineSide, shades.size(), shades.data()));
}

// Shades 100 and 108 pass, 100 and 109 do not.
bool isAsDark(int a, int b) {
  constexpr int kMostApart = 8;  // Records keep thumbnails as JPEGs.
  return std::abs(a - b) <= kMostApart;
}

// Shared by isTelling and fillsPaper, so changing it moves both what counts as a flat picture and
// what counts as drawn.
constexpr int kLeastContrast = 48;

// Only the distance between the extremes matters, not which of them is the dark one.
int contrastOf(const Shades& picture) {
  const auto [darkest, lightest] = std::ranges::minmax_element(picture);
  return *lightest - *darkest;
}

/// With the mean of each row and column at 0, as many photos are alike in having the sky above, and the length 1, so
/// that the product of two tells their likeness in whatever light they are. Shorter where there is hardly more than
/// noise.
using Pattern = std::array<float, kSide * kSide>;

Pattern normalized(Pattern pattern) {
  const auto level = [&](int first, int step) {
    float sum = 0;
    for (int index = 0; index < kSide; ++index) sum += pattern[first + index * step];
    for (int index = 0; index < kSide; ++index) pattern[first + index * step] -= sum / kSide;
  };
  for (int row = 0; row < kSide; ++row) level(row * kSide, 1);
  // This keeps the rows level: once each row has the mean 0, the means of the columns add up to 0
  // as well, so taking them off does not change the sum of a row.
  for (int column = 0; column < kSide; ++column) level(column, kSide);
  const float length = std::sqrt(std::inner_product(pattern.begin(), pattern.end(), pattern.begin(), 0.F));
  // The length of a pattern whose shades lie 2 from the mean on average (root mean square), as 256
  // * 2 * 2 = 32 * 32. One of length 16 is divided by 32, not 16, and has a likeness to itself of
  // only 0.25. The floor also avoids dividing by 0 for an even part.
  constexpr float kNoise = 2 * kSide;
  const float scale = 1 / std::max(length, kNoise);
  for (float& shade : pattern) shade *= scale;
  return pattern;
}

/// The likeness to itself of a pattern that is more than noise.
constexpr float kTelling = 0.99F;

/// That of a negative counts too.
float likenessOf(const Pattern& pattern, const Pattern& other) {
  std::array<float, kSide> sums{};  // Faster than one sum, each step of which waits for the last.
  for (int row = 0; row < kSide * kSide; row += kSide) {
    for (int column = 0; column < kSide; ++column) sums[column] += pattern[row + column] * other[row + column];
  }
  // At most about 1, as normalized makes no pattern longer than that. The absolute value is what
  // lets a negative match.
  return std::abs(std::accumulate(sums.begin(), sums.end(), 0.F));
}

// The sum over all pixels. At most 16384 * 255, about 4.2 million, so an int holds it. Callers
// state their limits as a mean per pixel times kFineSide squared.
int differenceOf(const FineShades& picture, const FineShades& other) {
  return std::transform_reduce(picture.begin(), picture.end(), other.begin(), 0, std::plus(),
                               [](int a, int b) { return std::abs(a - b); });
}

// For tiles at equal places in two fine grids. The lower value below is for patterns of whole
// pictures and of searched windows, whose edges need not match exactly.
constexpr float kLeastLikenessOfParts = 0.8F;
constexpr float kLeastLikeness = 0.74F;

/// Where the mounts of slides, the white edges of prints and other frames have their corners. Of the straight edges
/// between these, patterns show nothing.
bool isInCorner(int top, int left) {
  // Of the tile starts 0, 16, ... 112, those at 0, 16, 96 and 112 are outside. That makes 4 * 4 =
  // 16 corner tiles, and leaves 48 of the 64 to compare.
  constexpr int kWidest = kFineSide / 4;
  const auto isOutside = [](int start) { return start < kWidest || start >= kFineSide - kWidest; };
  return isOutside(top) && isOutside(left);
}

/// Calls `compare` with the patterns of both pictures at each place.
void forEachPart(const FineShades& picture, const FineShades& other,
                 const std::function<void(const Pattern&, const Pattern&)>& compare, bool withCorners = true) {
  // Each tile is normalized by itself, so a change of light in one part of the picture does not
  // spoil the likeness of the others.
  const auto partOf = [](const FineShades& shades, int top, int left) {
    Pattern part;
    for (int row = 0; row < kSide; ++row) {
      std::copy_n(shades.begin() + (top + row) * kFineSide + left, kSide, part.begin() + row * kSide);
    }
    return normalized(part);
  };
  for (int top = 0; top < kFineSide; top += kSide) {
    for (int left = 0; left < kFineSide; left += kSide) {
      if (withCorners || !isInCorner(top, left)) compare(partOf(picture, top, left), partOf(other, top, left));
    }
  }
}

/// Whether parts at the same places show the same, as where somebody has changed the light, or cut out a person.
bool haveCommonParts(const FineShades& picture, const FineShades& other) {
  constexpr int kEnough = 4;  // Other photos hardly have one by chance.
  int common = 0;
  const auto compare = [&](const Pattern& part, const Pattern& there) {
    // An almost even tile cannot count by chance: its pattern is shorter than 1, and the product
    // is never greater than the product of both lengths.
    if (likenessOf(part, there) >= kLeastLikenessOfParts) ++common;
  };
  forEachPart(picture, other, compare, /*withCorners=*/false);
  return common >= kEnough;
}

/// How many parts have something drawn in them, and in how many of these the other picture has the same. The pages of a
/// book are as dark, but each has other lines.
struct Lines {
  int telling = 0;
  int alike = 0;

  // Three quarters, without dividing: of 40 telling parts, 30 must be alike. With no telling part
  // at all this is true, so callers need another measure beside it.
  bool areSame() const { return 4 * alike >= 3 * telling; }  // Saving blurs the faintest.
};

Lines linesOf(const FineShades& picture, const FineShades& other) {
  Lines lines;
  forEachPart(picture, other, [&](const Pattern& part, const Pattern& there) {
    // Only the first picture decides which tiles are asked about. Lines that only the second has
    // go unseen, and swapping the arguments can change the result.
    if (likenessOf(part, part) < kTelling) return;
    ++lines.telling;
    if (likenessOf(part, there) >= kLeastLikenessOfParts) ++lines.alike;
  });
  return lines;
}

/// Whether the pictures differ only in the finest, as by grain. Between two photos, wind has moved whole branches.
bool evensOut(const FineShades& picture, const FineShades& other) {
  constexpr int kStep = kFineSide / kSide;
  // Differences are added with their signs, so lighter and darker grain within a block of 8 by 8
  // pixels cancels out, while something that moved leaves a remainder.
  std::array<int, kSide * kSide> apart{};
  for (int place = 0; place < kFineSide * kFineSide; ++place) {
    // Place 1290 is row 10, column 10, so block row 1 and block column 1, which is entry 17.
    apart[place / kFineSide / kStep * kSide + place % kFineSide / kStep] += picture[place] - other[place];
  }
  return std::ranges::all_of(apart, [](int sum) { return isAsDark(sum / (kStep * kStep), 0); });
}

/// Upright and turned, each also mirrored, as slides may be scanned from behind.
std::vector<Pattern> patternsOf(const TurnedShades& picture) {
  // Each turn adds two patterns, the plain one before the mirrored one, so front() is the picture
  // as it lies. Callers rely on that.
  std::vector<Pattern> patterns;
  for (const Shades& shades : picture) {
    Pattern pattern;
    std::ranges::copy(shades, pattern.begin());
    patterns.push_back(normalized(pattern));
    // normalized works on its own copy, so `pattern` still has the plain shades here. Mirroring
    // from left to right is enough, as together with a half turn it also gives the picture
    // mirrored from top to bottom.
    for (auto row = pattern.begin(); row != pattern.end(); row += kSide) std::reverse(row, row + kSide);
    patterns.push_back(normalized(pattern));
  }
  return patterns;
}

FineShades rotated(const FineShades& picture, double degrees) {
  constexpr double kMiddle = (kFineSide - 1) / 2.0;
  const double sine = std::sin(degrees * std::numbers::pi / 180);
  const double cosine = std::cos(degrees * std::numbers::pi / 180);
  // Places beyond the edge take the nearest edge pixel, so the corners of a rotated picture repeat
  // its border and bring in no new shade that would look like an edge.
  const auto within = [](double place) { return std::clamp(static_cast<int>(std::lround(place)), 0, kFineSide - 1); };
  FineShades result;
  for (int y = 0; y < kFineSide; ++y) {
    for (int x = 0; x < kFineSide; ++x) {
      // Works backwards, from each pixel of the result to the one it comes from. So every pixel is
      // filled once, without gaps.
      const int column = within(kMiddle + (x - kMiddle) * cosine - (y - kMiddle) * sine);
      const int row = within(kMiddle + (x - kMiddle) * sine + (y - kMiddle) * cosine);
      result[y * kFineSide + x] = picture[row * kFineSide + column];
    }
  }
  return result;
}

/// Whether one of the patterns may be of a part of the picture with at least so many sixteenths of its width and
/// height.
bool isPartLike(const FineShades& picture, const std::vector<Pattern>& patterns, int leastSide) {
  constexpr int kStep = kFineSide / kSide;
  constexpr int kRow = kFineSide + 1;
  // One row and one column more than the picture, left at 0, so windows at the upper and left
  // edges need no special case. The sum of any rectangle then takes four look-ups.
  std::vector<int> sums(kRow * kRow);  // Of all that is above and to the left.
  for (int y = 0; y < kFineSide; ++y) {
    for (int x = 0; x < kFineSide; ++x) {
      const int above = y * kRow + x;
      sums[above + kRow + 1] = picture[y * kFineSide + x] + sums[above + 1] + sums[above + kRow] - sums[above];
    }
  }
  // Takes the window in sixteenths of the picture, that is in steps of 8 pixels, and reduces it to
  // 16 by 16 means like those the patterns were made from.
  const auto isLike = [&](int left, int top, int width, int height) {
    Pattern part;
    for (int row = 0; row < kSide; ++row) {
      const int first = (top * kStep + row * height * kStep / kSide) * kRow;
      const int last = (top * kStep + (row + 1) * height * kStep / kSide) * kRow;
      for (int column = 0; column < kSide; ++column) {
        // A window 10 sixteenths wide has 80 pixels, so 5 to a column. With 9 it has 72, and the
        // columns take 4 and 5 in turn, since both ends are rounded down the same way and leave no
        // gap. `leastSide` must be 2 or more, or some columns would have no pixels and the mean
        // would divide by 0.
        const int start = left * kStep + column * width * kStep / kSide;
        const int end = left * kStep + (column + 1) * width * kStep / kSide;
        const int sum = sums[last + end] - sums[last + start] - sums[first + end] + sums[first + start];
        // `first` and `last` are offsets into the table, so their distance is divided by kRow to
        // get back the number of rows.
        part[row * kSide + column] = static_cast<float>(sum) / ((last - first) / kRow * (end - start));
      }
    }
    part = normalized(part);
    return std::ranges::any_of(patterns,
                               [&](const Pattern& pattern) { return likenessOf(part, pattern) >= kLeastLikeness; });
  };
  // Width and height vary independently, so a part with other proportions than the whole is found
  // too. With a least side of 8 there are 45 * 45 = 2025 windows, with 6 there are 66 * 66 = 4356,
  // and each is compared with all patterns.
  for (int width = kSide; width >= leastSide; --width) {
    for (int height = kSide; height >= leastSide; --height) {
      for (int top = 0; top + height <= kSide; ++top) {
        for (int left = 0; left + width <= kSide; ++left) {
          if (isLike(left, top, width, height)) return true;
        }
      }
    }
  }
  return false;
}

/// The same where the part may also have been straightened.
bool mayShowPartOf(const FineShades& picture, const TurnedShades& part, int leastSide) {
  const auto patterns = patternsOf(part);
  // An even picture would match nothing, which must not pass for proof that it shows something
  // else. So the answer is that it may.
  if (likenessOf(patterns.front(), patterns.front()) < kTelling) return true;  // Open sea, or a bare wall.
  // The unrotated picture comes first, as any_of stops at the first match and each further angle
  // costs a whole search.
  return std::ranges::any_of(std::array{0, -3, 3, -6, 6}, [&](int degrees) {
    return isPartLike(degrees == 0 ? picture : rotated(picture, degrees), patterns, leastSide);
  });
}

/// Upside down. Pages are drawn from one corner, and leave a part of a pixel at the other edges. So the lines of one
/// that was turned lie a little beside their places, as these do where a column or a row is left out.
std::vector<FineShades> turnedPagesOf(IPixmap* picture) {
  std::vector<FineShades> pages;
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  // At least two each way, as one column and one row may be left out below.
  if (FAILED(picture->getDimensions(&depth, &width, &height)) || width < 2 || height < 2) return pages;
  // First whole, then without the last column, then also without the first row. A version that
  // cannot be made is left out, so there may be fewer than three.
  for (const auto& [columns, rows] : {std::pair(0, 0), {1, 0}, {1, 1}}) {
    const auto page = copyOf(picture, depth);
    FineShades shades;
    if (page && page.as<IPixmapOperations3>()->crop(0, rows, width - columns, height - rows) == S_OK &&
        reduce(page, 2, shades)) {
      pages.push_back(shades);
    }
  }
  return pages;
}

/// Not photos, which are drawn all over, nor blank and faint pages, as cleaning changes all that can be seen of them.
bool isWritten(IPixmap* page, const FineShades& shades) {
  // Of the 64 tiles. Comparing the page with itself gives each tile's likeness to itself, which
  // reaches kTelling only where there is more than noise.
  constexpr int kEnough = 8;
  int telling = 0;
  forEachPart(shades, shades, [&](const Pattern& part, const Pattern&) {
    if (likenessOf(part, part) >= kTelling) ++telling;
  });
  Shades reduced;
  return telling >= kEnough && reduce(page, reduced) && !fillsPaper(reduced);
}

/// Cuts off what is evenly dark around both pictures, as the mounts of slides and the lid of the scanner are. These are
/// the same around any other.
void cutDarkFrame(CInterfacePtr<IPixmap>& picture, CInterfacePtr<IPixmap>& other) {
  constexpr int kDark = 128;
  constexpr int kWidest = kFineSide / 4;
  constexpr int kLast = kFineSide - 1;
  FineShades shades;
  FineShades otherShades;
  if (!reduce(picture, 0, shades) || !reduce(other, 0, otherShades)) return;
  // Between its corners, as frames may lie in others.
  const auto isFrame = [&](int first, int step) {
    // `first` is where the line starts in the grid and `step` leads along it: 1 for a row,
    // kFineSide for a column. The middle of the line in the first picture sets the shade that both
    // pictures must keep.
    const int shade = shades[first + kFineSide / 2 * step];
    bool isEven = shade >= kDark;
    for (int place = kWidest; isEven && place < kFineSide - kWidest; ++place) {
      isEven = isAsDark(shades[first + place * step], shade) && isAsDark(otherShades[first + place * step], shade);
    }
    return isEven;
  };
  // Goes inwards line by line until one is no frame, and gives up to 32 lines, a quarter of the
  // side.
  const auto widthOf = [&](int first, int inwards, int step) {
    int width = 0;
    while (width < kWidest && isFrame(first + width * inwards, step)) ++width;
    return width;
  };
  const int left = widthOf(0, 1, kFineSide);
  const int right = widthOf(kLast, -1, kFineSide);
  const int top = widthOf(0, kFineSide, 1);
  const int bottom = widthOf(kLast * kFineSide, -kFineSide, 1);
  // A frame must lie on all four sides.
  if (std::min({left, right, top, bottom}) == 0) return;  // A night sky, or a dark table.
  const auto inner = [&](IPixmap* whole) {
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    const bool isKnown = SUCCEEDED(whole->getDimensions(&depth, &width, &height));
    // The start is rounded up and the end down, so no strip of the frame stays. For a width of 200
    // with 10 lines of 128 on both sides, the cut goes from 16 to 184.
    const uint32_t x = (width * left + kLast) / kFineSide;
    const uint32_t y = (height * top + kLast) / kFineSide;
    const uint32_t endX = width * (kFineSide - right) / kFineSide;
    const uint32_t endY = height * (kFineSide - bottom) / kFineSide;
    auto copy = isKnown && x < endX && y < endY ? copyOf(whole, depth) : nullptr;
    const bool isCut = copy && copy.as<IPixmapOperations3>()->crop(x, y, endX - x, endY - y) == S_OK;
    return isCut ? copy : nullptr;
  };
  auto cut = inner(picture);
  auto otherCut = inner(other);
  // Both are replaced or neither, as a picture with its frame cut off no longer lies at the same
  // places as one that still has it.
  if (!cut || !otherCut) return;
  picture = std::move(cut);
  other = std::move(otherCut);
}

/// Null for a white one.
CInterfacePtr<IPixmap> withoutWhiteAround(IPixmap* picture) {
  constexpr uint8_t kLightest = 32;  // JPEGs have traces of dark edges beside them.
  uint32_t depth = 8;
  uint32_t width = 0;
  uint32_t height = 0;
  const auto copy = copyOf(picture, depth);
  if (!copy || FAILED(copy->getDimensions(&depth, &width, &height))) return nullptr;
  const uint32_t rowBytes = packedRowBytes(depth, width);
  std::vector<uint8_t> shades(rowBytes * height);
  if (FAILED(copy->getPixels(0, 0, width, height, static_cast<uint32_t>(shades.size()), shades.data()))) return nullptr;
  // The bounds start inside out. If no pixel is darker than kLightest, `left` stays at the width
  // and `right` at 0, which the check below takes for a white picture.
  uint32_t left = width;
  uint32_t top = height;
  uint32_t right = 0;
  uint32_t bottom = 0;
  for (uint32_t y = 0; y < height; ++y) {
    for (uint32_t x = 0; x < width; ++x) {
      if (shades[y * rowBytes + x] <= kLightest) continue;
      left = std::min(left, x);
      top = std::min(top, y);
      // `right` and `bottom` lie one past the last dark pixel, so the differences below are widths
      // without a correction.
      right = std::max(right, x + 1);
      bottom = y + 1;
    }
  }
  const bool isCut = left < right && copy.as<IPixmapOperations3>()->crop(left, top, right - left, bottom - top) == S_OK;
  return isCut ? copy : nullptr;
}

/// Whether they show the same thing on white, wherever and however large it is there, as after somebody has trimmed it.
bool areAlikeWithoutWhiteAround(IPixmap* picture, IPixmap* other) {
  const auto cut = withoutWhiteAround(picture);
  const auto otherCut = withoutWhiteAround(other);
  const auto known = cut ? turnedShadesOf(cut) : std::nullopt;
  const auto present = otherCut ? turnedShadesOf(otherCut) : std::nullopt;
  if (!known || !present) return false;
  // One orientation of the first is enough, as the patterns of the second cover its turns and
  // mirror images.
  const Pattern pattern = patternsOf(*known).front();
  return std::ranges::any_of(patternsOf(*present),
                             [&](const Pattern& each) { return likenessOf(pattern, each) >= kLeastLikeness; });
}

}  // namespace

bool isWorkedOn(std::string_view name) {
  constexpr std::u16string_view kExtensions[] = {
      u".txt",  u".rtf", u".md",   u".htm", u".html", u".xml",  u".csv", u".tex", u".doc", u".docx",
      u".docm", u".xls", u".xlsx", u".ppt", u".pptx", u".pptm", u".odt", u".ods", u".odp", u".odg",
      u".psd",  u".psb", u".xcf",  u".kra", u".ora",  u".ai",   u".eps", u".svg", u".cdr", u".indd",
      u".idml", u".qxd", u".qxp",  u".sla", u".fh7",  u".fh8",  u".fh9", u".fh10"};
  // Without a dot, rfind answers the greatest size, which min brings down to the length of the
  // name. The extension is then empty and matches nothing.
  const CXString extension = name.substr(std::min(name.rfind('.'), name.size()));
  return std::ranges::any_of(kExtensions,
                             [&](std::u16string_view known) { return extension.equals(known, kCompareIgnoreCase); });
}

bool holdSamePicture(const std::string& path, const std::string& otherPath) {
  const uint32_t count = countPages(path);
  if (count != countPages(otherPath)) return false;
  for (uint32_t page = 0; page < count; ++page) {
    const auto pixels = pixelsOf(path, page);
    // A page that cannot be drawn from either file makes the answer false, so two unreadable files
    // never count as the same.
    if (!pixels || pixels != pixelsOf(otherPath, page)) return false;
  }
  return count > 0;
}

bool haveSameMiddle(const std::string& path, const std::string& otherPath) {
  constexpr uint64_t kMostMoved = 16 << 20;  // By texts and covers.
  const auto file = media::openFileSource(path);
  const auto other = media::openFileSource(otherPath);
  if (!file || !other) return false;
  std::array<uint8_t, 64> middle{};
  // The 64 bytes are taken from the middle of the second file and looked for in the first, up to
  // 16 MiB before that place and as far after it. A second file of fewer than 127 bytes has no 64
  // bytes there, and the answer is false.
  const uint64_t place = other->size() / 2;
  std::vector<uint8_t> around(std::min(file->size(), 2 * kMostMoved));
  if (other->readAt(place, middle) < middle.size()) return false;
  // The inner min keeps the unsigned difference from going below 0: from place 20 MiB the search
  // starts at 4 MiB, from 10 MiB at 0. Shrinking to what was read keeps the unused end of the
  // buffer out of the search.
  around.resize(file->readAt(place - std::min(place, kMostMoved), around));
  return !std::ranges::search(around, middle).empty();
}

bool showAnother(const std::string& source, const std::string& copy, bool isSameFile) {
  const std::string moment = media::photoMomentOf(source);
  const std::string other = media::photoMomentOf(copy);
  if (moment != other && !media::areOfOneMoment(moment, other)) {
    // With a moment on one side only, they count as different without drawing anything. With two
    // different moments, only the same pixels on all pages outweigh these.
    return moment.empty() || other.empty() || !holdSamePicture(source, copy);
  }
  // From here on the moments agree, or both are missing. Other bytes are then taken for an edit if
  // there is a moment, if the caller knows it is the same file, or if its kind is one that people
  // work on.
  const bool isEdited = !moment.empty() || isSameFile || isWorkedOn(platform::fileName(source));
  return !isEdited && !holdSameBytes(source, copy);
}

// Takes the copy first, unlike showAnother. The checks go from the strictest to the loosest, and a
// source without a moment gets no further than its bytes.
bool holdsAllOf(const std::string& copy, const std::string& source) {
  if (holdSameBytes(source, copy)) return true;
  const std::string moment = media::photoMomentOf(source);
  if (moment.empty()) return false;
  const uint64_t played = media::playedSizeOf(source);
  // A played size of 0 does not count as a match, or two files without one would pass as equal.
  if (played > 0 && played == media::playedSizeOf(copy)) return true;
  const auto picture = pixelsOf(copy);
  // A copy that can be drawn must have the pixels of the source. Only where it cannot is the
  // exactness of the moment enough.
  return picture ? picture == pixelsOf(source) : media::isExact(moment);
}

// Null if the record has no thumbnail. Callers must check before passing it on to digestOf, which
// calls the pixmap at once.
CInterfacePtr<IPixmap> thumbnailIn(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  CInterfacePtr<IPixmap> picture;
  if (values && hasValue(values, record_field_uid::kThumbnail)) {
    values->getPixmap(record_field_uid::kThumbnail, picture.out());
  }
  return picture;
}

std::optional<TurnedShades> turnedShadesOf(IPixmap* picture) {
  TurnedShades turned;
  if (!reduce(picture, turned.front())) return std::nullopt;
  for (size_t turns = 1; turns < turned.size(); ++turns) {
    for (int row = 0; row < kSide; ++row) {
      for (int column = 0; column < kSide; ++column) {
        // Each turn is made from the one before, clockwise: the lower left corner, row 15 and
        // column 0, moves to row 0 and column 0. The pixmap is thus read only once, and the turned
        // grids are exact.
        turned[turns][row * kSide + column] = turned[turns - 1][(kSide - 1 - column) * kSide + row];
      }
    }
  }
  return turned;
}

bool lookAlike(const TurnedShades& thumbnail, const TurnedShades& other, bool areReducedAlike) {
  const auto isAsDarkAs = [=](int shade, int there) {
    constexpr int kMostByReducing = 20;
    return areReducedAlike ? isAsDark(shade, there) : std::abs(shade - there) <= kMostByReducing;
  };
  // All 256 places must agree, in one of the turns of `other`. Mirror images are not tried here.
  return std::ranges::any_of(
      other, [&](const Shades& shades) { return std::ranges::equal(thumbnail.front(), shades, isAsDarkAs); });
}

bool areIdentical(IPixmap* thumbnail, IPixmap* other) {
  const std::string digest = digestOf(thumbnail);
  // An empty digest stands for a picture that could not be read, so two of these are not
  // identical.
  return !digest.empty() && digest == digestOf(other);
}

std::string digestOf(IPixmap* picture) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (FAILED(picture->getDimensions(&depth, &width, &height))) return {};
  std::vector<uint8_t> pixels(packedRowBytes(depth, width) * height);
  if (pixels.empty() ||
      FAILED(picture->getPixels(0, 0, width, height, static_cast<uint32_t>(pixels.size()), pixels.data()))) {
    return {};
  }
  const MD5Digest digest = md5Of(pixels);
  // Depth and width are put in front, as the same bytes could also be rows of another length. The
  // height needs no place, since it follows from the number of bytes. The digest is appended as
  // raw bytes, so this is a key and not a text to show.
  return std::to_string(depth) + ' ' + std::to_string(width) + ' ' + std::string(digest.begin(), digest.end());
}

bool showNothingInCommon(IPixmap* wholeThumbnail, IPixmap* wholeOther) {
  constexpr int kMostAlike = kSide * kSide / 4;
  constexpr int kWhite = 3;
  // The second picture may be a cut-out of the first down to 8 sixteenths of its width and height.
  // The first may be a part of the second down to 6.
  constexpr int kCropped = kSide / 2;
  constexpr int kFramed = kSide * 3 / 8;  // Wide mats, and pictures side by side.
  // Own pointers, so that cutting the frames replaces only these and not the caller's pictures.
  CInterfacePtr<IPixmap> thumbnail(wholeThumbnail);
  CInterfacePtr<IPixmap> other(wholeOther);
  cutDarkFrame(thumbnail, other);
  const auto known = turnedShadesOf(thumbnail);
  const auto present = turnedShadesOf(other);
  FineShades fineKnown;
  FineShades finePresent;
  if (!known || !present || !isTelling(known->front()) || !isTelling(present->front()) ||
      !reduce(thumbnail, 0, fineKnown) || !reduce(other, 0, finePresent)) {
    return false;
  }
  // White around both says nothing, as all goods of a shop are cut out.
  const int alike = std::transform_reduce(
      known->front().begin(), known->front().end(), present->front().begin(), 0, std::plus(),
      [](uint8_t shade, uint8_t there) { return isAsDark(shade, there) && std::max(shade, there) > kWhite; });
  // True needs every check to find nothing, and a single hint of likeness ends it. The window
  // searches come last, as they cost the most by far.
  return alike <= kMostAlike && !haveCommonParts(fineKnown, finePresent) &&
         !areAlikeWithoutWhiteAround(thumbnail, other) && !mayShowPartOf(fineKnown, *present, kCropped) &&
         !mayShowPartOf(finePresent, *known, kFramed);
}

bool areOtherPages(IPixmap* thumbnail, IPixmap* other) {
  FineShades known;
  auto present = turnedPagesOf(other);
  // The upright page is added behind the upside-down ones, and present.back() below relies on this
  // order.
  if (present.empty() || !reduce(thumbnail, 0, known) || !reduce(other, 0, present.emplace_back()) ||
      !isWritten(thumbnail, known) || !isWritten(other, present.back()) ||
      areAlikeWithoutWhiteAround(thumbnail, other)) {
    return false;
  }
  // From -4 to 4 degrees in 17 steps, each against up to four versions of the other page. One
  // match among them is enough to deny that these are other pages.
  constexpr int kMostHalfDegrees = 8;
  return std::ranges::none_of(std::views::iota(-kMostHalfDegrees, kMostHalfDegrees + 1), [&](int halfDegrees) {
    const FineShades straightened = rotated(known, halfDegrees / 2.0);
    return std::ranges::any_of(present, [&](const FineShades& each) { return haveCommonParts(straightened, each); });
  });
}

// Compares the two only as they lie. Both must be drawn over at least half of their area, so that
// pages with common lines do not pass for photos.
bool showSamePhoto(IPixmap* thumbnail, IPixmap* other) {
  const auto known = turnedShadesOf(thumbnail);
  const auto present = turnedShadesOf(other);
  FineShades fineKnown;
  FineShades finePresent;
  return known && present && fillsPaper(known->front()) && fillsPaper(present->front()) &&
         reduce(thumbnail, 0, fineKnown) && reduce(other, 0, finePresent) && haveCommonParts(fineKnown, finePresent);
}

// Stricter than showSamePhoto, which is content with four common tiles: three quarters of what the
// first picture shows must be found in the second.
bool isImproved(IPixmap* thumbnail, IPixmap* other) {
  FineShades known;
  FineShades present;
  return showSamePhoto(thumbnail, other) && reduce(thumbnail, 0, known) && reduce(other, 0, present) &&
         linesOf(known, present).areSame();
}

bool isTelling(const Shades& picture) { return contrastOf(picture) >= kLeastContrast; }

// Counts the parts at least 48 darker than the lightest one, and needs 128 of 256. An evenly dark
// picture does not pass, as its lightest part is just as dark.
bool fillsPaper(const Shades& picture) {
  const int lightest = std::ranges::min(picture);
  const auto isDrawn = [&](uint8_t shade) { return shade - lightest >= kLeastContrast; };
  return 2 * std::ranges::count_if(picture, isDrawn) >= std::ssize(picture);
}

// A difference of 1 still counts as blank, as the means are rounded down.
bool isBlank(const Shades& picture) { return contrastOf(picture) <= 1; }

int differenceOf(IPixmap* thumbnail, IPixmap* other) {
  FineShades known;
  FineShades shades;
  // The greatest int stands for pictures that could not be compared, so an upper limit in the
  // caller rejects them without a check of its own.
  int least = INT_MAX;
  if (!reduce(thumbnail, 0, known)) return least;
  for (int32_t quarterTurns = 0; quarterTurns < 4 && reduce(other, quarterTurns, shades); ++quarterTurns) {
    least = std::min(least, differenceOf(known, shades));
  }
  return least;
}

bool isSavedAnew(IPixmap* thumbnail, IPixmap* other, bool mayBeUpright) {
  // A mean difference of 4 for each pixel, 65536 in all.
  constexpr int kMostBySaving = 4 * kFineSide * kFineSide;
  FineShades known;
  FineShades shades;
  if (!reduce(thumbnail, 0, known)) return false;
  // Without `mayBeUpright` the search starts at a quarter turn, so a match as they lie does not
  // count. A turn that cannot be made ends the search.
  for (int32_t quarterTurns = mayBeUpright ? 0 : 1; quarterTurns < 4 && reduce(other, quarterTurns, shades);
       ++quarterTurns) {
    if (differenceOf(known, shades) <= kMostBySaving && linesOf(known, shades).areSame()) return true;
  }
  return false;
}

bool showsPhotoOf(IPixmap* thumbnail, IPixmap* other) {
  // Either picture may be null: `other` is checked here, and reduce refuses a null `thumbnail`.
  const auto shades = other ? turnedShadesOf(thumbnail) : std::nullopt;
  return shades && fillsPaper(shades->front()) &&
         (showSamePhoto(thumbnail, other) || isSavedAnew(thumbnail, other, /*mayBeUpright=*/false));
}

bool isReducedAnew(IPixmap* thumbnail, IPixmap* other) {
  // Twice what isSavedAnew allows, which is why evensOut and a least number of telling parts are
  // needed as well.
  constexpr int kMostByReducing = 8 * kFineSide * kFineSide;
  constexpr int kManyLines = 32;  // In half of the picture, so that these tell.
  FineShades known;
  FineShades shades;
  if (!reduce(thumbnail, 0, known)) return false;
  for (int32_t quarterTurns = 0; quarterTurns < 4 && reduce(other, quarterTurns, shades); ++quarterTurns) {
    if (differenceOf(known, shades) > kMostByReducing || !evensOut(known, shades)) continue;
    const Lines lines = linesOf(known, shades);
    if (lines.telling >= kManyLines && lines.areSame()) return true;
  }
  return false;
}

// Answers the ending with its dot, or an empty one where there is none. Only the letters A to Z
// are made small, whatever the locale. As spellings are unified, "A.JPEG" and "b.jpg" both give
// ".jpg".
std::string endingOf(const std::string& path) {
  std::string ending(path.substr(std::min(path.rfind('.'), path.size())));
  std::ranges::transform(ending, ending.begin(), [](char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
  });
  if (ending == ".jpeg") return ".jpg";
  return ending == ".tiff" ? ".tif" : ending;
}

bool mayBeConverted(const std::string& original, const std::string& file) {
  constexpr std::string_view kPictures[] = {".heic", ".heif", ".tif", ".png", ".bmp", ".gif", ".jpg"};
  constexpr std::string_view kRaw[] = {".3fr", ".arw", ".cr2", ".cr3", ".crw", ".dcr", ".dng", ".erf", ".iiq",
                                       ".kdc", ".mef", ".mos", ".mrw", ".nef", ".nrw", ".orf", ".pef", ".raf",
                                       ".raw", ".rw2", ".rwl", ".sr2", ".srf", ".srw", ".x3f"};
  const auto isAmong = [](std::span<const std::string_view> endings, const std::string& path) {
    return std::ranges::count(endings, endingOf(path)) > 0;
  };
  // The direction matters: a raw file may have become a picture or a .dng, but a picture never
  // becomes a raw file. Endings in neither list answer false.
  return isAmong(kRaw, original) ? isAmong(kPictures, file) || endingOf(file) == ".dng"
                                 : isAmong(kPictures, original) && isAmong(kPictures, file);
}

bool isSeriesReplaced(size_t places, const std::function<Successor(size_t)>& successorAt) {
  constexpr size_t kMostRead = 9;
  constexpr size_t kLeastOthers = 3;
  if (places < kLeastOthers) return false;
  // Rounded up, so at most 9 places are read, spread over the whole series. With 20 places the
  // step is 3, and the 7 places from 0 to 18 are read.
  const size_t step = (places + kMostRead - 1) / kMostRead;
  std::map<Successor, size_t> found;
  size_t read = 0;
  for (size_t place = 0; place < places; place += step, ++read) ++found[successorAt(place)];
  const size_t longer = found[Successor::kLonger];
  const size_t shorter = found[Successor::kShorter];
  // Longer ones alone, or shorter ones alone, do not speak for other files, but both together do.
  // Of 7 read, 1 other, 2 longer and 1 shorter make 4, which is at least 3 and more than half.
  // Without the shorter one only 1 would count.
  const size_t others = found[Successor::kOther] + (longer > 0 && shorter > 0 ? longer + shorter : 0);
  return others >= kLeastOthers && 2 * others > read;
}

bool isPicture(const std::string& path) {
  // A file of a kind that people work on is not even opened, though it might be readable as an
  // image.
  const auto source = isWorkedOn(platform::fileName(path)) ? nullptr : media::openFileSource(path);
  return source && media::StillImage::open(*source);
}

}  // namespace cataloging
