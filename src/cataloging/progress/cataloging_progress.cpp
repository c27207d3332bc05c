#include "cataloging/progress/cataloging_progress.h"

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/thread/thread_action.h"
#include "base/time/time_text.h"
#include "cataloging/progress/cataloging_progress_dialog.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/picture_reduction.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"

using namespace record_field_uid;

namespace {

constexpr char kUnitPreference[] = "{1EADB0A3-3EB2-4ad5-9EB7-544C0F3354BD}";
constexpr std::chrono::milliseconds kPushPeriod{50};
constexpr uint32_t kDecimals = 2;

MeasurementUnit usersUnit() {
  const auto fallback = static_cast<uint32_t>(MeasurementUnit::kPixels);
  return static_cast<MeasurementUnit>(CPrefs().getPrefInteger(kUnitPreference, fallback));
}

}  // namespace

CCatalogingProgress::CCatalogingProgress(CAppEnv*, ICatalog* catalog, ICategories* categories, bool countingAssets,
                                         CCatalogingProgressDialog* dialog)
    : dialog_(dialog), categories_(categories), countingAssets_(countingAssets), unit_(usersUnit()) {
  if (catalog) catalog->getRecordLayout(layout_.out());
}

void CCatalogingProgress::push(bool always) {
  if (!dialog_ || (!always && std::chrono::steady_clock::now() < lastPush_ + kPushPeriod)) return;
  // The error of the asset at hand stays the pending one.
  const SavedError pending = SavedError::take();
  callInMainThread([this] {
    dialog_->updateAllValues();
    dialog_->pumpMessages();
    return true;
  });
  pending.restore();
  lastPush_ = std::chrono::steady_clock::now();
}

void CCatalogingProgress::startCountingTotal() {
  total_ = 0;
  push(true);
}

void CCatalogingProgress::increaseTotal() {
  ++total_;
  push(false);
}

void CCatalogingProgress::endCountingTotal() {
  countingFinished_ = true;
  push(true);
}

void CCatalogingProgress::setTotalCount(uint32_t total) {
  total_ = total;
  endCountingTotal();
}

void CCatalogingProgress::startCatalogingAsset(const CXString& name) {
  {
    const std::scoped_lock guard(lock_);
    name_ = name;
    fieldText_.clear();
    endOfCategories_.reset();
  }
  push(false);
}

void CCatalogingProgress::endCatalogingAsset(assetProcessingMethod method) {
  if (method == kAssetCounted) return;
  ++processed_;
  if (static_cast<size_t>(method) < counts_.size()) ++counts_[method];
  push(processed_ == total_);
}

bool CCatalogingProgress::getMembers(CXString* name, CXString* fieldText, IPixmap** thumbnail) const {
  const std::scoped_lock guard(lock_);
  if (name) *name = name_;
  if (fieldText) *fieldText = fieldText_;
  if (thumbnail) thumbnail_.handOut(thumbnail);
  return true;
}

void CCatalogingProgress::addFieldText(const GUID& field, const CXString& text) {
  if (field == kAssetID || field == kUnixFileIdentifier || field == kAssetModificationID) return;
  const ErrorSilencer quiet;
  const bool isCategory = field == kCategories;
  CXString label = isCategory ? moduleString(CatalogingText::kCategories) : CXString();
  if (!isCategory &&
      (!layout_ || FAILED(layout_->getFieldName(field, uiuGetModuleDefaultLanguage(), &label, nullptr)))) {
    return;
  }

  const std::scoped_lock guard(lock_);
  if (isCategory && endOfCategories_) {
    const CXString head = fieldText_.substring(0, *endOfCategories_) + u", " + text;
    fieldText_ = head + fieldText_.substring(*endOfCategories_);
    endOfCategories_ = head.length();
    return;
  }
  if (!fieldText_.isEmpty()) fieldText_ += u'\n';
  fieldText_ += label + u": " + text;
  if (isCategory) endOfCategories_ = fieldText_.length();
}

void CCatalogingProgress::setFieldBooleanValue(const GUID& field, bool value) {
  addFieldText(field, cataloging::boolToText(value));
}

void CCatalogingProgress::setFieldIntegerValue(const GUID& field, int32_t value) {
  const ErrorSilencer quiet;
  CXString text(value);
  if (field == kCategories && (!categories_ || FAILED(categories_->getCategoryName(value, &text)))) return;
  if (field == kDataSize || field == kResourceForkSize) text.byteCountToString(static_cast<uint32_t>(value));
  addFieldText(field, text);
}

void CCatalogingProgress::setFieldInt64Value(const GUID& field, int64_t value) {
  addFieldText(field, CXString::fromNumber(value));
}

void CCatalogingProgress::setFieldIntArrayValue(const GUID& field, const int32_t* values, int32_t count) {
  addFieldText(field, cataloging::joinNumbers({values, static_cast<size_t>(count)}));
}

void CCatalogingProgress::setFieldRealValue(const GUID& field, double value) {
  if (field == kHorizontalResolution) horizontalResolution_ = value;
  if (field == kVerticalResolution) verticalResolution_ = value;
  CXString text;
  if (field == kWidth || field == kHeight) {
    text.measurementToString(value, unit_, field == kWidth ? horizontalResolution_ : verticalResolution_);
  } else {
    text.floatToString(value, kDecimals);
  }
  addFieldText(field, text);
}

void CCatalogingProgress::setFieldDateValue(const GUID& field, uint32_t time) {
  addFieldText(field, oiuTimeToStr(time));
}

void CCatalogingProgress::setFieldStringValue(const GUID& field, const CXString& value) { addFieldText(field, value); }

void CCatalogingProgress::setFieldPixmapValue(const GUID& field, IPixmap* picture) {
  if (field != kThumbnail) return;
  const ErrorSilencer quiet;
  // A copy of its own, since the dialog draws it on another thread.
  auto copy = cataloging::reducePicture(picture, {.longestEdge = kThumbnailEdge, .alwaysCopy = true});
  const std::scoped_lock guard(lock_);
  if (copy) thumbnail_ = std::move(copy);
}
