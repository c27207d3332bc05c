// The contract of a still format. Every operation throws Failure.
#pragma once

#include <array>
#include <cstring>
#include <string_view>

#include "platform/media/importers/failure.h"
#include "platform/media/importers/row_sink.h"
#include "platform/media/still_image.h"

namespace media {

class Backend;

class Importer {
 public:
  virtual ~Importer() = default;

  /// Describes the picture as it is stored, before its orientation is applied.
  const ImageInfo& info() const { return info_; }
  virtual uint32_t pageCount() { return 1; }
  /// What the other operations are about from then on.
  virtual void selectPage(uint32_t page) { require(page == 0); }
  virtual std::vector<uint8_t> iccProfile() { return profile_; }
  /// Writes the rows in their stored order. May be called more than once.
  virtual void decode(RowSink& sink) = 0;
  /// Fails when the file lacks data that decode() can't miss.
  virtual void requireWhole() {}

 protected:
  ImageInfo info_;
  /// For formats that come across it when they describe the picture.
  std::vector<uint8_t> profile_;
};

/// The first bytes of a file, with zeros after its end.
using FileHead = std::array<uint8_t, 32>;

inline bool startsWith(std::span<const uint8_t> bytes, std::string_view signature) {
  return bytes.size() >= signature.size() && std::memcmp(bytes.data(), signature.data(), signature.size()) == 0;
}

/// For a decoder that holds the whole picture: refuses a large size that a file of this length cannot fill.
inline void requireDataFor(Size size, uint64_t dataBytes, uint64_t mostPixelsPerByte) {
  constexpr uint64_t kHarmlessPixels = 4 << 20;
  require(size.area() <= kHarmlessPixels || size.area() / mostPixelsPerByte <= dataBytes);
}
inline void requireDataFor(Size size, const ByteSource& source, uint64_t mostPixelsPerByte) {
  requireDataFor(size, source.size(), mostPixelsPerByte);
}

/// Answers null when the file is of another format.
using ImporterOpener = std::unique_ptr<Importer> (*)(ByteSource&, const FileHead&);

std::unique_ptr<Importer> openJpeg(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openPng(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openTiff(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openGif(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openBmp(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openPhotoshop(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openSgi(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openPict(ByteSource& source, const FileHead& head);
std::unique_ptr<Importer> openTarga(ByteSource& source, const FileHead& head);

/// More than that come of no byte in the formats that FFmpeg decodes.
inline constexpr uint64_t kMostPixelsPerBackendByte = 4096;

/// The module that decodes with FFmpeg.
const Backend& requireBackend();
/// Lets it decode the whole file.
void decodeWithBackend(const ImageInfo& info, ByteSource& source, RowSink& sink);

}  // namespace media
