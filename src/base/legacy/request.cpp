/*
 * Reads and writes the parts of one query condition held in a record pack. Constant items pair a
 * key with a pack type, and the public calls hand the request to them. Three byte values and the
 * text, fixed and long operands sit directly in the request. The KW, thumb and date operands are
 * records of their own under the same operand key: one helper takes such a record out, another
 * builds and stores it. No state is kept between calls.
 */
#include "base/legacy/request.h"

#include "base/legacy/pack_item.h"
#include "base/pack/pack.h"

using namespace legacy;

namespace {

constexpr ByteItem kBoolOperation{"Bool"_fcc, pack_type::kByte};
constexpr ByteItem kField{"Fild"_fcc, pack_type::kByte};
constexpr ByteItem kOperation{"Oprt"_fcc, pack_type::kByte};

// The four operand items share this key, so the getter to use depends on which setter stored the
// operand.
constexpr FourCC kOperandKey = "Oprd"_fcc;
constexpr TextItem kTextOperand{kOperandKey};
// Differs from the long item only in its pack type; both take a plain int32_t, and nothing here
// converts the value.
constexpr LongItem kFixedOperand{kOperandKey, pack_type::kFixed};
constexpr LongItem kLongOperand{kOperandKey, pack_type::kLong};
constexpr NestedItem kNestedOperand{kOperandKey};

// The items of nested operands.
constexpr LongItem kKeywordID{"KWID"_fcc, pack_type::kLong};
// Shared by the KW and date operands, as the text item is by the KW and thumb operands.
constexpr LongItem kFlags{"Flgs"_fcc, pack_type::kLong};
constexpr LongItem kMean{"ThMn"_fcc, pack_type::kLong};
constexpr LongItem kDeviation{"ThDv"_fcc, pack_type::kLong};
constexpr LongItem kDate{"Date"_fcc, pack_type::kLong};
constexpr TextItem kText{"Strg"_fcc};

Pack nestedOperand(ConstHandle request) {
  Pack operand;
  // The result is not checked here; callers test the returned Pack before they read from it.
  kNestedOperand.get(request, operand.out());
  return operand;
}

bool setNestedOperand(const LongItem& firstItem, int32_t first, const LongItem& secondItem, int32_t second,
                      const uisString255* text, Handle request) {
  // The record is completed before the last step stores it, so a failure while building it leaves
  // the request untouched. A null text adds no text item.
  const Pack operand = Pack::record();
  return operand && firstItem.set(first, operand.get()) && secondItem.set(second, operand.get()) &&
         (!text || kText.set(text, operand.get())) && kNestedOperand.set(operand.get(), request);
}

}  // namespace

bool urtGetRequestBoolOperation(ConstHandle request, uint8_t* value) { return kBoolOperation.get(request, value); }

bool urtSetRequestBoolOperation(uint8_t value, Handle request) { return kBoolOperation.set(value, request); }

bool urtGetRequestField(ConstHandle request, uint8_t* value) { return kField.get(request, value); }

bool urtSetRequestField(uint8_t value, Handle request) { return kField.set(value, request); }

bool urtGetRequestOperation(ConstHandle request, uint8_t* value) { return kOperation.get(request, value); }

bool urtSetRequestOperation(uint8_t value, Handle request) { return kOperation.set(value, request); }

bool urtGetRequestStringOperand(ConstHandle request, int32_t capacity, uisString255* text) {
  return kTextOperand.get(request, capacity, text);
}

bool urtSetRequestStringOperand(const uisString255* text, Handle request) { return kTextOperand.set(text, request); }

bool urtGetRequestFixedOperand(ConstHandle request, int32_t* value) { return kFixedOperand.get(request, value); }

bool urtSetRequestFixedOperand(int32_t value, Handle request) { return kFixedOperand.set(value, request); }

bool urtGetRequestLongOperand(ConstHandle request, int32_t* value) { return kLongOperand.get(request, value); }

bool urtSetRequestLongOperand(int32_t value, Handle request) { return kLongOperand.set(value, request); }

bool urtGetRequestKWOperand(ConstHandle request, int32_t* keywordID, int32_t* flags, int32_t capacity,
                            uisString255* text) {
  const Pack operand = nestedOperand(request);
  // The chain stops at the first item that fails, so the outputs before it may already be written
  // when the answer is false.
  return operand && kKeywordID.get(operand.get(), keywordID) && kFlags.get(operand.get(), flags) &&
         kText.get(operand.get(), capacity, text);
}

bool urtSetRequestKWOperand(int32_t keywordID, int32_t flags, const uisString255* text, Handle request) {
  return setNestedOperand(kKeywordID, keywordID, kFlags, flags, text, request);
}

bool urtGetRequestThumbOperand(ConstHandle request, int32_t* mean, int32_t* deviation, int32_t capacity,
                               uisString255* text) {
  const Pack operand = nestedOperand(request);
  return operand && kMean.get(operand.get(), mean) && kDeviation.get(operand.get(), deviation) &&
         kText.get(operand.get(), capacity, text);
}

bool urtSetRequestThumbOperand(int32_t mean, int32_t deviation, const uisString255* text, Handle request) {
  return setNestedOperand(kMean, mean, kDeviation, deviation, text, request);
}

bool urtGetRequestDateOperand(ConstHandle request, uint32_t* time, int32_t* flags) {
  const Pack operand = nestedOperand(request);
  return operand && kDate.get(operand.get(), time) && kFlags.get(operand.get(), flags);
}

bool urtSetRequestDateOperand(uint32_t time, int32_t flags, Handle request) {
  // The cast keeps all 32 bits: a time of 3,000,000,000 is passed on as -1,294,967,296.
  return setNestedOperand(kDate, static_cast<int32_t>(time), kFlags, flags, nullptr, request);
}
