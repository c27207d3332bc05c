// A definition record during one operation: read where it lies, and copied only when it is changed.
// The helpers here throw on failure.
#pragma once

#include <functional>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "engine/storage/io/guarded.h"
#include "platform/com/interface_ptr.h"

struct IPack;

namespace storage {

class TableDefinition {
 public:
  explicit TableDefinition(PackView stored) : stored_(stored) {}

  /// A view lasts until the next change.
  PackView view() const { return changed_ ? changed_.view() : stored_; }
  Pack& edit() {
    if (!changed_) changed_ = Pack::copyOf(stored_);
    check(static_cast<bool>(changed_));
    return changed_;
  }
  bool isChanged() const { return static_cast<bool>(changed_); }

 private:
  PackView stored_;
  Pack changed_;
};

inline Pack copyOrRecord(PackView pack) { return pack ? Pack::copyOf(pack) : Pack::record(); }

CInterfacePtr<IPack> toPackObject(PackView pack);
/// Without the numbers of logical files, which mean nothing in another container. Empty on failure.
Pack portableDefinition(PackView stored);
/// The numbers of the logical files that a definition names.
std::vector<int32_t> listedFiles(PackView definition);
/// A pack without data is stored as an empty record.
void putPackObject(Pack& target, FourCC key, IPack* pack);

/// `wanted`, or `fallback` when that is empty, cut to 31 characters and numbered until it is not taken.
CXString makeUniqueName(const CXString& wanted, const CXString& fallback,
                        const std::function<bool(const CXString&)>& isTaken);

}  // namespace storage
