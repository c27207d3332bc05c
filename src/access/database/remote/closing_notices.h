// What servers say before they close catalogs: one notice for the user, however many catalogs and connections there
// are. It goes by itself once all of them have closed. Safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"

namespace closing_notices {

struct Notice {
  CXString catalog;
  int32_t minutes = 0;  ///< Until it closes.
  CXString message;
};

/// `connection` only tells the notices apart.
void show(const void* connection, Notice notice);
/// Its catalog has closed.
void drop(const void* connection);

}  // namespace closing_notices
