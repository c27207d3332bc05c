// The formats that the pixel converter writes. Each writes a whole file, or answers false and leaves a part of one.
#pragma once

#include "base/bytes/byte_order.h"
#include "plugins/processors/pixel/picture_rows.h"

struct IDataStream;

struct OutputPicture {
  PictureRows& rows;  ///< Grey, RGB or CMYK.
  const CParameters& parameters;
  ByteSpan iptc;     ///< Datasets, or nothing.
  ByteSpan profile;  ///< An ICC profile, or nothing.
  /// The size that was asked for, in pixels. Only a PDF page may differ from its picture.
  double width;
  double height;
};

/// Files of their own hold the complement of CMYK; data within a PDF file do not.
enum class Inks { kPlain, kInverted };

/// Writes to the stream's position, and can stand within another file.
bool WriteJPEG(const OutputPicture& picture, Inks inks, IDataStream* stream);
bool WritePDF(const OutputPicture& picture, IDataStream* stream);
/// These fail for CMYK.
bool WritePNG(const OutputPicture& picture, IDataStream* stream);
bool WriteBMP(const OutputPicture& picture, IDataStream* stream);
bool WritePCX(const OutputPicture& picture, IDataStream* stream);
/// Fails for the compressions that TIFF readers may lack.
bool WriteTIFF(const OutputPicture& picture, IDataStream* stream);
bool WriteSCT(const OutputPicture& picture, IDataStream* stream);

/// The datasets as the one resource of a Photoshop block.
std::vector<uint8_t> photoshopBlockWith(ByteSpan iptc);
