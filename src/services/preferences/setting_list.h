// Lists of values under option IDs, which are compared without case. They report no errors.
#pragma once

#include "services/preferences/base_prefs.h"
#include "services/utilities/identifiers.h"

/// A name, or the stored form of a GUID.
struct OptionID : CXString {
  OptionID(const CXString& name) : CXString(name) {}
  OptionID(const char16_t* name) : CXString(name) {}
  OptionID(const GUID& id) : CXString(guidToLowerCaseString(id)) {}
};

class CSettingList : public CBasePrefs {
 public:
  bool setOptionIntegerValue(const OptionID& id, int32_t value);
  bool setOptionStringValue(const OptionID& id, const CXString& value);
  bool setOptionBinaryValue(const OptionID& id, std::span<const uint8_t> value);

  std::optional<int32_t> getOptionIntegerValue(const OptionID& id) const;
  std::optional<CXString> getOptionStringValue(const OptionID& id) const;
  std::optional<std::vector<uint8_t>> getOptionBinaryValue(const OptionID& id) const;

  bool optionHasValue(const OptionID& id) const;
  /// An option that is not there is no failure.
  bool deleteOption(const OptionID& id);
  bool getSettingsPack(IPack** list) const { return prefs::handOut(pack(), list); }

  bool isModified() const { return modified_; }
  /// Stores the changes, if this kind of list stores itself. After a failure they are still waiting.
  virtual bool writeBack() { return true; }

 protected:
  using CBasePrefs::CBasePrefs;

  bool modified_ = false;

 private:
  FoundSet findEntry(const OptionID& id) const;
  template <class Value>
  bool store(const OptionID& id, const Value& value);
};

/// The values that the user has last used with a module. They are written back when the object goes.
class CLRUSettings final : public CSettingList {
 public:
  CLRUSettings() : CSettingList("LastRecentlyUsedSettings") {}
  static bool createLRUSettings(CPictaraSession* session, bool child, const CXString& name, CLRUSettings** settings) {
    return prefs::create(settings, session, child, name);
  }

  bool initialize(CPictaraSession* session, bool child, const CXString& name);
  bool writeBack() override;
  void reset() override;

 private:
  ~CLRUSettings() override { writeBack(); }
  /// The record of these settings among the user's, which is added when it is missing.
  CInterfacePtr<IPack> ensureRecord(IPack* user) const;

  CXString name_;
};

/// The options within a module's preferences. Whoever owns that pack stores it.
class CModuleOptionsList final : public CSettingList {
 public:
  CModuleOptionsList() : CSettingList("ModuleOptionsList") {}
  /// Over a new list when `options` is null.
  static bool createModuleOptionsList(CPictaraSession* session, bool child, IPack* options, CModuleOptionsList** list);
};
