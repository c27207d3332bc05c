/*
 * Finds or stores a pack at a path through nested records and lists. A path is a row of keys, and
 * after the key of a list a selector in brackets can pick an element by its values. Reading goes
 * down in the loop of follow and creates nothing. Writing recurses through store and storeInList,
 * which create what is missing on the way down and put each item into its parent on the way back.
 * Errors are silenced during the walk, and the public functions report one for the whole path.
 */
#include "services/utilities/option_path.h"

#include <algorithm>

#include "base/values/pack_access.h"
#include "interfaces/values/ref_pack.h"
#include "services/classes_error.h"

namespace {

using PackPtr = CInterfacePtr<IPack>;

/// Keeps what a path creates well below the depth at which a pack counts as damaged.
constexpr int kMaxSteps = 32;

/// 0 when the key is missing.
FourCC typeOf(IPack* record, FourCC key) {
  FourCC type = 0;
  if (packs::has(record, key)) record->recGetItemInfo(key, &type, nullptr);
  return type;
}

// Selectors hold text, so numbers and GUIDs are compared as text: a kLong of 5 matches the term 5.
// A missing key or another type matches nothing.
std::optional<CXString> selectorText(IPack* element, FourCC key) {
  switch (typeOf(element, key)) {
    case pack_type::kUnicode:
    case pack_type::kText:
      return packs::get<CXString>(element, key);
    case pack_type::kLong:
      return CXString(packs::get<int32_t>(element, key).value_or(0));
    case pack_type::kGuid:
      return packs::get<GUID>(element, key).value_or(GUID_NULL).toString();
    default:
      return std::nullopt;
  }
}

// An empty selector would match any element, so callers handle it before they search.
bool matches(IPack* element, const OptionSelector& selector, tStringComparisonMode mode) {
  return std::ranges::all_of(selector, [&](const OptionSelectorTerm& term) {
    const auto text = selectorText(element, term.key);
    return text && text->equals(term.value, mode);
  });
}

struct Element {
  int32_t index = 0;
  PackPtr pack;
};

/// Names may differ by case alone, so an element that matches exactly goes before the others.
Element findElement(IPack* list, const OptionSelector& selector) {
  Element found;
  for (int32_t index = 0, count = packs::count(list); index < count; ++index) {
    PackPtr element;
    if (FAILED(list->listGetPack(index, element.out())) || !matches(element, selector, kCompareIgnoreCase)) continue;
    // Looking for ann among ANN, Ann and ann remembers index 0 and returns index 2. Without the
    // last one, index 0 is the result.
    if (matches(element, selector, kCompareExact)) return {index, element};
    if (!found.pack) found = {index, element};
  }
  return found;
}

PackPtr follow(PackPtr pack, std::u16string_view rest) {
  const ErrorSilencer silence;
  while (pack && !isOptionsPathEnd(rest)) {
    const size_t lengthBefore = rest.size();
    const FourCC key = optGetKeyUnicode(&rest);
    const FourCC type = typeOf(pack, key);
    // A key that takes nothing from the path would keep the loop running for ever. Below a plain
    // value there is nothing to follow.
    if (rest.size() == lengthBefore || !pack_type::isContainer(type)) return nullptr;
    pack = packs::getPack(pack, key);
    if (type != pack_type::kList) continue;

    OptionSelector selector;
    if (!optGetKeysValuesUnicode(&rest, &selector)) return nullptr;
    // Without a selector the walk goes on with the list itself. If no element matches, the null
    // pack ends the loop.
    if (!selector.empty()) pack = findElement(pack, selector).pack;
  }
  return pack;
}

bool store(IPack* pack, std::u16string_view rest, ByteSpan value, int steps);

bool storeInList(IPack* list, std::u16string_view rest, ByteSpan value, int steps) {
  OptionSelector selector;
  if (!optGetKeysValuesUnicode(&rest, &selector)) return false;
  if (selector.empty()) return store(list, rest, value, steps);

  // An element that has to be put back returns to its old index, so the order of the list stays.
  if (const Element old = findElement(list, selector); old.pack) {
    if (!store(old.pack, rest, value, steps)) return false;
    // An in-process element has changed in place, and other threads must not find it missing for a moment.
    return old.pack.as<IRefPack>() ||
           (SUCCEEDED(list->listDeleteItem(old.index)) && SUCCEEDED(list->listInsertPack(old.index, old.pack)));
  }
  // The terms are put after the value, because a path that ends here replaces the element's whole
  // content and would wipe them out. They let the same selector find the element next time.
  // Appending comes last, so a failure leaves no unfinished element in the list.
  const PackPtr element = newRecordPack();
  const auto putTerm = [&](const OptionSelectorTerm& term) { return packs::put(element, term.key, term.value); };
  return element && store(element, rest, value, steps) && std::ranges::all_of(selector, putTerm) &&
         SUCCEEDED(list->listAppendPack(element));
}

// Looks past slashes for a bracket, which tells store whether a missing key becomes a list or a
// record.
bool isSelectorNext(std::u16string_view rest) {
  const size_t next = rest.find_first_not_of(u'/');
  return next != std::u16string_view::npos && rest[next] == u'[';
}

bool store(IPack* pack, std::u16string_view rest, ByteSpan value, int steps) {
  // At its end the path replaces all that the pack held; nothing is merged.
  if (isOptionsPathEnd(rest)) return SUCCEEDED(pack->setData(value.data(), static_cast<int32_t>(value.size())));

  const FourCC key = optGetKeyUnicode(&rest);
  // Steps start at 0 and count keys, not selectors, so 32 keys pass and the next one fails.
  if (key == 0 || steps >= kMaxSteps) return false;
  FourCC type = typeOf(pack, key);
  // Stays null when the key holds a plain value, so the path fails and does not overwrite it.
  PackPtr item;
  if (type == 0) {
    type = isSelectorNext(rest) ? pack_type::kList : pack_type::kRecord;
    item = type == pack_type::kList ? newListPack() : newRecordPack();
  } else if (pack_type::isContainer(type)) {
    item = packs::getPack(pack, key);
  }
  const auto storeInItem = type == pack_type::kList ? storeInList : store;
  // A new item joins its parent only after everything below it has been stored, so a failed path
  // attaches no empty branches.
  return item && storeInItem(item, rest, value, steps + 1) && packs::put(pack, key, item);
}

}  // namespace

bool getOptionsPackByPath(IPack* root, const CXString& path, IPack** pack) {
  if (!root) return false;
  // The silence ended when follow returned, so this report gets through. A null root fails without
  // one.
  return SUCCEEDED(follow(root, path).handOut(pack)) || reportError(ClassesError::kBadOptionPath, path);
}

bool setOptionsPackByPath(IPack* root, const CXString& path, IPack* value) {
  if (!root || !value) return false;
  std::vector<uint8_t> bytes = packs::bytes(value);
  // A value without bytes is stored as an empty record.
  if (bytes.empty()) bytes = packs::bytes(newRecordPack());
  // The lambda limits the silence to the storing; in the function's own scope it would swallow the
  // report below.
  const auto storeSilently = [&] {
    const ErrorSilencer silence;
    return store(root, path, bytes, 0);
  };
  return storeSilently() || reportError(ClassesError::kBadOptionPath, path);
}
