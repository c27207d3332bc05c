/*
 * Parses a packed string list once into entries in the list's order, with an index from ID to
 * position beside them. `at` uses the order and `find` the index, and `textIn` then chooses among
 * the entry's languages.
 */
#include "access/tables/remote/served_strings.h"

#include <algorithm>

#include "base/language/language.h"
#include "base/values/pack_access.h"

// `exact` is settled before the fallback, so it is false when the default text steps in. The
// result refers into the entry, or to a static empty string.
const CXString& ServedStrings::Entry::textIn(uint8_t language, bool* exact) const {
  static const CXString kNone;
  const auto find = [&](uint8_t wanted) {
    return std::ranges::find(texts, wanted, &std::pair<uint8_t, CXString>::first);
  };
  auto found = find(language);
  if (exact) *exact = found != texts.end();
  if (found == texts.end()) found = find(kLanguageNone);
  return found == texts.end() ? kNone : found->second;
}

std::shared_ptr<const ServedStrings> ServedStrings::read(IPack* list) {
  // Has to outlive the loop, which walks the pack's own bytes.
  const packs::LockedBytes bytes(list);
  auto strings = std::make_shared<ServedStrings>();
  for (const PackItem& item : bytes.view()) {
    Entry entry{static_cast<int32_t>(item.key), {}};
    for (const PackItem& text : item.value) {
      entry.texts.emplace_back(static_cast<uint8_t>(text.key), text.value.asString().value_or(u""));
    }
    // Must come before the `push_back`: the size is then the index of the entry to come, 0 for the
    // first, and `entry` has not been moved from. If an ID repeats, the first position stays.
    strings->positions_.emplace(entry.id, strings->entries_.size());
    strings->entries_.push_back(std::move(entry));
  }
  return strings;
}

const ServedStrings::Entry* ServedStrings::at(int32_t position) const {
  return position >= 0 && position < count() ? &entries_[position] : nullptr;
}

const ServedStrings::Entry* ServedStrings::find(int32_t id) const {
  const auto found = positions_.find(id);
  return found == positions_.end() ? nullptr : &entries_[found->second];
}
