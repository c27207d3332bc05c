/*
 * Carries the values of plug-ins into the record. Each setter hands write() a step that converts
 * and stores one value; write() runs it for every catalog field that the plug-in's field feeds and
 * that may still take a value. A step that succeeds shows the value to the progress, where there
 * is one for its type, and closes the field through `written_`. In the step of base information,
 * some numbers and texts also go straight to `base_`, before any link is followed.
 */
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "cataloging/tag/picture_reduction.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "model/session/app_env.h"

using Progress = CCatalogingProgress;
using record_field_uid::kCategories;

template <class Store>
HRESULT CCatalogerAssetTag::write(const GUID& field, const Store& store, Overwrite overwrite) {
  // Only setString() has something to learn; other values are dropped with success, so that the
  // filter reads on.
  if (learnsOtherLines_) return S_OK;
  if (context_.step == CatalogingStep::kWritingBack) return fail(Error::kNotInitialized);
  for (const tFieldMapEntry& target : targets(field)) {
    const bool again = isWritten(target.field);
    const bool mayRepeat = overwrite == Overwrite::kAlways || (overwrite == Overwrite::kToCombine && target.combine);
    if ((again && !mayRepeat) || !recordTakes(target.field)) continue;
    // A failed step leaves the field open for the next plug-in. Categories are never listed, so
    // that several fields can each add some. A repeated write is not listed twice, and the first
    // module stays on record as the source.
    if (store(target) && !again && target.field != kCategories) written_.push_back({target.field, context_.module});
  }
  return S_OK;
}

/// Always true, so that it can end a chain of steps.
template <class Setter, class... Values>
bool CCatalogerAssetTag::show(Setter setter, const tFieldMapEntry& target, const Values&... values) {
  if (context_.progress) (context_.progress->*setter)(target.field, values...);
  return true;
}

// Gives the result of the last target tried, or S_OK when there was none. A field that has had its
// value in this step is left alone, and a deleted one counts as written, so later values do not
// refill it.
HRESULT CCatalogerAssetTag::deleteValue(const GUID& field) {
  HRESULT last = S_OK;
  const HRESULT allowed = write(field, [&](const tFieldMapEntry& target) {
    return SUCCEEDED(last = context_.record->deleteValue(target.field));
  });
  return FAILED(allowed) ? allowed : last;
}

HRESULT CCatalogerAssetTag::setBool(const GUID& field, bool value) {
  return write(field, [&](const tFieldMapEntry& target) {
    return cataloging::writeBool(context_.record, target, value) &&
           show(&Progress::setFieldBooleanValue, target, value);
  });
}

HRESULT CCatalogerAssetTag::setLong(const GUID& field, int32_t value) {
  // The note in `written_` keeps the first number and also makes write() pass over a target with
  // the same id. The cast wraps negative values: -1 becomes 4,294,967,295.
  if (gathersBaseInfo() && baseNumber(field) && !isWritten(field)) {
    *baseNumber(field) = static_cast<uint32_t>(value);
    written_.push_back({field, context_.module});
  }
  return write(field, [&](const tFieldMapEntry& target) {
    // For the categories, the number adds one category instead of being stored as a value.
    const bool stored = target.field == kCategories ? SUCCEEDED(categories_.addCategory(value))
                                                    : cataloging::writeInteger(context_.record, target, value);
    return stored && show(&Progress::setFieldIntegerValue, target, value);
  });
}

HRESULT CCatalogerAssetTag::setLong64(const GUID& field, int64_t value) {
  return write(field, [&](const tFieldMapEntry& target) {
    return cataloging::writeInteger(context_.record, target, value) &&
           show(&Progress::setFieldInt64Value, target, value);
  });
}

HRESULT CCatalogerAssetTag::setStringListValue(const GUID& field, int32_t entry) {
  return write(field, [&](const tFieldMapEntry& target) -> bool {
    if (target.type == BaseType::kString) {
      // A text field has no list of its own, so the entry is looked up in the list of the
      // plug-in's field.
      const CXString text = cataloging::listEntryText(layout_, field, entry);
      return SUCCEEDED(context_.record->setString(target.field, text)) &&
             show(&Progress::setFieldStringValue, target, text);
    }
    if (target.type != BaseType::kStringList) return fail(CatalogingError::kWrongFieldType);
    if (FAILED(context_.record->setStringListValue(target.field, entry))) return false;
    // setPixmap() uses this for the thumbnail, so the color mode has an effect only if it comes
    // before the picture.
    if (target.field == record_field_uid::kColorMode) colorMode_ = entry;
    // Without a progress the entry's text is not looked up, and the value still counts as stored.
    return !context_.progress ||
           show(&Progress::setFieldStringValue, target, cataloging::listEntryText(layout_, target.field, entry));
  });
}

HRESULT CCatalogerAssetTag::setStringListValues(const GUID& field, const int32_t* entries, int32_t count) {
  // Must come before the cast to size_t, which would turn -1 into a huge length. Zero passes as an
  // empty list.
  if (count < 0) return E_INVALIDARG;
  return write(field, [&](const tFieldMapEntry& target) {
    return cataloging::writeIntegers(context_.record, target, {entries, static_cast<size_t>(count)}) &&
           show(&Progress::setFieldIntArrayValue, target, entries, count);
  });
}

HRESULT CCatalogerAssetTag::setDouble(const GUID& field, double value) {
  return write(field, [&](const tFieldMapEntry& target) {
    return cataloging::writeReal(context_.record, target, value) && show(&Progress::setFieldRealValue, target, value);
  });
}

HRESULT CCatalogerAssetTag::setDate(const GUID& field, uint32_t time) {
  return write(field, [&](const tFieldMapEntry& target) {
    return cataloging::writeDate(context_.record, target, time) && show(&Progress::setFieldDateValue, target, time);
  });
}

// Continues only a text from this step; one that the record had before is replaced. If the earlier
// text is missing, empty or unreadable, the new one stands alone, without a leading carriage
// return.
CXString CCatalogerAssetTag::combinedText(const tFieldMapEntry& target, const CXString& text) const {
  CXString earlier;
  bool present = false;
  if (isWritten(target.field) && SUCCEEDED(context_.record->hasValue(target.field, &present)) && present) {
    context_.record->getString(target.field, &earlier);
  }
  return earlier.isEmpty() ? text : earlier + u'\r' + text;
}

HRESULT CCatalogerAssetTag::setString(const GUID& field, const CXString& value) {
  if (learnsOtherLines_) {
    // Nothing is written here. The lines are collected by plug-in and field, from each target that
    // takes several entries.
    for (const tFieldMapEntry& target : targets(field)) {
      if (!target.takesSeveralEntries) continue;
      for (const CXString& line : cataloging::linesBesideList(layout_, target.field, value)) {
        otherLines_[{context_.module, field}].push_back(line);
      }
    }
    return S_OK;
  }
  if (gathersBaseInfo() && baseText(field) && !isWritten(field)) {
    *baseText(field) = value;
    written_.push_back({field, context_.module});
  }
  // Comes before write(), while `written_` does not yet list the targets that this very text is
  // about to fill.
  NoteOtherText(field, value);
  const auto store = [&](const tFieldMapEntry& target) {
    const bool stored = target.field == kCategories
                            ? categories_.assignFromText(field, value)
                            : cataloging::writeText(context_.record, layout_, target, combinedText(target, value));
    // The progress gets the new text alone: after "one", it is shown "two", while the record holds
    // "one\rtwo".
    return stored && show(&Progress::setFieldStringValue, target, value);
  };
  return write(field, store, Overwrite::kToCombine);
}

HRESULT CCatalogerAssetTag::setBinary(const GUID& field, const void* data, uint32_t size) {
  const auto store = [&](const tFieldMapEntry& target) -> bool {
    if (!cataloging::isBinaryType(target.type)) return fail(CatalogingError::kWrongFieldType);
    return SUCCEEDED(context_.record->setBinary(target.field, data, size));
  };
  // A field that continues references may be stored again in the same step; any other keeps its
  // first data.
  return write(field, store, continuesReferences(field) ? Overwrite::kAlways : Overwrite::kNever);
}

HRESULT CCatalogerAssetTag::setPixmap(const GUID& field, IPixmap* picture) {
  if (!picture && context_.isWriting()) return E_FAIL;
  CInterfacePtr<IPixmap> fullSize;
  return write(field, [&](const tFieldMapEntry& target) -> bool {
    if (target.type != BaseType::kPicture) return fail(CatalogingError::kWrongFieldType);
    const bool isThumbnail = target.field == record_field_uid::kThumbnail;
    // Made when the first target other than the thumbnail needs it, then shared by the rest. The
    // thumbnail is made from the original picture. If either comes out null, nothing is stored and
    // the field stays open.
    if (!isThumbnail && !fullSize) fullSize = cataloging::reducePicture(picture, {});
    const auto stored = isThumbnail ? cataloging::makeThumbnail(picture, colorMode_, context_.env->options) : fullSize;
    return stored && SUCCEEDED(context_.record->setPixmap(target.field, stored)) &&
           show(&Progress::setFieldPixmapValue, target, stored.get());
  });
}
