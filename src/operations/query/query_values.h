// The values of conditions, read from text. A text that cannot be read is reported.
#pragma once

#include <vector>

#include "base/pack/pack_types.h"
#include "operations/query/comparisons.h"

struct IStringListTable;

struct ConditionValue {
  template <class T>
  static ConditionValue of(FourCC type, T value, int32_t flags = 0) {
    const auto* first = reinterpret_cast<const uint8_t*>(&value);
    return {type, {first, first + sizeof value}, flags};
  }
  static ConditionValue ofText(const CXString& text);
  /// Without a time of day, the rest of the day from then on is meant.
  static ConditionValue ofDate(uint32_t time, bool hasTimeOfDay);
  /// For the comparisons that only ask whether there is a value.
  static ConditionValue none() { return {"text"_fcc, {}}; }

  bool addTo(IQuery* query, Combination combination, int32_t field, QueryOperator op) const;

  FourCC type;
  std::vector<uint8_t> bytes;
  int32_t flags = 0;
};

struct QueryDate {
  uint32_t time = 0;
  bool hasTimeOfDay = false;  ///< Else the whole day is meant.
};

/// A date, with or without a time of day; or "$today" or "$now", each with an offset such as "-1d12h".
std::optional<QueryDate> parseDate(const CXString& text);
std::optional<ConditionValue> parseDateValue(const CXString& text);

/// Takes "-5" as well as the stored form, in which the digits after the sign are those of the bit pattern.
int64_t parseInt64(const CXString& text);

/// The ID of the entry with that text, in the first of the languages that has one.
std::optional<int32_t> findEntryByText(IStringListTable* list, const CXString& text, std::span<const uint8_t> languages,
                                       tStringComparisonMode mode);
