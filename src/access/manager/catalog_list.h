// The file "databases.xml", in which a server keeps what it serves. An entry stays there until it is removed, whether
// its catalog can be opened or not. Safe to call from any thread.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

struct ListedCatalog {
  bool operator==(const ListedCatalog&) const = default;

  CLSID engine;
  /// What the engine opens. A relative path counts from the folder of the server's catalogs.
  CXString location;
  bool shared = false;
  bool webShared = false;
  bool holdsUsers = false;
};

class CatalogList {
 public:
  static constexpr char16_t kFileName[] = u"databases.xml";

  /// The entries that are complete. Nothing, with the error reported, when the file is missing or damaged.
  std::optional<std::vector<ListedCatalog>> load();

  /// 0 when nothing is noted.
  int32_t lastRecord(const CXString& location);

  // Changes fail without effect unless the file can be read and written. They leave all other entries as they are.

  /// In place of an entry for the same file.
  bool put(const ListedCatalog& entry);
  bool remove(const CXString& location);
  /// The highest number that a record of the catalog may have. It stays when the entry is removed, as the catalog may
  /// come back.
  bool noteLastRecord(const CXString& location, int32_t id);

 private:
  class Document;

  std::mutex lock_;
};

/// The path of a catalog that is named by its location.
CXString catalogPath(const CXString& location);
