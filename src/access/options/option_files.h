// The files of the options store. Paths are native.
//
//   Options/Server, Options/Users/<key>, Options/Roles/<key>, Options/Former Users/<key>
//       <stem>.xml     one kind
//       <stem>.pack    its big-endian binary form, used while it is not older
#pragma once

#include <optional>
#include <string>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"

namespace options {

enum class Owner { kUser, kRole };

std::string sharedFolder();
/// Need not exist. Nothing, with an error, for a key that would name some other folder.
std::optional<std::string> folderOf(Owner owner, const CXString& key);
/// As `folderOf`, after renaming a folder that an earlier version has named after `name`, or that the machine's user
/// had under a former login name.
std::optional<std::string> claimFolderOf(Owner owner, const CXString& key, const CXString& name);
bool createFolder(const std::string& folder);
/// The folder is nobody's then, but what its user has saved there can still be given to others.
bool retireUserFolder(const std::string& folder);

/// A store's own files get a cache, and one that cannot be read gives way to its backup or is moved aside.
enum class FileOrigin { kOwn, kForeign };

/// No pack when the file is missing or damaged. Nothing, with an error, when it can't be read now: then it stays, and
/// may be tried again.
std::optional<Pack> loadKind(const std::string& folder, std::string_view stem, FileOrigin origin);
/// A record of the kinds that the folder has. None, with an error, when one of them can't be read now.
Pack loadFolder(const std::string& folder, FileOrigin origin);
/// The old file stays unless the new one is complete.
bool writeKind(const std::string& folder, std::string_view stem, PackView pack);

}  // namespace options
