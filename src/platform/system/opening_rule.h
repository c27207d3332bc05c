// Decides over opened files by what has really been opened: the links on a path may lead elsewhere than a moment ago.
#pragma once

#include <functional>
#include <string>

namespace platform {

class File;

/// While one lives, each file that its thread opens by a path that leads through links must pass.
class [[nodiscard]] OpeningRule {
 public:
  /// `place` is where the file lies, without links. What the function opens itself need not pass.
  using MayOpen = std::function<bool(const std::string& path, const std::string& place)>;

  /// Without a function everything passes.
  explicit OpeningRule(MayOpen mayOpen);
  OpeningRule(const OpeningRule&) = delete;
  OpeningRule& operator=(const OpeningRule&) = delete;
  ~OpeningRule();

  /// Whether what the thread opens is for somebody who may not have everything. A program that opens files by their
  /// paths itself must then get a copy, or the open file.
  static bool isInForce() { return current_ != nullptr; }
  /// For `File::open`. Fails with EACCES.
  static bool allows(const std::string& path, const File& file);

 private:
  static thread_local const OpeningRule* current_;

  const OpeningRule* const outer_;
  const MayOpen mayOpen_;
};

}  // namespace platform
