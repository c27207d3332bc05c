/*
 * Turns records into a temporary movie file and opens that file again for playing.
 * BuildSlideShowMovie sets the file name, has writeMovie fill the file, and then opens the result
 * through a byte source. writeMovie settles the fields once, lets the selection helper walk the
 * records, and hands what readSlide gives straight to the writer, so the slides are not collected
 * in memory. The writer needs begin, add and finish in that order.
 */
#include "apps/folionix/slideshow/slide_show.h"

#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/slideshow/field_lists.h"
#include "apps/folionix/slideshow/slide_show_writer.h"
#include "apps/folionix/slideshow/texts.h"
#include "base/error/error.h"
#include "base/references/portable_file_ref.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/selection/selection_helper.h"

using namespace slideshow;

namespace {

constexpr uint32_t kLongestFileName = 56;

// The cut comes before the extension, so a safe name of 100 characters keeps its first 56 and
// still ends in ".mov".
std::string fileNameFor(CXString name) {
  ufiSubstituteSecureName(&name);
  return name.substring(0, kLongestFileName).toUtf8() + ".mov";
}

SlideFields chosenFields(const Settings& settings, const CCollectionData& data) {
  const FieldLists lists(data);
  SlideFields fields;
  // Places count from 1 and 0 means not found: the first caption has place 1 and index 0. A
  // caption that is switched off goes the same way as a missing one.
  if (const int32_t place = settings.useCaption ? FindFieldRecByUID(lists.captions, settings.captionField) : 0) {
    fields.caption = lists.captions[place - 1];
    fields.caption->lines = settings.captionLines;
  }
  if (settings.useSoundField && FindFieldRecByUID(lists.sounds, settings.soundField))
    fields.sound = settings.soundField;
  return fields;
}

// Stops at the first record with a value. A record whose asset cannot be got counts as one
// without.
bool anyHasValue(const CCollectionData& data, const std::vector<tRecordRec>& records, const GUID& field) {
  const ErrorSilencer silence;
  return std::ranges::any_of(records, [&](const tRecordRec& record) {
    CInterfacePtr<IAssetTag> tag;
    bool present = false;
    return SUCCEEDED(data.GetSuperCollection()->getAssetTag(record.catalogID, record.recordID, nullptr, tag.out())) &&
           SUCCEEDED(tag.as<IAssetInformation>()->hasValue(field, &present)) && present;
  });
}

bool writeMovie(const CSlideShowPrefs& prefs, const CCollectionData& data, const std::vector<tRecordRec>& records,
                const std::string& path) {
  const CRefPtr<CMultiCatalogCollection> collection(data.GetCollection());
  const SlideFields fields = chosenFields(prefs.settings, data);
  CSelectionHelper helper(collection.get(), nullptr, true, nullptr);
  SlideShowWriter writer(prefs, fields.caption.has_value(), [&helper] { return helper.goesOn(); });
  // Whether there will be sound must be known here, before a single slide has been read.
  if (records.empty() || !writer.begin(path, fields.sound && anyHasValue(data, records, *fields.sound))) return false;

  helper.SetExternalWorkingList(records);
  bool hasSlides = false;
  bool isBroken = false;
  const bool ran = helper.MakeSlidesOfSelectedAssets([&](const SelectedRecord& record) {
    // Once the writer has failed, the records that are left are passed over as good, since the
    // failure is not theirs.
    if (isBroken) return true;
    Slide slide;
    const bool isWhole = readSlide(data, record, fields, writer.slideSize(), prefs.settings.scaling, &slide);
    // One record left in the working list means that this slide is the last.
    isBroken = !writer.add(slide, helper.GetWorkingList().size() == 1);
    // A slide without a picture is still added, but a show made of such slides alone fails.
    hasSlides = hasSlides || !slide.picture.isNull();
    return isWhole && !isBroken;
  });
  return ran && hasSlides && !isBroken && writer.finish();
}

}  // namespace

std::unique_ptr<SlideShowMovie> BuildSlideShowMovie(const CSlideShowPrefs& prefs, const CXString& name,
                                                    const CCollectionData& data,
                                                    const std::vector<tRecordRec>& records) {
  auto show = std::make_unique<SlideShowMovie>();
  const auto failWith = [](media::Status status) {
    reportError(ShowError::kMovieFailed, static_cast<int32_t>(status));
    return nullptr;
  };
  if (!show->folder) return failWith(media::Status::kCannotWrite);
  show->name = name;
  show->fileName = fileNameFor(name);
  if (!writeMovie(prefs, data, records, show->path())) return nullptr;

  // The show owns the source because the movie is opened on a reference to it. A return on failure
  // destroys the show, and the temporary folder with it.
  show->source = media::openFileSource(show->path());
  if (!show->source) return failWith(media::Status::kCannotWrite);
  auto movie = media::Movie::open(*show->source, "mov");
  if (!movie) return failWith(movie.status());
  show->movie = std::move(*movie);
  return show;
}
