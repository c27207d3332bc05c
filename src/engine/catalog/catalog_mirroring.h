// A catalog's registration with the mirror manager, which follows the mirroring settings in its properties.
// The questions are safe from any thread; everything else needs the catalog's write access.
#pragma once

#include <atomic>
#include <chrono>
#include <optional>

#include "engine/storage/master/named_records.h"
#include "interfaces/database/db_mirroring.h"
#include "interfaces/values/pack.h"

class CCommonDatabase;

/// The mirroring settings of a catalog's properties.
struct MirrorSettings {
  /// Nothing when a mirrored catalog lacks a setting that it needs.
  static std::optional<MirrorSettings> read(IPack* properties);

  bool isOriginal() const { return wanted && !isCopy; }

  bool wanted = false;
  bool isCopy = false;
  bool active = false;
  GUID mode;
  GUID catalogID;
  CInterfacePtr<IPack> configuration;  ///< For the handler: its password is decrypted.
};

class CatalogMirroring {
 public:
  explicit CatalogMirroring(CCommonDatabase& catalog) : catalog_(catalog) {}

  /// Whether the program has a handler for mirroring. Without one a mirrored catalog opens all the same.
  static bool isPossible();

  /// The ID under which changes are to be reported; nothing while they are not.
  std::optional<GUID> activeID() const;
  /// To be called before a change is stored. The first one that the mirror misses, for want of a handler, ends the
  /// mirroring. False when that can't be stored.
  bool prepareChange();
  /// The catalog is a mirror copy, and so read-only.
  bool isResetPending() const { return resetPending_; }
  void setResetPending(bool pending) { resetPending_ = pending; }

  /// Passes the store's changes on while the catalog is mirrored.
  void observe(CNamedRecords& store, MirrorEntryKind kind);
  bool registerAsStored();
  /// The catalog goes away for now.
  void unregister();
  /// Switches mirroring on or off as the new properties say.
  bool storeCatalogProperties(IPack* properties);
  /// Makes the catalog an ordinary one.
  bool switchOff();
  /// The same, for an original that has changed without its mirror; the log says so.
  bool leaveMirror();
  /// Until the mirror has received every change. Fails when the queue stands still for longer than `patience`.
  static bool awaitEmptyQueue(const GUID& catalogID, std::chrono::milliseconds patience = std::chrono::seconds(30));

 private:
  bool switchOn(IPack* properties, IPack* mirroring, bool attach);
  bool transferEverything();
  void start(const GUID& id, bool attached);
  void stop(bool forGood);
  bool store(IPack* properties, IPack* mirroring);
  void writeSideFile(IPack* mirroring);

  CCommonDatabase& catalog_;
  std::atomic<bool> active_ = false;
  std::atomic<bool> attached_ = false;
  std::atomic<bool> resetPending_ = false;
  std::atomic<bool> lacksHandler_ = false;
  mutable std::mutex idLock_;
  GUID mirrorID_;
};

/// The catalog goes on without its mirror, or cannot be opened, and the server's log says so.
enum class MirroringNotice { kSwitchedOff = 17, kRegistrationFailed = 18, kLeftMirror = 24 };
void logMirroringNotice(MirroringNotice notice, const CXString& catalogName);
