/*
 * Finds one module's record in a list of module preferences and reads its display and general
 * settings. The factories differ in the container that they start from, and all end in initialize,
 * which opens the container's list or makes one. The object keeps the whole list as its pack,
 * together with the module's ID, so the getters look the record up anew and see changes made
 * since.
 */
#include "services/preferences/module_preferences.h"

#include "services/pack/ref_pack.h"

using prefs::PackPtr;

namespace {

// The defaults share their index with the keys in display_key, so each array needs an entry for
// every key, in the same order.
constexpr int32_t kDefaultThumbnailSizes[] = {64, 128, 256};
constexpr int32_t kDefaultPreviewSizes[] = {200, 300, 450};

// The array lends only its length. Kind 3 is within the five keys of kPlayFirstAudio but outside
// the three of kAudioSettings. A negative kind turns into a huge index and is refused too.
template <class Kind, size_t kCount>
std::optional<size_t> indexIn(const FourCC (&)[kCount], Kind kind) {
  const auto index = static_cast<size_t>(kind);
  return index < kCount ? std::optional(index) : std::nullopt;
}

}  // namespace

bool CModulePreferences::createUserModulePreferences(CPictaraSession* session, bool child, const CXString& moduleID,
                                                     CModulePreferences** preferences) {
  PackPtr user;
  return getUserRecordOfSession(session, false, user.out()) &&
         createModulePreferences(session, child, user, moduleID, preferences);
}

bool CModulePreferences::createSharedModulePreferences(CPictaraSession* session, bool child, const CXString& moduleID,
                                                       CModulePreferences** preferences) {
  PackPtr shared;
  return getSharedSetsRecordOfSession(shared.out(), session, false) &&
         createModulePreferences(session, child, shared, moduleID, preferences);
}

bool CModulePreferences::initialize(CPictaraSession* session, bool child, IPack* container, const CXString& moduleID) {
  initializeBase(session, child);
  moduleID_ = moduleID;
  // An existing list is taken as it is, even without a record for this module; the getters then
  // find no record.
  if (packs::has(container, set_kind::kModulePreferences))
    return setPack(prefs::child(container, set_kind::kModulePreferences));
  const PackPtr record = rpkNewRec();
  // The ID is checked and the record filled before ensureList touches the container, so an empty
  // ID adds no list to it.
  return !moduleID.isEmpty() && packs::put(record, option_key::kModuleID, moduleID) &&
         setPack(prefs::ensureList(container, set_kind::kModulePreferences)) &&
         SUCCEEDED(pack()->listAppendPack(record));
}

PackPtr CModulePreferences::moduleRecord() const {
  return findSetInList(pack(), option_key::kModuleID, moduleID_, kCompareIgnoreCase).pack;
}

bool CModulePreferences::getThumbnailSize(tImageViewSize kind, int32_t* size) const {
  // kNone is 3, past the end of the keys, and would fail below; here it succeeds with size 0.
  if (kind == tImageViewSize::kNone) {
    *size = 0;
    return true;
  }
  const auto index = indexIn(display_key::kThumbnailSizes, kind);
  // For example, kMedium is index 1: the number under THSM, or 128 if there is none.
  if (index) *size = prefs::number(display(), display_key::kThumbnailSizes[*index], kDefaultThumbnailSizes[*index]);
  return index.has_value();
}

bool CModulePreferences::getPreviewSize(tImageViewSize kind, int32_t* size) const {
  const auto index = indexIn(display_key::kPreviewSizes, kind);
  // A thumbnail size falls back to its default without a record, but a preview size fails. Kinds
  // past the three sizes skip this test and give 0.
  if (index && !moduleRecord()) return false;
  *size = index ? prefs::number(display(), display_key::kPreviewSizes[*index], kDefaultPreviewSizes[*index]) : 0;
  return true;
}

bool CModulePreferences::getPlayFirstAudioField(tDisplayViewKind kind) const {
  const auto index = indexIn(display_key::kPlayFirstAudio, kind);
  // A kind out of range is reported as an error, while a missing switch quietly reads as false.
  if (!index) return fail(Error::kBadArgument);
  return prefs::flag(display(), display_key::kPlayFirstAudio[*index]);
}

bool CModulePreferences::getAudioFieldSettings(tDisplayViewKind kind, IPack** settings) const {
  const auto index = indexIn(display_key::kAudioSettings, kind);
  if (!index) return fail(Error::kBadArgument);
  return prefs::handOut(prefs::child(display(), display_key::kAudioSettings[*index]), settings);
}

bool CModulePreferences::getOptionsList(CModuleOptionsList** list) const {
  const PackPtr options = prefs::child(general(), general_key::kOptions);
  return options && CModuleOptionsList::createModuleOptionsList(session(), isChild(), options, list);
}
