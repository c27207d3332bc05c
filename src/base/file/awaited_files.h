// Files that are missing, but that somebody still means, as the records of a catalog do. While such an object lives,
// new files that its thread makes get other names.
#pragma once

#include <functional>
#include <string>

class AwaitedFiles {
 public:
  using Test = std::function<bool(const std::string& path)>;

  explicit AwaitedFiles(Test isAwaited);
  AwaitedFiles(const AwaitedFiles&) = delete;
  AwaitedFiles& operator=(const AwaitedFiles&) = delete;
  ~AwaitedFiles();

  /// For whoever has just made an empty file there. Those of the thread's innermost object count.
  static bool include(const std::string& path);

 private:
  const Test isAwaited_;
  AwaitedFiles* const outer_;
};
