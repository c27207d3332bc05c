// A file that is being moved together with its records. For a while it lies at both places, and the records name one.
#pragma once

#include <functional>
#include <optional>
#include <string>

namespace cataloging {

class MovingFile {
 public:
  /// `make` makes the file at the new place and answers its path, or an empty one. No run takes it for a new file, nor
  /// the one at the former place, while this object lives.
  MovingFile(std::string source, const std::function<std::string()>& make);
  MovingFile(const MovingFile&) = delete;
  MovingFile& operator=(const MovingFile&) = delete;
  ~MovingFile();

  /// Nothing for a file that stays.
  static std::optional<std::string> otherPlaceOf(const std::string& path);

 private:
  const std::string source_;
  std::string target_;
};

}  // namespace cataloging
