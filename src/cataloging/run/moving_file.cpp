#include "cataloging/run/moving_file.h"

#include <mutex>
#include <unordered_map>
#include <utility>

namespace cataloging {
namespace {

struct Moves {
  /// Also held while the file at the new place is made, as others may meet it at once.
  std::mutex lock;
  /// From each place to the other one.
  std::unordered_map<std::string, std::string> places;
};

Moves& moves() {
  static auto& all = *new Moves;  // Threads may outlast the static objects.
  return all;
}

}  // namespace

MovingFile::MovingFile(std::string source, const std::function<std::string()>& make) : source_(std::move(source)) {
  const std::scoped_lock guard(moves().lock);
  target_ = make();
  if (source_.empty() || target_.empty()) return;
  moves().places[source_] = target_;
  moves().places[target_] = source_;
}

MovingFile::~MovingFile() {
  const std::scoped_lock guard(moves().lock);
  for (const auto& [place, other] : {std::pair(source_, target_), std::pair(target_, source_)}) {
    const auto known = moves().places.find(place);
    if (known != moves().places.end() && known->second == other) moves().places.erase(known);
  }
}

std::optional<std::string> MovingFile::otherPlaceOf(const std::string& path) {
  const std::scoped_lock guard(moves().lock);
  const auto known = moves().places.find(path);
  return known == moves().places.end() ? std::nullopt : std::optional(known->second);
}

}  // namespace cataloging
