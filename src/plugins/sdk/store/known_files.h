// What a plug-in has lately learnt about files, so that it need not read them again while they are unchanged.
#pragma once

#include <algorithm>
#include <list>
#include <mutex>
#include <optional>
#include <string>

struct IAssetAccess;

/// Tells a file in its present state from every other. Empty for an asset that is no file.
std::string fileStateOf(IAssetAccess* asset);

/// Safe to call from any thread. Files without a state are never known.
template <class Value>
class KnownFiles {
 public:
  std::optional<Value> find(const std::string& state) {
    const std::scoped_lock guard(lock_);
    const auto found = std::ranges::find(files_, state, &File::state);
    if (found == files_.end()) return std::nullopt;
    files_.splice(files_.begin(), files_, found);
    return found->value;
  }

  void add(const std::string& state, Value value) {
    const std::scoped_lock guard(lock_);
    if (state.empty()) return;
    std::erase_if(files_, [&](const File& each) { return each.state == state; });
    files_.push_front({state, std::move(value)});
    if (files_.size() > kMost) files_.pop_back();
  }

 private:
  static constexpr size_t kMost = 8;

  struct File {
    std::string state;
    Value value;
  };

  std::mutex lock_;
  std::list<File> files_;  ///< The one used last comes first.
};
