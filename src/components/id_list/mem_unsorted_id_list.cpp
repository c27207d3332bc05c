#include "components/id_list/mem_unsorted_id_list.h"

#include "base/values/id_list_access.h"

namespace {

constexpr int32_t kNotFound = -1;

}  // namespace

HRESULT CMemUnsortedIDList::insertAt(int32_t id, int32_t position) {
  if (position < 0 || position > size()) return fail(ComponentError::kBadIndex);
  return insert(position, {&id, 1});
}

HRESULT CMemUnsortedIDList::appendIDs(const int32_t* ids, int32_t count) {
  if (count < 0 || count > INT32_MAX - size()) return fail(ComponentError::kBadIndex);
  return insert(size(), {ids, static_cast<size_t>(count)});
}

HRESULT CMemUnsortedIDList::removeAt(int32_t index) {
  if (!holds(index)) return fail(ComponentError::kBadIndex);
  ids_.erase(ids_.begin() + index);
  return S_OK;
}

HRESULT CMemUnsortedIDList::moveTo(int32_t from, int32_t to) {
  if (!holds(from) || !holds(to)) return fail(ComponentError::kBadIndex);
  const auto source = ids_.begin() + from;
  const auto target = ids_.begin() + to;
  if (from < to) {
    std::rotate(source, source + 1, target + 1);
  } else {
    std::rotate(target, source, source + 1);
  }
  return S_OK;
}

HRESULT CMemUnsortedIDList::copyFrom(IUnknown* source) {
  const auto sorted = queryInterface<IIDList>(source);
  const auto unsorted = queryInterface<IUnsortedIDList>(source);
  if (!sorted && !unsorted) return fail(ComponentError::kBadIndex);

  return allocating([&] {
    auto copy = sorted ? id_lists::read(sorted) : id_lists::read(unsorted);
    if (copy) ids_ = std::move(*copy);
    return toResult(copy.has_value());
  });
}

HRESULT CMemUnsortedIDList::findID(int32_t id, bool* found, int32_t* index) {
  const auto first = std::ranges::find(ids_, id);
  if (found) *found = first != ids_.end();
  if (index) *index = first != ids_.end() ? static_cast<int32_t>(first - ids_.begin()) : kNotFound;
  return S_OK;
}
