// The files of a folder of saved collections. Names may come from a client, so only plain ones are accepted.
// A failed write leaves the old file as it was. It holds nothing but its path, and any thread may use it.
#pragma once

#include <optional>
#include <string>

#include "base/text/cxstring.h"

struct IPack;

class CollectionsFolder {
 public:
  explicit CollectionsFolder(const CXString& path) : path_(path.toUtf8()) {}

  /// False, with the error reported, when a server keeps no more than is there. A file with the name would be replaced.
  bool hasRoomFor(const CXString& name, IPack* content) const;

  bool save(const CXString& name, IPack* content) const;
  /// Under the prefix and the lowest number that is free. Answers the name.
  std::optional<CXString> saveAsNew(char prefix, IPack* content) const;
  /// A file that is not there is no failure.
  bool remove(const CXString& name) const;

 private:
  std::optional<std::string> pathOf(const CXString& name) const;

  std::string path_;
};
