/*
 * Recognises JPEG data, reports their size and depth, and turns them by rearranging coefficients
 * instead of encoding again. Header queries go through JpegReader, while TurboJPEG does the
 * turning. Buffers and streams share transformed(), which needs all the data in memory and answers
 * failure with an empty handle. The stream version empties its destination only once a result
 * exists, except for a plain copy.
 */
#include "base/pixels/jpeg_utilities.h"

#include <turbojpeg.h>

#include "base/error/error.h"
#include "base/pixels/jpeg_reader.h"
#include "base/values/stream_access.h"

namespace {

constexpr std::array<uint8_t, 3> kSignature = {0xFF, 0xD8, 0xFF};
// The byte behind the signature must exist but may have any value.
constexpr size_t kShortestJpeg = kSignature.size() + 1;

// transformed() passes the enum's number straight to TurboJPEG, so both numberings have to agree.
static_assert(static_cast<int>(JpegTransform::kFlipHorizontal) == TJXOP_HFLIP &&
              static_cast<int>(JpegTransform::kRotate270) == TJXOP_ROT270);

bool getInfo(pixels::JpegReader&& reader, int32_t* width, int32_t* height, int32_t* bitsPerPixel) {
  // The outputs are written only after this succeeds, so a failure leaves them as they were.
  if (!reader.readHeader()) return false;
  if (width) *width = static_cast<int32_t>(reader.header().image_width);
  if (height) *height = static_cast<int32_t>(reader.header().image_height);
  if (bitsPerPixel) *bitsPerPixel = reader.header().num_components * 8;
  return true;
}

/// TurboJPEG also answers failure for a mere warning, and names only the first one. Stray bytes
/// between segments are common and harmless, but they must not hide a file that is cut off.
bool survivedWarning(tjhandle transformer, ByteSpan bytes) {
  if (tjGetErrorCode(transformer) != TJERR_WARNING) return false;
  pixels::JpegReader reader(bytes);
  OwnedPixelMap smallest;
  // Even at an eighth of the size all the coded data must be read, so a cut-off file runs dry here
  // while little memory goes into pixels.
  return reader.readHeader() && reader.decode(pixels::kLargestJpegDivisor, RowAlignment::kByte, smallest);
}

OwnedHandle transformed(ByteSpan bytes, JpegTransform transform, bool trim) {
  // Copied unchecked: without a transformation, data that are no JPEG succeed as well.
  if (transform == JpegTransform::kNone) return OwnedHandle::copyOf(bytes);
  if (transform < JpegTransform::kNone || transform > JpegTransform::kRotate270) return {};
  pixels::JpegReader reader(bytes);
  // Refuses a false size before TurboJPEG sets aside room for the coefficients of the whole
  // picture.
  if (!reader.readHeader() || !reader.isPlausible()) return {};
  const std::unique_ptr<void, decltype(&tjDestroy)> transformer(tjInitTransform(), tjDestroy);
  if (!transformer) return {};

  tjtransform request{.op = static_cast<int>(transform), .options = trim ? TJXOPT_TRIM : 0};
  // Null makes TurboJPEG allocate the output itself, so it has to go back through tjFree, also
  // after a failure.
  unsigned char* output = nullptr;
  unsigned long length = 0;
  const int status =
      tjTransform(transformer.get(), bytes.data(), bytes.size(), 1, &output, &length, &request, TJFLAG_LIMITSCANS);
  const std::unique_ptr<unsigned char, decltype(&tjFree)> owner(output, tjFree);
  // Output may exist despite an error status, so it must at least close with the end marker. The
  // length is tested first to keep both indices valid.
  const bool ended = output && length > 2 && output[length - 2] == 0xFF && output[length - 1] == JPEG_EOI;
  if (!ended || (status != 0 && !survivedWarning(transformer.get(), bytes))) return {};
  return OwnedHandle::copyOf({output, length});
}

// Goes back to the start first, so that the next write begins at offset 0.
bool makeEmpty(IDataStream* stream) { return SUCCEEDED(stream->setPosition(0)) && SUCCEEDED(stream->setSize(0)); }

}  // namespace

bool jpegIsJPEGBuffer(ByteSpan bytes) {
  return bytes.size() >= kShortestJpeg && std::ranges::equal(bytes.first(kSignature.size()), kSignature);
}

bool jpegIsJPEGStream(IDataStream* stream) {
  // A stream shorter than four bytes is simply no JPEG, so the failed read must not be reported.
  const ErrorSilencer silence;
  std::array<uint8_t, kShortestJpeg> head{};
  return stream && streams::readAt(stream, 0, head) && jpegIsJPEGBuffer(head);
}

bool jpegGetInfoBuffer(ByteSpan bytes, int32_t* width, int32_t* height, int32_t* bitsPerPixel) {
  return getInfo(pixels::JpegReader(bytes), width, height, bitsPerPixel);
}

bool jpegGetInfoStream(IDataStream* stream, int32_t* width, int32_t* height, int32_t* bitsPerPixel) {
  return getInfo(pixels::JpegReader(stream), width, height, bitsPerPixel);
}

bool jpegTransformIsPerfect(ByteSpan bytes, JpegTransform transform) {
  using enum JpegTransform;
  const std::unique_ptr<void, decltype(&tjDestroy)> reader(tjInitDecompress(), tjDestroy);
  int width = 0;
  int height = 0;
  int sampling = 0;
  int colors = 0;
  // Fails for the samplings that TurboJPEG does not know, one of which it makes by turning 4:1:1.
  if (!reader || tjDecompressHeader3(reader.get(), bytes.data(), bytes.size(), &width, &height, &sampling, &colors) ||
      sampling < 0 || sampling >= TJ_NUMSAMP) {
    return false;
  }
  // Partial blocks lie at the right and bottom edges and cannot move to the left or top. A
  // clockwise turn brings the bottom to the left, so the height must fit; the opposite turn brings
  // the right side to the top, so the width must. At 70x45 with 16x8 units, 70 % 16 = 6 and 45 % 8
  // = 5 rule out both. A plain transposition mirrors nothing and passes.
  const bool mirrorsRows = transform == kFlipHorizontal || transform == kRotate270;
  const bool mirrorsColumns = transform == kFlipVertical || transform == kRotate90;
  const bool mirrorsBoth = transform == kTransverse || transform == kRotate180;
  return (!(mirrorsRows || mirrorsBoth) || width % tjMCUWidth[sampling] == 0) &&
         (!(mirrorsColumns || mirrorsBoth) || height % tjMCUHeight[sampling] == 0);
}

bool jpegTransformBuffer(ByteSpan bytes, JpegTransform transform, bool trim, Handle& result) {
  return transformed(bytes, transform, trim).handOut(&result);
}

bool jpegTransformStream(IDataStream* source, JpegTransform transform, bool trim, IDataStream* destination) {
  // Emptying the destination would destroy the source if they were the same stream.
  if (!source || !destination || source == destination) return false;
  if (transform == JpegTransform::kNone) return makeEmpty(destination) && streams::copyAll(source, destination);
  const auto bytes = streams::readAll(source);
  // Worked out before the destination is touched, so refused data leave its contents alone.
  const OwnedHandle result = bytes ? transformed(*bytes, transform, trim) : OwnedHandle();
  return result && makeEmpty(destination) && streams::write(destination, result.bytes()) &&
         SUCCEEDED(destination->flush());
}
