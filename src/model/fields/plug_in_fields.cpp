/*
 * Adds to a catalog the fields that plug-ins can fill, one for each row of a constant table, and
 * tells whether a field ID is one of them. addPlugInFields gets the record layout, asks it about
 * each ID and has add create those that are not there. The same table serves the creation and both
 * queries, so a new row changes all three.
 */
#include "model/fields/plug_in_fields.h"

#include <algorithm>

#include "base/resources/module_resources.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/fields/field_def.h"

namespace {

using enum BaseType;
using index_bits::kSuffixes;
using index_bits::kWholeValue;

// The defaults describe an editable text field with both kinds of index, so many rows give just an
// ID and a name. Values go by position: a row that is not editable must also spell out its type
// and index kind.
struct PlugInField {
  GUID uid;
  int32_t name;  ///< In Strings.plug_in_fields.xml.
  BaseType type = kString;
  int32_t indexKind = kWholeValue | kSuffixes;
  bool isEditable = true;
};

constexpr PlugInField kPlugInFields[] = {
    {record_field_uid::kTitle, 47001},
    {record_field_uid::kAuthor, 47002},
    {record_field_uid::kSource, 47003},
    {press_field_uid::kHeadline, 47004},
    {press_field_uid::kCredit, 47005},
    {press_field_uid::kAuthorsPosition, 47006},
    {press_field_uid::kCaptionWriter, 47007},
    {press_field_uid::kInstructions, 47008, kString, kSuffixes},
    {press_field_uid::kLocation, 47009},
    {press_field_uid::kCity, 47010},
    {press_field_uid::kState, 47011},
    {press_field_uid::kCountry, 47012},
    {press_field_uid::kJobIdentifier, 47013},
    {record_field_uid::kDuration, 47014, kReal, kWholeValue, false},
    {movie_field_uid::kDirector, 47015},
    {movie_field_uid::kProducer, 47016},
    {movie_field_uid::kPerformers, 47017},
    {movie_field_uid::kWriter, 47018},
    {movie_field_uid::kInformation, 47019, kString, kSuffixes},
    {movie_field_uid::kOriginalFormat, 47020},
    {movie_field_uid::kRequirements, 47021},
    {movie_field_uid::kFrameRate, 47024, kReal, kWholeValue, false},
    {movie_field_uid::kVideoCodec, 47025, kString, kWholeValue | kSuffixes, false},
    {movie_field_uid::kAudioCodec, 47026, kString, kWholeValue | kSuffixes, false},
    {sound_field_uid::kAlbum, 47027},
    {sound_field_uid::kGenre, 47028},
    {movie_field_uid::kSceneTime, 47029, kString, kWholeValue, false},
    {record_field_uid::kPageCount, 47031, kInteger, kWholeValue, false},
    {record_field_uid::kFonts, 47032, kString, kSuffixes, false},
    {record_field_uid::kColors, 47033, kString, kSuffixes, false},
    {record_field_uid::kColorProfile, 47034, kString, kWholeValue | kSuffixes, false},
    {archive_field_uid::kComments, 47041, kString, kSuffixes},
    {opi_field_uid::kType, 47051, kString, kWholeValue, false},
    {opi_field_uid::kOriginal, 47052, kString, kWholeValue | kSuffixes, false},
    {record_field_uid::kDocumentText, 47022, kString, kSuffixes, false},
    {slide_show_field_uid::kSlideText, 47023, kString, kSuffixes, false},
    {slide_show_field_uid::kNotesText, 47035, kString, kSuffixes, false},
};

bool add(ICatalog* catalog, const PlugInField& row) {
  CFieldDef field;
  // Values find their field by the row's ID, so the field is marked as new but must not get a
  // generated one. The chain stops at the first failure and Save comes last, so a half-described
  // field is not saved.
  return field.initialize(nullptr, catalog, LayoutKind::kRecords, row.uid, /*newlyCreated=*/true,
                          /*createGUIDOnSave=*/false) &&
         field.setName(CXString::fromRsrc(GetModuleRsrcFile(), row.name)) && field.setType(row.type) &&
         field.setIndexKind(row.indexKind) && field.SetIsEditable(row.isEditable) && field.Save();
}

}  // namespace

bool addPlugInFields(ICatalog* catalog) {
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  // The walk stops at the first row that fails. Rows saved before it stay, and another call passes
  // over them and goes on from there.
  return layout && std::ranges::all_of(kPlugInFields, [&](const PlugInField& row) {
           bool exists = false;
           return SUCCEEDED(layout->hasField(row.uid, &exists)) && (exists || add(catalog, row));
         });
}

bool isPlugInField(const GUID& field) {
  return std::ranges::find(kPlugInFields, field, &PlugInField::uid) != std::end(kPlugInFields);
}

bool isSeldomFilled(const GUID& field) { return field != record_field_uid::kTitle && isPlugInField(field); }
