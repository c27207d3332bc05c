// What a window can be opened from again: a file, or a catalog on a server. A plain value.
#pragma once

#include <cstdint>
#include <vector>

#include "base/text/cxstring.h"

namespace shell {

struct Document {
  Document(CXString path) : path(std::move(path)) {}
  Document(CXString path, std::vector<uint8_t> reference) : path(std::move(path)), reference(std::move(reference)) {}

  bool isServed() const { return !reference.empty(); }
  /// The reference may change while it leads to the same catalog.
  bool operator==(const Document& other) const { return path == other.path; }

  /// That of a served catalog begins with "//", its user and its server, so that no file has it.
  CXString path;
  /// The `catalogReferenceOf` a served catalog, which holds no password; empty for a file.
  std::vector<uint8_t> reference;
};

using Documents = std::vector<Document>;

}  // namespace shell
