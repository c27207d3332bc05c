/*
 * Keeps a record's field values in a pack, beside a list of the fields marked undefined. Puts go
 * through valuesToChange, which makes the pack if need be and drops the cached split, and then
 * through defineIfStored, which removes the field's marks after a success. Typed reads go through
 * requireValues and fail while there is no pack. The split into large binary values and the rest
 * is computed on first request and kept until valuesToChange or setValuesPack drops it.
 */
#include "components/record/record_obj.h"

#include <algorithm>

#include "base/pack/pack.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "components/id_list/mem_id_list.h"
#include "components/pack/pack.h"

namespace {

constexpr FourCC kValuesKey = "Data"_fcc;
constexpr FourCC kUndefinedKey = "Undf"_fcc;

/// A GUID stored as bytes still counts as small.
constexpr size_t kMaxSmallBinarySize = 16;

// 16 bytes are small and 17 are large. Only kByte values qualify, however long a string or an
// array may be.
bool isLargeBinary(PackView value) {
  return value.type() == pack_type::kByte && value.data().size() > kMaxSmallBinarySize;
}

int64_t dataSize(IPack* pack) {
  int32_t size = 0;
  if (pack) pack->getDataSize(&size);
  return size;
}

CInterfacePtr<IPack> marksToPack(std::span<const int32_t> fields) {
  Pack list = Pack::list();
  if (!list || !std::ranges::all_of(fields, [&](int32_t field) { return list.appendLong(field); })) return nullptr;
  return makeObject<CPack>(OwnedHandle(list.detach()));
}

std::optional<std::vector<int32_t>> marksFromPack(PackView list) {
  std::vector<int32_t> fields;
  PackIterator item = list.begin();
  for (; item != std::default_sentinel; ++item) {
    const auto field = item->value.as<int32_t>();
    if (!field) return std::nullopt;
    fields.push_back(*field);
  }
  if (item.damaged()) return std::nullopt;
  return fields;
}

}  // namespace

// Interface is deduced from the method, so one that IPack inherits fits too. The arguments have
// types of their own and convert at the call, as nullptr does in getBoolOrLong.
template <class Interface, class... Parameters, class... Arguments>
HRESULT CRecordObj::readValues(HRESULT (Interface::*read)(Parameters...), Arguments... arguments) const {
  return requireValues() ? (values_.get()->*read)(arguments...) : E_FAIL;
}

// As in the other puts, the split is dropped before the attempt, so even a failed put costs it,
// while marks go only after a success.
HRESULT CRecordObj::putBool(int32_t field, bool value) {
  return defineIfStored(field, valuesToChange()->recPutBool(field, value));
}

HRESULT CRecordObj::putLong(int32_t field, int32_t value) {
  return defineIfStored(field, valuesToChange()->recPutLong(field, value));
}

HRESULT CRecordObj::putInt64(int32_t field, int64_t value) {
  return defineIfStored(field, toResult(packs::put(valuesToChange(), field, value)));
}

HRESULT CRecordObj::putDouble(int32_t field, double value) {
  return defineIfStored(field, valuesToChange()->recPutDouble(field, value));
}

HRESULT CRecordObj::putString(int32_t field, const CXString& text) {
  return defineIfStored(field, valuesToChange()->recPutString(field, text));
}

HRESULT CRecordObj::putBytes(int32_t field, const void* data, int32_t size) {
  return defineIfStored(field, valuesToChange()->recPutBytes(field, data, size));
}

HRESULT CRecordObj::putLongArray(int32_t field, const int32_t* values, int32_t count) {
  return defineIfStored(field, valuesToChange()->recPutLongArray(field, values, count));
}

// Having no values is an answer here, not an error as in the typed getters.
HRESULT CRecordObj::hasValue(int32_t field, bool* present) {
  *present = false;
  return values_ ? values_->recHasKey(field, present) : S_OK;
}

HRESULT CRecordObj::getValueCount(int32_t* count) {
  *count = 0;
  return values_ ? values_->countItems(count) : S_OK;
}

HRESULT CRecordObj::getFieldIDAt(int32_t index, int32_t* field) {
  FourCC key = 0;
  const HRESULT result = readValues(&IPack::recGetKeyAt, index, &key);
  if (SUCCEEDED(result)) *field = static_cast<int32_t>(key);
  return result;
}

HRESULT CRecordObj::getBool(int32_t field, bool* value) { return readValues(&IPack::recGetBool, field, value); }

HRESULT CRecordObj::getLong(int32_t field, int32_t* value) { return readValues(&IPack::recGetLong, field, value); }

HRESULT CRecordObj::getInt64(int32_t field, int64_t* value) {
  return toResult(requireValues() && packs::read(values_, field, value));
}

HRESULT CRecordObj::getDouble(int32_t field, double* value) { return readValues(&IPack::recGetDouble, field, value); }

HRESULT CRecordObj::getString(int32_t field, CXString* text) { return readValues(&IPack::recGetString, field, text); }

HRESULT CRecordObj::getBytes(int32_t field, void* buffer, int32_t* size) {
  return readValues(&IPack::recGetData, field, buffer, size);
}

HRESULT CRecordObj::getLongArray(int32_t field, int32_t* values, int32_t* count) {
  return readValues(&IPack::recGetLongArray, field, values, count);
}

HRESULT CRecordObj::getLongConverted(int32_t field, int32_t* value) {
  // Reads the value as an array with room for one element, which leaves any conversion to
  // recGetLongArray.
  int32_t count = 1;
  return getLongArray(field, value, &count);
}

// Looks at the stored type first: a long is read as it is, a bool becomes 0 or 1, and another type
// is an error.
HRESULT CRecordObj::getBoolOrLong(int32_t field, int32_t* value) {
  FourCC type = 0;
  if (FAILED(readValues(&IPack::recGetItemInfo, field, &type, nullptr))) return E_FAIL;
  if (type == pack_type::kLong) return getLong(field, value);
  if (type != pack_type::kBool) return fail(Error::kBadArgument);

  bool flag = false;
  if (FAILED(getBool(field, &flag))) return E_FAIL;
  *value = flag;
  return S_OK;
}

// requireValues comes first, as valuesToChange alone would make an empty pack. No mark is set;
// setUndefined does both.
HRESULT CRecordObj::deleteValue(int32_t field) {
  return requireValues() ? valuesToChange()->recDeleteItem(field) : E_FAIL;
}

HRESULT CRecordObj::getLargeBinaryValues(IPack** values, bool* present) {
  return handOutSplit(&Split::largeBinaryValues, values, present);
}

HRESULT CRecordObj::getRemainingValues(IPack** values, bool* present) {
  return handOutSplit(&Split::remainingValues, values, present);
}

HRESULT CRecordObj::getValuesPack(IPack** values) {
  if (!values_) values_ = makeObject<CPack>();
  return values_.handOut(values);
}

HRESULT CRecordObj::setValuesPack(IPack* values) {
  values_ = values;
  split_.reset();
  return S_OK;
}

// Writes only what exists, so a record without values or marks gives an empty pack. The record ID
// is not saved, and a load leaves it alone.
HRESULT CRecordObj::saveRecordToPack(IPack** pack) {
  *pack = nullptr;
  auto saved = makeObject<CPack>();
  if (values_ && !packs::put(saved, kValuesKey, values_)) return E_FAIL;
  if (undefinedFields_ && !packs::put(saved, kUndefinedKey, marksToPack(*undefinedFields_))) return E_FAIL;
  return saved.handOut(pack);
}

HRESULT CRecordObj::loadRecordFromPack(IPack* pack) {
  // Taken first, as it also keeps the pack alive should it be this record's own.
  const packs::LockedBytes source(pack);
  // Cleared before the checks, so a failed load leaves none of the old values or marks.
  setValuesPack(nullptr);
  undefinedFields_.reset();
  if (!pack) return fail(Error::kBadArgument);

  bool hasValues = false;
  bool hasMarks = false;
  if (FAILED(pack->recHasKey(kValuesKey, &hasValues)) || FAILED(pack->recHasKey(kUndefinedKey, &hasMarks))) {
    return E_FAIL;
  }
  if (hasValues && !packs::read(pack, kValuesKey, &values_)) return E_FAIL;
  if (!hasMarks) return S_OK;

  undefinedFields_ = marksFromPack(source.view()[kUndefinedKey]);
  if (!undefinedFields_) return fail(Error::kBadArgument, upkCodeText(kUndefinedKey));
  return S_OK;
}

HRESULT CRecordObj::getMemorySize(int32_t* size) {
  // Summed in 64 bits and capped at INT32_MAX, as the parts together could exceed what size can
  // hold.
  int64_t total = sizeof *this + dataSize(values_);
  if (undefinedFields_) total += std::span(*undefinedFields_).size_bytes();
  if (split_) total += dataSize(split_->largeBinaryValues) + dataSize(split_->remainingValues);
  *size = static_cast<int32_t>(std::min<int64_t>(total, INT32_MAX));
  return S_OK;
}

HRESULT CRecordObj::mergeRecord(IRecord* other) {
  if (!other) return fail(Error::kBadArgument);
  CInterfacePtr<IPack> otherValues;
  if (FAILED(other->getValuesPack(otherValues.out())) || FAILED(valuesToChange()->mergeFrom(otherValues)))
    return E_FAIL;

  const auto otherMarks = makeObject<CMemIDList>();
  if (FAILED(other->getUndefinedFieldIDs(otherMarks))) return E_FAIL;
  const auto fields = id_lists::read(otherMarks);
  if (!fields) return E_FAIL;
  for (const int32_t field : *fields) {
    // Runs after the values are merged, so a value from either side wins: if other marks field 7
    // and this record has a value for it, no mark is added.
    if (!packs::has(values_, field)) markUndefined(field);
  }
  return S_OK;
}

HRESULT CRecordObj::setRecordID(int32_t id) {
  recordID_ = id;
  return S_OK;
}

HRESULT CRecordObj::getRecordID(int32_t* id) {
  *id = recordID_;
  return S_OK;
}

// Leaves a stored value in place; setUndefined is the one that deletes it.
HRESULT CRecordObj::markUndefined(int32_t field) {
  if (!undefinedFields_) undefinedFields_.emplace();
  undefinedFields_->push_back(field);
  return S_OK;
}

HRESULT CRecordObj::setUndefined(int32_t field) {
  // Presence is checked first, since deletion fails in a record without values. A failed deletion
  // adds no mark.
  if (packs::has(values_, field) && FAILED(deleteValue(field))) return E_FAIL;
  return markUndefined(field);
}

HRESULT CRecordObj::getUndefinedFieldIDs(IIDList* fields) {
  if (FAILED(fields->clear())) return E_FAIL;
  if (!undefinedFields_) return S_OK;
  const auto add = [&](int32_t field) { return SUCCEEDED(fields->addID(field, nullptr, nullptr)); };
  return toResult(std::ranges::all_of(*undefinedFields_, add));
}

HRESULT CRecordObj::clearUndefined() {
  // Drops the list itself, so saving writes no kUndefinedKey item. defineIfStored can leave an
  // empty list, which is still saved.
  undefinedFields_.reset();
  return S_OK;
}

// With a long in field 1 and 40 bytes in field 2, the large half gets 2 and the rest keeps 1. With
// no large value, the large half is an empty pack and the rest is null; with no bytes at all, both
// are null.
std::optional<CRecordObj::Split> CRecordObj::split(IPack* values) {
  const packs::LockedBytes source(values);
  if (source.bytes().empty()) return Split{};

  Split halves{makeObject<CPack>(), nullptr};
  for (const PackItem& item : source.view()) {
    if (!isLargeBinary(item.value)) continue;
    // Cloned only at the first large value. Deletions go to the clone, so the walk over source is
    // not disturbed.
    if (!halves.remainingValues && FAILED(values->clone(halves.remainingValues.out()))) return std::nullopt;
    if (!packs::put(halves.largeBinaryValues, item.key, item.value.data())) return std::nullopt;
    if (FAILED(halves.remainingValues->recDeleteItem(item.key))) return std::nullopt;
  }
  return halves;
}

IPack* CRecordObj::valuesToChange() {
  if (!values_) values_ = makeObject<CPack>();
  split_.reset();
  return values_;
}

HRESULT CRecordObj::defineIfStored(int32_t field, HRESULT stored) {
  // Each repeat goes: marks of 5, 7, 5 become just 7 when 5 is put.
  if (SUCCEEDED(stored) && undefinedFields_) std::erase(*undefinedFields_, field);
  return stored;
}

bool CRecordObj::requireValues() const { return values_ || reportError(Error::kBadArgument); }

HRESULT CRecordObj::handOutSplit(CInterfacePtr<IPack> Split::*half, IPack** values, bool* present) {
  // A failed split is not kept, so the next call tries again.
  if (!split_) split_ = split(values_);
  // A null half is still a success, with present false. The copied pointer holds a reference for
  // the caller, while the cache keeps its own.
  CInterfacePtr<IPack> pack = split_ ? *split_.*half : nullptr;
  if (present) *present = pack != nullptr;
  *values = pack.detach();
  return toResult(split_.has_value());
}
