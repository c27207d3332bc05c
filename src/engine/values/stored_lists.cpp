#include "engine/values/stored_lists.h"

#include <algorithm>
#include <array>

#include "base/bytes/byte_order.h"
#include "engine/values/record_values.h"

namespace {

std::optional<std::vector<uint8_t>> readBytes(IRecord* record, int32_t field) {
  if (!record_values::has(record, field)) return std::vector<uint8_t>();
  return packs::get<std::vector<uint8_t>>(record_values::packOf(record), field);
}

bool writeBytes(IRecord* record, int32_t field, ByteSpan bytes) {
  if (!bytes.empty()) return SUCCEEDED(record->putBytes(field, bytes.data(), static_cast<int32_t>(bytes.size())));
  return !record_values::has(record, field) || SUCCEEDED(record->deleteValue(field));
}

std::optional<std::vector<int32_t>> readCategories(IRecord* record, int32_t field) {
  const auto bytes = readBytes(record, field);
  if (!bytes) return std::nullopt;
  std::vector<int32_t> categories(bytes->size() / sizeof(int32_t));
  for (size_t i = 0; i < categories.size(); ++i) {
    categories[i] = loadValue<int32_t>(&(*bytes)[i * sizeof(int32_t)], ByteOrder::kBig);
  }
  return categories;
}

std::vector<uint8_t> storedForm(std::span<const int32_t> categories) {
  std::vector<uint8_t> bytes(categories.size_bytes());
  for (size_t i = 0; i < categories.size(); ++i) {
    storeValue(&bytes[i * sizeof(int32_t)], categories[i], ByteOrder::kBig);
  }
  return bytes;
}

std::vector<int32_t> assignedOf(const std::vector<int32_t>& categories, const AssignedCategory& assigned) {
  std::vector<int32_t> result;
  for (const int32_t category : categories) {
    const int32_t id = assigned(category);
    if (std::ranges::find(result, id) == result.end()) result.push_back(id);
  }
  return result;
}

}  // namespace

CInterfacePtr<IPack> readStoredList(IRecord* record, int32_t pseudoField) {
  const auto bytes = readBytes(record, pseudoField);
  if (!bytes) return nullptr;
  if (bytes->empty()) return newRecordPack();
  const auto list = newPack(*bytes);
  return list && SUCCEEDED(list->swapByteOrder(false)) ? list : nullptr;
}

bool writeStoredList(IRecord* record, int32_t pseudoField, IPack* list) {
  if (packs::count(list) == 0) return writeBytes(record, pseudoField, {});
  const auto swapped = newPack(packs::bytes(list));
  return swapped && SUCCEEDED(swapped->swapByteOrder(true)) &&
         writeBytes(record, pseudoField, packs::LockedBytes(swapped).bytes());
}

std::optional<std::vector<int32_t>> ReadRecordIDListField(IRecord* record) {
  return readCategories(record, pseudo_field::kCategories);
}

bool WriteRecordIDListField(IRecord* record, std::span<const int32_t> categories) {
  return writeBytes(record, pseudo_field::kCategories, storedForm(categories));
}

bool storeUnderAssigned(IRecord* record, const AssignedCategory& assigned) {
  return std::ranges::all_of(std::array{pseudo_field::kCategories, pseudo_field::kCategoriesBefore},
                             [&](int32_t field) {
                               const auto listed = readCategories(record, field);
                               if (!listed) return false;
                               const std::vector<int32_t> categories = assignedOf(*listed, assigned);
                               return categories == *listed || writeBytes(record, field, storedForm(categories));
                             });
}

bool rebaseCategories(IRecord* stored, IRecord* changes, const AssignedCategory& assigned,
                      std::vector<int32_t>* added) {
  if (!storeUnderAssigned(changes, assigned)) return false;
  if (!record_values::has(changes, pseudo_field::kCategoriesBefore)) return true;
  const auto before = readCategories(changes, pseudo_field::kCategoriesBefore);
  const auto wanted = ReadRecordIDListField(changes);
  const auto listed = ReadRecordIDListField(stored);
  if (!before || !wanted || !listed || FAILED(changes->deleteValue(pseudo_field::kCategoriesBefore))) return false;
  std::vector<int32_t> merged = assignedOf(*listed, assigned);

  const auto contains = [](const std::vector<int32_t>& list, int32_t id) { return std::ranges::count(list, id) > 0; };
  std::ranges::copy_if(*wanted, std::back_inserter(*added), [&](int32_t id) { return !contains(*before, id); });
  if (merged == *before) return true;
  std::erase_if(merged, [&](int32_t id) { return contains(*before, id) && !contains(*wanted, id); });
  std::ranges::copy_if(*added, std::back_inserter(merged), [&](int32_t id) { return !contains(merged, id); });
  // An empty list is a value too: without one, the stored categories would stay.
  const auto bytes = storedForm(merged);
  return SUCCEEDED(changes->putBytes(pseudo_field::kCategories, bytes.data(), static_cast<int32_t>(bytes.size())));
}
