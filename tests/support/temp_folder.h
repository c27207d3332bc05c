// Folders and files for tests.
#pragma once

#include <string>
#include <string_view>

/// A new private folder, removed with everything in it when the object goes.
class TempFolder {
 public:
  TempFolder();
  ~TempFolder();
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  const std::string& path() const { return path_; }
  std::string operator/(std::string_view name) const { return path_ + '/' + std::string(name); }

  /// Writes a file, with the folders above it, and answers its path.
  std::string write(std::string_view name, std::string_view bytes) const;
  std::string read(std::string_view name) const;

 private:
  std::string path_;
};

/// These two throw when they fail, which fails the test.
void writeTestFile(const std::string& path, std::string_view bytes);
std::string readTestFile(const std::string& path);
