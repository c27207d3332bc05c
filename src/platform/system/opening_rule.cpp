/*
 * Keeps a per-thread chain of rules, of which the innermost one judges opened files. Rules must
 * end in the reverse order of their making, on the same thread.
 */
#include "platform/system/opening_rule.h"

#include <cerrno>
#include <filesystem>
#include <utility>

#include "platform/system/errno_keeper.h"
#include "platform/system/file.h"

namespace platform {

thread_local const OpeningRule* OpeningRule::current_ = nullptr;

OpeningRule::OpeningRule(MayOpen mayOpen) : outer_(current_), mayOpen_(std::move(mayOpen)) {
  if (mayOpen_) current_ = this;
}

OpeningRule::~OpeningRule() { current_ = outer_; }

bool OpeningRule::allows(const std::string& path, const File& file) {
  if (!current_) return true;
  std::error_code error;
  const auto place = std::filesystem::read_symlink(file.lastingPath(), error);
  // No link was followed, so the function needn't be asked.
  if (!error && place == path) return true;
  // Set aside during the call, or files opened by the function would be judged by it again.
  const OpeningRule* const rule = std::exchange(current_, nullptr);
  const bool allowed = !error && rule->mayOpen_(path, place.native());
  current_ = rule;
  return allowed || failWith(EACCES);
}

}  // namespace platform
