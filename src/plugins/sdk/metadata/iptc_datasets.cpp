#include "plugins/sdk/metadata/iptc_datasets.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "plugins/sdk/metadata/embedded_metadata.h"

namespace {

constexpr uint8_t kTag = 0x1C;
constexpr uint8_t kEnvelopeRecord = 1;
constexpr uint8_t kApplicationRecord = 2;
constexpr uint8_t kLastRecord = 9;
constexpr uint8_t kCharacterSet = 90;
constexpr std::string_view kUtf8Escape = "\x1B%G";
/// In a length, says that the rest of it counts the bytes of the real length.
constexpr uint16_t kExtendedLength = 0x8000;

/// The others of the application record hold its version, pictures and programs' own data.
bool holdsText(uint8_t number) {
  constexpr uint8_t kRasterizedCaption = 125;
  constexpr uint8_t kFirstPreviewDataset = 200;
  return number != 0 && number != kRasterizedCaption && number < kFirstPreviewDataset;
}

uint64_t readLength(ByteReader& reader) {
  const uint16_t word = reader.u16();
  if (word < kExtendedLength) return word;
  uint64_t length = 0;
  for (const uint8_t byte : reader.bytes(word - kExtendedLength)) length = length << 8 | byte;
  return length;
}

bool isAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char byte) { return static_cast<uint8_t>(byte) < 0x80; });
}

/// Without the half of a letter at its end, which programs leave that shorten a text to the length that IPTC allows.
/// Empty unless the rest is UTF-8 and shows it: the last letter of "Café" in another encoding looks like such a half.
std::string withoutHalfLetter(const std::string& text) {
  constexpr char kContinuation = '\x80';
  std::string whole(text::utf8Prefix(text + kContinuation, text.size()));
  return isAscii(whole) || !text::isValidUtf8(whole) ? std::string() : whole;
}

}  // namespace

IptcDatasets::IptcDatasets(ByteSpan bytes) {
  ByteReader reader(bytes, ByteOrder::kBig);
  hasMarker_ = std::ranges::equal(ByteReader(bytes).bytes(metadata::kIptcMarker.size()), metadata::kIptcMarker);
  if (hasMarker_) reader.skip(metadata::kIptcMarker.size());
  while (reader.peek<uint8_t>() == kTag) {
    reader.u8();
    Dataset dataset{reader.u8(), reader.u8(), std::string(reader.text(readLength(reader)))};
    if (dataset.record == 0 || dataset.record > kLastRecord) reader.invalidate();
    if (reader.ok()) datasets_.push_back(std::move(dataset));
  }
  isWhole_ = reader.ok() && (hasMarker_ || !empty()) && std::ranges::all_of(reader.rest(), std::logical_not());
  convertToUtf8();
}

// Many programs write UTF-8 without declaring it, and the reverse, so the text itself decides.
void IptcDatasets::convertToUtf8() {
  for (Dataset& dataset : datasets_) {
    hasUtf8_ |= dataset.record == kEnvelopeRecord && dataset.number == kCharacterSet && dataset.data == kUtf8Escape;
    if (dataset.record != kApplicationRecord || !holdsText(dataset.number)) continue;
    if (std::string whole = withoutHalfLetter(dataset.data); !whole.empty()) dataset.data = std::move(whole);
    if (text::isValidUtf8(dataset.data)) {
      hasUtf8_ |= !isAscii(dataset.data);
    } else {
      dataset.foreign = dataset.data;
      dataset.data = text::toUtf8(text::fromForeign(dataset.data));
    }
  }
}

/// Nobody can be sure which encoding it is, so texts that nobody has changed would suffer from another one. Nothing
/// when there are none, or when a new text does not fit beside them.
std::optional<std::vector<IptcDatasets::Dataset>> IptcDatasets::withForeignTexts() const {
  std::vector<Dataset> datasets = datasets_;
  bool hasForeign = false;
  for (Dataset& each : datasets) {
    if (!each.foreign.empty()) {
      hasForeign = true;
      each.data = each.foreign;
    } else if (!hasUtf8_ && each.record == kApplicationRecord && holdsText(each.number) && !isAscii(each.data)) {
      const std::u16string text = text::fromUtf8(each.data);
      each.data = text::toForeign(text);
      if (text::isValidUtf8(each.data) || text::fromForeign(each.data) != text) return std::nullopt;
    }
  }
  return hasForeign ? std::optional(std::move(datasets)) : std::nullopt;
}

bool IptcDatasets::sayAllOf(const IptcDatasets& others) const {
  using Text = std::pair<uint8_t, std::string_view>;
  const auto isText = [](const Dataset& each) { return each.record == kApplicationRecord && holdsText(each.number); };
  std::set<Text> texts;
  for (const Dataset& each : datasets_ | std::views::filter(isText)) texts.emplace(each.number, each.data);
  return std::ranges::all_of(others.datasets_ | std::views::filter(isText),
                             [&](const Dataset& each) { return texts.contains(Text(each.number, each.data)); });
}

CXString IptcDatasets::text(uint8_t number) const {
  std::string lines;
  for (const Dataset& dataset : datasets_) {
    if (dataset.record != kApplicationRecord || dataset.number != number) continue;
    if (!lines.empty()) lines += '\r';
    lines += dataset.data.substr(0, dataset.data.find('\0'));
  }
  // Cameras fill what nobody has written with blanks.
  if (lines.find_first_not_of(" \t\r\n") == lines.npos) return {};
  CXString decoded;
  decoded.setFromUTF8(lines);
  return decoded;
}

void IptcDatasets::setText(uint8_t number, const CXString& text, bool repeats) {
  const auto others = std::ranges::stable_partition(
      datasets_, [&](const Dataset& each) { return each.record != kApplicationRecord || each.number != number; });
  const std::vector<Dataset> former(others.begin(), others.end());
  datasets_.erase(others.begin(), others.end());
  const std::string utf8 = text.toUtf8();
  for (size_t start = 0; start < utf8.size();) {
    const size_t end = repeats ? std::min(utf8.find_first_of("\r\n", start), utf8.size()) : utf8.size();
    const std::string line = utf8.substr(start, end - start);
    const auto same = std::ranges::find(former, line, &Dataset::data);
    if (!line.empty()) datasets_.push_back(same != former.end() ? *same : Dataset{kApplicationRecord, number, line});
    start = end + 1;
  }
}

std::vector<uint8_t> IptcDatasets::toBytes() const {
  const auto asTheyWere = withForeignTexts();
  std::vector<Dataset> ordered = asTheyWere.value_or(datasets_);
  if (!asTheyWere) {
    std::erase_if(ordered,
                  [](const Dataset& each) { return each.record == kEnvelopeRecord && each.number == kCharacterSet; });
    ordered.push_back({kEnvelopeRecord, kCharacterSet, std::string(kUtf8Escape)});
  }
  std::ranges::stable_sort(ordered, {}, &Dataset::record);

  ByteWriter writer(ByteOrder::kBig);
  if (hasMarker_) writer.bytes(metadata::kIptcMarker);
  for (const Dataset& dataset : ordered) {
    writer.u8(kTag).u8(dataset.record).u8(dataset.number);
    if (dataset.data.size() < kExtendedLength) {
      writer.u16(static_cast<uint16_t>(dataset.data.size()));
    } else {
      writer.u16(kExtendedLength + sizeof(uint32_t)).u32(static_cast<uint32_t>(dataset.data.size()));
    }
    writer.text(dataset.data);
  }
  return writer.take();
}
