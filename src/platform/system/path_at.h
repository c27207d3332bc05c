// A path in the form that the *at system calls take: a folder descriptor and a name short enough
// for the kernel. This is what lets paths be longer than PATH_MAX.
#pragma once

#include <string>

#include "platform/system/file.h"

namespace platform {

class PathAt {
 public:
  /// `path` must outlive the object. When a folder on the way cannot be opened, the call that is
  /// given this pair fails.
  explicit PathAt(const std::string& path);

  int folder() const;
  const char* name() const { return name_; }

 private:
  File folder_;
  const char* name_;
};

}  // namespace platform
