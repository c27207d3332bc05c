// An MPEG video opened with the decoder library. One thread at a time.
#pragma once

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"
#include "plugins/stores/video/scenes/video_scene.h"

struct IAssetAccess;
struct IPixmap;

class MpegDecoder {
 public:
  /// Reads the asset where it lies, or the copy at a path.
  explicit MpegDecoder(IAssetAccess* video, const std::string& copy = {});
  MpegDecoder(const MpegDecoder&) = delete;
  MpegDecoder& operator=(const MpegDecoder&) = delete;
  ~MpegDecoder();

  bool isOpen() const { return decoder_ != nullptr; }
  /// Fills the scene's tables; false when nothing leads to its frames.
  bool readIndex(VideoScene& scene);
  CInterfacePtr<IPixmap> frameAt(int32_t frame, const VideoIndexEntry* picture, const VideoIndexEntry* sequence);
  CInterfacePtr<IPixmap> nextFrame();

 private:
  static uint32_t read(uint8_t* buffer, uint32_t count, uint64_t position, void* stream);
  static CInterfacePtr<IPixmap> pixmapOf(const DecodedVideoPicture* picture);

  const DecoderLibrary* const library_;
  CInterfacePtr<IDataStream> stream_;
  DecoderLibrary::Decoder* decoder_ = nullptr;
};
