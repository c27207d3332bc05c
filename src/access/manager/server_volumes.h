// The parts of this machine's file system that its server shows to clients: the favorites of its configuration, or
// everything. Read anew for each question, so any thread may ask.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/text/cxstring.h"

namespace server_volumes {

struct Volume {
  CXString path;
  CXString name;         ///< Of a favorite.
  CXString description;  ///< The label that a mounted volume carries.
};

std::vector<Volume> list();

/// The path with all links resolved, if it lies on one of the volumes. What is at its end need not exist.
std::optional<std::string> resolve(const CXString& path);
/// Whether those who manage one catalog may put copies and backups of it there: on the volumes, and not over a catalog
/// that the server lists.
bool mayHoldCopies(const CXString& path);
/// Whether the resolved path lies on one of the favorites. Without any, none does.
bool isOnFavorite(const std::string& resolved);
/// Whether the resolved path is a volume itself.
bool isVolume(const std::string& resolved);

/// Whether the file is a catalog, or a backup of one.
bool isCatalogFile(const std::string& path);
/// Whether there is a catalog anywhere below the folder. Links are not followed.
bool holdsCatalog(const std::string& folder);

}  // namespace server_volumes
