// One module's preferences: the user's, the shared ones, or those within an asset handling set. What is missing reads
// as its default.
#pragma once

#include "services/preferences/preference_keys.h"
#include "services/preferences/setting_list.h"

// The first three values index the size keys in display_key and their defaults, so their order is
// fixed. kNone must stay behind them.
enum class tImageViewSize : int32_t { kSmall = 0, kMedium = 1, kLarge = 2, kNone = 3 };
// The values index kPlayFirstAudio and kAudioSettings. The second covers just 0 to 2, so the
// previews must stay last.
enum class tDisplayViewKind : int32_t {
  kRecordWindow = 0,
  kRecordView = 1,
  kCategoryWindow = 2,
  kPreviewWindow = 3,
  kPreviewView = 4
};

class CModulePreferences : public CBasePrefs {
 public:
  explicit CModulePreferences(const char* className = "ModulePreferences") : CBasePrefs(className) {}

  /// `container` is the record that holds, or is given, a list of module preferences.
  static bool createModulePreferences(CPictaraSession* session, bool child, IPack* container, const CXString& moduleID,
                                      CModulePreferences** preferences) {
    return prefs::create(preferences, session, child, container, moduleID);
  }
  // Fails for a user without a record, which is looked up but not made.
  static bool createUserModulePreferences(CPictaraSession* session, bool child, const CXString& moduleID,
                                          CModulePreferences** preferences);
  // Fails without a record of shared sets, since no list can be made in a null container.
  static bool createSharedModulePreferences(CPictaraSession* session, bool child, const CXString& moduleID,
                                            CModulePreferences** preferences);
  // Hides the base's initialize, which takes the pack itself. Here pack() becomes the list found
  // in `container`, not a single record.
  bool initialize(CPictaraSession* session, bool child, IPack* container, const CXString& moduleID);

  /// In pixels.
  bool getThumbnailSize(tImageViewSize kind, int32_t* size) const;
  /// Fails when the module has no preferences at all.
  bool getPreviewSize(tImageViewSize kind, int32_t* size) const;

  // This switch and the next five are on unless 0 is stored. A module without a record gets the
  // same default, as the null record passes through display() to prefs::flag.
  bool getRecordInfoWindowAlwaysOnTop() const { return prefs::flag(display(), display_key::kRecordInfoOnTop, true); }
  bool getCategoryInfoWindowAlwaysOnTop() const {
    return prefs::flag(display(), display_key::kCategoryInfoOnTop, true);
  }
  bool getRecordSynchronizeToSelection() const { return prefs::flag(display(), display_key::kRecordInfoFollows, true); }
  bool getCategorySynchronizeToSelection() const {
    return prefs::flag(display(), display_key::kCategoryInfoFollows, true);
  }
  bool getRecordShowAllInOneWindow() const { return prefs::flag(display(), display_key::kRecordsInOneWindow, true); }
  bool getCategoryShowAllInOneWindow() const {
    return prefs::flag(display(), display_key::kCategoriesInOneWindow, true);
  }

  // Off by default, unlike the switches above.
  bool getPlayFirstAudioField(tDisplayViewKind kind) const;
  /// Previews have none.
  bool getAudioFieldSettings(tDisplayViewKind kind, IPack** settings) const;
  bool getRecordAudioSettings(IPack** settings) const {
    return getAudioFieldSettings(tDisplayViewKind::kRecordWindow, settings);
  }
  bool getCategoryAudioSettings(IPack** settings) const {
    return getAudioFieldSettings(tDisplayViewKind::kCategoryWindow, settings);
  }

  /// Fails when the module has none.
  bool getOptionsList(CModuleOptionsList** list) const;

 protected:
  // Null when the list has no record for the module. Callers must allow for that, because
  // initialize does not add a record to an existing list.
  CInterfacePtr<IPack> moduleRecord() const;
  // Null for a missing record and for a missing group alike; the readers in prefs turn both into
  // the default.
  CInterfacePtr<IPack> display() const { return prefs::child(moduleRecord(), option_key::kDisplayGroup); }
  CInterfacePtr<IPack> general() const { return prefs::child(moduleRecord(), option_key::kGeneralGroup); }

 private:
  // Compared without regard to case. It may be empty if the container had a list already, and then
  // no record is found.
  CXString moduleID_;
};
