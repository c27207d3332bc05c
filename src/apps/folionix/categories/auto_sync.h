// Keeps the folder categories of a collection window in step with their folders: decides when a category is due and
// with what it is cataloged, has the window do that, and then moves its next start on. The settings are fields of the
// category. Main thread only; the window owns the object.
#pragma once

#include <functional>
#include <map>

#include "apps/folionix/categories/category_row.h"
#include "apps/folionix/preview/asset_search.h"
#include "platform/gui/event_loop.h"

class CCollectionWindow;

/// The first time from `now` on that lies whole periods after `start`; `now` for a period under a second.
uint32_t AutoSyncNextStart(uint32_t start, int32_t periodInMilliseconds, uint32_t now);

class tAutoSyncRec {
 public:
  explicit tAutoSyncRec(CCollectionWindow& window);

  /// Checks when the interval of the preferences has passed. A timer calls it.
  void AutoSyncIdle(uint32_t now);
  /// Starts the categories that are due, and reports nothing.
  void AutoSyncCheckAll(uint32_t now);
  bool CanRunSelected() const;
  /// Starts the first selected category, due or not, or says why it cannot.
  void AutoSyncRunSelected();
  /// True when the run has started, or there is nothing to do. While the folder's disk is silent nothing starts, but
  /// `whenItAnswers` is called later. Without it the user isn't asked for a set either.
  bool AutoSyncRunCategory(CategoryKey category, std::function<void()> whenItAnswers = nullptr);

 private:
  void AutoSyncUpdateNextStart(CategoryKey category);
  std::optional<CategoryRow> SelectedCategory() const;

  CCollectionWindow& window_;
  uint32_t lastCheck_;
  bool busy_ = false;
  /// Each lasts as long as its job, also one that the window drops without running it.
  std::map<CategoryKey, std::weak_ptr<CategoryKey>> running_;
  /// Of the categories whose folders have not answered yet.
  std::map<CategoryKey, AssetSearch> searches_;
  gui::Timer timer_;
};
