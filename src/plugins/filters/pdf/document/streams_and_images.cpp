#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "plugins/filters/pdf/document/pdf_doc.h"

using pdf_streams::ColorModel;
using pdf_streams::tPDFFilterParams;

namespace {

constexpr std::string_view kStreamEnd = "endstream";

/// A value that may be given alone or as a list.
PdfArray listOf(const PdfValue& value) {
  if (value.array()) return *value.array();
  return value.isNull() ? PdfArray() : PdfArray{value};
}

ColorModel modelNamed(const PdfValue& name) {
  constexpr std::pair<std::string_view, ColorModel> kModels[] = {
      {"DeviceGray", ColorModel::kGray}, {"DeviceRGB", ColorModel::kRGB}, {"DeviceCMYK", ColorModel::kCMYK},
      {"CalGray", ColorModel::kGray},    {"CalRGB", ColorModel::kRGB},    {"Lab", ColorModel::kLab}};
  const auto* found = std::ranges::find_if(kModels, [&](const auto& each) { return name.isName(each.first); });
  return found == std::end(kModels) ? ColorModel::kNone : found->second;
}

}  // namespace

std::vector<tPDFFilterParams> CPDFDoc::ReadDecodeParms(const PdfDictionary& dictionary, size_t filters) {
  const PdfValue given = resolve(dictionary.contains("DecodeParms") ? dictionary["DecodeParms"] : dictionary["DP"]);
  const PdfArray list = listOf(given);
  std::vector<tPDFFilterParams> all(filters);
  for (size_t i = 0; i < std::min(filters, list.size()); ++i) {
    const PdfDictionary entry = resolveDictionary(list[i]);
    tPDFFilterParams& parameters = all[i];
    const auto count = [&](const char* key, uint32_t fallback) {
      return resolve(entry[key]).count().value_or(fallback);
    };
    const auto flag = [&](const char* key) { return resolve(entry[key]).boolean().value_or(false); };
    parameters.predictor = static_cast<int32_t>(count("Predictor", 1));
    parameters.colors = count("Colors", parameters.colors);
    parameters.bitsPerComponent = count("BitsPerComponent", parameters.bitsPerComponent);
    parameters.columns = count("Columns", parameters.columns);
    parameters.earlyChange = count("EarlyChange", 1) != 0;
    parameters.fax = {.k = static_cast<int32_t>(resolve(entry["K"]).integer().value_or(0)),
                      .columns = count("Columns", parameters.fax.columns),
                      .rows = count("Rows", 0),
                      .encodedByteAlign = flag("EncodedByteAlign"),
                      .blackIs1 = flag("BlackIs1")};
    if (entry["Name"].name()) parameters.cryptFilter = *entry["Name"].name();
  }
  return all;
}

std::optional<CPDFDoc::Bytes> CPDFDoc::readStoredBytes(const PdfObject& object) {
  constexpr uint64_t kSlack = 16;  // Blanks and the end mark.
  if (object.data > size_) return std::nullopt;
  const uint64_t most = std::min<uint64_t>(size_ - object.data, pdf_streams::kLargestStream);
  const auto given = resolve(object.dictionary()["Length"]).integer();
  const uint64_t length = given && *given >= 0 ? static_cast<uint64_t>(*given) : UINT64_MAX;
  if (length <= most) {
    auto data = streams::readRange(stream_, object.data, std::min(length + kSlack, size_ - object.data));
    if (!data) return std::nullopt;
    const bool isSound = !std::ranges::search(ByteSpan(*data).subspan(length), kStreamEnd).empty();
    data->resize(length);
    if (isSound) return data;
  }
  return streams::readRange(stream_, object.data, findStreamEnd(object.data).value_or(std::min(length, most)));
}

std::optional<uint64_t> CPDFDoc::findStreamEnd(uint64_t start) {
  constexpr size_t kBlock = 32000;
  const uint64_t last = start + std::min<uint64_t>(size_ - start, pdf_streams::kLargestStream);
  for (uint64_t offset = start; offset < last && spendWork(kBlock / 4); offset += kBlock) {
    const ByteSpan bytes = bytesAt(offset, kBlock + kStreamEnd.size());
    const auto mark = std::ranges::search(bytes, kStreamEnd);
    if (mark.empty()) continue;
    uint64_t end = offset + static_cast<uint64_t>(mark.begin() - bytes.begin());
    // A line end belongs to the mark.
    for (const std::string_view part : {"\n", "\r"}) {
      if (end > start && std::ranges::equal(bytesAt(end - 1, 1), part)) --end;
    }
    return end - start;
  }
  return std::nullopt;
}

std::optional<CPDFDoc::Bytes> CPDFDoc::ReadStream(const PdfObject& object, uint64_t mostBytes) {
  if (object.data == 0 || !openStreams_.insert(object.id.number).second) return std::nullopt;
  const ScopeGuard finish([&] { openStreams_.erase(object.id.number); });
  const PdfDictionary& dictionary = object.dictionary();
  auto data = readStoredBytes(object);
  if (!data || !spendWork(data->size())) return std::nullopt;

  const PdfArray filters = listOf(resolve(dictionary["Filter"]));
  const auto parameters = ReadDecodeParms(dictionary, filters.size());
  const bool isPlain =
      !filters.empty() && filters[0].isName("Crypt") && parameters[0].cryptFilter == CEncryptInfo::kIdentity;
  if (const CCryptFilter* crypt = isPlain ? nullptr : filterFor(dictionary)) {
    data = crypt->Decrypt(*data, object.id);
    if (!data) return std::nullopt;
  }

  CPDFImage image;
  if (dictionary.contains("Width")) ReadColorSpace(dictionary["ColorSpace"], image);
  const pdf_streams::ImageShape shape{dictionary["Width"].count().value_or(0), dictionary["Height"].count().value_or(0),
                                      image.lookup.empty() ? image.model : ColorModel::kGray};
  for (size_t i = 0; i < filters.size(); ++i) {
    const PdfValue filter = resolve(filters[i]);
    if (!filter.name()) return std::nullopt;
    const uint64_t limit = i + 1 == filters.size() ? mostBytes : pdf_streams::kLargestStream;
    data = pdf_streams::ApplyFilter(*filter.name(), *std::move(data), shape, parameters[i], work_, limit);
    if (!data) return std::nullopt;
  }
  return data;
}

std::optional<CPDFDoc::Bytes> CPDFDoc::ReadIndirectStream(const PdfValue& reference) {
  const auto object = GoToObject(reference.reference());
  return object ? ReadStream(*object) : std::nullopt;
}

ColorModel CPDFDoc::ReadColorSpaceFamily(const PdfValue& value, int32_t depth) {
  constexpr int32_t kDeepest = 5;
  const PdfValue space = resolve(value);
  if (space.name()) return modelNamed(space);
  if (!space.array() || space.array()->empty() || depth > kDeepest) return ColorModel::kNone;
  const PdfArray& parts = *space.array();
  if (!parts[0].isName("ICCBased") || parts.size() < 2) return modelNamed(parts[0]);

  const PdfDictionary profile = resolveDictionary(parts[1]);
  if (profile.contains("Alternate")) return ReadColorSpaceFamily(profile["Alternate"], depth + 1);
  switch (profile["N"].count().value_or(0)) {
    case 1:
      return ColorModel::kGray;
    case 3:
      return ColorModel::kRGB;
    case 4:
      return ColorModel::kCMYK;
    default:
      return ColorModel::kNone;
  }
}

bool CPDFDoc::ReadColorSpace(const PdfValue& value, CPDFImage& image) {
  constexpr size_t kIndexedParts = 4;
  const PdfValue space = resolve(value);
  const PdfArray* parts = space.array();
  if (!parts || parts->empty() || !(*parts)[0].isName("Indexed")) {
    image.model = ReadColorSpaceFamily(space);
    return image.model != ColorModel::kNone;
  }
  if (parts->size() < kIndexedParts) return false;
  image.model = ReadColorSpaceFamily((*parts)[1]);
  const auto high = (*parts)[2].count();
  auto lookup = ReadIndirectStream((*parts)[3]);
  if (!high || !lookup || image.model == ColorModel::kNone) return false;
  image.highValue = *high;
  image.lookup = *std::move(lookup);
  return true;
}

std::optional<CPDFImage> CPDFDoc::ReadImageDictionary(const PdfValue& reference) {
  const auto object = GoToObject(reference.reference());
  if (!object) return std::nullopt;
  const PdfDictionary& dictionary = object->dictionary();
  const auto width = resolve(dictionary["Width"]).count();
  const auto height = resolve(dictionary["Height"]).count();
  const auto bits = resolve(dictionary["BitsPerComponent"]).count();
  if (!width || !height || !bits) return std::nullopt;

  CPDFImage image{.width = *width, .height = *height, .bitsPerComponent = *bits};
  const bool isMask = resolve(dictionary["ImageMask"]).boolean().value_or(false);
  if (isMask && !dictionary.contains("ColorSpace")) {
    image.model = ColorModel::kGray;
  } else if (!ReadColorSpace(dictionary["ColorSpace"], image)) {
    return std::nullopt;
  }
  for (const PdfValue& limit : listOf(resolve(dictionary["Decode"])))
    image.decode.push_back(limit.number().value_or(0));
  auto data = ReadStream(*object);
  if (!data) return std::nullopt;
  image.data = *std::move(data);
  return image;
}
