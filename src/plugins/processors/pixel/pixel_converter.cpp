/*
 * Turns a picture into a new file of another format or size, and asks the user how. ConvertInto
 * shows the dialog when it gets no parameters and then hands over to the base class; convert reads
 * the parameters, names the target, opens it and lets ConvertPixels fill it. RequestParameters and
 * EditParameters3 share one dialog, but the first starts from the stored last choice and the
 * second from a pack. Parameters travel between these steps as text, so CParameters::read decides
 * anew at each step whether they are valid.
 */
#include "plugins/processors/pixel/pixel_converter.h"

#include <cmath>

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "plugins/processors/pixel/parameters_dialog.h"
#include "plugins/sdk/module/option_table.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

constexpr PlugInTexts kTexts{.description = 102};

constexpr GUID kLastParametersOption = "D30ECFD6-9828-11D3-B262-000502BBDBCD"_guid;
constexpr FourCC kViewKey = "View"_fcc;

/// How the documents of some filters hold their colours; other records have only the general colour mode.
constexpr GUID kDocumentColorMode = "AF4B2E27-5F6A-11D2-8F20-0000C0E166DC"_guid;

/// In the order of the formats.
struct FormatInfo {
  const char* extension;
  const char* macType;
  const char* macCreator;
};
// targetFor uses the number of the format as the index, so a new format needs its row at the same
// position.
constexpr FormatInfo kFormatInfo[] = {{"jpg", "JPEG", "8BIM"}, {"tif", "TIFF", "8BIM"}, {"bmp", "BMP ", "ogle"},
                                      {"pdf", "PDF ", "CARO"}, {"sct", "..CT", "8BIM"}, {"png", "PNGf", "8BIM"},
                                      {"pcx", "PCX ", "8BIM"}, {"gif", "GIFf", "8BIM"}};

bool hasValue(IAssetInformation* record, const GUID& field) {
  // A field without a value is an ordinary answer here, and so is a null record or a failed query.
  // None of them should leave an error behind.
  const ErrorSilencer quiet;
  bool present = false;
  return record && SUCCEEDED(record->hasValue(field, &present)) && present;
}

// The type follows from the getter that is passed. The optional keeps a stored 0 apart from a
// field without a value.
template <class T>
std::optional<T> valueOf(IAssetInformation* record, const GUID& field,
                         HRESULT (IAssetInformation::*getter)(const GUID&, T*)) {
  const ErrorSilencer quiet;
  T value{};
  return hasValue(record, field) && SUCCEEDED((record->*getter)(field, &value)) ? std::optional(value) : std::nullopt;
}

double numberOf(IAssetInformation* record, const GUID& field) {
  return valueOf(record, field, &IAssetInformation::getDouble).value_or(0);
}

/// Unknown unless the record has a size.
KnownPicture pictureOf(IAssetInformation* record) {
  using namespace record_field_uid;
  const double across = numberOf(record, kHorizontalResolution);
  const double down = numberOf(record, kVerticalResolution);
  // The record holds lengths, which become pixels by the resolution: 5 at 300 gives 1500. If one
  // of the four fields is missing, it counts as 0, the product falls below 1 and the picture stays
  // unknown.
  const double width = std::round(numberOf(record, kWidth) * across);
  const double height = std::round(numberOf(record, kHeight) * down);
  return width >= 1 && height >= 1 ? KnownPicture{width, height, std::max(across, down)} : KnownPicture();
}

/// That of the picture where the record does not say. Colour may be RGB or CMYK.
ColorSpace colorSpaceOf(IAssetInformation* record) {
  using enum ColorSpace;
  // Where the document's own mode is present it decides alone. A number not listed here gives
  // kKeep and does not fall back to the general mode.
  if (const auto mode = valueOf(record, kDocumentColorMode, &IAssetInformation::getLong)) {
    return *mode == 0 ? kGrey : *mode == 1 ? kRgb : *mode == 3 ? kCmyk : kKeep;
  }
  // An empty optional is not equal to 1, so a missing field also ends in kKeep.
  return valueOf(record, record_field_uid::kColorMode, &IAssetInformation::getLong) == 1 ? kGrey : kKeep;
}

}  // namespace

CPixelConverter::CPixelConverter() : ComDerived(FieldTable(), FieldTable(), kTexts) {}

HRESULT CPixelConverter::Initialize(IUnknown* host, IOptions* options) {
  const HRESULT result = CConverterModule::Initialize(host, options);
  // The condition spans both parts: a failure of the base class is passed on as it is, and E_FAIL
  // stands for the missing filter manager alone.
  return FAILED(result) || this->host<IFilterMgr>() ? result : E_FAIL;
}

PictureDescription CPixelConverter::describe(IAssetInformation* record, bool withIptc) const {
  if (!record) return {};
  // The values go by position and must keep the order of PictureDescription. The last one marks a
  // whole film: a record with a duration and a scene time is a single scene, for which a still
  // picture loses nothing worth a remark.
  return {numberOf(record, record_field_uid::kHorizontalResolution),
          numberOf(record, record_field_uid::kVerticalResolution),
          withIptc ? ExportIptc(stores(), host<IFilterMgr>(), record) : std::vector<uint8_t>(),
          hasValue(record, record_field_uid::kPageCount),
          hasValue(record, record_field_uid::kDuration) && !hasValue(record, movie_field_uid::kSceneTime)};
}

HRESULT CPixelConverter::convert(const Conversion& job, bool*, IAssetAccess** result) {
  const auto parameters = CParameters::read(job.parameters);
  const CXString name = copyNameOf(job.source);
  const auto target = parameters ? targetFor(name, job.parameters) : std::nullopt;
  if (!target) return E_FAIL;
  ResultAsset picture(stores(), job.destination, *target, job.source);
  const auto stream = picture.openForWriting();
  // The result is kept only after the pixels are written in full. A return before that leaves it
  // unkept, so that no half-written file stays behind.
  if (!stream || !ConvertPixels(host<IFilterMgr>(), job.source, *parameters,
                                describe(job.record, parameters->storeIptc), stream)) {
    return E_FAIL;
  }
  return picture.keep().handOut(result);
}

std::optional<TargetFile> CPixelConverter::targetFor(const CXString& sourceName, const CXString& text) {
  const auto parameters = CParameters::read(text);
  if (!parameters) return std::nullopt;
  const FormatInfo& info = kFormatInfo[static_cast<int>(parameters->format)];
  const CXString stem = withoutExtension(sourceName);
  // If the name consists of nothing but its extension, the whole name serves as the base, so that
  // the target is more than a dot and an extension.
  const CXString& base = stem.isEmpty() ? sourceName : stem;
  return TargetFile{base + u'.' + CXString(info.extension), info.extension, info.macType, info.macCreator};
}

HRESULT CPixelConverter::ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                                     IAssetAccess* destination, IAssetAccess** result) {
  // Given parameters go straight on, without a dialog. This is what lets a conversion run
  // unattended.
  if (!parameters.isEmpty()) return CConverterModule::ConvertInto(source, record, parameters, destination, result);
  const auto chosen = RequestParameters(record);
  if (!chosen) return fail(Error::kUserCancel);
  return CConverterModule::ConvertInto(source, record, *chosen, destination, result);
}

// The current text is not used. With no record there is no known picture either, so the colour
// space is kKeep.
std::optional<CXString> CPixelConverter::askParameters(const CXString&) { return RequestParameters(nullptr); }

std::optional<CXString> CPixelConverter::RequestParameters(IAssetInformation* record) {
  ParameterRequest request{.view = CViewSettings::load(options()), .picture = pictureOf(record)};
  CXString last;
  // A stored text that can no longer be read gives the defaults, silently, since the user has not
  // entered it just now.
  if (option_values::read(options(), kLastParametersOption, &last)) {
    const ErrorSilencer quiet;
    request.parameters = CParameters::read(last).value_or(CParameters());
  }
  // These belong to the picture that they were chosen for.
  request.parameters.rotation = 0;
  request.parameters.flipHorizontally = request.parameters.flipVertically = false;
  request.parameters.isBox = false;
  request.parameters.filter = PictureFilter::kNone;
  request.parameters.colorSpace = request.picture ? colorSpaceOf(record) : ColorSpace::kKeep;
  // The dialog changes the request in place, so the units have to be copied before it runs.
  const CViewSettings before = request.view;
  if (runModally<CPixParamsDlg>(request) != kDialogOK) return std::nullopt;
  // Without a picture the dialog opens with percentages, which nobody has chosen for the next one.
  if (!request.picture) {
    request.view.widthUnit = before.widthUnit;
    request.view.heightUnit = before.heightUnit;
    request.view.resolutionUnit = before.resolutionUnit;
  }
  const CXString chosen = request.parameters.toText();
  if (!option_values::write(options(), kLastParametersOption, chosen) || !request.view.save(options())) {
    return std::nullopt;
  }
  return chosen;
}

HRESULT CPixelConverter::EditParameters3(IPackSDK* source, IPackSDK* result, const CXString& limits) {
  // The dialog's outcome goes into a copy, which reaches the result in the last step. A cancel or
  // a failure before that leaves the result as it was.
  const auto edited = copyOfParameters(source);
  if (!edited || !result) return E_FAIL;
  // Unlike the last choice in RequestParameters, a text that cannot be read is a failure here.
  // Defaults would silently replace what the pack says.
  const auto parameters = CParameters::read(parameterText(source).value_or(CXString()));
  if (!parameters) return E_FAIL;
  const auto view = packs::findPack(edited, kViewKey);
  ParameterRequest request{.parameters = *parameters,
                           .view = CViewSettings::read(packs::LockedBytes(view).view()),
                           .isEditing = true,
                           .limits = limits};
  if (runModally<CPixParamsDlg>(request) != kDialogOK) return fail(Error::kUserCancel);
  const auto newView = request.view.toPack();
  if (!newView || !packs::put(edited, kParameterTextKey, request.parameters.toText(), kViewKey, newView.get())) {
    return E_FAIL;
  }
  return replaceParameters(result, edited);
}
