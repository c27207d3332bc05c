// How assets are cataloged under the session's default asset handling set. It keeps no values of its own, and is safe
// to call from any thread. Most of these settings are read from the set itself, whatever has been written here.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/options/option_ids.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"

class CAssetFormats;
class CAssetReference;
class CAssetStorages;
class CPictaraSession;
struct CAppEnv;

class CCatalogingOptions final : public CObjectHeap {
 public:
  CCatalogingOptions();
  ~CCatalogingOptions() override;

  bool initialize(CPictaraSession* session);
  void reset() override;
  bool getPictaraSession(CPictaraSession** session) const;

  bool getAddDuplicateAssets(bool* on) { return getSwitch(option_id::kHandleDuplicates, on); }
  bool setAddDuplicateAssets(bool on) { return setIntValue(option_id::kHandleDuplicates, on); }
  bool getCopyAssetToCentralLocation(bool* on) { return getSwitch(option_id::kCopyToCentralAssetLocation, on); }
  bool setCopyAssetToCentralLocation(bool on) { return setIntValue(option_id::kCopyToCentralAssetLocation, on); }
  bool getExcludeDamagedAssets(bool* on) { return getSwitch(option_id::kExcludeDamagedAssets, on); }
  bool setExcludeDamagedAssets(bool on) { return setIntValue(option_id::kExcludeDamagedAssets, on); }
  bool getOptimizeThumbnailsAutomatically(bool* on) { return getSwitch(option_id::kOptimizeThumbnail, on); }
  bool setOptimizeThumbnailsAutomatically(bool on) { return setIntValue(option_id::kOptimizeThumbnail, on); }
  bool getResolveShortcuts(bool* on) { return getSwitch(option_id::kResolveLinkedAsset, on); }
  bool setResolveShortcuts(bool on) { return setIntValue(option_id::kResolveLinkedAsset, on); }

  /// Both run from 0 to 2.
  bool getCatalogingAction(uint32_t* action) { return getChoice(option_id::kAddAndUpdate, action); }
  bool setCatalogingAction(uint32_t action);
  bool getThumbnailSource(uint32_t* source) { return getChoice(option_id::kThumbnailSource, source); }
  bool setThumbnailSource(uint32_t source);

  /// 0 for normal, 1 for high.
  bool getLineartThumbnailQuality(uint32_t* quality) { return getQuality(option_id::kQualityLineArt, quality); }
  bool setLineartThumbnailQuality(uint32_t quality) { return setQuality(option_id::kQualityLineArt, quality); }
  bool getGrayscaleThumbnailQuality(uint32_t* quality) { return getQuality(option_id::kQualityGrayscale, quality); }
  bool setGrayscaleThumbnailQuality(uint32_t quality) { return setQuality(option_id::kQualityGrayscale, quality); }
  bool getColorThumbnailQuality(uint32_t* quality) { return getQuality(option_id::kQualityColor, quality); }
  bool setColorThumbnailQuality(uint32_t quality) { return setQuality(option_id::kQualityColor, quality); }

  bool getExcludedAssets(std::vector<CRefPtr<CAssetReference>>* references);
  bool setExcludedAssets(const std::vector<CRefPtr<CAssetReference>>& references);

  // ---- Of a named set
  bool getCatalogAllFormats(const CXString& setName, bool* on);
  bool setCatalogAllFormats(const CXString& setName, bool on);
  bool getAssetFormats(const CXString& setName, CAssetFormats** formats);
  bool getAssetStorages(const CXString& setName, CAssetStorages** storages);

  // ---- Any option
  bool hasValue(const GUID& option, bool* present);
  bool getIntValue(const GUID& option, int32_t* value);
  bool setIntValue(const GUID& option, int32_t value);
  bool getStringValue(const GUID& option, CXString* value);
  bool setStringValue(const GUID& option, const CXString& value);
  bool getBinaryValueSize(const GUID& option, uint32_t* size);
  bool getBinaryValue(const GUID& option, void* buffer, uint32_t capacity);
  bool setBinaryValue(const GUID& option, const void* data, uint32_t size);

  bool getAsXML(CXString* text);
  /// Fails: a handling set's options cannot be imported.
  bool loadFromXML(const CXString& text);

 private:
  CRefPtr<CPictaraSession> boundSession() const;
  /// Null `setName` stands for the default set.
  CAppEnv* environment(const CXString* setName = nullptr) const;
  bool getSwitch(const GUID& option, bool* on);
  bool getChoice(const GUID& option, uint32_t* choice);
  bool getQuality(int32_t bit, uint32_t* quality);
  bool setQuality(int32_t bit, uint32_t quality);

  SharedRef<CPictaraSession> session_;
};
