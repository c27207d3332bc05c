// Describes catalogs for one collection file, and writes it.
#pragma once

#include <string_view>
#include <vector>

#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/atomic_file.h"

class CXString;
struct ICatalog;

namespace collection_file {

/// How to open the catalog again. That of a file also tells where it lies from the collection file at `path`, and when
/// its first record was created. Null on failure.
CInterfacePtr<IPack> describeCatalog(ICatalog* catalog, const CXString& path);
/// Where a catalog lies that is described in the collection file at `path`, if it has gone along with that. Another one
/// may have its name by now. Empty without such a place.
CXString placeBeside(IPack* description, const CXString& path);
/// Whether the catalog has the first record of the described one.
bool hasFirstRecord(ICatalog* catalog, IPack* description);
bool describeSameCatalog(IPack* one, IPack* other);

class FileWriter {
 public:
  FileWriter();

  bool remembersPasswords() const { return remembersPasswords_; }
  /// For each description that the file will hold: takes the password out unless the user wants that remembered.
  bool admit(IPack* description);
  /// `content` is of no use afterwards. With `known`, only a file that still has this state is replaced; otherwise that
  /// fails with FileError::kHasChanged.
  bool write(const CXString& path, std::string_view magic, IPack* content,
             const platform::FileStatus* known = nullptr) const;

 private:
  const bool remembersPasswords_;
  platform::FilePrivacy privacy_ = platform::FilePrivacy::kByUmask;
};

/// Each is a description in its binary form.
bool putCatalogs(IPack* content, const std::vector<std::vector<uint8_t>>& descriptions);

}  // namespace collection_file
