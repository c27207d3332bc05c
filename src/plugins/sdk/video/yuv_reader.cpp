// Raw video: frames in planes, with a quarter of the colour samples, and nothing else.
#include <charconv>
#include <cmath>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/video/video_reader.h"

namespace {

constexpr double kLargestNumber = 1 << 16;

uint64_t frameBytes(media::Size size) { return size.area() / 2 * 3; }

/// 0 for anything but a positive number.
double numberOf(std::string_view text) {
  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
  return error == std::errc() && end == text.data() + text.size() && number <= kLargestNumber ? std::max(number, 0.0)
                                                                                              : 0;
}

uint32_t sideOf(std::string_view text) {
  const double side = numberOf(text);
  const auto whole = static_cast<uint32_t>(side);
  return whole == side && whole % 2 == 0 ? whole : 0;
}

/// The parts of name_WIDTHxHEIGHT_RATE or name_WIDTH_HEIGHT_RATE_more behind the name.
std::vector<std::string_view> partsOf(std::string_view name) {
  std::vector<std::string_view> parts;
  size_t start = name.find('_');
  while (start != name.npos && parts.size() < 3) {
    ++start;
    const size_t end = name.find_first_of(parts.size() == 0 ? "_x" : "_", start);
    parts.push_back(name.substr(start, end - start));
    start = end;
  }
  return parts;
}

}  // namespace

bool CVideoReader::ReadYuvInfo(VideoInfo& info) {
  constexpr size_t kShortestName = 11;
  constexpr size_t kExtensionLength = 4;
  constexpr int64_t kKilo = 1000;
  const std::string name = name_.toUtf8();
  if (name.size() < kShortestName) return false;
  const auto parts = partsOf(std::string_view(name).substr(0, name.size() - kExtensionLength));
  if (parts.size() < 3) return false;
  const media::Size size{sideOf(parts[0]), sideOf(parts[1])};
  const double frameRate = numberOf(parts[2]);
  if (size.empty() || size.area() > kMostDecodedPixels || frameRate == 0 || size_ % frameBytes(size) != 0) return false;
  fillIn(info.size, size);
  fillIn(info.frameRate, frameRate);
  const auto kilobits = static_cast<int64_t>(static_cast<double>(frameBytes(size) * 8) * frameRate / kKilo);
  fillIn(info.videoBitRate, kilobits * kKilo);
  fillIn(info.duration, static_cast<double>(size_ / frameBytes(size)) / frameRate);
  return true;
}

CInterfacePtr<IPixmap> CVideoReader::GetYuvFrame(const VideoInfo& info, double seconds) {
  startPicture();
  const bool isWhole = info.size.width % 2 == 0 && info.size.height % 2 == 0;
  if (!isWhole || !planes_.reset(info.size.width, info.size.height)) return nullptr;
  const uint64_t length = frameBytes(info.size);
  const double index = std::max(std::floor(seconds * info.frameRate), 0.0);
  const bool exists = (index + 1) * static_cast<double>(length) <= static_cast<double>(size_);
  const ErrorSilencer silence;
  const auto bytes = streams::readRange(stream_, exists ? static_cast<uint64_t>(index) * length : 0, length);
  if (!bytes) return nullptr;
  const uint8_t* source = bytes->data();
  for (size_t plane = 0; plane < planes_.samples.size(); ++plane) {
    const uint32_t times = plane == 0 ? 1 : 2;
    const size_t rowSamples = planes_.width / times;
    int16_t* target = planes_.samples[plane].get();
    for (uint32_t y = 0; y < planes_.height; ++y) {
      const uint8_t* row = source + y / times * rowSamples;
      for (uint32_t x = 0; x < planes_.width; ++x) *target++ = row[x / times];
    }
    source += rowSamples * (planes_.height / times);
  }
  decodedSize_ = info.size;
  return MakeFramePixmap();
}
