// The deflate codec. One-shot calls, a part-wise compression and a part-wise decompression may be mixed freely; a
// changed option holds from the next run on. Only `setOption` records an error.
#pragma once

#include "components/codec/zlib_stream.h"
#include "interfaces/values/codec.h"
#include "platform/com/com_object.h"

class CZLibCodec final : public ComObject<ICodec> {
 public:
  HRESULT setOption(CodecOption option, const void* value, uint32_t size) override;
  HRESULT getMaxCompressedSize(uint32_t inLength, uint32_t* bound) override;
  HRESULT compress(const void* in, uint32_t* inLength, void* out, uint32_t* outLength) override;
  HRESULT decompress(const void* in, uint32_t* inLength, void* out, uint32_t* outLength) override;
  HRESULT compressPart(const void* in, uint32_t* inLength, void* out, uint32_t* outLength, bool finish) override;
  HRESULT decompressPart(const void* in, uint32_t* inLength, void* out, uint32_t* outLength, bool finish) override;

 private:
  ZLibStream::Options options_;
  ZLibStream compression_{ZLibStream::Direction::kCompress};
  ZLibStream decompression_{ZLibStream::Direction::kDecompress};
};
