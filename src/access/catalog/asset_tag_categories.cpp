// The record's categories: one binary value of big-endian IDs.
#include <algorithm>

#include "access/catalog/asset_tag.h"
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/record_values.h"
#include "base/bytes/byte_order.h"
#include "interfaces/database/pseudo_fields.h"
#include "platform/com/answer.h"

using pseudo_field::kCategories;
using pseudo_field::kCategoriesBefore;

namespace {

std::optional<record_values::Bytes> storedCategories(IRecord* record) {
  return record_values::has(record, kCategories) ? record_values::bytes(record, kCategories) : record_values::Bytes();
}

std::vector<int32_t> idsIn(const record_values::Bytes& value) {
  std::vector<int32_t> categories(value.size() / sizeof(int32_t));
  for (size_t index = 0; index < categories.size(); ++index) {
    categories[index] = loadValue<int32_t>(value.data() + index * sizeof(int32_t), ByteOrder::kBig);
  }
  return categories;
}

bool contains(const std::vector<int32_t>& categories, int32_t category) {
  return std::ranges::find(categories, category) != categories.end();
}

}  // namespace

std::optional<std::vector<int32_t>> CAssetTag::readCategories() const {
  const auto value = isBound() ? storedCategories(recordFor(kCategories)) : std::nullopt;
  return value ? std::optional(idsIn(*value)) : std::nullopt;
}

bool CAssetTag::rebaseCategories(IRecord* stored) {
  if (!record_values::has(changes_, kCategories)) return true;
  const auto wanted = readCategories();
  const auto former = storedCategories(stored_);
  const auto present = storedCategories(stored);
  if (!wanted || !former || !present) return false;
  const std::vector<int32_t> before = idsIn(*former);
  std::vector<int32_t> merged = idsIn(*present);
  std::erase_if(merged, [&](int32_t id) { return contains(before, id) && !contains(*wanted, id); });
  for (const int32_t id : *wanted) {
    if (!contains(before, id) && !contains(merged, id)) merged.push_back(id);
  }
  return SUCCEEDED(writeCategories(std::move(merged)));
}

bool CAssetTag::nameFormerCategories() {
  if (!record_values::has(changes_, kCategories)) return true;
  const auto before = storedCategories(stored_);
  return before &&
         SUCCEEDED(changes_->putBytes(kCategoriesBefore, before->data(), static_cast<int32_t>(before->size())));
}

HRESULT CAssetTag::writeCategories(std::vector<int32_t> categories) {
  if (!isBound() || !prepareChanges()) return E_FAIL;
  for (int32_t& category : categories) storeValue(&category, category, ByteOrder::kBig);
  return changes_->putBytes(kCategories, categories.data(), categories.size() * sizeof(int32_t));
}

HRESULT CAssetTag::countCategories(int32_t* count) {
  const auto categories = readCategories();
  return categories ? answer(count, categories->size()) : E_FAIL;
}

HRESULT CAssetTag::getCategoryID(int32_t index, int32_t* category) {
  const auto categories = readCategories();
  if (!categories) return E_FAIL;
  if (index < 0 || index >= std::ssize(*categories)) return fail(CatalogObjectError::kBadPosition);
  return answer(category, (*categories)[index]);
}

HRESULT CAssetTag::removeAllCategories() { return writeCategories({}); }

HRESULT CAssetTag::addCategory(int32_t category) {
  auto categories = readCategories();
  if (!categories) return E_FAIL;
  if (contains(*categories, category)) return S_OK;
  categories->push_back(category);
  return writeCategories(std::move(*categories));
}

HRESULT CAssetTag::removeCategory(int32_t category) {
  auto categories = readCategories();
  if (!categories) return E_FAIL;
  return std::erase(*categories, category) > 0 ? writeCategories(std::move(*categories)) : S_OK;
}

HRESULT CAssetTag::removeCategoryAt(int32_t index) {
  auto categories = readCategories();
  if (!categories) return E_FAIL;
  if (index < 0 || index >= std::ssize(*categories)) return fail(CatalogObjectError::kBadPosition);
  categories->erase(categories->begin() + index);
  return writeCategories(std::move(*categories));
}
