#include "base/selection/selection_set.h"

#include "base/error/error.h"
#include "base/memory/bits.h"

namespace {

int64_t bitCount(ConstHandle set) { return int64_t{ommGetHdlSize(set)} * 8; }

/// How many of the elements have a bit.
int64_t storedElements(ConstHandle set, int64_t elementCount) {
  return std::clamp<int64_t>(elementCount, 0, bitCount(set));
}

}  // namespace

bool oseNew(Handle* set) { return ommNewHdl(0, set); }
void oseDispose(Handle set) { ommDisposeHdl(set); }

void oseSetSelection(bool selected, int32_t first, int32_t count, Handle set) {
  const int64_t begin = storedElements(set, first);
  const int64_t end = storedElements(set, int64_t{first} + count);
  if (begin < end) (selected ? ummSetBits : ummClearBits)(set->data, begin, end - begin);
}

void oseSelectAll(Handle set, bool selected) { std::ranges::fill(handleBytes(set), selected ? 0xFF : 0); }

bool oseIsSelected(int32_t element, ConstHandle set) {
  return element >= 0 && element < bitCount(set) && ummTestBit(set->data, element);
}

int32_t oseCountSelected(ConstHandle set, int32_t elementCount) {
  return static_cast<int32_t>(ummCountBits(handleBytes(set).data(), 0, storedElements(set, elementCount)));
}

bool oseGetNextSelect(int32_t* element, int32_t elementCount, ConstHandle set) {
  const int64_t first = int64_t{*element} + 1;
  if (first < 0 || first >= elementCount) return false;
  const int64_t end = storedElements(set, elementCount);
  const int64_t found = first < end ? static_cast<int64_t>(ummFind1inBits(set->data, first, end - first)) : end;
  *element = found < end ? static_cast<int32_t>(found) : elementCount;
  return found < end;
}

bool oseAddElems(int32_t count, int32_t position, Handle set) {
  if (count < 0 || position < 0) return fail(Error::kBadArgument);
  const int64_t oldBits = std::max<int64_t>(position, bitCount(set));
  if (!ommResizeHdl(set, (oldBits + count + 7) / 8)) return false;
  ummCopyBits(set->data, position, set->data, int64_t{position} + count, oldBits - position);
  ummClearBits(set->data, position, count);
  return true;
}

void oseDeleteAllElems(Handle set) { ommResizeHdl(set, 0); }

void oseDeleteElem(int32_t element, int32_t elementCount, Handle set) {
  const int64_t stored = storedElements(set, elementCount);
  if (element < 0 || element >= stored) return;
  ummCopyBits(set->data, element + 1, set->data, element, stored - element - 1);
  ummClearBit(set->data, stored - 1);
  ommResizeHdl(set, std::max<int64_t>((stored + 6) / 8, 1));
}

void oseMoveElem(int32_t from, int32_t to, int32_t elementCount, Handle set) {
  if (std::min(from, to) < 0 || std::max(from, to) >= storedElements(set, elementCount)) return;
  const bool selected = ummTestBit(set->data, from);
  if (from < to) {
    ummCopyBits(set->data, from + 1, set->data, from, to - from);
  } else {
    ummCopyBits(set->data, to, set->data, to + 1, from - to);
  }
  ummPutBits(selected, set->data, to, 1);
}
