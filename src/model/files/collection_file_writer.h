// Describes catalogs for one collection file, and writes it.
#pragma once

#include <string_view>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"

struct ICatalog;

namespace collection_file {

class RecordDates;

/// How to open the catalog again. That of a file also tells where it lies from the collection file at `path`, and when
/// its first record was created. Null on failure.
CInterfacePtr<IPack> describeCatalog(ICatalog* catalog, const CXString& path);
/// Where a catalog file lay when it was described. Empty for a served one.
CXString pathIn(IPack* description);
/// Where a catalog lies that is described in the collection file at `path`, if it has gone along with that. Another one
/// may have its name by now. Empty without such a place.
CXString placeBeside(IPack* description, const CXString& path);
/// Whether it is the catalog that is described at that position of a file, wherever it lies by now. It is known by its
/// records: the first one, or any of the collection's.
bool isDescribed(ICatalog* catalog, IPack* description, const RecordDates& dates, int32_t position);
/// Whether a catalog file is no longer where the collection file at `path` says.
bool hasMoved(IPack* description, const CXString& path);
/// Where a catalog lay before it was found elsewhere: its disk may only have been away, and a copy open. Empty without
/// such a place.
CXString formerPlace(IPack* description);
/// The place of the copy about which people were asked last, whether they mean that. Empty without one.
CXString askedCopy(IPack* description);
/// `former`, which may be null, is what the collection file at `path` has said of the catalog until now.
bool keepOtherPlaces(IPack* description, IPack* former, const CXString& path);
/// Whether the catalog that `description` tells of was found at none of the places that `former` names. Another one may
/// be there now.
bool wasFoundElsewhere(IPack* description, IPack* former, const CXString& path);
bool describeSameCatalog(IPack* one, IPack* other);
/// Else one catalog file has taken the place of the other, or its first record has been deleted meanwhile.
bool haveSameFirstRecord(IPack* one, IPack* other);

/// A file that is there already may be a colleague's: how it logs on to a server stays, and so do the rights of others.
/// None gets a password, whatever the user wants remembered: people give collections to each other.
class FileWriter {
 public:
  explicit FileWriter(const CXString& path);

  /// Whether the file that is there is a collection that opens.
  bool replacesCollection() const { return replacesCollection_; }
  /// For each description that the file will hold. `former`, which may be null, is what the file says of that catalog.
  bool admit(IPack* description, IPack* former = nullptr);
  /// Never over a catalog. `content` is of no use afterwards. With `known`, only a file that still has this state is
  /// replaced; otherwise that fails with FileError::kHasChanged.
  bool write(std::string_view magic, IPack* content, const platform::FileStatus* known = nullptr) const;

 private:
  /// Null for a server that the file does not know.
  IPack* findLogOn(IPack* description) const;

  const CXString path_;
  bool isUnread_ = false;  ///< There is one, and nobody can tell now what it holds.
  bool replacesCollection_ = false;
  /// The served catalogs of the file that is there.
  std::vector<CInterfacePtr<IPack>> logOns_;
};

/// Each is a description in its binary form.
bool putCatalogs(IPack* content, const std::vector<std::vector<uint8_t>>& descriptions);

}  // namespace collection_file
