// Extended attributes in the "user." namespace, which hold comments and Finder data, and access lists.
#pragma once

#include "platform/system/file.h"

namespace platform {

/// Copies as many as the target's file system takes.
void copyUserAttributes(const File& source, File& target);

/// Gives a file or folder the permissions of another, and its access lists. Where the target's file system takes no
/// lists, the group gets the rights of its own entry, since the permissions name the most that the list gives anybody.
void copyAccessRights(const File& source, File& target);
/// For a successor that has the rights of its file, but could not keep its owner or group: the list names these, so
/// that nobody loses or wins a right. Where the file system takes no lists, the new group gets no more than everybody.
void keepAccessOfFormerOwners(const File& old, File& successor);
/// For a copy whose source is to go: who owned that may go on editing the file. Its group is that of the new place.
/// Root needs no entry.
void keepAccessOfMovedFilesOwner(const File& source, File& copy);
/// A new file inherits a list from its folder.
void removeAccessList(File& file);

/// False for files on FAT and on some shares.
bool takesAttributes(const std::string& path);
std::optional<std::string> readAttribute(const std::string& path, const char* name);
/// Nothing when the file belongs to another user, who may have written anything there.
std::optional<std::string> readOwnAttribute(const std::string& path, const char* name);
bool writeAttribute(const std::string& path, const char* name, std::string_view value);
void removeAttribute(const std::string& path, const char* name);

}  // namespace platform
