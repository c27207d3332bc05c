// The forms in which one name on a disc may be shown, depending on the system that reads it.
#pragma once

#include <string>
#include <vector>

#include "base/text/cxstring.h"

enum class NameForm { kUnchanged, kUpperCase, kSafeUpperCase, kDosShort, kIsoShort };

inline constexpr NameForm kAllNameForms[] = {NameForm::kUnchanged, NameForm::kUpperCase, NameForm::kSafeUpperCase,
                                             NameForm::kDosShort, NameForm::kIsoShort};

struct NameMapEntry {
  std::u16string base;
  std::u16string extension;
  bool unchanged = true;
};

/// Maps the names of one folder or one path, numbering short names that collide.
class NameMapper {
 public:
  explicit NameMapper(NameForm form) : form_(form) {}

  CXString MapName(const CXString& name, bool isFile);

 private:
  NameForm form_;
  std::vector<NameMapEntry> given_;
};
