// The options of one module within one asset handling set. Safe to call from any thread.
//
// A value is read from the module's options in the set, else from the values that the user has last used with the
// module. Writes go to the latter, unless the session is working on a temporary copy of its options.
#pragma once

#include <atomic>
#include <mutex>

#include "interfaces/options/catalog_options.h"
#include "interfaces/options/options.h"
#include "platform/com/com_object.h"
#include "services/options/options_source.h"
#include "services/utilities/identifiers.h"

class CModuleOptionsList;

class COptionsWrapper final : public ComObject<IOptions, IOptions2, IOptions3, IOptions4, IOptionsWrapper, IOptions5,
                                               IOptionsInternal, IOptionsApplication> {
 public:
  /// Under which one wrapper finds another behind its interfaces.
  static constexpr IID kIID = "8F2B61D4-0C57-4E39-B6A8-73D1E95C2A40"_guid;

  /// `handlingSet` is empty for none.
  static bool createOptionsWrapper(std::shared_ptr<OptionsSource> source, const CXString& moduleID,
                                   OptionsModuleType type, const CXString& handlingSet, IOptions** options);
  static bool createOptionsWrapper(CPreferences* preferences, const CXString& moduleID, OptionsModuleType type,
                                   const CXString& handlingSet, IOptions** options);
  /// For the application, while a module is being set up: that module works on `setUp`, every other on defaults of its
  /// own, and none of them changes the user's options.
  static bool createSetupOptionsWrapper(CPreferences* preferences, const CXString& moduleID, CModuleOptionsList* setUp,
                                        const CXString& handlingSet, IOptions** options);
  /// For the application, with an asset handling set that is stored nowhere.
  static bool createOptionsWrapperForSet(CPreferences* preferences, IPack* set, IOptions** options);
  /// For another module, with the preferences and the handling set of `pattern`.
  static bool createOptionsWrapper(IOptions* pattern, const CXString& moduleID, OptionsModuleType type,
                                   IOptions** options);

  COptionsWrapper(std::shared_ptr<OptionsSource> source, CXString moduleID, OptionsModuleType type,
                  CXString handlingSet);

  OptionsSource& source() const { return *source_; }

  // By name.
  HRESULT getOptionIntegerValue(const CXString& option, int32_t* value) override;
  HRESULT getOptionStringValue(const CXString& option, char16_t** value) override;
  HRESULT getOptionBinaryValueSize(const CXString& option, uint32_t* size) override;
  HRESULT getOptionBinaryValue(const CXString& option, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT setOptionIntegerValue(const CXString& option, int32_t value) override;
  HRESULT setOptionStringValue(const CXString& option, const char16_t* value) override;
  HRESULT setOptionBinaryValue(const CXString& option, const void* data, uint32_t size) override;
  HRESULT optionHasValue(const CXString& option, bool* present) override;
  HRESULT deleteOption(const CXString& option) override;

  // By id, which is stored as its lower-case text.
  HRESULT getOptionIntegerValue(const GUID& option, int32_t* value) override;
  HRESULT getOptionStringValue(const GUID& option, char16_t** value) override;
  HRESULT getOptionBinaryValueSize(const GUID& option, uint32_t* size) override {
    return getOptionBinaryValueSize(guidToLowerCaseString(option), size);
  }
  HRESULT getOptionBinaryValue(const GUID& option, void* buffer, uint32_t capacity, uint32_t* size) override {
    return getOptionBinaryValue(guidToLowerCaseString(option), buffer, capacity, size);
  }
  HRESULT setOptionIntegerValue(const GUID& option, int32_t value) override {
    return setOptionIntegerValue(guidToLowerCaseString(option), value);
  }
  HRESULT setOptionStringValue(const GUID& option, const char16_t* value) override {
    return setOptionStringValue(guidToLowerCaseString(option), value);
  }
  HRESULT setOptionBinaryValue(const GUID& option, const void* data, uint32_t size) override {
    return setOptionBinaryValue(guidToLowerCaseString(option), data, size);
  }
  HRESULT optionHasValue(const GUID& option, bool* present) override {
    return optionHasValue(guidToLowerCaseString(option), present);
  }
  HRESULT deleteOption(const GUID& option) override { return deleteOption(guidToLowerCaseString(option)); }

  // The rest: options_wrapper_info.cpp
  HRESULT bindCatalog(IDatabase* catalog) override;
  HRESULT releaseCatalog() override { return bindCatalog(nullptr); }
  HRESULT getAsXMLString(CXString* text, bool withoutByteOrderMark) override;
  HRESULT setFromXMLString(const CXString& /*text*/) override { return E_NOTIMPL; }
  HRESULT getAsPack(IPack** pack) override;
  HRESULT setFromPack(IPack* /*pack*/) override { return E_NOTIMPL; }
  HRESULT getChangedState(bool* changed) override;
  HRESULT setChangedState(bool changed) override;
  HRESULT getPreferences(CPreferences** preferences) override;
  HRESULT getModuleID(CXString* id) override;
  HRESULT getModuleType(OptionsModuleType* type) override;
  HRESULT getAssetHandlingSet(CXString* name) override;
  HRESULT getInactiveAssetStoreList(IPack** modules) override;
  HRESULT getFileFormatList(IPack** formats) override;
  HRESULT getFilterList(IPack** formats) override;
  HRESULT getAddNewFormatsAutomatically(bool* add) override;
  HRESULT canShowUI(bool* allowed) override;

 private:
  void* findInterface(const IID& iid) override { return iid == kIID ? this : ComObject::findInterface(iid); }

  /// Nothing unless the option depends on the catalog to which the calling thread has tied these options, or on the
  /// thumbnails that it wants.
  std::optional<int32_t> readForThread(const GUID& option) const;
  bool resolveStores();
  template <class Value>
  std::optional<Value> read(std::optional<Value> (OptionValueStore::*getter)(const CXString&), const CXString& name);
  template <class Setter, class Value>
  HRESULT write(Setter setter, const CXString& name, const Value& value);

  const std::shared_ptr<OptionsSource> source_;
  const CXString moduleID_;
  const OptionsModuleType type_;
  const CXString handlingSet_;
  std::mutex lock_;
  /// Set once the stores are, which then stay.
  std::atomic<bool> resolved_ = false;
  std::unique_ptr<OptionValueStore> moduleOptions_;
  std::unique_ptr<OptionValueStore> recentSettings_;
  std::atomic<bool> changed_ = false;
};

/// While it lives, modules on its thread draw thumbnails of that size, and none is optimized, whatever their sets say.
/// So a file can be compared with a record that was made with other settings.
class ThumbnailsOfSize {
 public:
  explicit ThumbnailsOfSize(uint32_t longestEdge);
  ThumbnailsOfSize(const ThumbnailsOfSize&) = delete;
  ThumbnailsOfSize& operator=(const ThumbnailsOfSize&) = delete;
  ~ThumbnailsOfSize();
};
