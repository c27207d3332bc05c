// From an asset and parameters to the bytes of a new picture file. No state.
#pragma once

#include <vector>

#include "plugins/processors/pixel/picture_rows.h"

struct IAssetAccess;
struct IAssetInformation;
struct IAssetStoreMgr;
struct IDataStream;
struct IFilterMgr;

/// What a record adds to the pixels.
struct PictureDescription {
  double horizontalResolution = 0;  ///< In dots per inch. Below 1 it is unknown.
  double verticalResolution = 0;
  std::vector<uint8_t> iptc;  ///< Datasets, or nothing.
  bool isDocument = false;    ///< With pages of its own, such as a letter or a layout.
  bool isPlayed = false;      ///< A film or a sound, but no scene of one.
};

/// The record's descriptions as the filters write them; nothing for a record without any.
std::vector<uint8_t> ExportIptc(IAssetStoreMgr* stores, IFilterMgr* filters, IAssetInformation* record);
/// Without what stands before them when one filter hands datasets to another. Nothing for other data.
std::vector<uint8_t> iptcDatasetsIn(std::vector<uint8_t> exported);

/// The same parameters with all sizes and crops in pixels, and the resolution in dots per inch.
CParameters resolvedFor(const PictureFormat& picture, const PictureDescription& description, CParameters parameters);

/// Replaces the content of `stream`. A failure is reported.
bool ConvertPixels(IFilterMgr* filters, IAssetAccess* source, const CParameters& parameters,
                   const PictureDescription& description, IDataStream* stream);
