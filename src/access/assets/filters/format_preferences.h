// Reads the format list that an asset handling set has stored. It lives for one build of the format table.
#pragma once

#include "access/assets/filters/format_entry.h"
#include "interfaces/options/options.h"
#include "interfaces/values/pack.h"

class CFormatPreferences {
 public:
  /// `options` may be null.
  explicit CFormatPreferences(IOptions* options) : options_(options) {}

  /// False when there is no list to read.
  bool load();
  /// Nothing at the end of the list, and for an entry that is damaged.
  std::optional<FormatDescription> readEntry(size_t index) const;

 private:
  bool findModuleName(const CXString& moduleID, CXString* name) const;

  const CInterfacePtr<IOptions> options_;
  std::vector<CInterfacePtr<IPack>> formats_;
  std::vector<CInterfacePtr<IPack>> filters_;
};
