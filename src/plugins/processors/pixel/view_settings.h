// How the parameters dialog shows sizes. It is kept with the parameters that it has edited.
#pragma once

#include "base/pack/pack_view.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"
#include "plugins/processors/pixel/parameters.h"

struct IOptions;

struct CViewSettings {
  /// A pack that lacks a unit stands for percent.
  static CViewSettings read(PackView pack);
  CInterfacePtr<IPack> toPack() const;

  static CViewSettings load(IOptions* options);
  bool save(IOptions* options) const;

  SizeUnit cropUnit = SizeUnit::kPixels;
  SizeUnit widthUnit = SizeUnit::kPixels;
  SizeUnit heightUnit = SizeUnit::kPixels;
  ResolutionMode resolutionUnit = ResolutionMode::kPerInch;
  /// Width and height change together.
  bool constrain = true;
  /// Percentages and changes of the resolution concern the pixels, and not the size on paper.
  bool percentOfPixels = false;

 private:
  void update(PackView pack);
};
