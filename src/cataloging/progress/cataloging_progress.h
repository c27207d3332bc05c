// What a cataloging run has done so far, and what it has found in the asset at hand. The run's thread writes; any
// thread may read or cancel. With a dialog, events are pushed to it; without one, a dialog may pull them when idle.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <mutex>
#include <optional>
#include <stop_token>

#include "base/text/cxstring.h"
#include "cataloging/run/processing_method.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/com/interface_ptr.h"

class CCatalogingProgressDialog;
struct CAppEnv;

class CCatalogingProgress {
 public:
  static constexpr uint32_t kThumbnailEdge = 192;

  /// `dialog` may be null, and otherwise must outlive the events.
  CCatalogingProgress(CAppEnv* env, ICatalog* catalog, ICategories* categories, bool countingAssets,
                      CCatalogingProgressDialog* dialog);

  void startCountingTotal();
  void increaseTotal();
  void endCountingTotal();
  void setTotalCount(uint32_t total);
  void startCatalogingAsset(const CXString& name);
  void endCatalogingAsset(assetProcessingMethod method);

  bool getCanceled() const { return canceled_; }
  bool isCanceled() const { return canceled_; }
  void setCanceled() {
    canceled_ = true;
    cancelSource_.request_stop();
  }
  std::stop_token cancelToken() const { return cancelSource_.get_token(); }
  bool getCountingAssets() const { return countingAssets_; }
  bool hasFinishedCounting() const { return countingFinished_; }
  uint32_t total() const { return total_; }
  uint32_t processed() const { return processed_; }
  /// How many assets have ended that way.
  uint32_t count(assetProcessingMethod method) const { return counts_.at(method); }
  /// Of the asset at hand. Each out argument may be null.
  bool getMembers(CXString* name, CXString* fieldText, IPixmap** thumbnail) const;

  void setFieldBooleanValue(const GUID& field, bool value);
  void setFieldIntegerValue(const GUID& field, int32_t value);
  void setFieldInt64Value(const GUID& field, int64_t value);
  void setFieldIntArrayValue(const GUID& field, const int32_t* values, int32_t count);
  void setFieldRealValue(const GUID& field, double value);
  void setFieldDateValue(const GUID& field, uint32_t time);
  void setFieldStringValue(const GUID& field, const CXString& value);
  void setFieldBinaryValue(const GUID& /*field*/, const void* /*data*/, uint32_t /*size*/) {}
  void setFieldPixmapValue(const GUID& field, IPixmap* picture);

 private:
  void addFieldText(const GUID& field, const CXString& text);
  /// Lets the dialog catch up. Unless `always`, not more often than the eye can follow.
  void push(bool always);

  CCatalogingProgressDialog* const dialog_;
  const CInterfacePtr<ICategories> categories_;
  CInterfacePtr<ITableLayout> layout_;
  const bool countingAssets_;
  MeasurementUnit unit_;
  double horizontalResolution_ = 0;
  double verticalResolution_ = 0;
  std::chrono::steady_clock::time_point lastPush_;

  std::atomic<uint32_t> total_ = 0;
  std::atomic<uint32_t> processed_ = 0;
  std::array<std::atomic<uint32_t>, kAssetFailed + 1> counts_{};
  std::atomic<bool> countingFinished_ = false;
  std::atomic<bool> canceled_ = false;
  std::stop_source cancelSource_;

  mutable std::mutex lock_;
  CXString name_;
  CXString fieldText_;
  std::optional<uint32_t> endOfCategories_;
  CInterfacePtr<IPixmap> thumbnail_;
};
