// Finds the first video in an MPEG system, program or transport stream, and the header of its sound. Nothing is copied:
// the video is read through a list of its pieces.
#pragma once

#include <optional>

#include "plugins/sdk/video/transport_data_stream.h"

/// The fields of a frame header, as numbers of its tables.
struct MpegAudioHeader {
  uint32_t version = 0;  ///< 0 is MPEG-2.5, 2 MPEG-2, 3 MPEG-1.
  uint32_t layer = 0;    ///< 1 is layer III, 2 layer II, 3 layer I.
  uint32_t bitRate = 0;
  uint32_t sampleRate = 0;
  uint32_t channelMode = 0;  ///< 0 stereo, 1 joint stereo, 2 two channels, 3 mono.
};

std::optional<MpegAudioHeader> FindMpegAudioFrame(IDataStream* carrier);

struct MpegPackHeader {
  bool isMpeg2 = false;
  uint32_t muxRate = 0;  ///< In units of 400 bits a second.
};
/// Nothing unless the stream starts with a pack.
std::optional<MpegPackHeader> readPackHeader(IDataStream* carrier);

/// These collect about `budget` bytes. Null when there is no video.
CInterfacePtr<IDataStream> DemuxProgramStream(IDataStream* carrier, uint64_t budget);
CInterfacePtr<IDataStream> DemuxTransportStream(IDataStream* carrier, uint64_t budget);
