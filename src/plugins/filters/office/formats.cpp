/*
 * Decides which single format a compound file belongs to. formatOf checks the signature and reads
 * the class of the root storage, and formatOfClass turns that into a range of formats, within
 * which the extension or the Macintosh type picks one. A format is a number that serves as index
 * into kFormats, as bound in kClasses and as case in familyOf, so all of these must change
 * together.
 */
#include "plugins/filters/office/formats.h"

#include <algorithm>

#include "base/error/error.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "plugins/sdk/compound/struct_header.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace office {
namespace {

/// Documents name their class by one of these. Formats of the same class stand in one range.
struct tDocumentClassRec {
  // Both ends of the range belong to it. mainFormat is the answer when neither the name nor the
  // streams point elsewhere.
  int32_t firstFormat;
  int32_t lastFormat;
  int32_t mainFormat;
  // Places left over hold zeros, which equal GUID_NULL. formatOfClass deals with that id before it
  // searches here, or it would match the first entry with a free place.
  std::array<CLSID, 4> classes;
};
constexpr tDocumentClassRec kClasses[] = {
    {0, 1, 1, {"0006F046-0000-0000-C000-000000000046"_guid, "00020D0B-0000-0000-C000-000000000046"_guid}},
    {2, 2, 2, {"00021201-0000-0000-00C0-000000000046"_guid}},
    {3, 5, 3, {"59850400-6664-101B-B21C-00AA004BA90B"_guid}},
    {6, 7, 7, {"00000409-78E1-11D2-B60F-006097C998E7"_guid, "73A4C9C1-D68D-11D0-98BF-00A0C90DC8D9"_guid}},
    {8,
     13,
     13,
     {"64818D10-4F9B-11CF-86EA-00AA00B929E8"_guid, "EA7BAE70-FB3B-11CD-A903-00AA00510EA3"_guid,
      "00044851-0000-0000-C000-000000000046"_guid, "817246F0-720A-11CF-8718-00AA0060263B"_guid}},
    {14, 16, 16, {"00020820-0000-0000-C000-000000000046"_guid, "00020810-0000-0000-C000-000000000046"_guid}},
    {17, 19, 19, {"00020906-0000-0000-C000-000000000046"_guid, "00020900-0000-0000-C000-000000000046"_guid}},
    {21, 21, 21, {"56616700-C154-11CE-8553-00AA00A1F95B"_guid}},
    {22, 22, 22, {"18B8D020-B4FD-11D0-A97E-00A0C905410D"_guid}},
};

// An empty entry in the table matches nothing; otherwise every file without an extension would be
// taken for kOther.
bool matches(std::string_view expected, const CXString& text) {
  return !expected.empty() && text.equals(CXString(expected), kCompareIgnoreCase);
}

/// Of the formats in the range, the one with the file's extension, else the one with its Macintosh type.
std::optional<int32_t> formatByName(IAssetAccess* asset, int32_t first, int32_t last) {
  const CXString extension = filter::extensionOf(asset);
  for (int32_t format = first; format <= last; ++format) {
    if (matches(kFormats[format].extension, extension)) return format;
  }
  // The type is tried after the extension has failed for the whole range, so an extension wins
  // over the type of an earlier format.
  const CXString type = filter::macTypeOf(asset);
  for (int32_t format = first; format <= last; ++format) {
    if (matches(kFormats[format].macType, type)) return format;
  }
  return std::nullopt;
}

/// True also for a family whose documents have no such stream.
bool hasMainStream(IAssetAccess* asset, Family family) {
  std::vector<CXString> names;
  if (family == Family::kWord) names = {u"WordDocument"};
  if (family == Family::kExcel) names = {u"Workbook", u"Book"};
  if (family == Family::kPowerPoint) names = {u"PowerPoint Document"};
  const auto storage = names.empty() ? std::nullopt : CStructStorage::Open(asset);
  return !storage || std::ranges::any_of(names, [&](const CXString& name) { return storage->OpenStream(name); });
}

std::optional<int32_t> formatOfClass(IAssetAccess* asset, const CLSID& id) {
  // A file without a class is judged by its name alone, and no format takes it when that fails
  // too.
  if (id == GUID_NULL) return formatByName(asset, 0, kFormatCount - 1);
  const auto* known = std::ranges::find_if(kClasses, [&](const tDocumentClassRec& each) {
    return std::ranges::find(each.classes, id) != each.classes.end();
  });
  if (known == std::end(kClasses)) return kOther;
  auto format = formatByName(asset, known->firstFormat, known->lastFormat);
  // Some programs give all their documents the class of one kind.
  if (!format && !hasMainStream(asset, familyOf(known->mainFormat))) format = formatByName(asset, 0, kFormatCount - 1);
  return format.value_or(known->mainFormat);
}

}  // namespace

// The place of an entry is its Format number, so entries can't be moved or inserted. Two entries
// have the extension "ppt", and a search by name finds the first, kPowerPointSlide; formatOf
// settles which of the two it is.
constinit const std::array<tFormatInfoRec, kFormatCount> kFormats = {{
    {"oft", 216},
    {"msg", 217},
    {"pub", 211, "ALB3", "ALD3"},
    {"obd", 213},
    {"obz", 212},
    {"obt", 210},
    {"adp", 218},
    {"mdz", 208},
    {"ppa", 214, "PPPA", "PPT3"},
    {"pwz", 207, "", "PPT3"},
    {"pot", 206, "PPOT", "PPT3"},
    {"pps", 215, "PPSS", "PPT3"},
    {"ppt", 10015, "SLD3", "PPT3"},
    {"ppt", 205, "SLD8", "PPT3"},
    {"xla", 204, "XLA8", "XCEL"},
    {"xlt", 203, "sLS8", "XCEL"},
    {"xls", 202, "XLS8", "XCEL"},
    {"wiz", 209},
    {"dot", 201, "W8TN", "MSWD"},
    {"doc", 200, "W8BN", "MSWD"},
    {"", 219},
    {"fpx", 220, "FPix"},
    {"mix", 221},
}};

// Add-ins and the wizard fall to the default, so no text is read from them.
Family familyOf(int32_t format) {
  switch (format) {
    case kPowerPointTemplate:
    case kPowerPointShow:
    case kPowerPointSlide:
    case kPowerPoint:
      return Family::kPowerPoint;
    case kExcelTemplate:
    case kExcel:
      return Family::kExcel;
    case kWordTemplate:
    case kWord:
      return Family::kWord;
    case kFlashPix:
    case kMixImage:
      return Family::kFlashPix;
    default:
      return Family::kNone;
  }
}

std::optional<int32_t> builtInIconOf(int32_t format) {
  constexpr int32_t kFirstIcon = 2014;  // That of Word, and on from there to the first format.
  if (format < 0 || format > kWord) return std::nullopt;
  // Slides of a deck look like presentations.
  return format <= kPowerPointSlide ? kFirstIcon + 18 - format : kFirstIcon + kWord - format;
}

std::optional<int32_t> formatOf(IAssetAccess* asset) {
  const ErrorSilencer silence;
  // The signature is compared first, so that other files are turned away before the storage
  // functions see them.
  if (!filter::startsWith(asset, kStructSignature) || !StructStgIsStorage(asset)) return std::nullopt;
  const auto id = StructStgGetRootCLSID(asset);
  const auto format = id ? formatOfClass(asset, *id) : std::nullopt;
  if (format != kPowerPointSlide && format != kPowerPoint) return format;
  // The name can't tell a slide from a presentation, so where the asset comes from decides,
  // whichever of the two was found.
  return filter::sourceAs<IPowerPointAssetAccess>(asset) ? kPowerPointSlide : kPowerPoint;
}

std::optional<int32_t> slideIn(IAssetAccess* asset) {
  const auto slide = filter::sourceAs<IPowerPointAssetAccess>(asset);
  CSlide found;
  // An id of zero or less counts as no slide.
  return slide && SUCCEEDED(slide->GetSlide(&found)) && found.id > 0 ? std::optional(found.id) : std::nullopt;
}

}  // namespace office
