// The first sound frame of an MP3 file, and the tags around the sound.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "plugins/filters/mp3/id3_tags.h"

/// The header of a frame, as stored.
struct tMP3FrameInfo {
  int32_t version = 0;  ///< 0: MPEG 2.5, 2: MPEG 2, 3: MPEG 1.
  int32_t layer = 0;    ///< 1: III, 2: II, 3: I.
  bool isUnprotected = false;
  int32_t bitRateIndex = 0;
  int32_t sampleRateIndex = 0;
  bool isPadded = false;
  bool isPrivate = false;
  int32_t channelMode = 0;
  int32_t modeExtension = 0;
  bool isCopyrighted = false;
  bool isOriginal = false;
  int32_t emphasis = 0;
  /// In seconds, as if every frame had this one's bit rate; 0 when that is not known.
  double duration = 0;

  /// In kbit/s; 0 when it is free or not known.
  int32_t bitRate() const;
  /// In Hz; 0 when it is not known.
  int32_t sampleRate() const;
};

/// Whether the data begins as that of an MP3 file. Reports nothing. Null stands for an asset without data.
bool IsMP3Stream(IDataStream* stream);

class CMP3Reader : public CID3TagUtils {
 public:
  /// Reads the tags, if the asset is an MP3 file.
  explicit CMP3Reader(IAssetAccess* asset);

  /// Nothing unless the sound starts right behind the tag.
  std::optional<tMP3FrameInfo> GetFrameInfo() const;

 private:
  /// Null when the tags could not be read.
  CInterfacePtr<IDataStream> stream_;
};
