// An EPS file that is open for one question, and what its header says. One thread at a time. Nothing is reported.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "plugins/sdk/postscript/eps_header.h"

enum class EPSFormat : int32_t { kEPS = 0, kIllustrator = 1 };

/// By the first bytes of a file. Nothing for a foreign one.
std::optional<EPSFormat> RecognizeEPS(IDataStream* stream);

class EPSDocument {
 public:
  CPSData reader;
  tEPSDocInfo info;

  /// `converter` leads to the plates of pictures that are kept in several files, and may be null.
  EPSDocument(IAssetAccess* asset, IDataStream* stream, IAssetConvert* converter)
      : reader(stream), asset_(asset), converter_(converter) {}

  bool open(EPSExtent extent);

  bool hasPlates() const { return info.dcsKind != DCSKind::kNone; }
  /// Whether the plates lie in the file itself, at places that its header names.
  bool namesPlaces() const;
  /// Cyan, magenta, yellow and black; each is null when it cannot be found.
  std::array<CInterfacePtr<IDataStream>, 4> plates();
  /// Empty when the file has none.
  std::vector<uint8_t> profile() const;
  /// Whether this is no more than a plate of another file.
  bool isPlate() const;

 private:
  void readPlateResolution();
  CInterfacePtr<IDataStream> convert(const char16_t* conversion) const;

  const CInterfacePtr<IAssetAccess> asset_;
  const CInterfacePtr<IAssetConvert> converter_;
};
