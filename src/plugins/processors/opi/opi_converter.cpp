/*
 * Offers the fine and the layout file of a picture to the host as conversions, as a processor and
 * for offline assets, and decides which of the two is cataloged. Convert, GetConversionName and
 * GetAssetInformation load the settings and build a COPIAsset for the call, which does the
 * searching. Process ends in Convert, once it knows which file is wanted. GetOPIFileOffline has no
 * file to open, so it goes by path and name through ConvertByPath.
 */
#include "plugins/processors/opi/opi_converter.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "plugins/processors/opi/opi_dialogs.h"
#include "plugins/processors/opi/opi_names.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/metadata/photoshop_resources.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/postscript/eps_header.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/companions.h"
#include "plugins/sdk/store/field_flags.h"

namespace {

using AssetPtr = CInterfacePtr<IAssetAccess>;

enum class OpiError : int32_t { kUnknownConversion = 8, kIsLayoutPicture = 2005, kIsFinePicture = 2006 };

constexpr PlugInTexts kTexts{.description = 102};
constexpr FourCC kUseHiResKey = "UHRs"_fcc;
constexpr char16_t kGetHiRes[] = u"GetHiRes";
constexpr char16_t kGetLowRes[] = u"GetLowRes";

constexpr uint32_t kEditable = store_field::kPlain | field_flag::kUserEditable | field_flag::kLinkWhenAdding;
constexpr tFieldInfoRec kFields[] = {
    {record_field_uid::kDescription, BaseType::kString, 10014, {}, kEditable},
    {record_field_uid::kCategories, BaseType::kString, 10015, {}, store_field::kFiling},
    {opi_field_uid::kType, BaseType::kString, 10010},
    {opi_field_uid::kOriginal, BaseType::kString, 10013},
};

/// Nothing, with the error reported, for any other conversion.
std::optional<bool> wantsHiRes(const CXString& conversion) {
  if (conversion.equals(kGetHiRes, kCompareIgnoreCase)) return true;
  if (conversion.equals(kGetLowRes, kCompareIgnoreCase)) return false;
  fail(OpiError::kUnknownConversion, conversion);
  return std::nullopt;
}

// Empty text is not written, so it can't replace a value that the record already has. A field that
// the record does not take is passed over without failing the call.
void setText(IAssetInformation* record, const GUID& field, const CXString& text) {
  bool isTaken = false;
  if (!text.isEmpty() && SUCCEEDED(record->isFieldAvailable(field, &isTaken)) && isTaken)
    record->setString(field, text);
}

// The type is added only when it is not blank, as in "photo.tif (TIFF)". A failure to read it is
// silenced and leaves the bare name.
CXString describe(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CXString type;
  CXString creator;
  asset->GetMacTypeCreator(&type, &creator);
  const CXString name = nameOf(asset);
  return type.trimmed().isEmpty() ? name : name + u" (" + type + u')';
}

}  // namespace

COpiConverter::COpiConverter() : ComDerived(kFields, FieldTable(), kTexts) {}

HRESULT COpiConverter::Setup(bool* optionsChanged) {
  return editOptions<COPISetupDlg>(kOpiOptions, options(), optionsChanged);
}

HRESULT COpiConverter::GetFieldString(CXString* text) {
  *text = u"$Categories";
  return S_OK;
}

// The application's own answer decides when it can be had. Otherwise it depends on whether the
// product has a user interface.
bool COpiConverter::mayAsk() const {
  const auto application = queryInterface<IOptionsApplication>(options());
  bool allowed = false;
  return application && SUCCEEDED(application->canShowUI(&allowed)) ? allowed : ProductHasUI();
}

// ---- Converting

HRESULT COpiConverter::GetConversionName(IAssetAccess* asset, CXString* conversion) {
  tOPIParameters parameters = kOpiOptions.load(options());
  COPIAsset picture(stores(), asset, parameters);
  const AssetPtr fine = picture.GetHiRes();
  // Both files must be there, or there is nothing to choose between. GetHiRes runs first because
  // it does the search for a layout picture.
  if (!fine || !picture.GetLowRes()) return E_NOTIMPL;
  if (!parameters.dontAsk && mayAsk()) {
    const CXString description = describe(asset);
    bool dontAskAgain = false;
    const int32_t pressed = runModally<COPIParametersDlg>(description, dontAskAgain);
    // Any other way of leaving the dialog cancels. It returns E_ABORT, distinct from the E_NOTIMPL
    // above, which means that no conversion applies.
    if (pressed != COPIParametersDlg::kHighResolution && pressed != COPIParametersDlg::kLowResolution) {
      uerIgnoreError();
      fail(Error::kUserCancel);
      return E_ABORT;
    }
    // Settings are saved only after a real choice. With dontAsk set, later calls skip the dialog
    // and use the useHiRes stored here.
    parameters.dontAsk = dontAskAgain;
    parameters.useHiRes = pressed == COPIParametersDlg::kHighResolution;
    kOpiOptions.save(options(), parameters);
  }
  *conversion = parameters.useHiRes ? kGetHiRes : kGetLowRes;
  return S_OK;
}

HRESULT COpiConverter::Convert(IAssetAccess* asset, uint32_t, const CXString& conversion, IAssetAccess** result) {
  const auto isFine = wantsHiRes(conversion);
  // The error is already reported by wantsHiRes.
  if (!isFine) return E_FAIL;
  const tOPIParameters parameters = kOpiOptions.load(options());
  COPIAsset picture(stores(), asset, parameters);
  return (*isFine ? picture.GetHiRes() : picture.GetLowRes()).handOut(result);
}

HRESULT COpiConverter::GetProcessorFlags(uint32_t* flags) {
  *flags = kNeedsAsset;
  return S_OK;
}

HRESULT COpiConverter::Process(IAssetAccess* asset, IAssetInformation*, IPackSDK* parameters, IAssetAccess*,
                               bool interactive, bool* created, IAssetAccess** result) {
  // Without parameters the fine picture is taken, and no dialog appears.
  bool useHiRes = true;
  if (parameters) {
    const auto pack = queryInterface<IPack>(parameters);
    const bool isRead = pack && packs::readIfPresent(pack, kUseHiResKey, &useHiRes);
    // Parameters that lack the key leave the choice open. An interactive run asks, with the fine
    // picture preselected, while an unattended one has to fail.
    if (!isRead && !interactive) return fail(OpiError::kUnknownConversion);
    if (!isRead && runModally<COPIParameters3Dlg>(useHiRes) != kDialogOK) return fail(Error::kUserCancel);
  }
  *created = false;
  return Convert(asset, 0, useHiRes ? kGetHiRes : kGetLowRes, result);
}

HRESULT COpiConverter::GetDialogFlags(uint32_t* flags) {
  *flags = ProductHasUI();
  return S_OK;
}

HRESULT COpiConverter::EditParameters(IPackSDK* source, IPackSDK* result) {
  // The dialog's answer goes into a copy, so cancelling leaves both source and result as they
  // were.
  const auto edited = copyOfParameters(source);
  if (!edited || !result) return E_FAIL;
  bool useHiRes = packs::find<bool>(edited, kUseHiResKey).value_or(true);
  if (runModally<COPIParameters3Dlg>(useHiRes) != kDialogOK) return fail(Error::kUserCancel);
  return packs::put(edited, kUseHiResKey, useHiRes) ? replaceParameters(result, edited) : E_FAIL;
}

// ---- Without the asset

HRESULT COpiConverter::GetOPIFileOffline(IAsset* asset, const CXString& conversion, uint32_t, IAssetAccess** result) {
  int32_t levels = 0;
  int32_t count = 0;
  // Only an asset with exactly one level is handled, so level 0 below is the whole of it.
  if (FAILED(asset->GetLevelCount(&levels)) || levels != 1 || FAILED(asset->GetRefCount(0, &count))) return E_FAIL;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetRef> reference;
    CLSID store;
    if (FAILED(asset->GetRef(0, index, reference.out())) || FAILED(reference->GetStoreClassID(&store))) return E_FAIL;
    // References of other stores are skipped. The first one in the Windows file store settles the
    // outcome, even if its path can't be read.
    if (store != CLSID_WindowsFileStore) continue;
    const auto file = reference.as<IWinFileAssetRef>();
    CXString path;
    return file && SUCCEEDED(file->GetPath(&path)) ? ConvertByPath(path, conversion, result) : E_FAIL;
  }
  return E_FAIL;
}

HRESULT COpiConverter::ConvertByPath(const CXString& path, const CXString& conversion, IAssetAccess** result) const {
  const tOPIParameters parameters = kOpiOptions.load(options());
  const int32_t slash = path.lastIndexOf(u'/');
  const auto isFine = wantsHiRes(conversion);
  AssetPtr folder;
  // For "/jobs/photo.eps" the last slash is at 5, which gives the folder "/jobs" and the name
  // "photo.eps". A path with no slash (-1) or only a leading one (0) is refused.
  if (!parameters.handlePairs || slash <= 0 || !isFine ||
      FAILED(stores()->CreateFileAssetAccess(path.substring(0, slash), folder.out()))) {
    return E_FAIL;
  }
  // The names alone decide here, as the contents of the file are not looked at. That is why
  // handlePairs must be on.
  const auto find = *isFine ? FindHiResByName : FindLowResByName;
  return find(folder, path.substring(slash + 1), parameters.layoutExtension).handOut(result);
}

// ---- Cataloging

HRESULT COpiConverter::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  // The quick test spares most of the work for files that can't have a role.
  if (!COPIAsset::MayHaveRole(asset)) return S_OK;
  const OpiPairing pairing = kPairingOptions.load(options());
  COPIAsset picture(stores(), asset, pairing);
  if (!picture) return S_OK;
  const tOPIParameters parameters = kOpiOptions.load(options());
  const bool isLayout = picture.role() == COPIAsset::Role::kLayoutPicture;
  const OpiReference& reference = picture.reference();
  // A picture whose other file is out of reach is all that there is to catalog.
  if (parameters.handlePairs && reference.kind == OpiKind::kHelios && isLayout != parameters.catalogLowRes &&
      picture.GetHiRes()) {
    // With catalogLowRes off, a layout picture gives true != false and is refused, while a fine
    // one gives false != false and goes on. With it on, the two change places. GetHiRes comes last
    // in the condition because it may have to search for a file.
    return fail(isLayout ? OpiError::kIsLayoutPicture : OpiError::kIsFinePicture);
  }
  setText(record, opi_field_uid::kType, plug_in::string(reference.kindName));
  if (isLayout) setText(record, opi_field_uid::kOriginal, reference.name);
  if (parameters.importComposite && reference.kind == OpiKind::kComposite) {
    if (const AssetPtr composite = picture.GetHiRes()) ImportCompositeIPTC(composite, record);
    // The category depends on the kind of reference alone, so it is assigned even when the
    // composite was not found.
    if (parameters.assignCategory && !parameters.categoryName.isEmpty()) {
      assignCategory(record, std::span(&parameters.categoryName, 1));
    }
  }
  return S_OK;
}

void COpiConverter::ImportCompositeIPTC(IAssetAccess* composite, IAssetInformation* record) const {
  // Importing is an extra: whatever fails in here is silent, and the picture is still cataloged.
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> stream;
  if (FAILED(composite->OpenDataStream(StreamMode::kRead, stream.out())) || !stream) return;
  CPSData reader(stream);
  tEPSDocInfo document;
  if (!ParseEPSHeader(reader, &document)) return;
  const auto iptc = metadata::findPhotoshopResource(document.photoshopResources, metadata::photoshop_resource::kIptc);
  if (iptc.empty()) return;
  // The marker goes in front of the raw IPTC block, and the two together form a small file in
  // memory that the import filters can read like any other asset.
  std::vector<uint8_t> exported(metadata::kIptcMarker.begin(), metadata::kIptcMarker.end());
  exported.insert(exported.end(), iptc.begin(), iptc.end());
  const auto data = newMemoryStream(exported);
  AssetPtr asset;
  const auto filters = host<IFilterMgr3>();
  if (filters && SUCCEEDED(stores()->CreateStreamAssetAccess({.data = data}, asset.out()))) {
    filters->GetAssetInformationNoGeneric(asset, record);
  }
}
