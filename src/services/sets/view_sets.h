// The sets that say what the views of records and of categories show. Colours are 0xRRGGBB.
#pragma once

#include "services/preferences/field_list.h"
#include "services/sets/named_sets.h"

/// The views that a record view set has options for. They are compared without case.
namespace view_id {
// These strings are stored in the sets, as the key of each view's options and as the preferred
// view. Changing one would cut existing sets off from their options.
inline constexpr char16_t kThumbnailView[] = u"com.orvid.recordviewsets.views.ThumbnailView";
inline constexpr char16_t kDetailsView[] = u"com.orvid.recordviewsets.views.DetailsView";
inline constexpr char16_t kInfoView[] = u"com.orvid.recordviewsets.views.InfoView";
inline constexpr char16_t kPreviewView[] = u"com.orvid.recordviewsets.views.PreviewView";
inline constexpr char16_t kPaletteMode[] = u"com.orvid.recordviewsets.views.PaletteMode";
// Can have options of its own but has no value in tPreferredView.
inline constexpr char16_t kPreviewWindow[] = u"com.orvid.recordviewsets.views.PreviewWindow";
}  // namespace view_id

// The readable form of a stored view name. kNone stands both for no stored view and for one that
// is not known.
enum class tPreferredView : int32_t { kNone = 0, kThumbnails, kDetails, kInfo, kPreview, kPalette };

// One look for the whole set, read from the top of its pack. The getters for colour and font
// report whether the value could be read and supply no default of their own, so callers must check
// the result.
class CCategoryViewSet final : public CPrefsSet {
 public:
  CCategoryViewSet() : CPrefsSet("CategoryViewSet") {}
  static bool createCategoryViewSet(CPictaraSession* session, bool child, IPack* pack, CCategoryViewSet** set) {
    return prefs::create(set, session, child, pack);
  }

  bool getFieldList(CPrefsFieldList** list) const;
  bool getBackgroundColor(uint32_t* color) const;
  bool getFontName(CXString* name) const { return prefs::read(getFontPack(pack()), font_key::kName, name); }
  bool getFontSize(uint32_t* size) const { return prefs::read(getFontPack(pack()), font_key::kSize, size); }
  bool getFontColor(uint32_t* color) const { return prefs::read(getFontPack(pack()), font_key::kColor, color); }
};

class CCategoryViewSets final : public TypedSetList<CCategoryViewSet> {
 public:
  CCategoryViewSets() : TypedSetList("CategoryViewSets") {}
  static bool createCategoryViewSets(CPictaraSession* session, bool child, CCategoryViewSets** sets) {
    return prefs::create(sets, session, child, set_kind::kCategoryView);
  }

  // Adds a grey background and a field list to what the base puts in.
  bool createDefaultSetPack(IPack** set) const override;
};

// Keeps separate options for each view, so nearly all getters take one of the view_id names.
class CRecordViewSet final : public CPrefsSet {
 public:
  CRecordViewSet() : CPrefsSet("RecordViewSet") {}
  static bool createRecordViewSet(CPictaraSession* session, bool child, IPack* pack, CRecordViewSet** set) {
    return prefs::create(set, session, child, pack);
  }

  // Independent of the view that is stored: it can be true while getPreferredView finds none.
  bool getUsePreferredView() const;
  // False when no view is stored; `view` is set to kNone in that case too.
  bool getPreferredView(tPreferredView* view) const;

  /// Fails for a view without options, for which the others answer their defaults.
  bool getFieldList(const CXString& view, CPrefsFieldList** list) const;
  uint32_t getBackgroundColor(const CXString& view) const;
  // True unless the set says otherwise.
  bool getShowFrame(const CXString& view) const;
  int32_t getSpacing(const CXString& view) const;
  bool getShowFieldNames(const CXString& view) const;
  bool getShowFieldValues(const CXString& view) const;
  tPrefsFontSpec getShowFieldNameFont(const CXString& view) const;
  /// Also tells which field gives the colour, and in which of two ways it is shown.
  bool getUseLabelColor(const CXString& view, GUID* field, int32_t* mode = nullptr) const;

 private:
  // The step that the getters taking a view share. It gives the options of that view, or null if
  // the set has none.
  CInterfacePtr<IPack> getModuleOptions(const CXString& view) const;
};

class CRecordViewSets final : public TypedSetList<CRecordViewSet> {
 public:
  CRecordViewSets() : TypedSetList("RecordViewSets") {}
  static bool createRecordViewSets(CPictaraSession* session, bool child, CRecordViewSets** sets) {
    return prefs::create(sets, session, child, set_kind::kRecordView);
  }

  // The look goes in at the top of the pack, not into the options of a view.
  bool createDefaultSetPack(IPack** set) const override;
};
