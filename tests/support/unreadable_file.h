// A file that can't be opened for a moment, as on a network drive that does not answer.
#pragma once

#include <filesystem>
#include <string>
#include <utility>

/// The file is there again when the object goes.
class UnreadableFile {
 public:
  explicit UnreadableFile(std::string path) : path_(std::move(path)) {
    std::filesystem::rename(path_, aside());
    std::filesystem::create_symlink(path_, path_);  // which answers no question
  }
  ~UnreadableFile() { std::filesystem::rename(aside(), path_); }
  UnreadableFile(const UnreadableFile&) = delete;
  UnreadableFile& operator=(const UnreadableFile&) = delete;

 private:
  std::string aside() const { return path_ + ".aside"; }

  const std::string path_;
};
