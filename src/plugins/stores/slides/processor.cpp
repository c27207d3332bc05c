/*
 * Builds presentations out of slides, whole presentations and pictures. Process and convert take
 * one asset, PackAssets a collection and DeckBatch a series of calls, and they hand their assets
 * to a BuildingRun. The run keeps one Builder as long as the folder and the deck name stay the
 * same. The Builder adds to a GrowingDeck, for which pictures first go through the pixel
 * converter. Added slides reach the file only when the builder is saved, so a run has to end with
 * finish. working_ lets process and PackAssets run one at a time.
 */
#include "plugins/stores/slides/processor.h"

#include <algorithm>

#include "base/error/error_state.h"
#include "base/file/companions.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_families.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/values/progress.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/slides/deck.h"
#include "plugins/stores/slides/growing_deck.h"
#include "plugins/stores/slides/processor_dialog.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr int32_t kNameString = 105;
constexpr int32_t kDescriptionString = 107;
constexpr char16_t kPictureConversion[] = u"Format=JPEG JPEGQuality=10 UseICM=0 CSExclude=8";

constexpr char16_t kUnnamed[] = u"_noname.ppt";

/// "Sales.pdf" makes "Sales.ppt". Other endings stay, since they may tell decks apart, as in "Sales.Q1" and "Sales.Q2".
TargetFile deckFor(const CXString& wanted) {
  // These endings are replaced whatever their case, so "Report.PPTX" makes "Report.ppt", while
  // "Sales.Q1" becomes "Sales.Q1.ppt".
  constexpr const char* kDocuments[] = {".ppt", ".pps", ".pot", ".pptx", ".ppsx", ".potx", ".odp", ".pdf"};
  const CXString whole = safeFileName(wanted);
  const bool isDocument =
      std::ranges::any_of(kDocuments, [&](const char* ending) { return whole.endsWith(ending, kCompareIgnoreCase); });
  const CXString name = isDocument ? withoutExtension(whole) : whole;
  // A name with nothing left becomes kUnnamed, which existingDeck refuses to continue.
  return {name.isEmpty() ? CXString(kUnnamed) : name + u".ppt", u"ppt", u"SLD8", u"PPT3"};
}

/// A file in which another program keeps what it knows of a picture.
bool isSideFile(const AssetFamily& family, size_t index) {
  const CXString name = copyNameOf(family[index]);
  // A .tag file counts only behind a main file, so one that stands first in its family is still
  // taken as an asset.
  return isXmpName(name.toUtf8()) || (index > 0 && name.endsWith(u".tag", kCompareIgnoreCase));
}

enum class InputKind { kSlide, kPresentation, kPicture };

// What is neither a slide nor a presentation counts as a picture without a look at its content. If
// it isn't one, addConvertedPicture gets no picture and reports it.
InputKind kindOf(IAssetAccess* source) {
  if (slideBehind(source)) return InputKind::kSlide;
  // Some programs write presentations without the class of the document.
  return IsPresentationAsset(source) ? InputKind::kPresentation : InputKind::kPicture;
}

// Borrows what it points to, so it must not outlive the call of add that it is made for.
struct Input {
  IAssetAccess* source;
  IAssetInformation* record;
  const CPowerPointProcParams& parameters;
  InputKind kind;
};

/// A deck that is being added to. Its new slides are lost unless it is saved.
class Builder {
 public:
  Builder(IAssetStoreMgr* stores, IAssetAccess* deck) : stores_(stores), deck_(stores, deck) {}

  /// An empty deck in place of an empty file.
  bool create() {
    const auto path = deck_.path();
    return path && CPowerPoint(*path).CreatePresentation() && deck_.writeBack();
  }
  bool keepFirstSlide() {
    const auto path = deck_.path();
    return path && CPowerPoint(*path).KeepFirstSlide() && deck_.writeBack();
  }

  bool add(const Input& input) {
    const auto path = deck_.path();
    if (!path) return false;
    // Made only when something is added, so save leaves a deck alone that was merely copied whole.
    if (!slides_) slides_.emplace(*path);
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

  /// Whether any have been saved.
  bool hasSlides() {
    // Reads the file rather than asking slides_, so additions that are not saved don't count.
    const auto path = deck_.path();
    const auto slides = path ? CPowerPoint::ReadSlides(openFileStream(*path)) : std::nullopt;
    return slides && !slides->empty();
  }

  bool save() {
    const bool isSaved = !slides_ || (slides_->save() && deck_.writeBack());
    // Until here LibreOffice may have to read the sources again. They go after a failure too,
    // since the GrowingDeck has forgotten its additions by then.
    sources_.clear();
    return isSaved;
  }

 private:
  struct Picture {
    // Declared first, so the folder is destroyed after the file.
    const platform::TemporaryFolder folder{"pictures", SlideOffice::workFolder()};
    AssetFile file;
  };

  bool addSlide(IAssetAccess* source) {
    const auto face = slideBehind(source);
    CSlide slide;
    CXString path;
    if (FAILED(face->GetSlide(&slide)) || FAILED(face->GetPresentationPath(&path))) return false;
    // Holds the asset until save, because the presentation at its path must stay that long.
    sources_.push_back(std::make_shared<CInterfacePtr<IPowerPointAssetAccess>>(face));
    // A negative id stands for the whole presentation, so its slides are added one by one.
    return slide.id < 0 ? addSlides(path, false) : slides_->CopySlide(slide.id, path).has_value();
  }

  bool addPresentation(const Input& input) {
    // Shared with sources_, since the file at its path is needed until save, long after this
    // method has returned.
    const auto source = std::make_shared<Deck>(stores_, input.source);
    const auto path = source->path();
    sources_.push_back(source);
    return path && addSlides(*path, input.parameters.firstSlideOnly);
  }

  bool addSlides(const CXString& path, bool firstOnly) {
    auto slides = CPowerPoint(path).ListSlides();
    if (!slides) return false;
    if (firstOnly && slides->size() > 1) slides->resize(1);
    // Stops at the first slide that fails, and those before it stay added. A presentation without
    // slides succeeds and adds nothing.
    return std::ranges::all_of(*slides, [&](CSlide slide) { return slides_->CopySlide(slide.id, path).has_value(); });
  }

  bool addConvertedPicture(const Input& input) {
    const auto made = std::make_shared<Picture>();
    CInterfacePtr<IAssetAccess> place;
    CInterfacePtr<IAssetAccess> picture;
    if (FAILED(stores_->CreateFileAssetAccess(made->folder.path(), place.out()))) return false;
    // The error names the slide instead. What else there is to say of the picture comes through.
    SavedError::of([&] { convertPicture(input, place, picture.out()); });
    if (!picture || !made->file.takeOwn(picture)) return fail(SlideError::kNotConverted, copyNameOf(input.source));
    // From here the temporary folder lives until save. On an earlier return it goes at once,
    // together with made.
    sources_.push_back(made);
    return slides_->InsertPictureSlide(placement(input, made->file.path));
  }

  void convertPicture(const Input& input, IAssetAccess* folder, IAssetAccess** picture) const {
    const CPowerPointProcParams& parameters = input.parameters;
    CInterfacePtr<IPlugInModule> converter;
    if (FAILED(stores_->GetModule(CLSID_PixelConverter, converter.out()))) return;
    // The pack comes in only when there is no text and usesConverterPack is set. Otherwise the
    // text is used, or kPictureConversion if it is empty. Failures are not returned: the caller
    // sees them by the missing picture.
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
    // fit expects inches, so 5.08 centimetres become 2. Fractions of the slide keep their value,
    // and relativeMargins tells fit to multiply them by the sides of the slide.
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
  std::optional<GrowingDeck> slides_;
  /// What the new slides are made of, until they are saved.
  std::vector<std::shared_ptr<const void>> sources_;
};

/// Null for a deck that the user has not named, which is always new: the last one may be somebody else's.
CInterfacePtr<IAssetAccess> existingDeck(IAssetAccess* folder, const CXString& name) {
  if (name == kUnnamed) return nullptr;
  // A deck that isn't there yet is no error here. A file that is no presentation counts as none
  // too, and add then begins a new deck.
  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> deck;
  if (FAILED(folder->CreateChild(kFileAssetType, name, 0, deck.out())) || !deck) return nullptr;
  return IsPresentationAsset(deck) ? deck : nullptr;
}

/// Adds assets one after the other. Those for the same deck share a builder, so the deck is written once.
class BuildingRun {
 public:
  explicit BuildingRun(IAssetStoreMgr* stores) : stores_(stores) {}

  /// Reports why an asset is not added.
  bool add(IAssetAccess* source, IAssetInformation* record, const CPowerPointProcParams& parameters,
           IAssetAccess* folder) {
    // The checks that concern only this asset come before finish, so a refused one leaves the open
    // deck as it is.
    const Input input{source, record, parameters, kindOf(source)};
    if (input.kind == InputKind::kPresentation && !parameters.takesDecks) {
      return fail(SlideError::kDeckRefused, copyNameOf(source));
    }
    if (!CPowerPoint::Connect()) return false;
    const TargetFile target = deckFor(parameters.fileName);
    // Another folder or name closes the current deck before the next one is opened. With the names
    // A, A, B, A in one folder, the first two share a builder, and the last A gets a new one.
    if (builder_ && folder == folder_ && target.name == name_) return builder_->add(input);
    if (!finish()) return false;
    folder_ = CInterfacePtr<IAssetAccess>(folder);
    name_ = target.name;
    deck_ = existingDeck(folder, name_);
    if (!deck_) return begin(input, target);
    // Checked before there is a builder, so that a later asset for this deck is checked again
    // instead of joining it.
    if (!Deck(stores_, deck_).mayChange()) return false;
    builder_.emplace(stores_, deck_);
    return builder_->add(input);
  }

  /// Puts the slides that have been added in place. A deck that was made for the run and has none goes.
  bool finish() {
    // hasSlides matters only after a failed save: a new deck that already holds a copied
    // presentation is kept, though finish still returns false. The builder goes before made_, as
    // it works on that asset. A second call finds neither and returns true.
    const bool isSaved = !builder_ || builder_->save();
    if (made_ && (isSaved || builder_->hasSlides())) deck_ = made_->keep();
    builder_.reset();
    made_.reset();
    return isSaved;
  }

  /// That of the last asset.
  CInterfacePtr<IAssetAccess> deck() const { return deck_; }
  bool isNewDeck() const { return isNew_; }

 private:
  bool begin(const Input& input, const TargetFile& target) {
    made_.emplace(stores_, folder_, target);
    if (*made_) builder_.emplace(stores_, made_->get());
    const bool isBegun =
        builder_ && (input.kind == InputKind::kPicture ? builder_->create() && builder_->add(input) : copyWhole(input));
    if (isBegun) {
      deck_ = CInterfacePtr<IAssetAccess>(made_->get());
      isNew_ = true;
    } else {
      // keep has not been called for this asset, and with no builder left the next one looks for
      // its deck anew.
      builder_.reset();
      made_.reset();
    }
    return isBegun;
  }

  bool copyWhole(const Input& input) {
    // Only a presentation is cut to its first slide; for a single slide the choice has no effect.
    const bool isShortened = input.kind == InputKind::kPresentation && input.parameters.firstSlideOnly;
    return SUCCEEDED((*made_)->CopyFrom(input.source)) && (!isShortened || builder_->keepFirstSlide());
  }

  const CInterfacePtr<IAssetStoreMgr> stores_;
  CInterfacePtr<IAssetAccess> folder_;
  CXString name_;
  CInterfacePtr<IAssetAccess> deck_;
  std::optional<ResultAsset> made_;
  // Declared after made_, so it is destroyed first; for a new deck it works on the asset that
  // made_ holds.
  std::optional<Builder> builder_;
  bool isNew_ = false;
};

// Feeds one run from many calls. ConvertInto hands out the deck that an asset has gone into, but
// slides added to it are saved only by Finish, or when a later asset opens another deck.
class DeckBatch final : public ComObject<IConversionBatch> {
 public:
  DeckBatch(CPowerPointProcessor* processor, IAssetStoreMgr* stores) : processor_(processor), run_(stores) {}
  // Saves what a caller without Finish has left, and does nothing after Finish. The result is lost
  // here.
  ~DeckBatch() { run_.finish(); }

  /// Passes over XMP files, which describe the pictures and show nothing themselves.
  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& text, IAssetAccess* destination,
                      IAssetAccess** result) override {
    // The result is left untouched in this case, so S_OK alone doesn't mean that there is a deck.
    if (const CXString name = copyNameOf(source); isXmpName(name.toUtf8())) {
      passedOver_ = name;
      return S_OK;
    }
    hasOthers_ = true;
    return run_.add(source, record, processor_->parametersIn(text), destination) ? run_.deck().handOut(result) : E_FAIL;
  }
  HRESULT AddCompanion(IAssetAccess*, const CXString&, IAssetAccess*) override { return S_OK; }
  HRESULT Finish() override {
    // Nothing but XMP files would otherwise end as a success without a deck. The error names the
    // last of them.
    if (!hasOthers_ && !passedOver_.isEmpty()) return fail(SlideError::kNotConverted, passedOver_);
    return toResult(run_.finish());
  }

 private:
  // A counted reference, so the processor stays for as long as the batch asks it for parameters.
  const CInterfacePtr<CPowerPointProcessor> processor_;
  BuildingRun run_;
  CXString passedOver_;
  bool hasOthers_ = false;
};

}  // namespace

CPowerPointProcessor::CPowerPointProcessor() : ComDerived({}, {}, PlugInTexts{kNameString, kDescriptionString}) {}

std::optional<TargetFile> CPowerPointProcessor::targetFor(const CXString& sourceName, const CXString& parameters) {
  // An empty text takes the name from the source, so "Beach.jpg" makes "Beach.ppt".
  return deckFor(parameters.isEmpty() ? withoutExtension(sourceName)
                                      : CPowerPointProcParams::fromText(parameters).fileName);
}

bool CPowerPointProcessor::runSetup(CPowerPointProcParams& parameters) const {
  CInterfacePtr<IPlugInModule> module;
  if (!stores() || FAILED(stores()->GetModule(CLSID_PixelConverter, module.out()))) return false;
  const auto converter = module.as<IParametersDialog3>();
  IParametersDialog3* const dialog = converter;
  // Our dialog is given that of the converter, so there is no setup without it. The choices are
  // made in parameters itself, and anything but OK returns false.
  if (!dialog || runModally<CPowerPointProcessorDlg>(parameters, dialog) != kDialogOK) return false;
  // Only with a name can the choices be stored.
  if (parameters.fileName.isEmpty()) parameters.fileName = deckFor({}).name;
  return true;
}

std::optional<CXString> CPowerPointProcessor::askParameters(const CXString& current) {
  auto parameters = CPowerPointProcParams::loadDefaults(options());
  // Other pictures would be added to the last deck.
  parameters.fileName.clear();
  // A given text replaces the defaults entirely, its file name included.
  if (!current.isEmpty()) parameters = CPowerPointProcParams::fromText(current);
  if (!runSetup(parameters)) return std::nullopt;
  // From there the conversion takes the choices that a text has no room for.
  if (current.isEmpty()) parameters.storeAsDefaults(options());
  return parameters.toText();
}

HRESULT CPowerPointProcessor::EditParameters(IPackSDK* source, IPackSDK* result) {
  const auto edited = newRecordPack();
  auto parameters = CPowerPointProcParams::load(queryInterface<IPack>(source));
  if (!result || !edited) return E_FAIL;
  if (!runSetup(parameters)) return fail(Error::kUserCancel);
  // The choices go into a pack of their own first, so the caller's pack is touched only after they
  // have been saved there.
  return parameters.save(edited) ? replaceParameters(result, edited) : E_FAIL;
}

CPowerPointProcParams CPowerPointProcessor::parametersIn(const CXString& text) const {
  auto parameters = CPowerPointProcParams::fromText(text);
  // A text has no room for the choices that were made in the converter's own dialog.
  if (parameters.converterText.isEmpty()) {
    parameters.converterPack = CPowerPointProcParams::loadDefaults(options()).converterPack;
  }
  return parameters;
}

HRESULT CPowerPointProcessor::convert(const Conversion& job, bool* created, IAssetAccess** result) {
  return process(job.source, job.record, parametersIn(job.parameters), job.destination, created, result);
}

HRESULT CPowerPointProcessor::Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters,
                                      IAssetAccess* destination, bool, bool* created, IAssetAccess** result) {
  return process(asset, record, CPowerPointProcParams::load(queryInterface<IPack>(parameters)), destination, created,
                 result);
}

HRESULT CPowerPointProcessor::process(IAssetAccess* source, IAssetInformation* record,
                                      const CPowerPointProcParams& parameters, IAssetAccess* folder, bool* created,
                                      IAssetAccess** result) {
  const std::scoped_lock oneAtATime(working_);
  BuildingRun run(stores());
  // Both steps must succeed, since add alone can leave slides unsaved. created and result are set
  // only after that.
  if (!run.add(source, record, parameters, folder) || !run.finish()) return E_FAIL;
  *created = run.isNewDeck();
  return run.deck().handOut(result);
}

HRESULT CPowerPointProcessor::PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters,
                                         IAssetAccess* destination, bool, IProgress* progress, bool* cancelled,
                                         IAssetAccess** result) {
  const auto pack = queryInterface<IPack>(parameters);
  const auto wanted = CPowerPointProcParams::load(pack);
  const auto families = familiesOf(assets);
  if (cancelled) *cancelled = false;
  // Missing parameters are accepted, but an object that is no IPack is refused.
  if (!families || (parameters && !pack)) return E_FAIL;
  struct Source {
    CInterfacePtr<IAssetAccess> asset;
    CInterfacePtr<IAssetInformation> record;
  };
  std::vector<Source> sources;
  const auto records = queryInterface<IAssetRecords>(assets);
  int32_t position = 0;
  for (const AssetFamily& family : *families) {
    // position also counts the members that are passed over, since GetRecord goes by the place
    // among all of them. For a picture with an XMP file and then another picture, the last has
    // position 2, though it is the second in sources.
    for (size_t index = 0; index < family.size(); ++index, ++position) {
      if (isSideFile(family, index)) continue;
      sources.push_back({family[index], nullptr});
      if (records) records->GetRecord(position, sources.back().record.out());
    }
  }
  // With nothing but side files the error names the first of them, while an empty collection fails
  // without a report of its own.
  if (sources.empty()) {
    return families->empty() ? E_FAIL : fail(SlideError::kNotConverted, copyNameOf(families->front().front()));
  }
  if (progress && FAILED(progress->setMaximum(static_cast<int32_t>(sources.size())))) return E_FAIL;
  const std::scoped_lock oneAtATime(working_);
  BuildingRun run(stores());
  int32_t done = 0;
  // Ends at the first asset that fails, or when progress refuses the next value, and the rest are
  // left out. finish is called either way, as it stands before isBuilt in the return below.
  const bool isBuilt = std::ranges::all_of(sources, [&](const Source& source) {
    return (!progress || SUCCEEDED(progress->setValue(++done))) &&
           run.add(source.asset, source.record, wanted, destination);
  });
  // What came before a failure stays.
  return run.finish() && isBuilt ? run.deck().handOut(result) : E_FAIL;
}

HRESULT CPowerPointProcessor::NewBatch(IConversionBatch** batch) {
  return makeObject<DeckBatch>(this, stores()).handOut(batch);
}

HRESULT CPowerPointProcessor::GetCollectingFile(const CXString& parameters, CXString* name) {
  *name = deckFor(parametersIn(parameters).fileName).name;
  // An unnamed deck is never continued, so there is no file in which later assets would collect.
  if (*name == kUnnamed) name->clear();
  return S_OK;
}
