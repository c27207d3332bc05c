/*
 * Fills a catalog record from a compound file and renders its stored picture. Each entry point
 * that reads a document first asks office::formatOf, so that a file is taken under one format and
 * refused under the others. GetAssetInformation then has readDocument store the summaries, the
 * text of the document's family and the picture, and offers an icon at the end. After the format
 * check, failures leave fields empty and do not fail the call.
 */
#include "plugins/filters/office/ole_doc_reader.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "plugins/filters/office/field_ids.h"
#include "plugins/filters/office/formats.h"
#include "plugins/filters/office/record_fields.h"
#include "plugins/filters/office/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/module/setup_dialog.h"

using namespace record_field_uid;
using office::Family;

COleDocReader::COleDocReader() : ComDerived(office::kFields, office::kFormats) {}

HRESULT COleDocReader::IsPreferredFormat(int32_t format, bool* preferred) {
  *preferred = format == office::kFlashPix;
  return S_OK;
}

HRESULT COleDocReader::HasFormatSetup(int32_t format) {
  const Family family = office::familyOf(format);
  // Options concern the text, so formats from which none is read have no setup. FormatSetup must
  // have a case for each family that passes here.
  const bool hasText = family != Family::kNone && family != Family::kFlashPix;
  return hasText && ProductHasUI() ? S_OK : S_FALSE;
}

HRESULT COleDocReader::FormatSetup(int32_t format, bool* optionsChanged) {
  *optionsChanged = false;
  switch (office::familyOf(format)) {
    case Family::kWord:
      return editOptions<CWordSetupDlg>(kWordTextOptions, options(), optionsChanged);
    case Family::kExcel:
      return editOptions<CExcelSetupDlg>(kExcelTextOptions, options(), optionsChanged);
    case Family::kPowerPoint:
      return editOptions<CPowerPointSetupDlg>(kPowerPointTextOptions, options(), optionsChanged);
    default:
      return E_NOTIMPL;
  }
}

HRESULT COleDocReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (office::formatOf(asset) != format) return E_FAIL;
  // From here on the file is a document, and what cannot be read of it is only missing.
  const ErrorSilencer silence;
  SetFileFormatField(record, format);
  readDocument(asset, format, record);
  if (filter::wants(record, kThumbnail)) {
    if (const auto icon = iconFor(asset, format)) record->setPixmap(kThumbnail, icon);
  }
  return S_OK;
}

void COleDocReader::readDocument(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto reader = CCompDocReader::Open(asset);
  if (!reader) return;
  // A slide may be read out of its whole presentation, whose counts and picture are not its own.
  const bool isPart = format == office::kPowerPointSlide;
  auto info = reader->ReadSummaryInformation();
  if (info) {
    // Cleared before the summary is stored, so that the counts of the presentation never reach the
    // record of a slide.
    if (isPart) info->pageCount = info->wordCount = info->characterCount = std::nullopt;
    office::StoreSummaryFields(*info, record);
  }
  const auto counts = isPart ? std::nullopt : reader->ReadDocumentSummaryInformation();
  if (counts) office::StoreDocSummaryFields(*counts, record);
  if (filter::wants(record, office_field_uid::kUserProperties)) {
    office::StoreUserPropertiesText(reader->ReadUserProperties(), record);
  }

  const auto assetStores = stores();
  // Called inside the chosen case, so the options of one family are loaded and no others.
  const auto job = [&](const auto& table) {
    return office::TextJob{reader->storage(), asset, record, assetStores, table.load(options())};
  };
  // Without a summary the file does not count as readable, even if its text can be read.
  bool isReadable = info.has_value();
  switch (office::familyOf(format)) {
    case Family::kWord:
      // The &= evaluates its right side even when isReadable is already false, so the text is
      // stored in any case. With && it would be lost along with the summary.
      isReadable &= office::StoreWordText(job(kWordTextOptions));
      break;
    case Family::kExcel:
      isReadable &= office::StoreExcelText(job(kExcelTextOptions));
      break;
    case Family::kPowerPoint:
      isReadable &= office::StorePowerPointText(job(kPowerPointTextOptions));
      break;
    case Family::kFlashPix:
      // The result has no part in isReadable; for these images the summary alone decides.
      office::StoreFlashPixFields(reader->storage(), record);
      break;
    case Family::kNone:
      break;
  }
  if (isReadable) filter::noteReadableFile(record);
  if (!isPart && filter::wants(record, kThumbnail)) {
    const auto side = static_cast<int32_t>(filter::thumbnailSize(options()));
    if (const auto picture = reader->MakeThumbnail(side, side)) record->setPixmap(kThumbnail, picture);
  }
}

// The icon of the file's type goes first and the built-in one is the fallback. Formats beyond
// kWord have none, so the result may be null.
CInterfacePtr<IPixmap> COleDocReader::iconFor(IAssetAccess* asset, int32_t format) {
  CInterfacePtr<IPixmap> icon;
  if (SUCCEEDED(GetTypeIconPixmap(asset, {}, icon.out()))) return icon;
  const auto builtIn = office::builtInIconOf(format);
  return builtIn ? filter::builtInPixmap(*builtIn) : nullptr;
}

HRESULT COleDocReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width,
                                      int32_t height, void** object) {
  constexpr int32_t kDefaultSide = 500;
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  // A slide is refused because its data may be the whole presentation, whose picture is not that
  // of the slide.
  if (office::formatOf(asset) != format || format == office::kPowerPointSlide) return E_FAIL;
  const ErrorSilencer silence;
  const auto reader = CCompDocReader::Open(asset);
  if (!reader) return E_FAIL;
  // One side that is not positive replaces both: 300 by 0 becomes 500 by 500.
  if (width <= 0 || height <= 0) width = height = kDefaultSide;
  return filter::handOutObject(reader->MakeThumbnail(width, height), object);
}

// Goes straight to thumbsDb_ without a check of the format, so the asset need not be one that
// formatOf accepts.
HRESULT COleDocReader::GetStoredThumbnail(IAssetAccess* asset, IPixmap** thumbnail) {
  return thumbsDb_.GetThumbnail(asset).handOut(thumbnail);
}
