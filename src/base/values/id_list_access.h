// Short ways to read ID lists of either kind. A null list is taken as an empty one.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "interfaces/values/id_list.h"

namespace id_lists {

/// 0 when the list cannot be counted.
template <class List>
int32_t count(const List& list) {
  int32_t number = 0;
  return list && SUCCEEDED(list->getCount(&number)) ? number : 0;
}

template <class List>
bool contains(const List& list, int32_t id) {
  bool found = false;
  int32_t position = 0;
  return list && SUCCEEDED(list->findID(id, &found, &position)) && found;
}

template <class List>
std::optional<int32_t> at(const List& list, int32_t index) {
  int32_t id = 0;
  int32_t copied = 0;
  if (!list || FAILED(list->getIDs(index, 1, &id, &copied)) || copied != 1) return std::nullopt;
  return id;
}

/// All IDs in list order; nothing when the list fails, with its reason in the thread's error state.
template <class List>
std::optional<std::vector<int32_t>> read(const List& list) {
  int32_t number = 0;
  if (list && FAILED(list->getCount(&number))) return std::nullopt;
  if (number <= 0) return std::vector<int32_t>();

  std::vector<int32_t> ids(number);
  int32_t copied = 0;
  if (FAILED(list->getIDs(0, number, ids.data(), &copied))) return std::nullopt;
  ids.resize(copied);
  return ids;
}

}  // namespace id_lists
