/*
 * Recognises EPS files and answers what one of them holds: its header, its colour plates and its
 * profile. RecognizeEPS() needs just a stream. The answers about plates and profile rest on
 * `info`, which open() fills, so open() has to succeed first. Plates come from places inside the
 * file or, failing that, from other files through the converter.
 */
#include "plugins/filters/eps/eps_document.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/metadata/photoshop_resources.h"

std::optional<EPSFormat> RecognizeEPS(IDataStream* stream) {
  constexpr std::string_view kStart = "%!PS-Adobe";
  constexpr size_t kTested = 512;
  constexpr size_t kLastPlace = 479;
  const ErrorSilencer silence;
  const auto start = filter::readHead(stream, DOSEPSHeader::kSize);
  if (!start || start->size() < kStart.size()) return std::nullopt;
  const auto header = DOSEPSHeader::read(*start);
  if (!header && !std::ranges::equal(ByteSpan(*start).first(kStart.size()), kStart)) return std::nullopt;

  const uint64_t offset = header ? header->postScript.offset : 0;
  const uint64_t size = streams::size(stream).value_or(0);
  // An offset beyond the end gives a length of 0: for a size of 1000 and an offset of 2000 this is
  // 1000 - 1000, where a plain difference would wrap.
  const auto bytes = streams::readRange(stream, offset, std::min<uint64_t>(size - std::min(size, offset), kTested));
  if (!bytes) return EPSFormat::kEPS;
  const std::string_view text(reinterpret_cast<const char*>(bytes->data()), bytes->size());
  for (const char* creator : {"%%Creator: Adobe Illustrator", "%%Creator: CHL_AI7Export"}) {
    // A missing creator gives npos, which is greater than kLastPlace, so one comparison covers
    // both absence and distance.
    if (text.find(creator, kStart.size()) <= kLastPlace) return EPSFormat::kIllustrator;
  }
  return EPSFormat::kEPS;
}

bool EPSDocument::open(EPSExtent extent) {
  const ErrorSilencer silence;
  if (!ParseEPSHeader(reader, &info, extent)) return false;
  if (hasPlates()) readPlateResolution();
  return true;
}

// A plate leads to another asset as its main file. Without a converter or an answer, the file
// counts as a picture of its own.
bool EPSDocument::isPlate() const {
  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> main;
  if (!converter_ || FAILED(converter_->Convert(asset_, 0, u"GetMain", main.out())) || !main) return false;
  bool same = false;
  return SUCCEEDED(main->IsSameAsset(asset_, &same)) && !same;
}

bool EPSDocument::namesPlaces() const {
  return std::ranges::any_of(info.plates, [](const auto& plate) { return plate.length > 0; });
}

CInterfacePtr<IDataStream> EPSDocument::convert(const char16_t* conversion) const {
  CInterfacePtr<IAssetAccess> plate;
  const bool isThere = converter_ && SUCCEEDED(converter_->Convert(asset_, 0, conversion, plate.out())) && plate;
  return isThere ? filter::openData(plate) : nullptr;
}

std::array<CInterfacePtr<IDataStream>, 4> EPSDocument::plates() {
  const ErrorSilencer silence;
  // One bad place sends all plates to the converter, so the two sources are not mixed. The sum is
  // taken in 64 bits, so that it cannot wrap back into the file.
  const bool areInside = std::ranges::all_of(info.plates, [&](const auto& plate) {
    return plate.offset > 0 && plate.length > 0 && uint64_t{plate.offset} + plate.length <= reader.fileSize();
  });
  std::array<CInterfacePtr<IDataStream>, 4> found;
  if (areInside) {
    std::ranges::transform(info.plates, found.begin(), [&](const auto& plate) {
      return newSubStream(reader.stream(), plate.offset, plate.length);
    });
  } else {
    constexpr const char16_t* kConversions[] = {u"GetCyan", u"GetMagenta", u"GetYellow", u"GetBlack"};
    std::ranges::transform(kConversions, found.begin(), [&](const char16_t* name) { return convert(name); });
  }
  return found;
}

void EPSDocument::readPlateResolution() {
  constexpr int kMostOtherLines = 20;
  const auto all = plates();
  const auto first = std::ranges::find_if(all, [](const auto& plate) { return plate != nullptr; });
  if (first == all.end()) return;
  CPSData plate(*first);
  std::string text;
  if (!plate.PSRewind()) return;
  // Comment lines are not counted, so a long header does not use up the limit.
  for (int otherLines = 0; otherLines <= kMostOtherLines && plate.PSGetLine(&text);) {
    std::string_view line = text;
    if (!line.starts_with('%')) ++otherLines;
    if (!PSMatchPrefix(line, "%ImageData:")) continue;
    const double columns = PSGetReal(line);
    const double rows = PSGetReal(line);
    // 600 columns on a width of 300 give 2. A width of 0 leaves the resolution as it was.
    if (info.width > 0) info.horizontalResolution = columns / info.width;
    if (info.height > 0) info.verticalResolution = rows / info.height;
    info.colorFlag = EPSColorFlag::kColor;
    return;
  }
}

// A profile found in the header goes before the one in the Photoshop resources.
std::vector<uint8_t> EPSDocument::profile() const {
  return info.profile.empty()
             ? metadata::findPhotoshopResource(info.photoshopResources, metadata::photoshop_resource::kIccProfile)
             : info.profile;
}
