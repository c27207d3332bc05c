// The list of users that a catalog stores. Its first entry is the guest's, and has an empty name.
#pragma once

#include <vector>

#include "services/users/user_perms.h"

namespace user_entry_key {
inline constexpr FourCC kName = "User"_fcc;
inline constexpr FourCC kRights = "Prms"_fcc;
inline constexpr FourCC kGroup = "GrID"_fcc;
inline constexpr FourCC kRecordFilter = "RdQy"_fcc;
inline constexpr FourCC kRecordQuery = "RdPk"_fcc;
inline constexpr FourCC kCategoryFilter = "CyQy"_fcc;
inline constexpr FourCC kCategoryQuery = "CyPk"_fcc;
inline constexpr FourCC kTemplate = "HTmp"_fcc;
}  // namespace user_entry_key

namespace user_right {
inline constexpr int32_t kOpenCatalog = 0x01;
inline constexpr int32_t kModifyRecords = 0x02;
inline constexpr int32_t kModifyCategories = 0x04;
inline constexpr int32_t kNoTransfer = 0x08;
inline constexpr int32_t kNoDeleting = 0x10;
inline constexpr int32_t kNewEntry = 0x8000;
}  // namespace user_right

/// The name under which the guest's entry is shown.
CXString guestEntryName();

/// A working copy of the list. It takes no lock.
class CPctUserPerms {
 public:
  /// Appends the catalog's entries.
  bool readFromCatalog(ICatalog* catalog);
  bool writeToCatalog(ICatalog* catalog) const;

  void append(CUserPerms entry) { entries_.push_back(std::move(entry)); }
  std::vector<CUserPerms>& entries() { return entries_; }

 private:
  std::vector<CUserPerms> entries_;
};
