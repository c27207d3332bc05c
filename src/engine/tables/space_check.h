// Refuses a record write that could run out of room half-way. For use under write access.
#pragma once

#include "engine/tables/table_context.h"

/// The largest file that a catalog of this format version may have.
int64_t maxCatalogSize(int32_t formatVersion);

class SpaceCheck {
 public:
  bool hasRoom(const TableContext& table) { return checkFreeSpace(table) && checkSizeLimit(table) && claimRoom(table); }

 private:
  /// Error 2017.
  bool checkFreeSpace(const TableContext& table);
  /// The volume does not tell of quotas.
  static bool claimRoom(const TableContext& table);
  /// Error 8004.
  static bool checkSizeLimit(const TableContext& table);

  /// Writes that may go ahead without asking a volume that had plenty of room.
  int32_t writesOnTrust_ = 0;
};
