// A catalog of one of the two older generations, which becomes a new catalog file. The old file is only ever read,
// once it has got what a crash has left in its journal.
//
//   const auto old = OldCatalog::open(path);
//   if (!old || !done(old->convertTo(newPath, environment->assetStoreMgr, progress))) showError();
//
// One thread uses an object. A failure leaves its error pending.
#pragma once

#include <memory>

#include "base/text/cxstring.h"
#include "operations/old_catalogs/conversion_progress.h"

struct IAssetStoreMgr;
struct ICatalog;
struct IDatabase;

enum class ConversionOutcome {
  kFailed,
  kCancelled,
  kIncomplete,  ///< The new catalog has all that could be read.
  kComplete,
};

constexpr bool done(ConversionOutcome outcome) { return outcome >= ConversionOutcome::kIncomplete; }

class OldCatalog {
 public:
  /// Null for any other file.
  static std::unique_ptr<OldCatalog> open(const CXString& path);
  virtual ~OldCatalog() = default;

  /// Whether it was made to hold the users and roles of a server, rather than assets.
  virtual bool hasUsersAndRoles() { return false; }

  /// A file at `newPath` is replaced by a finished catalog, or not at all. `progress` may be null.
  ConversionOutcome convertTo(const CXString& newPath, IAssetStoreMgr* stores, IProgress* progress);

 protected:
  struct Target {
    IDatabase* database;
    ICatalog* catalog;
    IAssetStoreMgr* stores;
  };

  /// Stops with false at a cancel, too.
  virtual bool convertInto(const Target& target, ConversionProgress* progress) = 0;

 private:
  CXString path_;
};
