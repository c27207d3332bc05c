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
  /// What the engine opens. A relative path counts from the folder of the server's catalogs, and whatever lies there is
  /// listed so: the server's folder can be moved and copied.
  CXString location;
  bool shared = false;
  bool webShared = false;
  bool holdsUsers = false;
  /// The catalog's own, by which roles know it also while it cannot be opened. Empty while the server has never opened
  /// it.
  CXString name;
  /// Where it was listed before its file moved. Saved collections still look for it there.
  CXString formerLocation;

  /// As far as that can be told while it is not open.
  CXString knownName() const;
};

class CatalogList {
 public:
  static constexpr char16_t kFileName[] = u"databases.xml";

  /// The entries that are complete. Nothing, with the error reported, when the file is missing or damaged.
  std::optional<std::vector<ListedCatalog>> load();
  /// Nothing, too, when the catalog has no complete entry.
  std::optional<ListedCatalog> find(const CXString& location);

  /// Before a server starts or adds to the list. Earlier versions listed whole paths. One into the folder of another
  /// server was taken over with that folder, and means the own copy if there is one. Done once.
  bool renewLocations();

  /// 0 when nothing is noted.
  int32_t lastRecord(const CXString& location);

  // Changes fail without effect unless the file can be read and written. They leave all other entries as they are.

  /// In place of an entry for the same file, whose name it keeps if it has none itself. Refuses what `checkListable`
  /// does.
  bool put(const ListedCatalog& entry);
  bool remove(const CXString& location);
  /// For a catalog whose file has moved: takes its entry along, with what is noted there.
  bool move(const CXString& location, const CXString& newLocation);
  /// Without effect on a catalog that is not listed.
  bool noteName(const CXString& location, const CXString& name);
  /// The highest number that a record of the catalog may have. It stays when the entry is removed, as the catalog may
  /// come back.
  bool noteLastRecord(const CXString& location, int32_t id);

 private:
  class Document;

  std::mutex lock_;
};

/// The path of a catalog that is named by its location.
CXString catalogPath(const CXString& location);
/// How a path or another location is listed.
CXString catalogLocation(const CXString& location);
/// Whether the list can name the catalog. It can't when the path is no text.
bool checkListable(const CXString& location);
/// Whether what lies at `path` was at `formerPath` before its server's folder was moved, as far as the paths tell: what
/// follows the folder of the catalogs is the same.
bool mayHaveMoved(const CXString& formerPath, const CXString& path);
/// The one that a new catalog gets from its file.
CXString nameOfNewCatalog(const CXString& path);
