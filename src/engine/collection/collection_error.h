// The errors and texts of collections. Each number is that of an entry in the engine's "Strings" list.
//
// Inside this folder a failure travels as an exception of the storage layer (see guarded.h).
#pragma once

#include <span>

#include "base/error/error.h"
#include "engine/storage/io/guarded.h"

enum class CollectionError : int32_t {
  kNotInCollection = 3006,
  kNoSuchRecord = 8008,
  kBadArgument = 8010,
  kMissingInterface = 8016,
  kClosed = 8036,
  kFieldNotSortable = 8049,
  kRelatedCategory = 12005,  ///< The parameter is the category's name.
};

enum class CollectionText : int32_t { kAddingRecords = 9103, kAddingCategories = 9104 };

namespace collection {

inline void require(bool condition, CollectionError error,
                    std::source_location where = std::source_location::current()) {
  storage::check(condition || reportError({error, FOLIONIX_MODULE, where}));
}

/// An array that a caller has handed in.
inline std::span<const int32_t> givenIDs(const int32_t* ids, int32_t count) {
  require(count == 0 || (ids && count > 0), CollectionError::kBadArgument);
  return {ids, static_cast<size_t>(count)};
}

}  // namespace collection
