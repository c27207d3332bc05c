// Colour plates hold what a separated picture shows, and its main file only names them. So do copies of the main file.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "operations/selection/xmp_files.h"

/// Tells which plates are needed where they are. Reads each folder once.
class PlateUse {
 public:
  /// Whether the file that belonged to a picture has a record of its own, or is a plate of another picture that is
  /// still there, beside it. True where nobody can tell. False for files of other kinds.
  bool isNeeded(const CatalogPlace& place, IAssetAccess* file);

 private:
  /// The main files, by the paths of their plates.
  using Pictures = std::multimap<osFileSpec, std::string>;

  static std::optional<Pictures> picturesIn(CAppEnv* env, const std::string& folder);

  std::map<std::string, std::optional<Pictures>> folders_;
};
