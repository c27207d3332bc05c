// Messages for the server's modules, and for the two that every catalog has: one manages its triggers, the other its
// mirroring. Besides, the changes that a mirror sends.
#include "access/database/database_error.h"
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/remote/rights.h"
#include "base/values/pack_access.h"
#include "interfaces/database/db_mirroring.h"
#include "interfaces/database/db_triggers.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/record_triggers.h"
#include "interfaces/users/permission_names.h"

namespace key = database_key;

namespace {

// Byte messages to these two names are answered by askBuiltInModule() and need no plugIns_. Text
// messages go to plugIns_ whatever the name.
constexpr char16_t kTriggerModule[] = u"{EFA034AD-126F-401F-A007-6D8D110DFC55}";
constexpr char16_t kMirroringModule[] = u"{D45E462E-4083-4427-A5D7-4A68FD09DBD6}";

// Both built-in modules find their command under this key. For mirroring, kResetMirror is the one
// value accepted.
constexpr FourCC kCommand = "Mess"_fcc;
constexpr int32_t kResetMirror = "CSlS"_fcc;

// ---- Triggers

constexpr int32_t kInstall = "Inst"_fcc;
constexpr int32_t kList = "List"_fcc;
constexpr int32_t kRemove = "Remv"_fcc;
constexpr int32_t kSave = "Save"_fcc;

constexpr FourCC kSource = "Srce"_fcc;
constexpr FourCC kTrigger = "Trig"_fcc;
constexpr FourCC kObjectID = "ID  "_fcc;  ///< Of a record or category; in an answer, of the new trigger.
constexpr FourCC kTriggerID = "TrID"_fcc;

/// Whose triggers a request concerns. The others are the values of CatalogTriggerKind.
constexpr int32_t kOneRecord = 3;
// Both 3 and 5 also lie in the range from 2 to 6 that open() takes for the whole catalog, so they
// have to be tested before that range.
constexpr int32_t kOneCategory = 5;

/// The triggers of one record or category, or of the whole catalog, behind one face.
class Triggers {
 public:
  // Chooses the interface behind the object and makes the checks that go with it. A returned
  // object has exactly one of ofTable_ and ofCatalog_ set, and the methods below rely on that.
  // Source 4 leads to ofCatalog_; source 7 matches neither branch and ends in kBadArgument, as
  // does a table or database without the trigger interface.
  static std::optional<Triggers> open(IServedCatalog* catalog, IDatabase* database, IUserInfo* user, IPack* request) {
    const auto source = packs::get<int32_t>(request, kSource);
    if (!source) return std::nullopt;
    Triggers triggers(user, *source);
    if (*source == kOneRecord || *source == kOneCategory) {
      CInterfacePtr<ITable> table;
      const auto* name = *source == kOneRecord ? table_name::kAssetRecords : table_name::kCategories;
      // The ID has to be read first, since the check of the user's right needs it. This is the one
      // place where that right is checked here; install(), remove() and the others go ahead
      // without asking again.
      if (!packs::read(request, kObjectID, &triggers.objectID_) ||
          FAILED(catalog->checkChangeable(user, name, triggers.objectID_)) ||
          FAILED(database->getTable(name, table.out()))) {
        return std::nullopt;
      }
      triggers.ofTable_ = table.as<IRecordTriggers>();
    } else if (*source >= 2 && *source <= 6) {
      triggers.ofCatalog_ = queryInterface<IDatabaseTriggers>(database);
    }
    if (triggers.ofTable_ || triggers.ofCatalog_) return triggers;
    fail(AccessError::kBadArgument);
    return std::nullopt;
  }

  // A table's triggers are addressed by user and object, the catalog's by kind. ofCatalog_ is used
  // without a test because open() hands out no object in which both are empty. The methods below
  // choose in the same way.
  HRESULT install(IPack* trigger, int32_t* id) {
    return ofTable_ ? ofTable_->installTrigger(user_, objectID_, trigger, id)
                    : ofCatalog_->installTrigger(kind_, trigger, id);
  }
  HRESULT list(IPack** triggers) {
    return ofTable_ ? ofTable_->getTriggers(user_, objectID_, triggers) : ofCatalog_->getTriggers(kind_, triggers);
  }
  HRESULT remove(IPack* trigger) {
    return ofTable_ ? ofTable_->removeTrigger(user_, objectID_, trigger) : ofCatalog_->removeTrigger(kind_, trigger);
  }
  HRESULT removeByID(int32_t id) {
    return ofTable_ ? ofTable_->removeTriggerByKey(user_, objectID_, id) : ofCatalog_->removeTriggerByKey(kind_, id);
  }
  // Saving in place needs the later interface, which is asked for here and not in open(). A table
  // without it can therefore still list, install and remove triggers.
  HRESULT save(int32_t id, IPack* trigger) {
    if (!ofTable_) return ofCatalog_->saveTrigger(kind_, id, trigger);
    const auto savable = ofTable_.as<IRecordTriggers2>();
    return savable ? savable->saveTrigger(user_, objectID_, id, trigger) : fail(DatabaseError::kMissingInterface);
  }

 private:
  // The source is cast before open() has checked its range. That does no harm: for 3 and 5 the
  // methods use ofTable_ and not kind_, and for values out of range open() returns no object.
  Triggers(IUserInfo* user, int32_t source) : user_(user), kind_(static_cast<CatalogTriggerKind>(source)) {}

  // Borrowed, with no reference held. The object lives within one manageTriggers() call, during
  // which the caller keeps the user.
  IUserInfo* const user_;
  const CatalogTriggerKind kind_;
  int32_t objectID_ = 0;
  CInterfacePtr<IRecordTriggers> ofTable_;
  CInterfacePtr<IDatabaseTriggers> ofCatalog_;
};

// Translates a result into the form that askBuiltInModule() returns: a pack without items for
// success, null for failure. sendToModule() turns the null into E_FAIL.
CInterfacePtr<IPack> answerIf(HRESULT succeeded) { return SUCCEEDED(succeeded) ? newRecordPack() : nullptr; }

/// Empty on failure.
CInterfacePtr<IPack> manageTriggers(IServedCatalog* catalog, IDatabase* database, IUserInfo* user, IPack* request) {
  const auto command = packs::get<int32_t>(request, kCommand);
  auto triggers = command ? Triggers::open(catalog, database, user, request) : std::nullopt;
  if (!triggers) return nullptr;
  // Listing needs neither a trigger nor its ID, so it is answered before either is looked for.
  if (*command == kList) {
    CInterfacePtr<IPack> list;
    triggers->list(list.out());
    return list;
  }
  // Optional, because removal works in two ways: by ID if the request has one, otherwise by the
  // trigger's own pack further down. Removal by ID has to come before the pack is demanded, which
  // such a request need not contain.
  const auto id = packs::find<int32_t>(request, kTriggerID);
  if (*command == kRemove && id) return answerIf(triggers->removeByID(*id));

  const auto trigger = packs::getPack(request, kTrigger);
  if (!trigger) return nullptr;
  if (*command == kRemove) return answerIf(triggers->remove(trigger));
  // Saving without an ID does not match here, nor anything below, and so ends in the null at the
  // bottom, like an unknown command.
  if (*command == kSave && id) return answerIf(triggers->save(*id, trigger));
  int32_t newID = 0;
  if (*command == kInstall && SUCCEEDED(triggers->install(trigger, &newID))) return packs::record(kObjectID, newID);
  return nullptr;
}

// ---- Mirrored entries

constexpr FourCC kEntryKind = "TbTy"_fcc;
// For a record this is the name of its table; for the other kinds it is passed on as the name of
// the entry itself.
constexpr FourCC kEntryName = "RcNm"_fcc;
constexpr FourCC kEntryID = "RcId"_fcc;
constexpr FourCC kEntryData = "RcDt"_fcc;
constexpr FourCC kEntryIndex = "indx"_fcc;
constexpr FourCC kEntryCount = "coun"_fcc;

// What the requests to add, update and delete an entry have in common. The fields mean something
// only after read() has returned true.
struct MirrorEntry {
  MirrorEntryKind kind{};
  CXString name;
  int32_t id = 0;
  CInterfacePtr<IPack> data;

  bool isRecord() const { return kind == MirrorEntryKind::kRecord; }

  // The kind has to be read first, since isRecord() then decides what else is required. A record
  // needs both its table's name and its ID. Other kinds may lack a name, which then stays empty,
  // and their ID stays 0. Deletion passes false for withData, as it has no data to send. After a
  // failure some fields may already be filled, so callers drop the entry.
  bool read(IPack* request, bool withData) {
    return packs::read(request, kEntryKind, &kind) && (!withData || packs::read(request, kEntryData, &data)) &&
           (isRecord() ? packs::read(request, kEntryName, &name, kEntryID, &id)
                       : packs::readIfPresent(request, kEntryName, &name));
  }
};

// Null if the database can't be mirrored, with the error already set, so that callers just return
// E_FAIL.
CInterfacePtr<IDBMirroring2> mirrorOf(IDatabase* database) {
  auto mirror = queryInterface<IDBMirroring2>(database);
  if (!mirror) fail(DatabaseError::kMissingInterface);
  return mirror;
}

// The client gets a pack without items as confirmation. Any failure code becomes plain E_FAIL, and
// the reply is then left alone.
HRESULT answerEmpty(HRESULT result, IPack** reply) {
  return SUCCEEDED(result) ? newRecordPack().handOut(reply) : E_FAIL;
}

}  // namespace

// ---- Modules

HRESULT CDatabaseServer::sendToModule(const Request& request) {
  const auto module = packs::get<CXString>(request.pack, key::kModule);
  FourCC type = 0;
  // Asks for the item's type alone, since the type decides which of the two forms the message has
  // and how it must be read.
  if (!module || FAILED(request.pack->recGetItemInfo(key::kModuleMessage, &type, nullptr))) return E_FAIL;

  // Whatever is not bytes is treated as text. An item that can't be read as text then fails in
  // packs::read(), before the plug-in is called.
  if (type != pack_type::kByte) {
    CXString message;
    CXString parameter;
    CXString reply;
    if (!plugIns_) return fail(AccessError::kNullResult);
    return packs::read(request.pack, key::kModuleMessage, &message, key::kModuleParameter, &parameter) &&
                   plugIns_->sendTextMessage(request.object, request.user, *module, message, parameter, &reply)
               ? packs::record(key::kModuleReply, reply).handOut(request.reply)
               : E_FAIL;
  }

  const auto data = packs::get<std::vector<uint8_t>>(request.pack, key::kModuleMessage);
  std::vector<uint8_t> reply;
  if (!data) return E_FAIL;
  if (*module == kTriggerModule || *module == kMirroringModule) {
    // Packs within a message are in the byte order in which packs are exchanged.
    const auto message = newPack(*data);
    if (!message || FAILED(message->swapByteOrder(false))) return E_FAIL;
    const auto answer = askBuiltInModule(request, *module, message);
    // The byte order is changed in place, so this is done on a copy. The answer may be a pack that
    // the trigger interfaces handed out, and its numbers must not be turned round for others who
    // hold it.
    const auto copy = answer ? packs::clone(answer) : nullptr;
    if (!copy || FAILED(copy->swapByteOrder(true))) return E_FAIL;
    reply = packs::bytes(copy);
  } else if (!plugIns_) {
    return fail(AccessError::kNullResult);
  } else if (!plugIns_->sendDataMessage(request.user, *module, *data, &reply)) {
    return E_FAIL;
  }
  return packs::record(key::kModuleReply, reply).handOut(request.reply);
}

// The caller lets just the two built-in names through, so whatever is not the trigger module is
// the mirroring here. Triggers::open() checks the rights for records and categories itself; the
// right to manage the mirroring is checked below.
CInterfacePtr<IPack> CDatabaseServer::askBuiltInModule(const Request& request, const CXString& module, IPack* message) {
  if (module == kTriggerModule) return manageTriggers(this, request.object, request.user, message);
  const auto command = packs::get<int32_t>(message, kCommand);
  // A missing command is unequal to kResetMirror too. The command is compared first, so an unknown
  // one fails before the permission is looked at.
  if (command != kResetMirror ||
      !remote::checkCatalogPermission(request.user, request.object, permission::kManageCatalogMirroring)) {
    return nullptr;
  }
  const auto mirror = mirrorOf(request.object);
  return mirror ? answerIf(mirror->resetMirrorSettings()) : nullptr;
}

// Needs the engine's own interface; a catalog without it fails. The engine's result is passed on
// as it is, and no reply is written.
HRESULT CDatabaseServer::commitForShutdown(const Request& request) {
  const auto file = request.object.as<IQorDB>();
  return file ? file->commitForShutdown() : E_FAIL;
}

// ---- Mirroring

HRESULT CDatabaseServer::beginMirrorReload(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  return mirror ? answerEmpty(mirror->beginMirrorReload(), request.reply) : E_FAIL;
}

HRESULT CDatabaseServer::endMirrorReload(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  return mirror ? answerEmpty(mirror->endMirrorReload(), request.reply) : E_FAIL;
}

// Records and all other kinds go to different calls of the mirror: a record by table name, ID and
// data, everything else by kind, name and data. updateMirrorEntry() and deleteMirrorEntry() divide
// them in the same way.
HRESULT CDatabaseServer::addMirrorEntry(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  MirrorEntry entry;
  if (!mirror || !entry.read(request.pack, true)) return E_FAIL;
  return answerEmpty(entry.isRecord() ? mirror->applyAddedRecord(entry.name, entry.id, entry.data)
                                      : mirror->applySettings(entry.kind, entry.name, entry.data),
                     request.reply);
}

HRESULT CDatabaseServer::updateMirrorEntry(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  MirrorEntry entry;
  if (!mirror || !entry.read(request.pack, true)) return E_FAIL;
  return answerEmpty(entry.isRecord() ? mirror->applyChangedRecord(entry.name, entry.id, entry.data)
                                      : mirror->applyStructureChange(entry.kind, entry.name, entry.data),
                     request.reply);
}

// Records may be deleted from any table, but for the other kinds the name has to pass
// checkDeletable(), so that a mirror can't remove the tables which deleteTable() protects. No data
// is read.
HRESULT CDatabaseServer::deleteMirrorEntry(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  MirrorEntry entry;
  if (!mirror || !entry.read(request.pack, false) || (!entry.isRecord() && !checkDeletable(entry.name))) return E_FAIL;
  return answerEmpty(entry.isRecord() ? mirror->applyDeletedRecord(entry.name, entry.id)
                                      : mirror->applyTableDeletion(entry.kind, entry.name),
                     request.reply);
}

// Records are counted per table and so need a table name; for the other kinds the kind is enough,
// and a name in the request is not read.
HRESULT CDatabaseServer::countMirrorEntries(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  const auto kind = packs::get<MirrorEntryKind>(request.pack, kEntryKind);
  if (!mirror || !kind) return E_FAIL;
  int32_t count = 0;
  if (*kind == MirrorEntryKind::kRecord) {
    const auto table = packs::get<CXString>(request.pack, kEntryName);
    if (!table || FAILED(mirror->getRecordCount(*table, &count))) return E_FAIL;
  } else if (FAILED(mirror->getSettingsCount(*kind, &count))) {
    return E_FAIL;
  }
  return packs::record(kEntryCount, count).handOut(request.reply);
}

// Settings are found by kind and index, records by table and index. The reply for a record also
// carries its ID, which the index does not tell; for settings the data goes alone.
HRESULT CDatabaseServer::getMirrorEntry(const Request& request) {
  const auto mirror = mirrorOf(request.object);
  const auto kind = packs::get<MirrorEntryKind>(request.pack, kEntryKind);
  const auto index = request.number(kEntryIndex, 0);
  if (!mirror || !kind || !index) return E_FAIL;
  CInterfacePtr<IPack> data;
  if (*kind != MirrorEntryKind::kRecord) {
    if (FAILED(mirror->readSettingsAt(*kind, *index, data.out()))) return E_FAIL;
    return packs::record(kEntryData, data).handOut(request.reply);
  }
  const auto table = packs::get<CXString>(request.pack, kEntryName);
  int32_t id = 0;
  if (!table || FAILED(mirror->readRecordAt(*table, *index, &id, data.out()))) return E_FAIL;
  return packs::record(kEntryID, id, kEntryData, data).handOut(request.reply);
}
