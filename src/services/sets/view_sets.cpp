/*
 * Turns the packs of view sets into answers about what is shown, and fills the packs of new sets
 * with a plain look. A category view set has one look, kept directly in its pack. A record view
 * set has a group of options for each view, so its getters first go through getModuleOptions and
 * then read a single key. Nothing is cached between calls, and a view without a group gives each
 * reader its default, except that getFieldList then fails.
 */
#include "services/sets/view_sets.h"

#include "interfaces/fields/built_in_fields.h"

using prefs::PackPtr;

namespace {

constexpr FourCC kFields = "FUID"_fcc;
constexpr FourCC kBackground = "BKCL"_fcc;
constexpr FourCC kUsePreferredView = "Auto"_fcc;
constexpr FourCC kPreferredView = "AuVw"_fcc;
constexpr FourCC kViews = "VwLs"_fcc;
constexpr FourCC kViewID = "VUID"_fcc;
constexpr FourCC kShowFrame = "SHFR"_fcc;
constexpr FourCC kSpacing = "IMSP"_fcc;
constexpr FourCC kShowFieldNames = "SHFN"_fcc;
constexpr FourCC kShowFieldValues = "SHFV"_fcc;
constexpr FourCC kUseLabelColor = "UsLC"_fcc;
constexpr FourCC kLabelField = "LCFU"_fcc;
constexpr FourCC kLabelMode = "LCMd"_fcc;

constexpr int32_t kGray = 0x808080;
constexpr int32_t kLightGray = 0xEEEEEE;
constexpr int32_t kDefaultFontSize = 7;

// The preview window has no entry, so a set that stores it as preferred reads as kNone.
constexpr std::pair<const char16_t*, tPreferredView> kPreferredViews[] = {
    {view_id::kThumbnailView, tPreferredView::kThumbnails},
    {view_id::kDetailsView, tPreferredView::kDetails},
    {view_id::kInfoView, tPreferredView::kInfo},
    {view_id::kPreviewView, tPreferredView::kPreview},
    {view_id::kPaletteMode, tPreferredView::kPalette},
};

// Also puts in a field list, so that a new set has one for getFieldList to find.
bool addDefaultLook(IPack* set) { return packs::put(set, kBackground, kGray) && prefs::ensureList(set, kFields); }

}  // namespace

bool CCategoryViewSet::getFieldList(CPrefsFieldList** list) const {
  return CPrefsFieldList::createFieldList(session(), isChild(), prefs::child(pack(), kFields), list);
}

bool CCategoryViewSet::getBackgroundColor(uint32_t* color) const { return prefs::read(pack(), kBackground, color); }

// The base makes the pack and has to succeed first, since `*set` is what the look is added to.
bool CCategoryViewSets::createDefaultSetPack(IPack** set) const {
  return TypedSetList::createDefaultSetPack(set) && addDefaultLook(*set);
}

bool CRecordViewSets::createDefaultSetPack(IPack** set) const {
  return TypedSetList::createDefaultSetPack(set) && addDefaultLook(*set);
}

bool CRecordViewSet::getUsePreferredView() const { return prefs::flag(pack(), kUsePreferredView); }

bool CRecordViewSet::getPreferredView(tPreferredView* view) const {
  *view = tPreferredView::kNone;
  // The result tells only whether a view is stored. An unknown one gives true with kNone, a
  // missing one false with kNone.
  const auto stored = prefs::value<CXString>(pack(), kPreferredView);
  for (const auto& [id, known] : kPreferredViews) {
    if (stored && *stored == id) *view = known;
  }
  return stored.has_value();
}

// Finds the entry of kViews whose kViewID matches `view` without regard to case, then steps into
// its general group, where the settings are.
PackPtr CRecordViewSet::getModuleOptions(const CXString& view) const {
  const FoundSet found = findSetInList(prefs::child(pack(), kViews), kViewID, view, kCompareIgnoreCase);
  return prefs::child(found.pack, option_key::kGeneralGroup);
}

bool CRecordViewSet::getFieldList(const CXString& view, CPrefsFieldList** list) const {
  return CPrefsFieldList::createFieldList(session(), isChild(), prefs::child(getModuleOptions(view), kFields), list);
}

uint32_t CRecordViewSet::getBackgroundColor(const CXString& view) const {
  // The fallback is the light grey 0xEEEEEE, not the 0x808080 that new sets are given.
  return prefs::number(getModuleOptions(view), kBackground, kLightGray);
}

bool CRecordViewSet::getShowFrame(const CXString& view) const {
  return prefs::flag(getModuleOptions(view), kShowFrame, true);
}

int32_t CRecordViewSet::getSpacing(const CXString& view) const {
  return prefs::number(getModuleOptions(view), kSpacing);
}

bool CRecordViewSet::getShowFieldNames(const CXString& view) const {
  return prefs::flag(getModuleOptions(view), kShowFieldNames);
}

bool CRecordViewSet::getShowFieldValues(const CXString& view) const {
  return prefs::flag(getModuleOptions(view), kShowFieldValues);
}

tPrefsFontSpec CRecordViewSet::getShowFieldNameFont(const CXString& view) const {
  const PackPtr stored = getFontPack(getModuleOptions(view));
  // Starts from size 7 and the defaults of the font type, so each part that is not stored keeps
  // its default independently of the others.
  tPrefsFontSpec font{prefs::text(stored, font_key::kName), kDefaultFontSize};
  prefs::read(stored, font_key::kSize, &font.size);
  prefs::read(stored, font_key::kStyle, &font.style);
  prefs::read(stored, font_key::kColor, &font.color);
  return font;
}

bool CRecordViewSet::getUseLabelColor(const CXString& view, GUID* field, int32_t* mode) const {
  const PackPtr options = getModuleOptions(view);
  *field = record_field_uid::kLabel;
  // A missing field is fine and leaves kLabel, but a stored one that cannot be read makes the mode
  // 0. The result does not depend on this: with kUseLabelColor at 1 it is true even then.
  const bool complete = packs::has(options, kUseLabelColor) &&
                        (!packs::has(options, kLabelField) || prefs::readID(options, kLabelField, field));
  // Only a stored 1 gives mode 1; a stored 2, say, gives 0.
  if (mode) *mode = complete && prefs::number(options, kLabelMode) == 1;
  return prefs::number(options, kUseLabelColor) == 1;
}
