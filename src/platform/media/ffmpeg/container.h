// A movie file opened by FFmpeg over a ByteSource. Only self-contained formats are accepted, and
// FFmpeg may open nothing else: no playlist, no external reference, no network address.
#pragma once

#include "platform/media/ffmpeg/av_objects.h"

namespace media {

class Container {
 public:
  /// Throws Failure.
  Container(ByteSource& source, std::string_view extension);
  Container(const Container&) = delete;
  Container& operator=(const Container&) = delete;

  AVFormatContext* get() const { return format_.get(); }
  AVFormatContext* operator->() const { return format_.get(); }
  std::span<AVStream* const> streams() const { return {format_->streams, format_->nb_streams}; }
  /// No other stream's packets are needed.
  void readOnly(const AVStream& stream);
  /// To the stream's last key frame before the time. Without an index, only to somewhere near it.
  void seekBefore(const AVStream& stream, int64_t timestamp);
  /// False at the end.
  bool readPacket(AVPacket& packet);

 private:
  struct FreeInput {
    void operator()(AVIOContext* input) const;
  };

  static int read(void* opaque, uint8_t* buffer, int count);
  static int64_t seek(void* opaque, int64_t offset, int origin);
  void openInput();
  void openFormat(std::string_view extension);
  /// Whether it has no index of its own and is read from front to back.
  bool isInOrder() const;
  bool hasFoundFrames();
  uint64_t mostBytesPerPacket() const;
  /// Of the end of the file. False when there are none.
  bool leaveOutZeros();
  /// For what may read `bytesOfOthers` in front of the packet that it looks for.
  template <class Search>
  int searchPackets(uint64_t bytesOfOthers, const Search& search);

  const std::unique_ptr<ByteSource> unpacked_;  ///< In place of a source that is packed as a whole.
  ByteSource& source_;
  uint64_t position_ = 0;
  /// How much FFmpeg may still read before the source seems to end.
  uint64_t allowance_ = 0;
  /// Of what can be read: behind it are only zeros, or a packet without an end.
  uint64_t end_ = UINT64_MAX;
  AVFormatContext* opening_ = nullptr;  ///< While its headers are read.
  int64_t framesFound_ = 0;             ///< In the headers.
  std::unique_ptr<AVIOContext, FreeInput> input_;
  FormatPtr format_;
};

}  // namespace media
