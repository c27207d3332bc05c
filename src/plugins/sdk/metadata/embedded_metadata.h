// Finds the XMP packet and the IPTC datasets of a file by following its structure, so the cost does not grow with the
// size of its pictures. Nothing is reported: a damaged file simply has no metadata.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

struct IDataStream;

namespace metadata {

/// What stands before the datasets when one filter hands them to another.
inline constexpr std::array<uint8_t, 4> kIptcMarker = {0x1C, 0x01, 0x3C, 0x00};
inline constexpr uint64_t kLargestBlock = 16 << 20;

/// Of a JPEG, TIFF, Photoshop, PNG, GIF, WebP, MP4 or MOV file, or of a stream that is a packet.
/// Empty when there is none.
std::vector<uint8_t> findXmpPacket(IDataStream* stream);
/// The second packet of a JPEG file, which holds what did not fit into the first. Empty when there is none.
std::vector<uint8_t> findXmpExtension(IDataStream* stream);
/// Of a JPEG, TIFF or Photoshop file. Empty when there are none.
std::vector<uint8_t> findIptcDatasets(IDataStream* stream);
/// The same where somebody has changed them since they were written together with the XMP packet, with a program that
/// knows IPTC alone. Empty when nothing shows that.
std::vector<uint8_t> findIptcNewerThanXmp(IDataStream* stream);
/// Whether this is a WebP or TIFF file, as many raw photos are, that has all to which it refers. Then it has no
/// metadata but those that are found.
bool isWholePicture(IDataStream* stream);
/// Whether the stream is nothing but an XMP packet.
bool isXmpPacket(IDataStream* stream);

/// The segments of a JPEG file with that marker that start with the signature, joined without it. Empty for other
/// files.
std::vector<uint8_t> findJpegSegments(IDataStream* stream, uint8_t marker, std::string_view signature);
/// Of the first picture of a TIFF file. Empty for other files, and for a value of a few bytes.
std::vector<uint8_t> findTiffValue(IDataStream* stream, uint16_t tag);

}  // namespace metadata
