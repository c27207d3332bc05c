/*
 * Reads fields, text, a thumbnail and embedded metadata out of EPS and Illustrator files, hands
 * out their pictures, and writes changed IPTC data and emptied XMP texts back into EPS files. The
 * public methods that work on a file get it through open, which checks the format and parses the
 * file into an EPSDocument; the helpers then share its info and reader. findLateMetadata has to
 * run before the metadata is used, as it may still fill in the places of the Photoshop block and
 * the XMP packet. The metadata itself is left to the XMP and IPTC filters, which are given small
 * files in memory.
 */
#include "plugins/filters/eps/eps_reader.h"

#include <cmath>

#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/security/md5.h"
#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/eps/artwork.h"
#include "plugins/filters/eps/eps_options.h"
#include "plugins/filters/eps/eps_preview.h"
#include "plugins/filters/eps/photoshop_block.h"
#include "plugins/filters/eps/setup_dialog.h"
#include "plugins/sdk/filter/data_replacement.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/metadata/description_fields.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/metadata/icc_profile.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "plugins/sdk/metadata/photoshop_resources.h"
#include "plugins/sdk/metadata/xmp_text.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/references/referenced_assets.h"

namespace {

using namespace record_field_uid;

constexpr CLSID CLSID_DCSConverter = "5B9E8EC0-CCC7-11D2-8FA0-0000C0E166DC"_guid;
enum class EPSError : int32_t { kIsPlate = 2000 };
// Pixels per inch. PostScript units are 1/72 inch, so a document without a resolution gets one
// pixel per unit.
constexpr double kUsualResolution = 72;

constexpr GUID kColorSpace = "AF4B2E27-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr GUID kPostScriptVersion = "C38AF04D-AAF8-11D2-8E5C-008048FDADA5"_guid;
constexpr GUID kEPSFVersion = "C38AF04F-AAF8-11D2-8E5C-008048FDADA5"_guid;
constexpr GUID kDocumentFiles = "C38AF052-AAF8-11D2-8E5C-008048FDADA5"_guid;
constexpr GUID kDCSKind = "A056C275-B51D-11D2-8E7A-008048FDADA5"_guid;

namespace color_space {
constexpr int32_t kGrey = 0;
constexpr int32_t kRGB = 1;
constexpr int32_t kCMYK = 3;
constexpr int32_t kLab = 4;
}  // namespace color_space

constexpr tFieldValueRec kColorSpaces[] = {{0, 10035}, {1, 10036}, {2, 10037}, {3, 10038}, {4, 10039},
                                           {5, 10040}, {6, 10041}, {7, 10042}, {8, 10043}, {9, 10044}};
// The values count from DCSKind::kNone, which StoreEPSFields subtracts before it stores one.
constexpr tFieldValueRec kDCSKinds[] = {{0, 1100}, {1, 1102}, {2, 1101}};

constexpr tFormatInfoRec kFormats[] = {{"eps", 1000, "EPSF", "8BIM"}, {"ai", 1001, "TEXT", "ART5"}};
constexpr auto kFields =
    joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({
                                           {kSoftware, BaseType::kString, 10009},
                                           {kDocumentText, BaseType::kString, 10011},
                                           {kColorSpace, BaseType::kStringList, 10019, kColorSpaces},
                                           {kColorProfile, BaseType::kString, 10023},
                                           {kFonts, BaseType::kString, 10028},
                                           {kColors, BaseType::kString, 10029},
                                           {kPostScriptVersion, BaseType::kString, 10030},
                                           {kEPSFVersion, BaseType::kString, 10031},
                                           {kDocumentFiles, BaseType::kString, 10032},
                                           {kDCSKind, BaseType::kStringList, 10033, kDCSKinds},
                                           {kCopyrightNotice, BaseType::kString, 10051},
                                           {kRelatedSubAssets, BaseType::kData, 10045},
                                       }));

// Bytes that happen to be valid UTF-8 are read as such, plain ASCII among them; the rest goes
// through the conversion for foreign text.
CXString toText(std::string_view bytes) {
  return CXString(text::isValidUtf8(bytes) ? text::fromUtf8(bytes) : text::fromForeign(bytes));
}

CXString joined(const std::vector<std::string>& items, std::string_view separator) {
  std::string all;
  for (const std::string& item : items) {
    // The test looks at the text so far and not at the position: {"", "a", "", "b"} with a comma
    // gives "a,,b", so empty items at the start leave no separator and later ones do.
    if (!all.empty()) all += separator;
    all += item;
  }
  // Decoded after joining, so that one item that is not UTF-8 makes the whole list count as
  // foreign text.
  return toText(all);
}

// Where the flag is returned, its number is stored as the colour mode without translation, so the
// values of EPSColorFlag have to agree with those of color_mode. Every preview type but bitmap and
// grey counts as colour, kNone included.
int32_t colorModeOf(const tEPSDocInfo& info) {
  const int32_t flag = static_cast<int32_t>(info.colorFlag);
  if (info.previewColors == EPSColorType::kBitmap) return flag;
  if (info.previewColors != EPSColorType::kGrey) return color_mode::kColor;
  return info.colorFlag == EPSColorFlag::kColor ? flag : color_mode::kGrayscale;
}

std::optional<int32_t> colorSpaceOf(const tEPSDocInfo& info) {
  switch (info.previewColors) {
    case EPSColorType::kBitmap:
    case EPSColorType::kGrey:
      return color_space::kGrey;
    case EPSColorType::kRGB:
      return color_space::kRGB;
    case EPSColorType::kCMYK:
      return color_space::kCMYK;
    case EPSColorType::kLab:
      return color_space::kLab;
    case EPSColorType::kNone:
      break;
  }
  // Without a picture in the header the plates still tell the colours: a DCS file is made of inks.
  // For any other document the field stays unset.
  return info.dcsKind == DCSKind::kNone ? std::nullopt : std::optional(color_space::kCMYK);
}

CXString profileNameOf(const EPSDocument& document) {
  // The embedded profile is asked first, then the one the document supplies, and the name written
  // in the header is the last resort. Both entries are evaluated when the list is made, so
  // document.profile() is called even if the first one has a name.
  for (const auto& profile : {document.info.profile, document.profile()}) {
    if (const CXString name = CICCProfile(profile).GetDescription(); !name.isEmpty()) return name;
  }
  return toText(document.info.profileName);
}

double resolutionOr72(double resolution) { return resolution > 0 ? resolution : kUsualResolution; }

void StoreEPSFields(const EPSDocument& document, IAssetInformation* record) {
  const tEPSDocInfo& info = document.info;
  filter::storeReal(record, kHorizontalResolution, resolutionOr72(info.horizontalResolution));
  filter::storeReal(record, kVerticalResolution, resolutionOr72(info.verticalResolution));
  // In inches: a page of 539 units is stored as 539 / 72. ownSize relies on the same unit when it
  // multiplies by pixels per inch.
  filter::storeReal(record, kWidth, info.width);
  filter::storeReal(record, kHeight, info.height);
  const std::pair<GUID, CXString> texts[] = {
      {kFonts, joined(info.fonts, "\r\n")},         {kColors, joined(info.colors, "\r\n")},
      {kDocumentFiles, joined(info.files, "\r\n")}, {kPostScriptVersion, toText(info.postScriptVersion)},
      {kEPSFVersion, toText(info.epsfVersion)},     {kSoftware, toText(info.creator)},
      {kCopyrightNotice, toText(info.copyright)},   {kColorProfile, profileNameOf(document)},
  };
  for (const auto& [field, text] : texts) CFilterModule::SetStringField(record, field, text);
  filter::storeEntry(record, kColorMode, colorModeOf(info));
  filter::storeEntry(record, kDCSKind, static_cast<int32_t>(info.dcsKind) - static_cast<int32_t>(DCSKind::kNone));
  if (const auto space = colorSpaceOf(info)) filter::storeEntry(record, kColorSpace, *space);
}

/// With the proportions of the document; a document without a size counts as a square.
media::Size fitDocument(const tEPSDocInfo& info, double width, double height) {
  // This also keeps the proportion above zero, by which the last line divides.
  const bool isEmpty = info.width <= 0 || info.height <= 0;
  const double proportion = isEmpty ? 1 : info.height / info.width;
  // Rounds to the nearest pixel. The lower bound keeps a very narrow page at least one pixel wide,
  // and the upper one keeps a huge length within what the cast can hold.
  const auto side = [](double length) { return static_cast<uint32_t>(std::clamp(length + 0.5, 1.0, 30000.0)); };
  // The side that runs out first decides. A page of 100 x 50 in a box of 256 x 256 has the
  // proportion 0.5; 256 is more than 128, so the result is 256 x 128. A page of 50 x 100 takes the
  // other way and gets 128 x 256.
  if (height > width * proportion) return {side(width), side(width * proportion)};
  return {side(height / proportion), side(height)};
}

media::Size ownSize(const tEPSDocInfo& info) {
  const double resolution = resolutionOr72(info.horizontalResolution);
  // The vertical resolution counts only beside a horizontal one; otherwise both are 72. A page of
  // 4 x 2 units at 36 pixels per inch gives 2 x 1 pixels, and a page without a size ends up as 1 x
  // 1 through the lower bound in fitDocument.
  const double vertical = info.horizontalResolution > 0 ? resolutionOr72(info.verticalResolution) : kUsualResolution;
  return fitDocument(info, resolution * info.width, vertical * info.height);
}

/// Some programs write them behind a long prologue, where nothing else of interest comes.
void findLateMetadata(EPSDocument& document) {
  tEPSDocInfo& info = document.info;
  // The second parse fills a separate structure, so that nothing the header has already supplied
  // is overwritten. If it fails, the document stays as it was and nothing is reported.
  tEPSDocInfo all;
  const ErrorSilencer silence;
  if (info.isWhole || !ParseEPSHeader(document.reader, &all, EPSExtent::kWholeFile)) return;
  info.isWhole = all.isWhole;
  // Resources, offset and length are taken over together: WriteAssetInformation builds a new block
  // from the resources and puts it over exactly that range.
  if (info.photoshopResources.empty()) {
    info.photoshopResources = std::move(all.photoshopResources);
    info.photoshopOffset = all.photoshopOffset;
    info.photoshopLength = all.photoshopLength;
  }
  if (info.xmpLength > 0) return;
  info.xmpOffset = all.xmpOffset;
  info.xmpLength = all.xmpLength;
}

/// The place of the XMP packet, if it lies in the file.
std::optional<std::pair<uint64_t, uint64_t>> packetPlace(const EPSDocument& document) {
  const tEPSDocInfo& info = document.info;
  const uint64_t size = document.reader.fileSize();
  // Compares the length with what is left behind the offset instead of adding the two, which could
  // overflow. With 1000 bytes in the file and an offset of 900, a length of 101 is refused; an
  // offset past the end leaves 0 bytes, so that no length fits.
  const uint64_t longest = std::min(size - std::min(info.xmpOffset, size), metadata::kLargestBlock);
  if (info.xmpLength == 0 || info.xmpLength > longest) return std::nullopt;
  return std::pair<uint64_t, uint64_t>(info.xmpOffset, info.xmpLength);
}

/// A Photoshop file with nothing but the packet and the datasets. The XMP filter takes from one of the two what has
/// changed there alone.
std::vector<uint8_t> photoshopFileWith(ByteSpan packet, ByteSpan datasets, ByteSpan digest) {
  using namespace metadata::photoshop_resource;
  constexpr size_t kHeaderSize = 26;
  constexpr MD5Digest kNone{};
  std::vector<uint8_t> resources = metadata::replacePhotoshopResource({}, kXmp, packet);
  resources = metadata::replacePhotoshopResource(resources, kIptc, datasets);
  // Without a digest, the datasets may have been written by programs that know IPTC alone.
  resources = metadata::replacePhotoshopResource(resources, kIptcDigest, digest.empty() ? ByteSpan(kNone) : digest);
  ByteWriter writer(ByteOrder::kBig);
  // The signature and 22 zeros fill the fixed header of 26 bytes. The 0 is the length of an empty
  // colour mode section, and the resources follow behind their own length. Photoshop files are
  // big-endian, hence the byte order of the writer.
  writer.text("8BPS").zeros(kHeaderSize - 4).u32(0).u32(static_cast<uint32_t>(resources.size())).bytes(resources);
  return writer.take();
}

int32_t thumbnailSource(IOptions* options) {
  int32_t source = 0;
  option_values::read(options, option_id::kThumbnailSource, &source);
  return source;
}

}  // namespace

CEpsReader::CEpsReader() : CFilterModule(kFields, kFormats) {}

HRESULT CEpsReader::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

HRESULT CEpsReader::HasFormatSetup(int32_t format) {
  // Although setup is offered for Illustrator alone, ExtractEPSText loads the same options for EPS
  // files too.
  return format == static_cast<int32_t>(EPSFormat::kIllustrator) && ProductHasUI() ? S_OK : S_FALSE;
}

HRESULT CEpsReader::FormatSetup(int32_t format, bool* optionsChanged) {
  *optionsChanged = false;
  if (format != static_cast<int32_t>(EPSFormat::kIllustrator)) return E_NOTIMPL;
  return editOptions<CEPSSetupDlg>(kEPSOptions, options(), optionsChanged);
}

std::unique_ptr<EPSDocument> CEpsReader::open(IAssetAccess* asset, int32_t format, EPSExtent extent) {
  if (!mayBePostScript(asset)) return nullptr;
  const auto stream = filter::openData(asset);
  const auto recognized = RecognizeEPS(stream);
  // The format must match exactly: an Illustrator file that is asked for as EPS yields null, as a
  // foreign file does.
  if (!recognized || static_cast<int32_t>(*recognized) != format) return nullptr;

  CInterfacePtr<IPlugInModule> converter;
  // The converter is optional. If the store manager or the module cannot be had, the document is
  // opened all the same, and the silencer, which ends with this block, keeps the failed lookup
  // from being reported.
  if (const auto stores = host<IAssetStoreMgr>()) {
    const ErrorSilencer silence;
    stores->GetModule(CLSID_DCSConverter, converter.out());
  }
  auto document = std::make_unique<EPSDocument>(asset, stream, converter.as<IAssetConvert>());
  return document->open(extent) ? std::move(document) : nullptr;
}

HRESULT CEpsReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (!mayBePostScript(asset)) return E_FAIL;
  // The whole file is parsed at once only for a record that both accepts references and wants
  // them; otherwise the header is enough to begin with.
  const bool takesReferences = queryInterface<IReferencedAssets>(record) && filter::wants(record, kRelatedSubAssets);
  const auto document = open(asset, format, takesReferences ? EPSExtent::kWholeFile : EPSExtent::kHeader);
  if (!document) return E_FAIL;
  // Decided before anything is stored, so that a single plate leaves the record untouched.
  if (document->isPlate()) return fail(EPSError::kIsPlate);

  // From here on, a value that cannot be read or stored does not fail the record.
  SetFileFormatField(record, format);
  // Has to come before the next two steps: it may set isWhole, and it may find the resources and
  // the packet that readEmbeddedMetadata looks for.
  findLateMetadata(*document);
  if (document->info.isWhole) filter::noteReadableFile(record);
  readEmbeddedMetadata(asset, *document, record);
  StoreEPSFields(*document, record);
  if (takesReferences) SetReferencedFiles(asset, document->info, record);
  ExtractEPSText(asset, format, *document, record);
  MakeEPSThumbnail(asset, *document, record);
  return S_OK;
}

std::vector<uint8_t> CEpsReader::CollectEPSIptc(IAssetAccess* asset, const tEPSDocInfo& info) {
  std::vector<uint8_t> data =
      metadata::findPhotoshopResource(info.photoshopResources, metadata::photoshop_resource::kIptc);
  // The resource holds the bare datasets, so the marker that the IPTC filter expects is put in
  // front. WriteAssetInformation cuts it off again before it stores them.
  if (!data.empty()) {
    data.insert(data.begin(), metadata::kIptcMarker.begin(), metadata::kIptcMarker.end());
    return data;
  }
  const ErrorSilencer silence;
  OwnedHandle resource;
  // The resource fork is consulted only if the file has no Photoshop resources at all; a block
  // without IPTC data means that there is none. These bytes are returned as they come and have to
  // begin with the marker already, because the callers cut off its length.
  if (!info.photoshopResources.empty() || FAILED(GetANPAResource(asset, true, resource.out()))) return {};
  return {resource.bytes().begin(), resource.bytes().end()};
}

/// What is read first stays.
void CEpsReader::readEmbeddedMetadata(IAssetAccess* asset, EPSDocument& document, IAssetInformation* record) {
  CInterfacePtr<IAssetAccess> block;
  const std::vector<uint8_t> datasets = CollectEPSIptc(asset, document.info);
  const auto place = packetPlace(document);
  const auto packet = place ? streams::readRange(document.reader.stream(), place->first, place->second) : std::nullopt;
  if (packet) {
    const auto digest =
        metadata::findPhotoshopResource(document.info.photoshopResources, metadata::photoshop_resource::kIptcDigest);
    // Without datasets there is no marker to skip; the minimum keeps subspan within the empty
    // vector.
    const size_t marker = std::min(metadata::kIptcMarker.size(), datasets.size());
    const auto file = photoshopFileWith(*packet, ByteSpan(datasets).subspan(marker), digest);
    if (SUCCEEDED(CreateMemoryAsset(file, nullptr, block.out()))) {
      CallFilter(CLSID_XmpPacketReader, block, FilterDirection::kRead, record);
    }
  }
  // The datasets also go to the IPTC filter on their own, whether or not there was a packet, and
  // after it. The call to out() reuses the pointer that held the packet's file.
  if (!datasets.empty() && SUCCEEDED(CreateMemoryAsset(datasets, nullptr, block.out()))) {
    CallIptcReader(block, FilterDirection::kRead, record);
  }
}

void CEpsReader::SetReferencedFiles(IAssetAccess* asset, const tEPSDocInfo& info, IAssetInformation* record) {
  const auto references = queryInterface<IReferencedAssets>(record);
  const auto stores = host<IAssetStoreMgr>();
  CInterfacePtr<IAssetAccessCollection> files;
  if (info.files.empty() || !references || !stores) return;
  // One name per line, with a bare line feed, whereas the text field for the same names separates
  // them by "\r\n".
  if (SUCCEEDED(CReferencedAssets::CreateInstance(stores, asset, joined(info.files, "\n"), files.out()))) {
    references->AddAssets(files);
  }
}

void CEpsReader::ExtractEPSText(IAssetAccess* asset, int32_t format, EPSDocument& document, IAssetInformation* record) {
  const EPSOptions chosen = kEPSOptions.load(options());
  // A negative limit becomes 0 before it turns unsigned; -1 would otherwise ask for more than four
  // billion characters.
  const uint32_t wanted = chosen.extractText ? std::max(chosen.textLimit, 0) : 0;
  const size_t limit = filter::textLimit(record, {kDocumentText}, wanted);
  if (limit == 0 || !filter::wants(record, kDocumentText)) return;
  std::string text;
  if (format == static_cast<int32_t>(EPSFormat::kIllustrator)) text = ExtractIllustratorText(document.reader, limit);
  if (!text.empty()) {
    SetStringField(record, kDocumentText, toText(text));
    return;
  }
  // Reached by EPS files, and by Illustrator files whose drawing gave no text. The text then comes
  // from the TEXT resources of the Mac resource fork. Their code page is fixed as 10000, Mac
  // Roman, instead of being guessed as in toText.
  constexpr uint32_t kMacRoman = 10000;
  const ErrorSilencer silence;
  CMacResFile fork;
  if (!fork.Open(asset)) return;
  const auto bytes = fork.ReadStart([](const ResourceInfo& each) { return each.type == "TEXT"_fcc; }, limit);
  const auto decoded = text::fromCodePage(kMacRoman, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  if (decoded) SetStringField(record, kDocumentText, CXString(*decoded));
}

void CEpsReader::MakeEPSThumbnail(IAssetAccess* asset, EPSDocument& document, IAssetInformation* record) {
  if (!filter::wants(record, kThumbnail)) return;
  using enum EPSPreview;
  const double side = filter::thumbnailSize(options());
  // The box already has the proportions of the page, so for a page of 100 x 50 and a side of 256
  // it is 256 x 128.
  const media::Size box = fitDocument(document.info, side, side);
  const auto make = [&](EPSPreview kind) { return MakeEPSPreview(document, kind, box); };

  CInterfacePtr<IPixmap> thumbnail;
  const int32_t source = thumbnailSource(options());
  // The option names the source to try first, and the others follow as substitutes. Any value
  // other than the two stored kinds leads to the second branch and starts with the picture itself.
  if (source == static_cast<int32_t>(kStoredThumbnail)) {
    thumbnail = MakeMacPictPreview(asset);
    if (!thumbnail) thumbnail = make(kStoredThumbnail);
    if (!thumbnail) thumbnail = make(kPicture);
  } else {
    if (source == static_cast<int32_t>(kLargeStoredThumbnail)) thumbnail = make(kLargeStoredThumbnail);
    if (!thumbnail) thumbnail = make(kPicture);
    if (!thumbnail) thumbnail = make(kStoredThumbnail);
    if (!thumbnail) thumbnail = MakeMacPictPreview(asset);
  }
  constexpr int32_t kPageOfPostScript = 2000;
  // The last resort is a built-in picture, so that a document that cannot be drawn still gets a
  // thumbnail.
  if (!thumbnail) thumbnail = filter::builtInPixmap(kPageOfPostScript);
  if (thumbnail) record->setPixmap(kThumbnail, thumbnail);
}

HRESULT CEpsReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                                   void** object) {
  // Asked before the file is opened, so that a request for another kind of object costs no
  // parsing.
  if (iid != IPixmap::kIID && iid != IColorSyncPixmap::kIID) return E_NOTIMPL;
  const auto document = open(asset, format, EPSExtent::kHeader);
  if (!document) return E_FAIL;
  // The picture for colour management comes as it is stored; width and height play no part.
  // QueryInterface gives the caller a reference of its own, which outlives the local pointer.
  if (iid == IColorSyncPixmap::kIID) {
    const auto picture = FillColorSyncPreview(*document);
    return picture ? picture->QueryInterface(iid, object) : E_FAIL;
  }
  // Both sides have to be given. With 256 x 0 the document's own size is used.
  const media::Size size =
      width > 0 && height > 0 ? fitDocument(document->info, width, height) : ownSize(document->info);
  // The order of substitutes is fixed here and does not follow the thumbnail option, and there is
  // no built-in picture at the end.
  CInterfacePtr<IPixmap> preview = MakeEPSPreview(*document, EPSPreview::kPicture, size);
  if (!preview) preview = MakeEPSPreview(*document, EPSPreview::kStoredThumbnail, size);
  if (!preview) preview = MakeMacPictPreview(asset);
  return filter::handOutObject(std::move(preview), object);
}

/// The packet keeps what IPTC has, too. Texts that somebody has emptied would come back from there.
std::string CEpsReader::withoutEmptiedTexts(const std::string& packet, IAssetInformation* record) {
  // The IPTC filter knows what the record wants to be gone.
  IptcDatasets all({});
  // Every field starts with a placeholder, and the filter then writes the record over it. A field
  // the record does not touch keeps its "?", a changed one has its new text, and one that comes
  // back empty is one that was cleared.
  for (const auto& field : metadata::kDescriptionFields) all.setText(field.dataset, u"?", false);
  CInterfacePtr<IAssetAccess> datasets;
  if (FAILED(CreateMemoryAsset(all.toBytes(), nullptr, datasets.out())) ||
      FAILED(CallIptcReader(datasets, FilterDirection::kWrite, record))) {
    return packet;
  }
  const auto stream = filter::openData(datasets);
  const auto left = stream ? streams::readAll(stream, metadata::kLargestBlock) : std::nullopt;
  if (!left) return packet;
  const IptcDatasets kept(*left);
  std::vector<metadata::XmpProperty> emptied;
  for (const auto& field : metadata::kDescriptionFields) {
    if (kept.text(field.dataset).isEmpty()) emptied.push_back({field.schema, field.property});
  }
  return emptied.empty() ? packet : metadata::withBlankProperties(packet, emptied);
}

HRESULT CEpsReader::WriteAssetInformation(IAssetInformation* record, int32_t format, IAssetAccess* asset) {
  if (format != static_cast<int32_t>(EPSFormat::kEPS)) return E_NOTIMPL;
  filter::DataReplacement successor(asset);
  const auto document = open(asset, format, EPSExtent::kHeader);
  if (!document) return E_NOTIMPL;
  findLateMetadata(*document);
  const tEPSDocInfo& info = document->info;
  // Changes go into a Photoshop block that is already there. Without one the file is left as it
  // is, and that is no error.
  if (info.photoshopLength == 0) return S_OK;

  std::vector<uint8_t> before = CollectEPSIptc(asset, info);
  // With no datasets so far, the bare marker gives the IPTC filter an empty list to write into.
  if (before.empty()) before.assign(metadata::kIptcMarker.begin(), metadata::kIptcMarker.end());
  CInterfacePtr<IAssetAccess> datasets;
  if (FAILED(CreateMemoryAsset(before, nullptr, datasets.out())) ||
      FAILED(CallIptcReader(datasets, FilterDirection::kWrite, record))) {
    return E_FAIL;
  }
  const auto stream = filter::openData(datasets);
  const auto after = stream ? streams::readAll(stream, metadata::kLargestBlock) : std::nullopt;
  // Anything shorter than the marker cannot be a dataset file, and the subspan below would reach
  // past its end.
  if (!after || after->size() < metadata::kIptcMarker.size()) return E_FAIL;
  const auto place = packetPlace(*document);
  const auto packet = place ? streams::readRange(document->reader.stream(), place->first, place->second) : std::nullopt;
  const std::string text = packet ? std::string(packet->begin(), packet->end()) : std::string();
  const std::string emptied = packet ? withoutEmptiedTexts(text, record) : text;
  // With the same datasets and the same packet the file is not written at all.
  if (*after == before && emptied == text) return S_OK;

  // The other resources of the block are carried over; the IPTC resource alone is exchanged.
  const std::vector<uint8_t> resources =
      metadata::replacePhotoshopResource(info.photoshopResources, metadata::photoshop_resource::kIptc,
                                         ByteSpan(*after).subspan(metadata::kIptcMarker.size()));
  const std::string block = BuildPhotoshopBlock(resources);
  // The header of such a file says where its plates lie, so that nothing before them may move.
  if (document->namesPlaces() && block.size() != info.photoshopLength) return E_NOTIMPL;
  auto file = streams::readAll(document->reader.stream());
  if (resources.empty() || !file) return E_FAIL;
  // Has to happen before the block is replaced, because the place counts in the old file: a block
  // at 500 that grows by 30 bytes moves a packet from 5000 to 5030. The copy covers as many bytes
  // as the new text has, so it relies on withBlankProperties keeping the length.
  if (place) std::ranges::copy(emptied, file->begin() + static_cast<ptrdiff_t>(place->first));
  return toResult(successor.commit(replacePhotoshopBlock(*file, info.photoshopOffset, info.photoshopLength, block)));
}
