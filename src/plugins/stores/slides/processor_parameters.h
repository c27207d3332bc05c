// What the processor is told: the name of the deck, what goes into it, and how pictures are placed. It travels as a
// line of text, or as a pack with that line and the pixel converter's own parameters.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/options/options.h"
#include "interfaces/values/object_pack.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

struct CPowerPointProcParams {
  /// The numbers are those of the dialog's past versions, and stay free of a 2.
  enum class Unit : uint8_t { kSlide = 0, kCentimetres = 1, kInches = 3 };

  CXString fileName;
  bool takesDecks = false;
  bool firstSlideOnly = false;
  bool scaleDown = true;
  bool scaleUp = false;
  bool usesConverterPack = false;
  CXString converterText;
  CInterfacePtr<IPackSDK> converterPack;
  int8_t horizontal = 0;  ///< 1 is left, 2 is right.
  int8_t vertical = 0;    ///< 1 is top, 2 is bottom.
  double left = 0;
  double right = 0;
  double top = 0;
  double bottom = 0;
  Unit unit = Unit::kSlide;  ///< Of all margins; `kSlide` stands for fractions of the slide's size.

  /// Empty without a file name.
  CXString toText() const;
  /// Understands any text.
  static CPowerPointProcParams fromText(const CXString& text);

  /// Fails without a file name.
  bool save(IPack* pack) const;
  static CPowerPointProcParams load(IPack* pack);

  /// What the user has confirmed last in the dialog; the defaults when there is nothing.
  static CPowerPointProcParams loadDefaults(IOptions* options);
  void storeAsDefaults(IOptions* options) const;
};
