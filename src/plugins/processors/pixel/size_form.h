// The numbers in the parameters dialog, and how they depend on each other: the size of the new picture, its resolution,
// and what is cut off the old one. Sizes are shown in any unit. Where the old picture is not known, as for several at
// once, percentages and pixels stay apart.
#pragma once

#include <array>

#include "plugins/processors/pixel/parameters.h"
#include "plugins/processors/pixel/view_settings.h"

/// Zero sides stand for an unknown picture.
struct KnownPicture {
  double width = 0;  ///< In pixels.
  double height = 0;
  double resolution = 0;

  explicit operator bool() const { return width > 0 && height > 0; }
};

class SizeForm {
 public:
  enum Axis { kWidth, kHeight };
  enum Edge { kLeft, kTop, kRight, kBottom };

  /// For one picture at its own size, or for unknown ones at 100 percent.
  SizeForm(const KnownPicture& picture, const CViewSettings& view);
  /// For parameters that are edited apart from any picture.
  SizeForm(const CParameters& parameters, const CViewSettings& view);

  bool isPictureKnown() const { return isKnown_; }

  // Each of these is in the unit shown.
  /// Unknown pictures would be squashed by one percentage, so it is also the other side's until that gets its own.
  double side(Axis axis) const;
  void setSide(Axis axis, double value);
  double resolution() const;
  void setResolution(double value);
  double crop(Edge edge) const;
  void setCrop(Edge edge, double value);

  SizeUnit sideUnit(Axis axis) const { return sides_[axis].unit; }
  /// Nothing turns a percentage of an unknown picture into a length, so the number stays, and means the new unit.
  void setSideUnit(Axis axis, SizeUnit unit);
  /// Whether pictures of different sizes are to have the same width or height.
  bool givesPicturesOneLength() const;
  ResolutionMode resolutionUnit() const { return resolutionUnit_; }
  void setResolutionUnit(ResolutionMode unit) { resolutionUnit_ = unit; }
  SizeUnit cropUnit() const { return cropUnit_; }
  void setCropUnit(SizeUnit unit) { cropUnit_ = unit; }

  /// In dots per inch, whether it is the picture's own or a given one.
  double sourceResolution() const { return sourceResolution_; }
  /// 0 takes the picture's own again.
  void setSourceResolution(double dotsPerInch);

  bool isPercentOfPixels() const { return percentOfPixels_; }
  void setPercentOfPixels(bool isOn) { percentOfPixels_ = isOn; }
  void setConstrained(bool isOn) { constrained_ = isOn; }

  /// For a box, a side of unknown pictures that nobody chose is left open, as their own length would let none grow.
  void writeTo(CParameters& parameters, CViewSettings& view) const;

 private:
  struct Side {
    SizeUnit unit = SizeUnit::kPercent;
    double pixels = 100;
    double inches = 0;
    double percent = 100;  ///< Only of an unknown picture.
    bool isChosen = false;
    bool followsOther = false;  ///< It keeps the proportions of a known picture.
  };

  double croppedSide(Axis axis) const;
  /// Of a percentage that is given for a known picture.
  double resolutionForPercent() const { return percentOfPixels_ ? resolution_ : sourceResolution_; }
  double cropUnitsPerPixel(Axis axis) const;
  void setInches(Axis axis, double inches);

  bool isKnown_;
  std::array<double, 2> source_{};
  std::array<double, 4> crops_{};  ///< In pixels, or for an unknown picture in the unit shown.
  std::array<Side, 2> sides_{};
  SizeUnit cropUnit_;
  double ownResolution_;
  double sourceResolution_;
  double resolution_;  ///< Of the new picture, in dots per inch.
  double givenSourceResolution_ = 0;
  ResolutionMode resolutionUnit_;
  bool percentOfPixels_;
  bool constrained_ = false;
};
