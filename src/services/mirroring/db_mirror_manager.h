// Tells an outside mirroring service about every change of a mirrored catalog, on the thread that makes the change.
// Without a registered handler everything but `getMirrors` fails with `ClassesError::kNoHandler`.
#pragma once

#include "services/handlers/handler.h"

struct IDatabase;

enum class MirrorItemKind : int32_t { kDefinition = 0, kSetting = 1, kRecord = 2 };

/// A definition of the master table or a setting, by name; or a record, by the name of its table and its ID.
struct MirrorItem {
  static MirrorItem definition(const CXString& name) { return {MirrorItemKind::kDefinition, name}; }
  static MirrorItem setting(const CXString& name) { return {MirrorItemKind::kSetting, name}; }
  static MirrorItem record(const CXString& table, int32_t id) { return {MirrorItemKind::kRecord, table, id}; }

  MirrorItemKind kind;
  CXString name;
  int32_t recordID = 0;
};

/// How a catalog takes part in mirroring.
struct MirroringData {
  bool mirrored = false;
  bool isCopy = false;
  GUID catalogID;
  GUID mode = {};
};

/// In what `getMirrorInfo` answers: the number of changes that wait to be sent, in 64 bits.
inline constexpr FourCC kMirrorQueueSizeKey = "QuSz"_fcc;

/// Its classes are the mirrored catalogs.
class CDBMirrorHandler : public CountedHandler {
 public:
  virtual bool getMirrors(IPack** mirrors) = 0;
  virtual bool getMirrorInfo(const GUID& catalog, IPack** info) = 0;

  /// With `fullCopyFollows` the whole content arrives as added items, and then `initialCopyDone`, or `stopMirroring`
  /// with `copyFailed`.
  virtual bool startMirroring(const GUID& catalog, const GUID& mode, IPack* configuration, bool fullCopyFollows) = 0;
  virtual bool initialCopyDone(const GUID& catalog, bool complete) = 0;
  virtual bool stopMirroring(const GUID& catalog, bool copyFailed) = 0;
  /// For a repair: fills the empty `database`, through its IDBRebuild, with what the mirror has of the catalog.
  virtual bool restartMirroring(const MirroringData& data, IPack* configuration, IDatabase* database) = 0;

  /// A failure fails the change.
  virtual bool itemAdded(const GUID& catalog, const MirrorItem& item, IPack* content) = 0;
  virtual bool itemChanged(const GUID& catalog, const MirrorItem& item, IPack* content) = 0;
  virtual bool itemDeleted(const GUID& catalog, const MirrorItem& item) = 0;
};

class CDBMirrorManager : public HandlerRegistry<CDBMirrorHandler> {
 public:
  static CDBMirrorManager* getInstance();

  // The requests of clients.
  bool getMirrors(IPack* request, IPack** reply);
  bool getCatalogName(IPack* request, IPack** reply);
  bool getCatalogData(IPack* request, IPack** reply);

  bool getMirrorInfo(const GUID& catalog, IPack** info);
  bool startMirroring(const GUID& catalog, const GUID& mode, IPack* configuration, bool fullCopyFollows);
  bool initialCopyDone(const GUID& catalog, bool complete);
  bool stopMirroring(const GUID& catalog, bool copyFailed);
  bool restartMirroring(const MirroringData& data, IPack* configuration, IDatabase* database);

  bool itemAdded(const GUID& catalog, const MirrorItem& item, IPack* content);
  bool itemChanged(const GUID& catalog, const MirrorItem& item, IPack* content);
  bool itemDeleted(const GUID& catalog, const MirrorItem& item);

 private:
  template <class Operation, class... Arguments>
  bool forward(Operation operation, const Arguments&... arguments);
};
