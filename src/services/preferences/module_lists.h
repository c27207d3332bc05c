// Read-only views of the lists in an asset handling set that say which plug-ins and formats take part.
#pragma once

#include "services/preferences/base_prefs.h"

namespace module_list_key {
// In the set.
inline constexpr FourCC kGeneralModules = "AGPM"_fcc;
// This list and the next three hold records of the same shape as the general modules, so one base
// class reads them all. The formats differ and have a class of their own.
inline constexpr FourCC kAssetStorages = "AAAS"_fcc;
inline constexpr FourCC kAssetProcessors = "AAAP"_fcc;
inline constexpr FourCC kMetadataBridges = "AAMD"_fcc;
inline constexpr FourCC kFilters = "AHFi"_fcc;
inline constexpr FourCC kFormats = "AHFo"_fcc;
inline constexpr FourCC kAddNewFormats = "AANF"_fcc;

// In a module's record, beside its ID.
inline constexpr FourCC kModuleActive = "APMA"_fcc;
inline constexpr FourCC kModuleName = "MNam"_fcc;

// In a format's record, beside the ID of its filter.
inline constexpr FourCC kFormatName = "FFFN"_fcc;
inline constexpr FourCC kFormatExtensions = "FFFE"_fcc;
inline constexpr FourCC kFormatMacTypes = "FFMT"_fcc;
// This has no default: getFormatActive fails when it is missing, whereas a missing kModuleActive
// reads as active.
inline constexpr FourCC kFormatActive = "FAct"_fcc;
inline constexpr FourCC kFormatIndex = "FIDX"_fcc;
inline constexpr FourCC kFormatState = "FSta"_fcc;
}  // namespace module_list_key

/// The bits of a format's state.
inline constexpr int32_t kFormatHasFilter = 1;
// The bits combine, so a format with both has state 1 | 2 = 3. Test them with &, not with ==.
inline constexpr int32_t kFormatHasSetup = 2;

/// The factories fail for a set without the list.
class CPrefsGeneralModules : public CBasePrefs {
 public:
  explicit CPrefsGeneralModules(const char* className = "PreferencesGeneralModules") : CBasePrefs(className) {}
  static bool createGeneralModules(CPictaraSession* session, bool child, IPack* set, CPrefsGeneralModules** modules) {
    // A set without the list gives a null pack, which setPack reports as false, so `*modules`
    // stays null.
    return prefs::create(modules, session, child, prefs::child(set, module_list_key::kGeneralModules));
  }

  int32_t countModules() const { return prefs::countOf(pack()); }
  /// A module is active unless its record says otherwise.
  bool getModuleActive(int32_t index) const {
    // An index outside the list gives true as well, because itemAt returns null and a null pack
    // reads as the default. Check the index against countModules first.
    return prefs::flag(moduleAt(index), module_list_key::kModuleActive, true);
  }
  bool getModuleName(int32_t index, CXString* name) const {
    return prefs::read(moduleAt(index), module_list_key::kModuleName, name);
  }
  bool getModuleID(int32_t index, CXString* id) const {
    return prefs::read(moduleAt(index), option_key::kModuleID, id);
  }
  // Unlike the text overload, which hands the ID on as stored, this one also fails when the text
  // does not parse as a GUID.
  bool getModuleID(int32_t index, GUID* id) const { return prefs::readID(moduleAt(index), option_key::kModuleID, id); }
  // In an in-process pack this is the list's own record, so a change to it shows in the options
  // that others read.
  bool getModulePack(int32_t index, IPack** module) const { return prefs::handOut(moduleAt(index), module); }

 private:
  // The item is looked up on each call, so an index holds only as long as the list is not changed.
  CInterfacePtr<IPack> moduleAt(int32_t index) const { return prefs::itemAt(pack(), index); }
};

// The inherited createGeneralModules can be called through this class too, but it opens the list
// of general modules; createAssetStorages is the one that opens this list. The same goes for the
// three classes below and their factories.
class CPrefsAssetStorages final : public CPrefsGeneralModules {
 public:
  CPrefsAssetStorages() : CPrefsGeneralModules("PreferencesAssetStorages") {}
  static bool createAssetStorages(CPictaraSession* session, bool child, IPack* set, CPrefsAssetStorages** modules) {
    return prefs::create(modules, session, child, prefs::child(set, module_list_key::kAssetStorages));
  }
};

// Differs from the base in its list and its class name; the base's getters and their defaults
// apply unchanged.
class CPrefsAssetProcessors final : public CPrefsGeneralModules {
 public:
  CPrefsAssetProcessors() : CPrefsGeneralModules("PreferencesAssetProcessors") {}
  static bool createAssetProcessors(CPictaraSession* session, bool child, IPack* set, CPrefsAssetProcessors** modules) {
    return prefs::create(modules, session, child, prefs::child(set, module_list_key::kAssetProcessors));
  }
};

class CPrefsMetadataBridges final : public CPrefsGeneralModules {
 public:
  CPrefsMetadataBridges() : CPrefsGeneralModules("PreferencesMetadataBridges") {}
  static bool createMetadataBridges(CPictaraSession* session, bool child, IPack* set, CPrefsMetadataBridges** modules) {
    return prefs::create(modules, session, child, prefs::child(set, module_list_key::kMetadataBridges));
  }
};

class CPrefsFilters final : public CPrefsGeneralModules {
 public:
  CPrefsFilters() : CPrefsGeneralModules("PreferencesFilters") {}
  static bool createFilters(CPictaraSession* session, bool child, IPack* set, CPrefsFilters** modules) {
    return prefs::create(modules, session, child, prefs::child(set, module_list_key::kFilters));
  }
};

// Its pack is the whole set, not the list, which is looked up on each call. That is why a set
// without formats can be opened, and why a list added to it later is seen.
class CPrefsAssetFormats final : public CBasePrefs {
 public:
  CPrefsAssetFormats() : CBasePrefs("PreferencesAssetFormats") {}
  /// A set without formats will do.
  static bool createAssetFormats(CPictaraSession* session, bool child, IPack* set, CPrefsAssetFormats** formats) {
    return prefs::create(formats, session, child, set);
  }

  // A count of 0 with true means an empty list, and 0 with false means that the set has no list.
  bool countFormats(int32_t* count) const {
    *count = prefs::countOf(formats());
    return formats() != nullptr;
  }
  bool getFormatPack(int32_t index, IPack** format) const {
    return prefs::handOut(prefs::itemAt(formats(), index), format);
  }
  // The result says whether a state is stored, not what it is: a stored 0 sets `*active` to false
  // and returns true. Without one, `*active` is left alone.
  bool getFormatActive(int32_t index, bool* active) const {
    const auto stored = prefs::value<int32_t>(prefs::itemAt(formats(), index), module_list_key::kFormatActive);
    if (stored) *active = *stored != 0;
    return stored.has_value();
  }

 private:
  // Null when the set has no list; the look-ups above then find no items.
  CInterfacePtr<IPack> formats() const { return prefs::child(pack(), module_list_key::kFormats); }
};
