#include "platform/media/recording_moment.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <string_view>

#include "platform/media/importers/failure.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

/// A recorder counts the samples from midnight, and programs count them from the start of a project.
std::string momentIn(ByteSource& source) {
  constexpr int kMostParts = 100;
  constexpr int64_t kLongestLead = 10;  // Seconds that recorders keep from before somebody pressed the button.
  constexpr int64_t kDay = 24 * 60 * 60;
  SourceReader reader(source, std::endian::little, 12);
  std::string origin;
  uint64_t samples = 0;
  uint32_t rate = 0;
  for (int part = 0; part < kMostParts && (origin.empty() || rate == 0); ++part) {
    const std::vector<uint8_t> type = reader.block(4);
    const uint32_t size = reader.u32();
    const uint64_t next = reader.position() + size + size % 2;
    if (startsWith(type, "fmt ")) {
      reader.skip(4);
      rate = reader.u32();
    } else if (startsWith(type, "bext")) {
      reader.skip(256);
      const std::vector<uint8_t> texts = reader.block(82);
      origin.assign(texts.begin(), texts.end());
      samples = reader.u32();
      samples |= uint64_t{reader.u32()} << 32;
    }
    reader.seek(next);
  }
  require(rate != 0);

  // Behind names, which programs replace by their own, come the date and the time. What stands between numbers differs.
  constexpr size_t kDate = 64;
  constexpr size_t kTime = 74;
  constexpr std::string_view kForm = "0000:00:00 00:00:00";
  std::string time = origin.substr(kDate, kTime - kDate) + ' ' + origin.substr(kTime);
  std::ranges::transform(time, kForm, time.begin(), [](char own, char form) { return form == '0' ? own : form; });
  std::tm parts{};
  if (!::strptime(time.c_str(), "%Y:%m:%d %H:%M:%S", &parts)) return {};
  const int64_t sinceMidnight = ::timegm(&parts) % kDay;
  if (std::abs(sinceMidnight - static_cast<int64_t>(samples / rate)) > kLongestLead) return {};
  return time;
}

}  // namespace

std::string recordingMomentOf(const std::string& path) {
  const auto source = openFileSource(path);
  FileHead head{};
  if (!source || source->readAt(0, head) == 0) return {};
  if (!startsWith(head, "RIFF") && !startsWith(head, "RF64")) return {};
  const auto moment = catchFailure([&] { return momentIn(*source); });
  return moment ? *moment : std::string();
}

}  // namespace media
