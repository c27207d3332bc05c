#include "plugins/stores/slides/processor.h"

#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/values/progress.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/slides/deck.h"
#include "plugins/stores/slides/powerpoint.h"
#include "plugins/stores/slides/processor_dialog.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr int32_t kNameString = 105;
constexpr int32_t kDescriptionString = 107;
constexpr char16_t kPictureConversion[] = u"Format=JPEG JPEGQuality=10 UseICM=0 CSExclude=8";

/// "Sales.pdf" makes "Sales.ppt".
TargetFile deckFor(const CXString& wanted) {
  constexpr size_t kLongestExtension = 5;
  const CXString safe = safeFileName(wanted);
  std::u16string_view name = safe.view();
  const size_t dot = name.rfind(u'.');
  if (dot != name.npos && name.size() - dot <= kLongestExtension) name = name.substr(0, dot);
  return {name.empty() ? CXString(u"_noname.ppt") : CXString(name) + u".ppt", u"ppt", u"SLD8", u"PPT3"};
}

enum class InputKind { kSlide, kPresentation, kPicture };

InputKind kindOf(IAssetAccess* source) {
  if (slideBehind(source)) return InputKind::kSlide;
  // Some programs write presentations without the class of the document.
  return IsPresentationAsset(source) ? InputKind::kPresentation : InputKind::kPicture;
}

struct Input {
  IAssetAccess* source;
  IAssetInformation* record;
  const CPowerPointProcParams& parameters;
  InputKind kind;
};

/// A deck that is being added to.
class Builder {
 public:
  Builder(IAssetStoreMgr* stores, IAssetAccess* deck) : stores_(stores), deck_(stores, deck) {}

  /// An empty deck in place of an empty file.
  bool create() {
    return change([](const CPowerPoint& deck) { return deck.CreatePresentation(); });
  }
  bool keepFirstSlide() {
    return change([](const CPowerPoint& deck) { return deck.KeepFirstSlide(); });
  }

  bool add(const Input& input) {
    switch (input.kind) {
      case InputKind::kSlide:
        return addSlide(input.source);
      case InputKind::kPresentation:
        return addPresentation(input);
      case InputKind::kPicture:
        return addConvertedPicture(input);
    }
    return false;
  }

 private:
  template <class Step>
  bool change(const Step& step) {
    const auto path = deck_.path();
    return path && step(CPowerPoint(*path)) && deck_.writeBack();
  }

  bool addSlide(IAssetAccess* source) {
    const auto face = slideBehind(source);
    CSlide slide;
    CXString path;
    if (FAILED(face->GetSlide(&slide)) || FAILED(face->GetPresentationPath(&path))) return false;
    if (slide.id < 0) return addSlides(path, false);
    return change([&](const CPowerPoint& deck) { return deck.CopySlide(slide.id, path); });
  }

  bool addPresentation(const Input& input) {
    Deck source(stores_, input.source);
    const auto path = source.path();
    return path && addSlides(*path, input.parameters.firstSlideOnly);
  }

  bool addSlides(const CXString& path, bool firstOnly) {
    auto slides = CPowerPoint(path).ListSlides();
    if (!slides) return false;
    if (firstOnly && slides->size() > 1) slides->resize(1);
    return change([&](const CPowerPoint& deck) {
      return std::ranges::all_of(*slides, [&](CSlide slide) { return deck.CopySlide(slide.id, path); });
    });
  }

  bool addConvertedPicture(const Input& input) {
    const platform::TemporaryFolder folder("pictures", SlideOffice::workFolder());
    CInterfacePtr<IAssetAccess> place;
    CInterfacePtr<IAssetAccess> picture;
    if (FAILED(stores_->CreateFileAssetAccess(folder.path(), place.out()))) return false;
    {
      const ErrorSilencer silence;
      convertPicture(input, place, picture.out());
    }
    AssetFile file;
    if (!picture || !file.takeOwn(picture)) return fail(SlideError::kNotConverted, copyNameOf(input.source));
    return change([&](const CPowerPoint& deck) { return deck.InsertPictureSlide(placement(input, file.path)); });
  }

  void convertPicture(const Input& input, IAssetAccess* folder, IAssetAccess** picture) const {
    const CPowerPointProcParams& parameters = input.parameters;
    CInterfacePtr<IPlugInModule> converter;
    if (FAILED(stores_->GetModule(CLSID_PixelConverter, converter.out()))) return;
    if (parameters.converterText.isEmpty() && parameters.usesConverterPack && parameters.converterPack) {
      bool created = false;
      const auto processor = converter.as<IAssetProcessor>();
      if (processor) {
        processor->Process(input.source, input.record, parameters.converterPack, folder, false, &created, picture);
      }
      return;
    }
    const CXString text = parameters.converterText.isEmpty() ? kPictureConversion : parameters.converterText;
    const auto processor = converter.as<IAssetConvert2>();
    if (processor) processor->ConvertInto(input.source, input.record, text, folder, picture);
  }

  static tPictureSlideParams placement(const Input& input, const CXString& picture) {
    constexpr double kCentimetresPerInch = 2.54;
    const CPowerPointProcParams& parameters = input.parameters;
    const double unit = parameters.unit == CPowerPointProcParams::Unit::kCentimetres ? 1 / kCentimetresPerInch : 1;
    return {.picture = picture,
            .scaleDown = parameters.scaleDown,
            .scaleUp = parameters.scaleUp,
            .horizontal = parameters.horizontal,
            .vertical = parameters.vertical,
            .left = parameters.left * unit,
            .right = parameters.right * unit,
            .top = parameters.top * unit,
            .bottom = parameters.bottom * unit,
            .relativeMargins = parameters.unit == CPowerPointProcParams::Unit::kSlide};
  }

  IAssetStoreMgr* const stores_;
  Deck deck_;
};

CInterfacePtr<IAssetAccess> existingDeck(IAssetAccess* folder, const CXString& name) {
  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> deck;
  if (FAILED(folder->CreateChild(kFileAssetType, name, 0, deck.out())) || !deck) return nullptr;
  return IsPresentationAsset(deck) ? deck : nullptr;
}

}  // namespace

CPowerPointProcessor::CPowerPointProcessor() : ComDerived({}, {}, PlugInTexts{kNameString, kDescriptionString}) {}

std::optional<TargetFile> CPowerPointProcessor::targetFor(const CXString& sourceName, const CXString& parameters) {
  return deckFor(parameters.isEmpty() ? sourceName : CPowerPointProcParams::fromText(parameters).fileName);
}

bool CPowerPointProcessor::runSetup(CPowerPointProcParams& parameters) const {
  CInterfacePtr<IPlugInModule> module;
  if (!stores() || FAILED(stores()->GetModule(CLSID_PixelConverter, module.out()))) return false;
  const auto converter = module.as<IParametersDialog3>();
  IParametersDialog3* const dialog = converter;
  return dialog && runModally<CPowerPointProcessorDlg>(parameters, dialog) == kDialogOK;
}

std::optional<CXString> CPowerPointProcessor::askParameters(const CXString& current) {
  auto parameters = CPowerPointProcParams::loadDefaults(options());
  if (!current.isEmpty()) parameters = CPowerPointProcParams::fromText(current);
  if (!runSetup(parameters)) return std::nullopt;
  if (current.isEmpty()) parameters.storeAsDefaults(options());
  if (parameters.fileName.isEmpty()) parameters.fileName = deckFor({}).name;
  return parameters.toText();
}

HRESULT CPowerPointProcessor::EditParameters(IPackSDK* source, IPackSDK* result) {
  const auto edited = newRecordPack();
  auto parameters = CPowerPointProcParams::load(queryInterface<IPack>(source));
  if (!result || !edited) return E_FAIL;
  if (!runSetup(parameters)) return fail(Error::kUserCancel);
  return parameters.save(edited) ? replaceParameters(result, edited) : E_FAIL;
}

HRESULT CPowerPointProcessor::convert(const Conversion& job, bool* created, IAssetAccess** result) {
  auto parameters = CPowerPointProcParams::fromText(job.parameters);
  // A text has no room for the choices that were made in the converter's own dialog.
  if (parameters.converterText.isEmpty()) {
    parameters.converterPack = CPowerPointProcParams::loadDefaults(options()).converterPack;
  }
  return process(job.source, job.record, parameters, job.destination, created, result);
}

HRESULT CPowerPointProcessor::Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters,
                                      IAssetAccess* destination, bool, bool* created, IAssetAccess** result) {
  *created = true;
  return process(asset, record, CPowerPointProcParams::load(queryInterface<IPack>(parameters)), destination, created,
                 result);
}

HRESULT CPowerPointProcessor::PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters,
                                         IAssetAccess* destination, bool, IProgress* progress, bool* cancelled,
                                         IAssetAccess** result) {
  const auto pack = queryInterface<IPack>(parameters);
  const auto wanted = CPowerPointProcParams::load(pack);
  int32_t count = 0;
  if (cancelled) *cancelled = false;
  if (!assets || FAILED(assets->GetCount(&count)) || count < 1 || (parameters && !pack)) return E_FAIL;
  if (progress && FAILED(progress->setMaximum(count))) return E_FAIL;
  CInterfacePtr<IAssetAccess> deck;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetAccess> asset;
    bool created = false;
    if (progress && FAILED(progress->setValue(index + 1))) return E_FAIL;
    if (FAILED(assets->GetItem(index, asset.out())) ||
        FAILED(process(asset, nullptr, wanted, destination, &created, deck.out()))) {
      return E_FAIL;
    }
  }
  return deck.handOut(result);
}

HRESULT CPowerPointProcessor::process(IAssetAccess* source, IAssetInformation* record,
                                      const CPowerPointProcParams& parameters, IAssetAccess* folder, bool* created,
                                      IAssetAccess** result) {
  const Input input{source, record, parameters, kindOf(source)};
  if (input.kind == InputKind::kPresentation && !parameters.takesDecks) {
    return fail(SlideError::kDeckRefused, copyNameOf(source));
  }
  if (!CPowerPoint::Connect()) return E_FAIL;
  const std::scoped_lock oneAtATime(working_);
  const TargetFile target = deckFor(parameters.fileName);
  const auto existing = existingDeck(folder, target.name);
  *created = !existing;
  if (existing) return Builder(stores(), existing).add(input) ? existing.handOut(result) : E_FAIL;

  ResultAsset made(stores(), folder, target);
  if (!made) return E_FAIL;
  Builder builder(stores(), made.get());
  const bool isBuilt = input.kind == InputKind::kPicture ? builder.create() && builder.add(input)
                                                         : SUCCEEDED(made->CopyFrom(source)) &&
                                                               (input.kind == InputKind::kSlide ||
                                                                !parameters.firstSlideOnly || builder.keepFirstSlide());
  return isBuilt ? made.keep().handOut(result) : E_FAIL;
}
