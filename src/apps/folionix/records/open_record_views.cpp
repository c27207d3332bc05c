#include "apps/folionix/records/open_record_views.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "model/collection/multi_catalog_collection.h"

namespace {

struct Table {
  std::mutex lock;
  std::vector<OpenRecordView> views;
};

Table& table() {
  static Table& instance = *new Table;
  return instance;
}

}  // namespace

void open_record_views::add(OpenRecordView opened) {
  const std::scoped_lock guard(table().lock);
  table().views.push_back(std::move(opened));
}

void open_record_views::remove(int32_t viewID) {
  const std::scoped_lock guard(table().lock);
  std::erase_if(table().views, [=](const OpenRecordView& each) { return each.viewID == viewID; });
}

std::optional<OpenRecordView> open_record_views::find(int32_t windowID, std::optional<int32_t> viewID) {
  const std::scoped_lock guard(table().lock);
  const auto found = std::ranges::find_if(table().views, [&](const OpenRecordView& each) {
    return each.windowID == windowID && (!viewID || each.viewID == *viewID);
  });
  return found == table().views.end() ? std::nullopt : std::optional(*found);
}
