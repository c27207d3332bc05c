// Copies the items that an older record pack has into the fields of a structure, and leaves the other fields alone.
#pragma once

#include "base/error/error.h"
#include "base/legacy/pack_item.h"
#include "base/legacy/record_info.h"
#include "base/pack/pack_view.h"

namespace legacy {

class FieldReader {
 public:
  explicit FieldReader(ConstHandle record)
      : record_(record), sound_(view().isRecord() || reportError(Error::kBadArgument)) {}

  PackView view() const { return PackView(record_); }
  /// False when the pack is no record, or one of its items could not be read.
  bool sound() const { return sound_; }

  template <class Stored, class T>
  void read(const NumberItem<Stored>& item, T& field) {
    if (view().has(item.key) && !item.get(record_, &field)) sound_ = false;
  }

  template <size_t kCapacity>
  void read(const TextItem& item, CountedText<kCapacity>& field) {
    if (const auto text = view().getString(item.key)) field.assign(*text);
  }

 private:
  ConstHandle record_;
  bool sound_;
};

}  // namespace legacy
