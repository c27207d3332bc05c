// The pictures that Photoshop writes into EPS files as plain samples or as JPEG data: one picture for all colours, or
// one for each plate. Nothing is reported.
#pragma once

#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/media/picture.h"
#include "plugins/sdk/postscript/eps_header.h"

struct EPSRaster {
  media::Picture picture;
  IccColorSpace space = IccColorSpace::kRgb;
};

/// Whether Lab is turned into RGB or stays as it is, which is what the file's profile describes.
enum class EPSColors { kForScreen, kAsStored };

/// No larger than `box`, which sets no limit where it is 0.
std::optional<EPSRaster> DecodeImageData(CPSData& reader, media::Size box, EPSColors colors);
/// From a stream for each of cyan, magenta, yellow and black.
std::optional<EPSRaster> ComposeDCSPlates(const std::array<CInterfacePtr<IDataStream>, 4>& plates, media::Size box,
                                          EPSColors colors);
