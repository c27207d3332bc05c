#include "cataloging/workers/cataloger_channel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <charconv>

#include "base/settings/prefs.h"
#include "services/classes_error.h"

namespace {

using namespace std::chrono_literals;

constexpr char kReadTimeoutPreference[] = "{8C0900EA-019D-486b-A428-07C72DEBE531}";
constexpr uint32_t kDefaultReadSeconds = 1800;
constexpr uint32_t kLargestPayload = 1u << 30;
constexpr size_t kLongestLine = 279;
/// What a long message leaves of a long name.
constexpr size_t kShortestName = 100;
/// By `assetProcessingMethod`.
constexpr std::string_view kLineKinds = "#AUIE";

struct Header {
  CatalogerCommand code;
  uint32_t length;
};
using HeaderBytes = std::array<uint8_t, sizeof(Header)>;

std::atomic<CMemoryChannel::Timeout> readTimeout{0ms};

std::string asField(const CXString& text, size_t longest) {
  std::string field = text.toUtf8();
  const auto isSeparator = [](char byte) { return byte == '\t' || byte == '\n' || byte == '\r'; };
  std::ranges::replace_if(field, isSeparator, ' ');
  if (field.size() <= longest) return field;
  while (longest > 0 && (field[longest] & 0xC0) == 0x80) --longest;
  return field.substr(0, longest);
}

std::string_view takeField(std::string_view& line) {
  const std::string_view field = line.substr(0, line.find('\t'));
  line.remove_prefix(std::min(line.size(), field.size() + 1));
  return field;
}

}  // namespace

std::string_view CatalogerMessage::text() const {
  const std::string_view all(reinterpret_cast<const char*>(payload.data()), payload.size());
  return all.substr(0, all.find('\0'));
}

std::string ProgressLine::format() const {
  const std::string head = {kLineKinds[method], '\t'};
  if (method == kAssetCounted) return head + std::to_string(recordID);
  std::string tail;
  if (method != kAssetIgnored) {
    tail += '\t';
    tail += method == kAssetFailed ? asField(message, kLongestLine - kShortestName) : std::to_string(recordID);
  }
  return head + asField(name, kLongestLine - head.size() - tail.size()) + tail;
}

std::optional<ProgressLine> ProgressLine::parse(std::string_view line) {
  const std::string_view kind = takeField(line);
  const size_t method = kind.size() == 1 ? kLineKinds.find(kind) : std::string_view::npos;
  if (method == std::string_view::npos || method == kAssetCounted) return std::nullopt;
  ProgressLine parsed{.method = static_cast<assetProcessingMethod>(method), .name = takeField(line)};
  if (parsed.method == kAssetFailed) {
    parsed.message = line;
  } else {
    std::from_chars(line.data(), line.data() + line.size(), parsed.recordID);
  }
  return parsed;
}

bool CCatalogerChannel::setReadTimeout(Timeout timeout) {
  if (timeout < 1s || timeout > 1h) return fail(ClassesError::kDoesNotApply);
  readTimeout = timeout;
  return true;
}

CMemoryChannel::Timeout CCatalogerChannel::getReadTimeout() {
  if (readTimeout.load() == 0ms) {
    readTimeout = std::chrono::seconds(CPrefs().getPrefInteger(kReadTimeoutPreference, kDefaultReadSeconds));
  }
  return readTimeout;
}

bool CCatalogerChannel::sendCmd(CatalogerCommand code, std::span<const uint8_t> payload, Timeout timeout) {
  const Header header{code, static_cast<uint32_t>(payload.size())};
  return write(std::bit_cast<HeaderBytes>(header), timeout) && write(payload, kWriteTimeout);
}

bool CCatalogerChannel::sendText(CatalogerCommand code, const std::string& text) {
  return sendCmd(code, {reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1});
}

std::optional<CatalogerMessage> CCatalogerChannel::readCmd(Timeout timeout) {
  HeaderBytes bytes{};
  if (!read(bytes, timeout)) return std::nullopt;
  const auto header = std::bit_cast<Header>(bytes);
  if (header.length > kLargestPayload) return std::nullopt;
  CatalogerMessage message{header.code, std::vector<uint8_t>(header.length)};
  if (!read(message.payload, timeout)) return std::nullopt;
  return message;
}
