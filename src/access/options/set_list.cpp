#include "access/options/set_list.h"

#include <algorithm>

namespace options {

bool isDefaultSet(PackView set) { return set.getLong(option_key::kIsDefault).value_or(0) != 0; }

SetList::SetList(PackView options, const Kind& kind) : kind_(kind) {
  for (const PackItem& set : options[kind.code]) append(set.value);
}

bool SetList::storeIn(Pack& options) const {
  Pack list = Pack::list();
  return std::ranges::all_of(sets_, [&](const Pack& set) { return list.appendPack(set); }) &&
         options.putPack(kind_.code, list);
}

PackView SetList::find(const CXString& name) const {
  const ptrdiff_t index = indexOf(name);
  return index < 0 ? PackView() : sets_[index].view();
}

bool SetList::appendAs(PackView set, const CXString& name, bool isDefault) {
  Pack copy = set ? Pack::copyOf(set) : Pack::record();
  if (!copy.putString(kind_.nameKey(), name) || !copy.putLong(option_key::kIsDefault, isDefault)) return false;
  sets_.push_back(std::move(copy));
  return true;
}

void SetList::remove(const CXString& name) {
  if (const ptrdiff_t index = indexOf(name); index >= 0) sets_.erase(sets_.begin() + index);
}

void SetList::repeatChanges(const SetList& before, const SetList& after) {
  removeIf([&](const CXString& name) { return before.find(name) && !after.find(name); });
  for (const Pack& set : after.sets_) {
    const auto name = set.view().getString(kind_.nameKey());
    if (!name || std::ranges::equal(before.find(*name).bytes(), set.bytes())) continue;
    const ptrdiff_t index = indexOf(*name);
    if (index < 0) {
      append(set);
    } else {
      sets_[index] = Pack::copyOf(set);
    }
  }
}

void SetList::removeIf(const std::function<bool(const CXString& name)>& unwanted) {
  std::erase_if(sets_, [&](const Pack& set) {
    const auto name = set.view().getString(kind_.nameKey());
    return name && unwanted(*name);
  });
}

bool SetList::mergeSetLists(PackView incoming, SetMergeMode mode, const Permit& permit) {
  for (const PackItem& set : incoming) {
    const auto name = set.value.getString(kind_.nameKey());
    if (!name || (permit && !permit(*name, mode == SetMergeMode::kReplace && find(*name)))) continue;
    if (!merge(set.value, *name, mode)) return false;
  }
  return true;
}

bool SetList::merge(PackView set, const CXString& name, SetMergeMode mode) {
  const ptrdiff_t index = indexOf(name);
  if (index < 0) {
    if (isDefaultSet(set) && std::ranges::any_of(sets_, isDefaultSet)) return appendAs(set, name, false);
    append(set);
  } else if (mode == SetMergeMode::kAddAsCopy) {
    return appendAs(set, freeNameAfter(name), false);
  } else if (mode == SetMergeMode::kReplace) {
    const bool wasDefault = isDefaultSet(sets_[index]);
    sets_[index] = Pack::copyOf(set);
    return sets_[index].putLong(option_key::kIsDefault, wasDefault);
  }
  return true;
}

ptrdiff_t SetList::indexOf(const CXString& name) const {
  const auto found = std::ranges::find_if(
      sets_, [&](const Pack& set) { return set.view().getString(kind_.nameKey()) == name.view(); });
  return found == sets_.end() ? -1 : found - sets_.begin();
}

CXString SetList::freeNameAfter(const CXString& name) const {
  for (int32_t number = 1;; ++number) {
    CXString candidate = name + u" " + CXString(number);
    if (indexOf(candidate) < 0) return candidate;
  }
}

}  // namespace options
