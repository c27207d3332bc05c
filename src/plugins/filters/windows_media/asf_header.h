// What the header of an ASF file says, which is the container of Windows Media.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/values/data_stream.h"

struct AsfStream {
  int64_t bitRate = 0;  ///< Bits per second.
  double frameRate = 0;
  uint64_t frameCount = 0;
  bool hasVariableBitRate = false;
};

struct AsfCodec {
  CXString name;
  CXString description;
  /// Most often a four-character code. The number that sound codecs have here is no text, and is left out.
  CXString information;
};

/// Whatever the file does not say is 0 or empty.
struct AsfHeader {
  double duration = 0;
  int64_t bitRate = 0;

  AsfStream video;
  uint32_t width = 0;
  uint32_t height = 0;
  int32_t aspectX = 0;
  int32_t aspectY = 0;
  AsfCodec videoCodec;

  AsfStream audio;
  int32_t channels = 0;
  int32_t sampleRate = 0;
  AsfCodec audioCodec;

  CXString title;
  CXString author;
  CXString copyright;
  CXString description;
  CXString rating;
  CXString application;
  CXString runtimeVersion;
  CXString neededRuntime;
};

/// Nothing for data of another format. A damaged part is left out. Reports nothing.
std::optional<AsfHeader> ReadAsfHeader(IDataStream* stream);
