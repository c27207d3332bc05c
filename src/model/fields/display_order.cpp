#include "model/fields/display_order.h"

#include <algorithm>
#include <unordered_map>

#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "model/fields/field_options.h"

namespace {

using field_option::OrderKind;

struct Entry {
  int32_t id = 0;
  CXString text;
};

bool readEntries(IStringListTable* table, uint8_t language, std::vector<Entry>* entries) {
  int32_t count = 0;
  if (FAILED(table->countStrings(&count))) return false;
  for (int32_t position = 0; position < count; ++position) {
    Entry& entry = entries->emplace_back();
    if (FAILED(table->getStringAt(position, language, &entry.id, &entry.text, nullptr))) return false;
  }
  return true;
}

void sortStrings(std::vector<Entry>* entries) {
  std::ranges::stable_sort(
      *entries, [](const Entry& a, const Entry& b) { return a.text.compareTo(b.text, kCompareIgnoreCase) < 0; });
}

bool applyStoredOrder(IPack* ordering, FourCC key, std::vector<Entry>* entries) {
  std::vector<int32_t> stored;
  if (!packs::readIfPresent(packs::findPack(ordering, field_option::kOrders), key, &stored)) return false;
  std::unordered_map<int32_t, size_t> ranks;
  for (size_t rank = 0; rank < stored.size(); ++rank) ranks.try_emplace(stored[rank], rank);
  std::ranges::stable_sort(*entries, {}, [&](const Entry& entry) {
    const auto found = ranks.find(entry.id);
    return found == ranks.end() ? stored.size() : found->second;
  });
  return true;
}

}  // namespace

std::optional<std::vector<int32_t>> displayOrder(IStringListTable* table, IPack* fieldOptions, uint8_t language) {
  std::vector<Entry> entries;
  if (!readEntries(table, language, &entries)) return std::nullopt;

  const auto ordering = packs::findPack(fieldOptions, field_option::kStringOrder);
  const auto kind = packs::find<OrderKind>(ordering, field_option::kOrderKind);
  if (kind == OrderKind::kAlphabetical) {
    sortStrings(&entries);
  } else if (kind == OrderKind::kStored || kind == OrderKind::kStoredPerLanguage) {
    if (!applyStoredOrder(ordering, kind == OrderKind::kStored ? 0 : language, &entries)) return std::nullopt;
  }

  std::vector<int32_t> ids;
  for (const Entry& entry : entries) ids.push_back(entry.id);
  return ids;
}
