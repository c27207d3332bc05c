#include "base/containers/value_list.h"

#include <optional>

namespace {

constexpr int32_t kValueSize = sizeof(int32_t);

bool holds(ConstHandle list, int32_t index) { return index >= 0 && index < uplListSize(list); }

std::optional<int32_t> firstAnswering(bool answer, ConstHandle list, bool backwards, ValueListCallback predicate,
                                      void* context) {
  const std::span<const int32_t> values = handleItems<int32_t>(list);
  for (size_t i = 0; i < values.size(); ++i) {
    const int32_t value = values[backwards ? values.size() - 1 - i : i];
    if (predicate(value, context) == answer) return value;
  }
  return std::nullopt;
}

}  // namespace

bool uplNewList(Handle* list) { return ommNewHdl(0, list); }
void uplDisposeList(Handle list) { ommDisposeHdl(list); }
int32_t uplListSize(ConstHandle list) { return ommGetHdlSize(list) / kValueSize; }

bool uplInsertInList(Handle list, int32_t value, int32_t index) {
  if (!list || index < 0 || index > uplListSize(list)) return false;
  const HandleLock movable(list, false);
  return ummInsertBytesIntoHandle(list, index * kValueSize, kValueSize, &value);
}

bool uplAppendToList(Handle list, int32_t value) { return uplInsertInList(list, value, uplListSize(list)); }

bool uplDeleteFromList(Handle list, int32_t index) {
  return holds(list, index) && ummDeleteBytesFromHandle(list, index * kValueSize, kValueSize);
}

bool uplDeleteThis(Handle list, int32_t value) { return uplDeleteFromList(list, uplGetIndex(list, value)); }

void uplDeleteAll(Handle list) {
  if (list) ommResizeHdl(list, 0);
}

int32_t uplGetFromList(ConstHandle list, int32_t index) {
  return holds(list, index) ? handleItems<int32_t>(list)[index] : 0;
}

void uplPutInList(Handle list, int32_t index, int32_t value) {
  if (holds(list, index)) handleItems<int32_t>(list)[index] = value;
}

int32_t uplGetIndex(ConstHandle list, int32_t value) {
  const std::span<const int32_t> values = handleItems<int32_t>(list);
  const auto found = std::ranges::find(values, value);
  return found == values.end() ? -1 : static_cast<int32_t>(found - values.begin());
}

int32_t uplFindInList(ConstHandle list, bool backwards, ValueListCallback matches, void* context) {
  return firstAnswering(true, list, backwards, matches, context).value_or(0);
}

bool uplFor(ConstHandle list, bool backwards, int32_t first, int32_t last, ValueListCallback function, void* context) {
  first = std::max(first, 0);
  last = std::min(last, uplListSize(list) - 1);
  bool result = true;
  for (int32_t i = first; i <= last; ++i) {
    result = function(uplGetFromList(list, backwards ? first + last - i : i), context);
  }
  return result;
}

bool uplForEach(ConstHandle list, bool backwards, ValueListCallback function, void* context) {
  return uplFor(list, backwards, 0, INT32_MAX, function, context);
}

bool uplDoWhile(ConstHandle list, bool backwards, ValueListCallback predicate, void* context) {
  return !firstAnswering(false, list, backwards, predicate, context);
}

bool uplDoUntil(ConstHandle list, bool backwards, ValueListCallback predicate, void* context) {
  return !firstAnswering(true, list, backwards, predicate, context);
}
