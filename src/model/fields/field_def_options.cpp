/*
 * Keeps flags, initial value and value interpretation in one options pack, which `loadPack` reads
 * once and `putOption` changes. Getters silence errors and fall back to defaults, while setters
 * call `loadPack` themselves and so report a failed read. Setting flags or an initial value that
 * is already in force leaves the pack unmarked, and `saveOptions` then has nothing to write. The
 * categories field uses the pack of the whole layout instead of one of its own.
 */
#include "base/error/error.h"
#include "base/time/time_text.h"
#include "base/values/pack_access.h"
#include "model/fields/field_def.h"
#include "model/fields/field_options.h"

namespace {

constexpr int32_t kOrdinaryFlags =
    field_flag::kLinkToAllMatching | field_flag::kLinkWhenAdding | field_flag::kLinkWhenUpdating;
constexpr int32_t kCategoriesFieldFlags =
    kOrdinaryFlags | field_flag::kUserEditable | field_flag::kReadAllWhenAdding | field_flag::kReadAllWhenUpdating;

/// A date must be the same one for everybody, whatever their locale. One without a time is stored as its number.
CXString portableValue(const CXString& text, BaseType type, ValueInterpretation interpretation) {
  uint32_t time = 0;
  // A text that cannot be read as a date is kept as typed.
  if (type == BaseType::kDate) return oiuStrToTime(text, &time) ? oiuTimeToUniversalTimeStr(time) : text;
  const bool isPacked = type == BaseType::kInteger &&
                        ((interpretation == ValueInterpretation::kDateOnly && oiuStrToDateOnly(text, &time)) ||
                         (interpretation == ValueInterpretation::kPeriod && oiuStrToTimeOnly(text, &time)));
  return isPacked ? CXString::fromNumber(time) : text;
}

}  // namespace

bool CFieldDef::loadPack() {
  if (!checkBound()) return false;
  if (cache_.options) return true;

  // A failed read must not pass for an empty pack, which `Save` would write over the stored one.
  CInterfacePtr<IPack> stored;
  if (isCategoriesField()) {
    if (FAILED(layout_->getLayoutPack(stored.out()))) return false;
  } else if (!newlyCreated_ && FAILED(layout_->getFieldPack(uid_, stored.out()))) {
    return false;
  }
  // A pack of kind 0 is replaced by a record pack, which options can be put into by key.
  cache_.options = packs::kind(stored) == 0 ? newRecordPack() : stored;
  return cache_.options != nullptr;
}

template <class Value>
bool CFieldDef::putOption(FourCC key, const Value& value) {
  if (!loadPack() || !packs::put(cache_.options, key, value)) return false;
  cache_.optionsChanged = true;
  return true;
}

int32_t CFieldDef::defaultFlags() const {
  if (isCategoriesField()) return kCategoriesFieldFlags;
  const built_in::Field* row = field_option::findBuiltIn(table_, uid_);
  // Of a built-in field's flags only these four can be defaults; others in its row are masked out.
  return row ? row->flags() & (kOrdinaryFlags | field_flag::kUserEditable) : kOrdinaryFlags;
}

int32_t CFieldDef::GetFlags() {
  const ErrorSilencer silence;
  const auto stored = loadPack() ? packs::find<int32_t>(cache_.options, field_property::kFlags) : std::nullopt;
  return stored ? *stored : defaultFlags();
}

bool CFieldDef::SetFlags(int32_t flags) {
  // `GetFlags` hides a failed read behind the defaults, so loading is checked first. Otherwise
  // setting flags equal to the defaults would seem to succeed on an unreadable field.
  return loadPack() && (flags == GetFlags() || putOption(field_property::kFlags, flags));
}

bool CFieldDef::setFlag(int32_t flag, bool on) {
  // The first change stores the whole set, defaults included: 0x8C with the mandatory flag 0x200
  // becomes 0x28C.
  return loadPack() && SetFlags(on ? GetFlags() | flag : GetFlags() & ~flag);
}

CXString CFieldDef::GetInitialValue() {
  const ErrorSilencer silence;
  if (!loadPack()) return {};
  return packs::find<CXString>(cache_.options, field_option::kInitialValue).value_or(CXString());
}

bool CFieldDef::SetInitialValue(const CXString& value) {
  if (!loadPack() || !loadType()) return false;
  // The conversion uses the interpretation in force now, so set that first; changing it later does
  // not convert a stored value.
  const CXString stored = portableValue(value, type(), getValueInterpretation());
  return stored == GetInitialValue() || putOption(field_option::kInitialValue, stored);
}

ValueInterpretation CFieldDef::getValueInterpretation() {
  const ErrorSilencer silence;
  auto interpretation = ValueInterpretation::kNone;
  if (loadPack()) packs::readIfPresent(cache_.options, field_property::kValueInterpretation, &interpretation);
  return interpretation;
}

bool CFieldDef::setValueInterpretation(ValueInterpretation interpretation) {
  return putOption(field_property::kValueInterpretation, interpretation);
}

// `putOption` is a template defined in this file, so the link methods reach it through this
// ordinary method.
bool CFieldDef::storeCustomLinks(IPack* links) { return putOption(field_option::kLinks, links); }
