/*
 * Compares packs by their bytes first and walks into containers only where the bytes differ. The
 * functions for pack objects lock both packs and then share that walk with isSamePack.
 */
#include "services/utilities/pack_comparison.h"

#include <algorithm>

#include "base/values/pack_access.h"

namespace {

bool isSame(PackView a, PackView b, int depth) {
  if (a.type() != b.type() || a.bytes().size() != b.bytes().size()) return false;
  // This settles plain values. Containers with other bytes may still be equal, as a record's items
  // can stand in another order.
  if (std::ranges::equal(a.bytes(), b.bytes())) return true;
  if (!pack_type::isContainer(a.type()) || a.count() != b.count() || depth > kMaxPackDepth) return false;

  PackIterator item = a.begin();
  PackIterator other = b.begin();
  for (; item != std::default_sentinel; ++item, ++other) {
    if (other == std::default_sentinel) return false;
    // A record's item is looked up by its key, a list's is paired by position.
    if (!isSame(item->value, a.isRecord() ? b[item->key] : other->value, depth + 1)) return false;
  }
  // A walk cut short by damaged data does not count as equal.
  return !item.damaged();
}

bool isSameObjectContent(IPack* a, IPack* b) {
  if (!a || !b) return a == b;
  const packs::LockedBytes first(a);
  const packs::LockedBytes second(b);
  if (!first.view() || !second.view()) return first.view().count() == second.view().count();
  return isSame(first.view(), second.view(), 0);
}

}  // namespace

bool isSamePack(PackView a, PackView b) { return isSame(a, b, 0); }

bool isSameRecordPack(IPack* a, IPack* b) { return isSameObjectContent(a, b); }

bool isSameListPack(IPack* a, IPack* b) { return isSameObjectContent(a, b); }
