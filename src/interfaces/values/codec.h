// Compression of byte buffers, at once or piece by piece. One thread uses a codec at a time.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

inline constexpr CLSID CLSID_ZLibCodec = "D53B3B80-FE92-11D4-A07B-0080AD783050"_guid;

/// Each takes an int32_t.
enum class CodecOption : int32_t {
  kLevel = 1,       ///< 1 (fastest) to 9 (smallest)
  kRawDeflate = 2,  ///< 1 for data without the zlib header and check value, else 0
};

/// Lengths go in as the input's length and the output's capacity, and come back as the bytes consumed and produced.
struct ICodec : IUnknown {
  static constexpr IID kIID = "8C1178D0-FE91-11D4-A07B-0080AD783050"_guid;

  virtual HRESULT setOption(CodecOption option, const void* value, uint32_t size) = 0;
  /// An output capacity with which `compress` always finishes.
  virtual HRESULT getMaxCompressedSize(uint32_t inLength, uint32_t* bound) = 0;

  /// These fail unless the whole result fits.
  virtual HRESULT compress(const void* in, uint32_t* inLength, void* out, uint32_t* outLength) = 0;
  virtual HRESULT decompress(const void* in, uint32_t* inLength, void* out, uint32_t* outLength) = 0;

  /// `finish` marks the last input. When such a call fills the output before the end, it reports no input consumed:
  /// call again with fresh output, and keep the input in place until the run has ended.
  virtual HRESULT compressPart(const void* in, uint32_t* inLength, void* out, uint32_t* outLength, bool finish) = 0;
  virtual HRESULT decompressPart(const void* in, uint32_t* inLength, void* out, uint32_t* outLength, bool finish) = 0;
};
