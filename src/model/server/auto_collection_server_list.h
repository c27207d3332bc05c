// The log-ons that the program keeps for the collections that it opens on servers by itself. The list lives scrambled
// in the user's preferences; it is read when first needed and written after each change. One thread at a time.
#pragma once

#include <vector>

#include "base/text/cxstring.h"

struct tAutoCollectionServerListEntry {
  CXString uniqueID;
  CXString server;
  CXString userName;
  /// Never stored when it is to be asked for.
  CXString password;
  bool askPassword = false;

  bool operator==(const tAutoCollectionServerListEntry&) const = default;
};

class CPersistentAutoCollectionServerList {
 public:
  bool getCount(int32_t* count);
  bool getIndEntry(int32_t index, tAutoCollectionServerListEntry* entry);
  /// Both succeed when there is nothing to do.
  bool addUnique(const tAutoCollectionServerListEntry& entry);
  bool removeUnique(const CXString& uniqueID);
  /// Keeps, in memory only, the first entry of each server and user. It asks for the password if any of them did.
  bool removeDuplicateServerEntries_Temp();
  /// Deletes the stored list, but not the one in memory.
  bool destroy();

 private:
  bool assureLoaded();
  /// The entries take the place of the present ones once they are stored.
  bool saveListToPrefs(std::vector<tAutoCollectionServerListEntry> entries);
  int32_t getIndex(const CXString& uniqueID) const;

  std::vector<tAutoCollectionServerListEntry> entries_;
  bool loaded_ = false;
};
