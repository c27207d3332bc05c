// Deletes files that have been copied, once the records that name the copies are on disk. Whenever the process dies,
// each record names a whole file. What has not been deleted when this object goes stays. For one thread.
//
// XMP files go after all others, and only those that describe no other asset beside them. A colour plate stays for as
// long as another picture there, or a record of its own, needs it.
#pragma once

#include <chrono>
#include <functional>

#include "operations/selection/asset_copy.h"
#include "operations/selection/plate_use.h"
#include "operations/selection/xmp_files.h"

class SourceRemoval {
 public:
  /// When XMP files go. The sooner, the less is left of them when the process dies.
  enum class XmpFilesGo {
    kWithTheirAssets,
    kAfterTheirOwnTurn,  ///< When the run may still catalog them. Those without a turn go last.
    kLast,               ///< When records that the run comes to later may name them.
  };

  explicit SourceRemoval(XmpFilesGo xmpFilesGo) : xmpFilesGo_(xmpFilesGo) {}

  /// `stays`, which may be empty, is called if the sources must not go, or cannot, while the reason is pending. Without
  /// files, those that wait already wait for this catalog too.
  void add(const CatalogPlace& place, std::vector<CopiedFile> files, std::function<void()> stays);
  bool isWaiting() const { return !waiting_.empty(); }
  /// Deletes the sources if the first of them has waited for about a second. That is how often catalogs save anyway.
  bool deleteDue();
  /// All but the XMP files. False when a catalog could not be saved. Its sources wait for the next call.
  bool deleteAll();
  /// Deletes all that is left. The records that XMP files have of their own follow them.
  bool finish();

 private:
  struct Entry {
    CInterfacePtr<ICatalog> catalog;
    std::vector<CopiedFile> files;
    std::function<void()> stays;
  };

  bool remove(const Entry& entry);
  void removeLater(const CopiedFile& xmpFile, bool hasItsTurn);
  /// Those that no record names.
  void removeReadyXmpFiles(XmpFileUse& use);
  bool letRecordsFollow(const CopiedFile& xmpFile) const;

  std::vector<Entry> waiting_;
  std::chrono::steady_clock::time_point since_;
  /// All that have had something to add, and those that are shown with them.
  std::map<ICatalog*, CatalogPlace> places_;
  std::map<CXString, CopiedFile> xmpFiles_;
  std::map<CXString, CopiedFile> readyXmpFiles_;
  PlateUse plates_;
  const XmpFilesGo xmpFilesGo_;
};
