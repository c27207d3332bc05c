/*
 * Makes a uniquely named folder for temporary files, and reads and writes whole files as bytes.
 * The members resolve a name inside the folder and leave the work to the free functions, which
 * take whole paths.
 */
#include "tests/support/temp_folder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace fs = std::filesystem;

TempFolder::TempFolder() : path_(fs::canonical(fs::temp_directory_path()) / "folionix-test-XXXXXX") {
  // mkdtemp replaces the six X in place, so path_ then holds the real name.
  if (!mkdtemp(path_.data())) throw std::runtime_error("cannot create " + path_);
}

TempFolder::~TempFolder() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
}

std::string TempFolder::write(std::string_view name, std::string_view bytes) const {
  writeTestFile(*this / name, bytes);
  return *this / name;
}

std::string TempFolder::read(std::string_view name) const { return readTestFile(*this / name); }

void writeTestFile(const std::string& path, std::string_view bytes) {
  fs::create_directories(fs::path(path).parent_path());
  std::ofstream file(path, std::ios::binary);
  // Without the flush, an error could first arise when the stream closes, where it would go
  // unnoticed.
  if (!(file << bytes << std::flush)) throw std::runtime_error("cannot write " + path);
}

std::string readTestFile(const std::string& path) {
  const std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("cannot read " + path);
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return std::move(bytes).str();
}
