/*
 * Reads the standard property sets of a compound document into plain structures, and turns the
 * stored preview into a pixmap. Open() yields a reader only when the asset opens as a storage, and
 * the reader keeps that storage. Each method then opens the set it needs, so they can be called in
 * any order. Texts are decoded with the code page of their own set. The free functions at the end
 * fit a metafile's size and convert times without needing a reader.
 */
#include "plugins/filters/office/comp_doc_reader.h"

#include <cmath>

#include "base/values/value_objects.h"
#include "plugins/sdk/canvas/canvas_pixmap.h"
#include "plugins/sdk/metafile/metafile.h"
#include "plugins/sdk/pixmaps/bmp_pixmap.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

constexpr uint32_t kThumbnailProperty = 17;

/// The names of the document's parts below their headings.
CXString BuildPartTitles(const CPropVariant& headings, const CPropVariant& parts, uint32_t codePage) {
  // Headings come as pairs of a text and a count, and the names of all parts follow in one flat
  // list. With "Sheets", 2, "Charts", 1 and the names A, B, C, the first heading takes A and B and
  // the second takes C.
  const auto* pairs = std::get_if<std::vector<CPropVariant>>(&headings.value);
  const auto* names = std::get_if<std::vector<CPropVariant::Text>>(&parts.value);
  if (!pairs || !names) return {};
  // Bounds the text that a damaged or huge document can produce. The length is tested before each
  // addition, so the last one may go past it.
  constexpr size_t kMostCharacters = 1 << 20;
  CXString titles;
  size_t next = 0;
  for (size_t i = 0; i + 1 < pairs->size() && next < names->size() && titles.length() < kMostCharacters; i += 2) {
    titles += (*pairs)[i].GetLPSTR(codePage).value_or(u"") + u'\r';
    // A missing or negative count lists the heading without parts.
    const int32_t count = (*pairs)[i + 1].GetLong().value_or(0);
    for (int32_t part = 0; part < count && next < names->size() && titles.length() < kMostCharacters; ++part) {
      titles += u"    " + (*names)[next++].decoded(codePage) + u'\r';
    }
    // An empty line parts two groups, and is left out once the names are used up.
    if (next < names->size()) titles += u'\r';
  }
  return titles;
}

CInterfacePtr<IPixmap> pixmapOfDIB(ByteSpan bytes) {
  const auto stream = newMemoryStream(bytes);
  tDIBInfo info;
  CInterfacePtr<IPixmap> pixmap;
  // The order matters: reading the header fills the info that the pixmap is made from.
  if (!stream || !ReadDIBHeader(stream, &info) || FAILED(CBMPPixmap::CreatePixmap(stream, info, pixmap.out()))) {
    return nullptr;
  }
  return pixmap;
}

CInterfacePtr<IPixmap> pixmapOfMetafile(const MetafilePict& picture, int32_t width, int32_t height) {
  constexpr int32_t kDepth = 24;
  const auto size = FitMetafileSize(picture, width, height);
  tCanvas canvas;
  CInterfacePtr<IPixmap> pixmap;
  // Each step needs the one before: the size for the canvas, the open canvas for playing, and the
  // finished drawing before the canvas is moved into the pixmap.
  if (!size || CanvasOpen(canvas, kDepth, size->width, size->height) != CanvasResult::kOk ||
      !PlayMetafile(picture.bits, canvas, canvas.bounds()) ||
      FAILED(CCanvasPixmap::CreatePixmap(std::move(canvas), pixmap.out()))) {
    return nullptr;
  }
  return pixmap;
}

}  // namespace

std::optional<CCompDocReader> CCompDocReader::Open(IAssetAccess* asset) {
  auto storage = CStructStorage::Open(asset);
  return storage ? std::optional(CCompDocReader(*std::move(storage))) : std::nullopt;
}

std::optional<tSummaryInfo> CCompDocReader::ReadSummaryInformation() const {
  const auto set = storage_.OpenPropertySet(property_set::kSummary);
  if (!set) return std::nullopt;
  // A property that is missing or no text becomes an empty string; the numbers and times below
  // stay without a value instead.
  const auto text = [&](uint32_t id) { return set->Read(id).GetLPSTR(set->codePage()).value_or(u""); };
  tSummaryInfo info;
  info.title = text(2);
  info.subject = text(3);
  info.author = text(4);
  info.keywords = text(5);
  info.comments = text(6);
  info.templateName = text(7);
  info.lastSavedBy = text(8);
  info.revision = text(9);
  // Stored like a point in time, but it is the total time spent on editing, so it must not be
  // converted to a date.
  info.editingTime = set->Read(10).GetFILETIME();
  info.lastPrinted = set->Read(11).GetFILETIME();
  info.created = set->Read(12).GetFILETIME();
  info.lastSaved = set->Read(13).GetFILETIME();
  info.pageCount = set->Read(14).GetLong();
  info.wordCount = set->Read(15).GetLong();
  info.characterCount = set->Read(16).GetLong();
  // Number 17, passed over here, is the preview, which MakeThumbnail() reads.
  info.application = text(18);
  info.security = set->Read(19).GetLong();
  return info;
}

std::optional<tDocSummaryInfo> CCompDocReader::ReadDocumentSummaryInformation() const {
  const auto set = storage_.OpenPropertySet(property_set::kDocumentSummary);
  if (!set) return std::nullopt;
  const auto text = [&](uint32_t id) { return set->Read(id).GetLPSTR(set->codePage()).value_or(u""); };
  tDocSummaryInfo info;
  info.category = text(2);
  info.presentationFormat = text(3);
  info.lineCount = set->Read(5).GetLong();
  info.paragraphCount = set->Read(6).GetLong();
  info.slideCount = set->Read(7).GetLong();
  info.noteCount = set->Read(8).GetLong();
  info.hiddenSlideCount = set->Read(9).GetLong();
  info.clipCount = set->Read(10).GetLong();
  // Property 12 holds the headings with their counts, 13 the names of the parts.
  info.partTitles = BuildPartTitles(set->Read(12), set->Read(13), set->codePage());
  info.manager = text(14);
  info.company = text(15);
  // Unlike the numbers above, a missing flag cannot be told from one that is false.
  info.linksOutOfDate = set->Read(16).GetBool().value_or(false);
  return info;
}

std::vector<CUserProperty> CCompDocReader::ReadUserProperties() const {
  // Entries that Office keeps among the user's own; they are not shown as such.
  constexpr std::u16string_view kOffice[] = {u"_PID_HLINKS", u"_PID_GUID", u"_PID_LINKBASE"};
  constexpr size_t kMostCharacters = 1 << 20;
  const auto set = storage_.OpenPropertySet(property_set::kUserDefined);
  if (!set) return {};
  std::vector<CUserProperty> properties;
  size_t length = 0;
  for (const CStatPropStg& each : set->Enum()) {
    if (each.name.isEmpty() || std::ranges::find(kOffice, each.name.view()) != std::end(kOffice)) continue;
    // Tested before a property is read, so the one that crosses the limit is still returned whole.
    if (length > kMostCharacters) break;
    const CPropVariant stored = set->Read(each.id);
    CUserProperty property{each.name, {}};
    // The first type that fits wins. A value of another type leaves the property in the list with
    // its name and no value.
    if (const auto text = stored.GetLPSTR(set->codePage())) {
      property.value = *text;
    } else if (const auto blob = stored.GetBlob()) {
      property.value = ConvertPropertyString(set->codePage(), *blob);
    } else if (const auto time = stored.GetFILETIME()) {
      property.value = *time;
    } else if (const auto truth = stored.GetBool()) {
      property.value = *truth;
    } else if (const auto number = stored.GetLong()) {
      property.value = *number;
    }
    const auto* text = std::get_if<CXString>(&property.value);
    // Counts names and texts only. This must come before the move below, because the pointer leads
    // into the property.
    length += property.name.length() + (text ? text->length() : 0);
    properties.push_back(std::move(property));
  }
  return properties;
}

CInterfacePtr<IPixmap> CCompDocReader::MakeThumbnail(int32_t width, int32_t height) const {
  const auto set = storage_.OpenPropertySet(property_set::kSummary);
  if (!set) return nullptr;
  const CPropVariant thumbnail = set->Read(kThumbnailProperty);
  // The kind of picture decides alone: a bitmap that cannot be read gives no thumbnail, and the
  // other kinds are not tried.
  if (const auto bitmap = thumbnail.GetDIB()) return pixmapOfDIB(*bitmap);
  if (const auto drawing = thumbnail.GetMetafilePict()) return pixmapOfMetafile(*drawing, width, height);
  CInterfacePtr<IPixmap> pixmap;
  if (const auto picture = thumbnail.GetPICT()) {
    const media::Size box{static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
    // The result code is not looked at; whether there is a picture shows in the pixmap returned.
    CGWorldPixmap::CreateFromPicture(*picture, pixmap.out(), box);
  }
  return pixmap;
}

// The longer side of the picture takes the box's full length and the other follows by the ratio,
// rounded. In a box of 100 by 100, a picture of 400 by 200 becomes 100 by 50, and one of 200 by
// 400 becomes 50 by 100.
std::optional<gui::Size> FitMetafileSize(const MetafilePict& picture, int32_t width, int32_t height) {
  if (width <= 0 || height <= 0 || picture.width == 0 || picture.height == 0) return std::nullopt;
  const double ratio = static_cast<double>(picture.height) / picture.width;
  if (picture.width > picture.height) return gui::Size{width, static_cast<int32_t>(ratio * width + 0.5)};
  return gui::Size{static_cast<int32_t>(height / ratio + 0.5), height};
}

std::optional<uint32_t> FileTimeToUnixSeconds(FileTime time) {
  constexpr uint64_t kUnitsPerSecond = 10'000'000;
  constexpr uint64_t kFrom1601To1970 = 11'644'473'600;
  // File times count units of 100 ns from 1601. For times before 1970 the unsigned subtraction
  // wraps around to a huge number, so the one comparison below refuses both ends.
  // 116444736100000000 units give 10.
  const uint64_t seconds = time.units / kUnitsPerSecond - kFrom1601To1970;
  return seconds <= UINT32_MAX ? std::optional(static_cast<uint32_t>(seconds)) : std::nullopt;
}
