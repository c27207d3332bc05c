// The record views of the collection windows that are open, for threads that may not touch a window.
#pragma once

#include <optional>

#include "services/heap/ref.h"

class CMultiCatalogCollection;
class CRecordView;

struct OpenRecordView {
  int32_t windowID = 0;
  int32_t viewID = 0;
  /// For the main thread.
  CRecordView* view = nullptr;
  CRefPtr<CMultiCatalogCollection> collection;
};

namespace open_record_views {

/// A window adds its first view first. Main thread only, as the next one.
void add(OpenRecordView opened);
void remove(int32_t viewID);

/// Without a `viewID`, the window's first view.
std::optional<OpenRecordView> find(int32_t windowID, std::optional<int32_t> viewID = std::nullopt);

}  // namespace open_record_views
