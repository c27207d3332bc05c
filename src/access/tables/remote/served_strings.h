// The strings of a served list, as its stub has sent them to a client. Never changes, so any thread may read it.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "base/text/cxstring.h"

struct IPack;

class ServedStrings {
 public:
  struct Entry {
    /// The text of the language, else the default text.
    const CXString& textIn(uint8_t language, bool* exact) const;

    int32_t id = 0;
    std::vector<std::pair<uint8_t, CXString>> texts;
  };

  /// Null when the stub's answer cannot be read.
  static std::shared_ptr<const ServedStrings> read(IPack* list);

  int32_t count() const { return static_cast<int32_t>(entries_.size()); }
  /// Null when there is no such entry.
  const Entry* at(int32_t position) const;
  const Entry* find(int32_t id) const;

 private:
  std::vector<Entry> entries_;
  std::unordered_map<int32_t, size_t> positions_;
};
