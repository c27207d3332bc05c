/*
 * Recognises office documents by their extension and by the kind that their manifest states, and
 * copies what the reader finds in them into a catalog record. A format is a number that indexes
 * both kFormats and kTraits, and it has to pass mayBeOfFormat and then CheckDocumentKind before
 * the document is read. GetAssetInformation describes in an OdfReading what the record wants,
 * hands it to odfReadDocument and stores the result field by field. GetAssetObject goes through
 * the same two tests but gives out the thumbnail alone. The options that FormatSetup edits limit
 * how much text is copied.
 */
#include "plugins/stores/opendocument/opendocument_filter.h"

#include "base/error/error.h"
#include "base/pixels/png_pixmap.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/references/referenced_assets.h"
#include "plugins/stores/opendocument/document/manifest.h"
#include "plugins/stores/opendocument/document/package_store.h"
#include "plugins/stores/opendocument/document/reader.h"
#include "plugins/stores/opendocument/document/values.h"
#include "plugins/stores/opendocument/text_options.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

using namespace record_field_uid;
using namespace document_field_uid;
using enum BaseType;
using Kind = tODFDocumentKind;
using Group = OdfTextGroup;

constexpr tFormatInfoRec kFormats[] = {
    {"odt", 201}, {"ott", 202}, {"ods", 203}, {"ots", 204}, {"odp", 205}, {"otp", 206}, {"odg", 207},
    {"otg", 208}, {"odf", 209}, {"odm", 210}, {"odb", 211}, {"sxw", 250}, {"stw", 251}, {"sxc", 252},
    {"stc", 253}, {"sxi", 254}, {"sti", 255}, {"sxd", 256}, {"std", 257}, {"sxm", 258}, {"sxg", 259},
};

/// What a file of each format must hold, and whose options say how much of its text is copied. The templates of the
/// older format have no kind, so that they are left to other filters.
struct FormatTraits {
  // kNone makes mayBeOfFormat refuse the format, whatever the file holds.
  Kind kind;
  // Without a group no text is read for the format, and it has no options to set up.
  std::optional<Group> text;
  int32_t icon;
};

constexpr int32_t kTextIcon = 2001;
constexpr int32_t kSpreadsheetIcon = 2002;
constexpr int32_t kPresentationIcon = 2003;
constexpr int32_t kDrawingIcon = 2004;
constexpr int32_t kFormulaIcon = 2005;
constexpr int32_t kDatabaseIcon = 2006;
constexpr int32_t kOtherIcon = 2007;

constexpr FormatTraits kTraits[] = {
    {Kind::kText, Group::kText, kTextIcon},
    {Kind::kTextTemplate, Group::kText, kTextIcon},
    {Kind::kSpreadsheet, Group::kSpreadsheet, kSpreadsheetIcon},
    {Kind::kSpreadsheetTemplate, Group::kSpreadsheet, kSpreadsheetIcon},
    {Kind::kPresentation, Group::kPresentation, kPresentationIcon},
    {Kind::kPresentationTemplate, Group::kPresentation, kPresentationIcon},
    {Kind::kDrawing, Group::kDrawing, kDrawingIcon},
    {Kind::kDrawingTemplate, Group::kDrawing, kDrawingIcon},
    {Kind::kFormula, std::nullopt, kFormulaIcon},
    {Kind::kTextMaster, Group::kText, kOtherIcon},
    {Kind::kDatabase, std::nullopt, kDatabaseIcon},
    {Kind::kOldText, Group::kText, kTextIcon},
    {Kind::kNone, Group::kText, kTextIcon},
    {Kind::kOldSpreadsheet, Group::kSpreadsheet, kSpreadsheetIcon},
    {Kind::kNone, Group::kSpreadsheet, kSpreadsheetIcon},
    {Kind::kOldPresentation, Group::kPresentation, kPresentationIcon},
    {Kind::kNone, Group::kPresentation, kPresentationIcon},
    {Kind::kOldDrawing, Group::kDrawing, kDrawingIcon},
    {Kind::kNone, Group::kDrawing, kDrawingIcon},
    {Kind::kOldFormula, std::nullopt, kFormulaIcon},
    {Kind::kOldTextMaster, Group::kText, kOtherIcon},
};
// Rows belong together by position alone. The assertion notices a missing row but not two that are
// swapped, so both tables have to be changed in step.
static_assert(std::size(kTraits) == std::size(kFormats));

constexpr tFieldInfoRec kFields[] = {
    {kFileFormat, kString, 510},   {kThumbnail, kPicture, 511},
    {kWidth, kReal, 512},          {kHeight, kReal, 513},
    {kFonts, kString, 516},        {kRelatedSubAssets, kData, 518},
    {kDocumentText, kString, 519}, {kSoftware, kString, 520},
    {kTitle, kString, 521},        {kComments, kString, 522},
    {kSubject, kString, 523},      {kAuthor, kString, 524},
    {kCreated, kDate, 525},        {kLastSavedBy, kString, 526},
    {kLastSaved, kDate, 527},      {kLastPrinted, kDate, 528},
    {kKeywords, kString, 529},     {kPageCount, kInteger, 517},
    {kSlideCount, kInteger, 532},  {kParagraphCount, kInteger, 533},
    {kWordCount, kInteger, 534},   {kCharacterCount, kInteger, 535},
};

// Goes by the icon, which the current and older presentation formats and their templates share.
// The format must be in range.
bool isPresentation(int32_t format) { return kTraits[format].icon == kPresentationIcon; }

/// A first test, for the many files that are none of ours.
bool mayBeOfFormat(IAssetAccess* asset, int32_t format) {
  // The range is tested first because the two tests behind it use the number as an index.
  return format >= 0 && format < std::ssize(kFormats) && kTraits[format].kind != Kind::kNone &&
         filter::hasExtension(asset, {kFormats[format].extension});
}

/// Of what passed that test.
bool CheckDocumentKind(IAssetAccess* asset, int32_t format, IODFAssetStore* packages) {
  // The kinds must be equal, so a spreadsheet package that is named .odt is refused.
  return odfReadManifest(asset, packages) == kTraits[format].kind;
}

// Null if there is no thumbnail member or it can't be read as a PNG. The callers differ in what
// they make of that: one falls back on an icon, the other fails.
CInterfacePtr<IPixmap> odfGetThumbnail(IAssetAccess* asset, IODFAssetStore* packages) {
  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> member;
  CInterfacePtr<IPixmap> thumbnail;
  const bool isRead = SUCCEEDED(packages->GetThumbnailMember(asset, member.out())) && member &&
                      CPNGPixmap::CreateFromAssetAccess(member, thumbnail.out());
  return isRead ? thumbnail : nullptr;
}

// A count that the document doesn't state leaves the field unset, which keeps "unknown" apart from
// 0.
void storeCount(IAssetInformation* record, const GUID& field, std::optional<int32_t> count) {
  if (count) record->setLong(field, *count);
}

void SetDateValue(IAssetInformation* record, const GUID& field, const CXString& text) {
  if (const auto time = odfParseDate(text)) record->setDate(field, *time);
}

}  // namespace

COpenDocument_Filter::COpenDocument_Filter() : CFilterModule(kFields, kFormats, {}, {100, 102}) {}

HRESULT COpenDocument_Filter::HasFormatSetup(int32_t format) {
  const bool hasText = format >= 0 && format < std::ssize(kTraits) && kTraits[format].text;
  return hasText && ProductHasUI() ? S_OK : S_FALSE;
}

HRESULT COpenDocument_Filter::FormatSetup(int32_t format, bool* optionsChanged) {
  // Indexed by the number of the group, so the titles must follow the order of OdfTextGroup.
  constexpr int32_t kTitles[] = {300, 301, 302, 303};
  *optionsChanged = false;
  // Also guards the next line, which takes the group out of the optional without a test.
  if (HasFormatSetup(format) != S_OK) return E_NOTIMPL;
  const Group group = *kTraits[format].text;
  OdfTextOptions chosen = OdfTextOptions::load(options());
  // The dialog changes chosen[group] in place, so a copy is needed to tell whether anything is
  // different afterwards.
  const DocumentTextOptions before = chosen[group];
  const int32_t item = runModally<DocumentTextDialog>(chosen[group], kTitles[static_cast<size_t>(group)]);
  if (item == kDialogNotRun) return E_NOTIMPL;
  // Leaving the dialog without OK, or with the same choice, is a success that saves nothing and
  // reports no change.
  if (item != kDialogOK || chosen[group] == before) return S_OK;
  *optionsChanged = chosen.save(options());
  return toResult(*optionsChanged);
}

HRESULT COpenDocument_Filter::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (!mayBeOfFormat(asset, format)) return E_FAIL;
  const auto packages = odfPackageStore(stores());
  if (!CheckDocumentKind(asset, format, packages)) return E_FAIL;
  OdfReading reading{kTraits[format].kind};
  if (const auto group = kTraits[format].text; group && filter::wants(record, kDocumentText)) {
    // The options are loaded for each document, so a changed limit holds from the next one on.
    reading.textLimit = filter::textLimit(record, {kDocumentText}, OdfTextOptions::load(options())[*group].limit());
  }
  // SetReferencedAssetsField uses this interface without testing it again, so references may be
  // collected only for a record that has it.
  reading.collectsReferences =
      filter::wants(record, kRelatedSubAssets) && queryInterface<IReferencedAssets>(record) != nullptr;
  // Links that lead out of the package are relative to its path, which is of no use otherwise.
  if (reading.collectsReferences) reading.path = pathOf(asset);
  const auto document = odfReadDocument(asset, packages, reading);
  // The first value to be stored. Until here a refused document leaves the record untouched, so
  // that the same record can be offered to another format.
  if (!document || FAILED(SetFileFormatField(record, format))) return E_FAIL;
  // A document that was read in part still gives the values that were found, but isn't noted as
  // readable.
  if (document->isWhole) filter::noteReadableFile(record);
  storeValues(*document, format, record);
  SetThumbnailField(asset, format, packages, record);
  if (!document->references.isEmpty()) SetReferencedAssetsField(document->references, asset, record);
  return S_OK;
}

// Empty if the asset has no file of its own. A copy is ruled out because links such as "../a.png"
// would then start from the wrong folder.
CXString COpenDocument_Filter::pathOf(IAssetAccess* asset) {
  const ErrorSilencer silence;
  AssetFile file;
  return SUCCEEDED(GetAssetFilePath(asset, /*mayCopy=*/false, &file)) ? file.path : CXString();
}

void COpenDocument_Filter::storeValues(const tODFDocumentRec& document, int32_t format, IAssetInformation* record) {
  // A size of 0 stands for one that the document doesn't state.
  if (document.pageWidth > 0) record->setDouble(kWidth, document.pageWidth);
  if (document.pageHeight > 0) record->setDouble(kHeight, document.pageHeight);
  // The reader has one count for pages and slides; the format decides which field gets it.
  storeCount(record, isPresentation(format) ? kSlideCount : kPageCount, document.pageCount);
  storeCount(record, kParagraphCount, document.paragraphCount);
  storeCount(record, kWordCount, document.wordCount);
  storeCount(record, kCharacterCount, document.characterCount);
  // The pairs refer to the strings of the document without copying them, so the list must not
  // outlive it.
  const std::pair<GUID, const CXString&> texts[] = {
      {kSoftware, document.generator},    {kTitle, document.title},         {kComments, document.description},
      {kAuthor, document.initialCreator}, {kLastSavedBy, document.creator}, {kSubject, document.subject},
      {kKeywords, document.keywords},     {kDocumentText, document.text},   {kFonts, document.fonts},
  };
  for (const auto& [field, text] : texts) SetStringField(record, field, text);
  SetDateValue(record, kCreated, document.creationDate);
  SetDateValue(record, kLastSaved, document.modificationDate);
  SetDateValue(record, kLastPrinted, document.printDate);
}

void COpenDocument_Filter::SetThumbnailField(IAssetAccess* asset, int32_t format, IODFAssetStore* packages,
                                             IAssetInformation* record) {
  // Tested first, since the thumbnail takes another access to the archive.
  if (!filter::wants(record, kThumbnail)) return;
  auto thumbnail = odfGetThumbnail(asset, packages);
  if (!thumbnail) thumbnail = filter::builtInPixmap(kTraits[format].icon);
  if (thumbnail) record->setPixmap(kThumbnail, thumbnail);
}

void COpenDocument_Filter::SetReferencedAssetsField(const CXString& references, IAssetAccess* asset,
                                                    IAssetInformation* record) {
  CInterfacePtr<IAssetAccessCollection> files;
  // A failure costs the record only its references; the values stored before remain, and the
  // caller still reports success.
  if (FAILED(CReferencedAssets::CreateInstance(stores(), asset, references, files.out()))) return;
  queryInterface<IReferencedAssets>(record)->AddAssets(files);
}

HRESULT COpenDocument_Filter::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                             void** object) {
  // Other interfaces are refused before the asset is looked at. The wanted width and height are
  // ignored, and the thumbnail comes in its own size.
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  const auto packages = mayBeOfFormat(asset, format) ? odfPackageStore(stores()) : nullptr;
  if (!packages || !CheckDocumentKind(asset, format, packages)) return E_FAIL;
  return filter::handOutObject(odfGetThumbnail(asset, packages), object);
}
