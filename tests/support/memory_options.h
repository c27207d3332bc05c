// Preferences in memory, for tests that hand options to a module without starting a session.
#pragma once

#include <map>
#include <variant>

#include "base/values/value_objects.h"
#include "interfaces/options/option_keys.h"
#include "services/options/options_wrapper.h"

/// It has one handling set, which answers to every name.
class MemoryOptions final : public OptionsSource, public std::enable_shared_from_this<MemoryOptions> {
 public:
  using Values = std::map<CXString, std::variant<int32_t, CXString, std::vector<uint8_t>>>;

  /// The application's options, from which those of other modules can be made.
  CInterfacePtr<IOptions> wrapper(const CXString& handlingSet = u"Standard") {
    return makeObject<COptionsWrapper>(shared_from_this(), kApplicationModuleID, OptionsModuleType::kApplication,
                                       handlingSet);
  }

  std::map<HandlingSetting, int32_t> handlingSettings;
  HandlingSetModules listedModules;
  CInterfacePtr<IPack> formats;
  CInterfacePtr<IPack> root = newRecordPack();
  /// By module ID.
  std::map<CXString, Values> moduleValues;
  std::map<CXString, Values> recentValues;
  bool temporary = false;

  bool getPreferences(CPreferences**) override { return false; }
  bool hasUI() override { return false; }
  bool hasPermission(IAssetTag*, const CXString&) override { return true; }
  bool isTempOptionsPackSet() override { return temporary; }
  CInterfacePtr<IPack> rootOptions() override { return root; }
  std::unique_ptr<OptionValueStore> openRecentSettings(const CXString& module) override {
    return std::make_unique<Store>(recentValues[module]);
  }
  std::unique_ptr<OptionValueStore> openModuleOptions(const CXString&, const CXString& module) override {
    return std::make_unique<Store>(moduleValues[module]);
  }
  std::optional<int32_t> setting(const CXString&, HandlingSetting which) override {
    if (!handlingSettings.contains(which)) return std::nullopt;
    return handlingSettings.at(which);
  }
  std::optional<int32_t> setting(ApplicationSetting) override { return std::nullopt; }
  CXString checkoutLocation() override { return {}; }
  std::optional<HandlingSetModules> modules(const CXString&) override { return listedModules; }
  CInterfacePtr<IPack> formatList(const CXString&) override { return formats; }

 private:
  class Store final : public OptionValueStore {
   public:
    using Bytes = std::vector<uint8_t>;

    explicit Store(Values& values) : values_(values) {}

    std::optional<int32_t> getInteger(const CXString& name) override { return get<int32_t>(name); }
    std::optional<CXString> getString(const CXString& name) override { return get<CXString>(name); }
    std::optional<Bytes> getBytes(const CXString& name) override { return get<Bytes>(name); }
    bool has(const CXString& name) override { return values_.contains(name); }
    bool setInteger(const CXString& name, int32_t value) override { return set(name, value); }
    bool setString(const CXString& name, const CXString& value) override { return set(name, value); }
    bool setBytes(const CXString& name, std::span<const uint8_t> value) override {
      return set(name, Bytes(value.begin(), value.end()));
    }
    bool remove(const CXString& name) override { return values_.erase(name) > 0; }

   private:
    template <class T>
    std::optional<T> get(const CXString& name) {
      const T* value = has(name) ? std::get_if<T>(&values_.at(name)) : nullptr;
      return value ? std::optional(*value) : std::nullopt;
    }
    bool set(const CXString& name, Values::mapped_type value) {
      values_[name] = std::move(value);
      return true;
    }

    Values& values_;
  };
};
