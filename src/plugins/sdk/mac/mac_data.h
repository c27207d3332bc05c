// What a Macintosh keeps beside a file's data. Finder data and comments are extended attributes; the resource fork
// lies in the AppleDouble side file "._name", which may hold Finder data too.
#pragma once

#include <optional>
#include <string>

#include "interfaces/values/file_ref.h"
#include "plugins/sdk/mac/apple_double.h"

namespace mac_data {

std::string sideFileOf(const std::string& path);

std::optional<FinderInfo> readFinderInfo(const std::string& path);

struct Details {
  std::optional<uint32_t> forkSize;
  std::optional<FinderInfo> finderInfo;
};
/// Only what is asked for. On a network drive each look for a side file takes its time, so there is at most one.
Details readDetails(const std::string& path, bool forkSize, bool finderInfo);
/// For a new file. False where the file system has no attributes, or type and creator are not four characters each.
bool writeFinderInfo(const std::string& path, const CXString& type, const CXString& creator);

std::optional<CXString> readComment(const std::string& path);

std::optional<uint32_t> forkSize(const std::string& path);
/// Null, with no error, when the file has no fork.
CInterfacePtr<IDataStream> openFork(const std::string& path, StreamMode mode);
/// Makes a side file that holds nothing else.
bool writeFork(const std::string& path, std::span<const uint8_t> fork);
/// For a file that has a fork. Whatever else its side file holds is kept.
bool replaceFork(const std::string& path, std::span<const uint8_t> fork);

}  // namespace mac_data
