/*
 * Keeps size, resolution and crop of a new picture in step while one of them is edited. Each side
 * is held in pixels and in inches, tied by the resolution, and is converted to the shown unit only
 * when asked for. For a known picture, percentages are worked out against its cropped size; for
 * unknown ones the number is stored as given, apart from pixels and inches. One constructor starts
 * from a picture, the other replays stored parameters through setSide, and writeTo turns the state
 * back into parameters and view settings.
 */
#include "plugins/processors/pixel/size_form.h"

#include <cmath>

namespace {

constexpr double kDefaultResolution = 72;

/// 0 for the units that do not measure length.
double unitsPerInch(SizeUnit unit) {
  if (unit == SizeUnit::kInches) return 1;
  if (unit == SizeUnit::kCentimetres) return kCentimetresPerInch;
  return unit == SizeUnit::kPicas ? kPicasPerInch : 0;
}

// No side vanishes: 0.2 gives 1.
double wholePixels(double value) { return std::max(1.0, std::floor(value + 0.5)); }

}  // namespace

// The initialisers build on each other, from isKnown_ to ownResolution_ to the other resolutions.
// They run in the order in which the class declares the fields, so that order must be kept. No
// side is marked as chosen yet.
SizeForm::SizeForm(const KnownPicture& picture, const CViewSettings& view)
    : isKnown_(picture),
      source_{picture.width, picture.height},
      cropUnit_(view.cropUnit),
      ownResolution_(isKnown_ && picture.resolution >= 1 ? picture.resolution : kDefaultResolution),
      sourceResolution_(ownResolution_),
      resolution_(ownResolution_),
      resolutionUnit_(isKnown_ ? view.resolutionUnit : ResolutionMode::kPercent),
      percentOfPixels_(view.percentOfPixels) {
  for (const Axis axis : {kWidth, kHeight}) {
    Side& side = sides_[axis];
    if (isKnown_) {
      side.unit = axis == kWidth ? view.widthUnit : view.heightUnit;
      side.pixels = source_[axis];
    }
    side.inches = side.pixels / resolution_;
  }
}

// A resolution in percent becomes dots per inch at once: 50 with a source of 300 gives 150. A
// source resolution of 1 or less counts as not given, so the default is used for the arithmetic
// while givenSourceResolution_ stays 0.
SizeForm::SizeForm(const CParameters& parameters, const CViewSettings& view)
    : isKnown_(false),
      crops_{parameters.cropLeft, parameters.cropTop, parameters.cropRight, parameters.cropBottom},
      cropUnit_(parameters.cropUnit == SizeUnit::kPercentOfPaper ? SizeUnit::kPixels : parameters.cropUnit),
      ownResolution_(kDefaultResolution),
      sourceResolution_(parameters.sourceResolution > 1 ? parameters.sourceResolution : kDefaultResolution),
      resolution_(parameters.resolutionMode == ResolutionMode::kPercent
                      ? parameters.resolution * sourceResolution_ / 100
                      : parameters.resolution),
      givenSourceResolution_(parameters.sourceResolution > 1 ? parameters.sourceResolution : 0),
      resolutionUnit_(parameters.resolutionMode),
      percentOfPixels_(view.percentOfPixels) {
  // writeTo stores only percent or dots per inch, so the wish to see dots per centimetre comes
  // from the view.
  if (resolutionUnit_ != ResolutionMode::kPercent && view.resolutionUnit == ResolutionMode::kPerCentimetre) {
    resolutionUnit_ = view.resolutionUnit;
  }
  const std::pair<double, SizeUnit> stored[] = {{parameters.width, parameters.widthUnit},
                                                {parameters.height, parameters.heightUnit}};
  for (const Axis axis : {kWidth, kHeight}) {
    const auto [value, unit] = stored[axis];
    if (value == 0) continue;  // It follows the other side.
    const bool isPercentage = unit == SizeUnit::kPercent || unit == SizeUnit::kPercentOfPaper;
    // Both kinds of percentage are shown as one unit, and this flag remembers which it was. If
    // both sides are percentages, the height decides.
    if (isPercentage) percentOfPixels_ = unit == SizeUnit::kPercent;
    sides_[axis].unit = isPercentage ? SizeUnit::kPercent : unit;
    // The unit has to be set first, because setSide reads the value in it.
    setSide(axis, value);
  }
  // Equal numbers in equal units count as no choice. A percentage entered later for one side then
  // shows for the other too.
  if (stored[kWidth] == stored[kHeight]) sides_[kWidth].isChosen = sides_[kHeight].isChosen = false;
}

double SizeForm::croppedSide(Axis axis) const {
  // Rounds each crop the way toPixels does, so the result matches what is cut off. The edges run
  // left, top, right, bottom, so adding 2 to the axis finds the opposite edge.
  return source_[axis] - std::floor(crops_[axis] + 0.5) - std::floor(crops_[axis + 2] + 0.5);
}

double SizeForm::side(Axis axis) const {
  const Side& side = sides_[axis];
  if (side.unit == SizeUnit::kPixels) return side.pixels;
  if (const double perInch = unitsPerInch(side.unit)) return side.inches * perInch;
  // With percentages of pixels, 5 inches at 300 dots per inch are 1500 pixels, or 50 percent of
  // 3000. Otherwise the source's resolution counts: at 150 the old picture is 20 inches wide, and
  // 5 inches are 25 percent.
  if (isKnown_) return side.inches * resolutionForPercent() * 100 / croppedSide(axis);
  const Side& other = sides_[axis == kWidth ? kHeight : kWidth];
  return !side.isChosen && other.isChosen && other.unit == SizeUnit::kPercent ? other.percent : side.percent;
}

void SizeForm::setSideUnit(Axis axis, SizeUnit unit) {
  // Read before the unit changes, because side answers in the current one.
  const double shown = side(axis);
  const bool isKept = !isKnown_ && (sides_[axis].unit == SizeUnit::kPercent) != (unit == SizeUnit::kPercent);
  const bool wasChosen = sides_[axis].isChosen;
  sides_[axis].unit = unit;
  if (!isKept) return;
  setSide(axis, shown);
  // setSide marks the side as chosen, but a mere change of unit is no choice.
  sides_[axis].isChosen = wasChosen;
}

bool SizeForm::givesPicturesOneLength() const {
  return !isKnown_ && (sides_[kWidth].unit != SizeUnit::kPercent || sides_[kHeight].unit != SizeUnit::kPercent);
}

void SizeForm::setInches(Axis axis, double inches) {
  sides_[axis].inches = inches;
  // Only the pixels are rounded. The inches stay exact, so rounding does not build up over
  // repeated changes.
  sides_[axis].pixels = wholePixels(inches * resolution_);
}

void SizeForm::setSide(Axis axis, double value) {
  const Axis other = axis == kWidth ? kHeight : kWidth;
  Side& side = sides_[axis];
  side.isChosen = true;
  side.followsOther = false;
  // The side being set leads. The other can follow only in a known picture, as there are no
  // proportions otherwise.
  sides_[other].followsOther = constrained_ && isKnown_;
  if (side.unit == SizeUnit::kPercent && !isKnown_) {
    side.percent = value;
    return;
  }
  if (side.unit == SizeUnit::kPixels) {
    side.pixels = std::floor(value + 0.5);
    side.inches = resolution_ > 0 ? value / resolution_ : 0;
  } else if (const double perInch = unitsPerInch(side.unit)) {
    setInches(axis, value / perInch);
  } else {
    // The reverse of side: 50 percent of 3000 pixels at 300 dots per inch gives 5 inches.
    setInches(axis, value * croppedSide(axis) / 100 / resolutionForPercent());
  }
  if (!sides_[other].followsOther) return;
  // Applies the same scale to the other side: if 3000 pixels become 5 inches, 1500 become 2.5.
  setInches(other, side.inches * croppedSide(other) / croppedSide(axis));
  sides_[other].isChosen = true;
}

double SizeForm::resolution() const {
  if (resolutionUnit_ == ResolutionMode::kPercent) return resolution_ * 100 / sourceResolution_;
  return resolutionUnit_ == ResolutionMode::kPerCentimetre ? resolution_ / kCentimetresPerInch : resolution_;
}

void SizeForm::setResolution(double value) {
  // Written this way round, the test refuses NaN as well as 0, by which the sides would be divided
  // below.
  if (!(value > 0)) return;
  if (resolutionUnit_ == ResolutionMode::kPercent) {
    resolution_ = sourceResolution_ * value / 100;
  } else {
    resolution_ = resolutionUnit_ == ResolutionMode::kPerCentimetre ? value * kCentimetresPerInch : value;
  }
  for (const Axis axis : {kWidth, kHeight}) {
    Side& side = sides_[axis];
    // Either the pixels or the inches stay. From 300 to 150 dots per inch, a side of 1500 pixels
    // grows from 5 to 10 inches in the first case, and keeps 5 inches with 750 pixels in the
    // second.
    if (isKnown_ ? percentOfPixels_ : side.unit == SizeUnit::kPixels) {
      side.inches = side.pixels / resolution_;
    } else {
      setInches(axis, side.inches);
    }
  }
}

void SizeForm::setSourceResolution(double dotsPerInch) {
  // Taken before the source resolution changes, so that the percentage shown survives: 150 of 300
  // is 50 percent, and a new source of 200 gives 100.
  const double percent = resolution_ / sourceResolution_;
  givenSourceResolution_ = dotsPerInch > 1 ? dotsPerInch : 0;
  sourceResolution_ = givenSourceResolution_ > 0 ? givenSourceResolution_ : ownResolution_;
  if (resolutionUnit_ != ResolutionMode::kPercent) return;
  resolution_ = percent * sourceResolution_;
  for (const Axis axis : {kWidth, kHeight}) {
    Side& side = sides_[axis];
    if (unitsPerInch(side.unit) > 0) {
      setInches(axis, side.inches);
    } else {
      side.inches = side.pixels / resolution_;
    }
  }
}

double SizeForm::cropUnitsPerPixel(Axis axis) const {
  // A factor of 1 stores the crops of unknown pictures as they are typed.
  if (!isKnown_ || cropUnit_ == SizeUnit::kPixels) return 1;
  const double perInch = unitsPerInch(cropUnit_);
  // In a side of 3000 pixels at 300 dots per inch, a crop of 30 pixels shows as 0.1 inches or 1
  // percent.
  return perInch > 0 ? perInch / sourceResolution_ : 100 / source_[axis];
}

double SizeForm::crop(Edge edge) const { return crops_[edge] * cropUnitsPerPixel(Axis(edge % 2)); }

void SizeForm::setCrop(Edge edge, double value) {
  constexpr double kMostPercent = 99;
  const Axis axis = Axis(edge % 2);
  // Needed at the end, where the side shrinks with the crop: going from 3000 to 1500 pixels turns
  // 10 inches into 5.
  const double before = croppedSide(axis);
  double& first = crops_[axis];
  double& last = crops_[axis + 2];
  crops_[edge] = std::max(0.0, value / cropUnitsPerPixel(axis));
  if (!isKnown_) {
    if (cropUnit_ != SizeUnit::kPercent) return;
    if (first > kMostPercent) first = 0;
    // At least 1 percent remains, and the left or top edge has precedence: 60 and 50 become 60 and
    // 39.
    last = std::min(last, kMostPercent - first);
    return;
  }
  // Keeps one pixel of a known picture: of 100 pixels, crops of 60 and 50 become 60 and 39. A
  // first crop of 100 or more resets both to 0.
  if (first >= source_[axis] - last) {
    const bool leavesRoom = first < source_[axis];
    last = leavesRoom ? std::max(0.0, source_[axis] - first - 1) : 0;
    if (!leavesRoom) first = 0;
  }
  // What is left keeps its scale.
  setInches(axis, sides_[axis].inches * croppedSide(axis) / before);
}

void SizeForm::writeTo(CParameters& parameters, CViewSettings& view) const {
  view.cropUnit = cropUnit_;
  view.widthUnit = sides_[kWidth].unit;
  view.heightUnit = sides_[kHeight].unit;
  view.resolutionUnit = resolutionUnit_;
  view.percentOfPixels = percentOfPixels_;

  parameters.cropUnit = isKnown_ ? SizeUnit::kPixels : cropUnit_;
  parameters.cropLeft = crops_[kLeft];
  parameters.cropTop = crops_[kTop];
  parameters.cropRight = crops_[kRight];
  parameters.cropBottom = crops_[kBottom];
  parameters.sourceResolution = givenSourceResolution_;
  // Only unknown pictures keep a relative resolution. For a known one it is already worked out in
  // dots per inch.
  const bool isRelative = !isKnown_ && resolutionUnit_ == ResolutionMode::kPercent;
  parameters.resolutionMode = isRelative ? ResolutionMode::kPercent : ResolutionMode::kPerInch;
  parameters.resolution = isRelative ? resolution() : resolution_;

  // isBox is read from the parameters and not set here, so it has to be right before the call.
  const auto isLeftOpen = [&](Axis axis) {
    return parameters.isBox && !isKnown_ && !sides_[axis].isChosen && sides_[axis].unit == SizeUnit::kPercent &&
           sides_[axis == kWidth ? kHeight : kWidth].unit != SizeUnit::kPercent;
  };
  const auto write = [&](Axis axis, double& value, SizeUnit& unit) {
    // The picture may have been turned or cropped since its size was noted, so only what was chosen is given in pixels.
    if (sides_[axis].followsOther || isLeftOpen(axis)) {
      // Zero marks a side that follows the other. The constructor for parameters skips it on the
      // way back.
      value = 0;
      unit = SizeUnit::kPixels;
      return;
    }
    if (isKnown_ && !sides_[axis].isChosen && sides_[axis].pixels == croppedSide(axis)) {
      value = 100;
      unit = SizeUnit::kPercent;
      return;
    }
    unit = isKnown_ ? SizeUnit::kPixels : sides_[axis].unit;
    value = isKnown_ ? sides_[axis].pixels : side(axis);
    // Restores the distinction that the constructor folds into one shown unit.
    if (unit == SizeUnit::kPercent && !percentOfPixels_) unit = SizeUnit::kPercentOfPaper;
  };
  write(kWidth, parameters.width, parameters.widthUnit);
  write(kHeight, parameters.height, parameters.heightUnit);
}
