#include <algorithm>
#include <filesystem>

#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/remote_database.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/field_error.h"
#include "model/files/collection_file.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_file_writer.h"
#include "model/files/collection_keys.h"
#include "model/files/collection_servers.h"
#include "model/files/layout_conversion.h"
#include "model/files/record_dates.h"
#include "model/server/server.h"
#include "model/session/pictara.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using namespace collection_file;

constexpr uint32_t kAskToChange = 45258;

/// Opens the catalogs of one file into a collection.
class Loader {
 public:
  Loader(CMultiCatalogCollection* target, const CollectionServers* servers) : collection(target) {
    if (servers) servers_ = *servers;
  }

  bool load(const CXString& path, CCollectionSpec* spec) {
    const auto stream = openFileStream(path);
    const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
    const auto contents = bytes ? parse(*bytes) : std::nullopt;
    mayAsk_ = spec && updGetProductHasUI() && isMainThread();
    if (!contents || !addCatalogs(*contents, path)) return false;
    if (!collection) return fail(FieldError::kCollectionIncomplete);
    if (!spec) return true;

    if (!spec->LoadFromPack(contents->pack, &catalogIDs, /*withCategories=*/true)) return false;
    if (contents->isVersion6) {
      spec->normalLayout = convertVersion6Layout(contents->pack, WindowMode::kNormal);
      spec->paletteLayout = convertVersion6Layout(contents->pack, WindowMode::kPalette);
      if (!spec->normalLayout || !spec->paletteLayout) return false;
    }
    spec->filePack = contents->pack;
    spec->catalogIDs = catalogIDs;
    spec->askedCopies = std::move(askedCopies_);
    return true;
  }

  CRefPtr<CMultiCatalogCollection> collection;
  CRefPtr<CServer> server;
  CatalogIDList catalogIDs;
  /// The place of a catalog file that has none of the collection's records. Empty when there is none.
  CXString stranger;

 private:
  bool addCatalogs(const Contents& contents, const CXString& path) {
    const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
    if (!manager) return fail(FieldError::kManagerMissing);

    SavedError reason;
    const RecordDates dates(contents.pack);
    for (const auto& description : contents.catalogs) {
      CInterfacePtr<IDatabase> database;
      CRefPtr<CServer> connection;
      CRefPtr<CCatalogCollection> beside;
      const ScopeGuard letGo([&] {
        if (beside) beside->reset();
      });
      const auto isWanted = [&](ICatalog* catalog) {
        return isDescribed(catalog, description, dates, catalogIDs.count());
      };
      CXString asked;
      CXString openedPlace;
      const auto openAt = [&](const CXString& place) {
        openedPlace = place;
        return openIfWanted(manager, description, place, isWanted, beside.out(), database.out());
      };
      const auto find = [&] {
        if (!openAt(formerPlace(description))) return false;
        if (!beside && !openAt(placeBeside(description, path))) return false;
        auto moved = beside ? nullptr : findMoved(description, contents, path, isWanted);
        const bool isReplaced = dates.areNotedAt(catalogIDs.count()) && leavesPlaceToTwin(contents);
        // Only a copy of it may be open.
        if (!beside && (moved || isReplaced) && !openAt(pathIn(description))) return false;
        if (!beside && !moved && isReplaced) return reportError(FieldError::kCatalogMoved, pathIn(description));
        if (beside && mayAsk_) {
          moved = findMoved(description, contents, path, isWanted, openedPlace);
          if (moved) asked = pathIn(moved);
          if (moved && asksToChange(path, openedPlace, asked)) {
            beside->reset();
            beside.release();
            database.release();
          }
        }
        return beside || open(manager, moved ? moved : description, database.out(), connection.out());
      };
      if (description && !find()) {
        database.release();
        if (const SavedError error = SavedError::take()) reason = error;
        if (updGetProductHasUI() && hasMoved(description, path)) {
          reason = SavedError::of([&] { fail(FieldError::kCatalogMoved, pathIn(description)); });
        }
      }
      int32_t id = kSkippedCatalog;
      if (!database && !updGetProductHasUI()) {
        if (!reason) return fail(FieldError::kCatalogRefused, path);
        reason.restore();
        return false;
      }
      if (database && !addCatalog(database, connection, &id)) return false;
      if (database && !asked.isEmpty()) askedCopies_[id] = asked;
      CRefPtr<CCatalog> opened;
      if (database && !beside && dates.areNotedAt(catalogIDs.count()) && collection->getCatalogByID(id, opened.out()) &&
          !isWanted(opened->peekICatalog())) {
        stranger = pathIn(description);
      }
      catalogIDs.append(id);
    }
    // Why a catalog did not open is worth telling only when there is no other to show.
    if (!collection) reason.restore();
    return true;
  }

  /// Whether the place of the next catalog is that of another one by now, of which the collection has records, too.
  /// When all of them have gone, the last one opens what is there, so that people can go on with that.
  bool leavesPlaceToTwin(const Contents& contents) const {
    const int32_t next = catalogIDs.count();
    for (int32_t position = 0; position < std::ssize(contents.catalogs); ++position) {
      const bool isOpened = position > next || (position < next && catalogIDs[position] != kSkippedCatalog);
      const auto& other = contents.catalogs[position];
      if (isOpened && other && describeSameCatalog(other, contents.catalogs[next])) return true;
    }
    return false;
  }

  /// Where a catalog lies that people have renamed or moved, once they have opened it. Null when it is not open.
  /// One that the collection has itself is the original or a copy of the wanted one, which may be on a disk that is
  /// away. With `presentPlace`, where that one lies after all, only an open copy counts that people may mean instead.
  static CInterfacePtr<IPack> findMoved(IPack* description, const Contents& contents, const CXString& path,
                                        const std::function<bool(ICatalog*)>& isWanted,
                                        const CXString& presentPlace = {}) {
    const ErrorSilencer anyMayHaveClosed;
    if (!isMainThread() || packs::has(description, persist_key::kAddress)) return nullptr;
    const auto isOwn = [&](IPack* found) {
      return std::ranges::any_of(contents.catalogs,
                                 [&](const auto& own) { return own && describeSameCatalog(own, found); });
    };
    const auto present = presentPlace.isEmpty() ? std::nullopt : platform::fileStatus(presentPlace.toUtf8());
    CInterfacePtr<IPack> copy;
    for (const auto& window : openCollections()) {
      std::vector<int32_t> ids;
      if (!window->isRemote()) window->getCatalogIDs(&ids);
      for (const int32_t id : ids) {
        CRefPtr<CCatalog> catalog;
        if (!window->getCatalogByID(id, catalog.out()) || !isWanted(catalog->peekICatalog())) continue;
        auto found = describeCatalog(catalog->peekICatalog(), path);
        if (!found) continue;
        if (present) {
          const auto status = platform::fileStatus(pathIn(found).toUtf8());
          const bool isPresent = status && status->isSameFile(*present);
          // People work with both. Another saved collection only shows the one to which it belongs itself.
          if (isPresent && !window->areEditsNoted()) return nullptr;
          if (!status || isPresent || pathIn(found) == askedCopy(description)) continue;
        }
        if (!copy && !isOwn(found)) copy = std::move(found);
      }
    }
    return copy;
  }

  /// People go on with a copy of their catalog on a larger disk or a new computer, and the former one is still there.
  /// What they enter must not go there without a word. But a copy may also be a backup, at which they only look.
  static bool asksToChange(const CXString& path, const CXString& place, const CXString& copy) {
    const CXString name(std::filesystem::path(path.toUtf8()).stem().string());
    const auto question = CXString::formatted(moduleString(kAskToChange), name, place, copy);
    return dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes;
  }

  /// A folder with a collection and its catalogs may have been moved or copied, and the original may still be there.
  /// `beside` keeps the catalog at `place` open until it has joined the collection; it stays null when there is none.
  /// False when one lies there that does not open now: it may be in use, and then people must not change another in its
  /// place.
  static bool openIfWanted(IDBPersistenceMgr3* manager, IPack* description, const CXString& place,
                           const std::function<bool(ICatalog*)>& isWanted, CCatalogCollection** beside,
                           IDatabase** database) {
    CLSID catalogClass;
    CInterfacePtr<IDatabase> found;
    CRefPtr<CCatalogCollection> catalog;
    if (place.isEmpty() || platform::isMissing(place.toUtf8())) return true;
    if (!packs::read(description, persist_key::kClass, &catalogClass) ||
        FAILED(manager->openLocalDatabase(place, catalogClass, found.out())) ||
        !CCatalogCollection::createFromLocalDatabase(found, catalog.out())) {
      return false;
    }
    if (const ErrorSilencer thereIsAnotherPlace; isWanted(catalog->peekICatalog())) {
      found.handOut(database);
      return giveRef(catalog, beside);
    }
    catalog->reset();
    return true;
  }

  /// One log-on serves all catalogs of a server, so the user is asked once, also when it fails.
  bool open(IDBPersistenceMgr3* manager, IPack* description, IDatabase** database, CServer** connection) {
    const auto login = CollectionServers::loginOf(description);
    if (!login.first) return SUCCEEDED(manager->openDatabase(description, database, connection, /*askLogin=*/true));

    if (servers_.knows(login)) {
      const auto known = servers_.find(login);
      const auto location = packs::getPack(description, persist_key::kLocation);
      return known && location && known->getDatabaseByPack(location, database) && giveRef(known, connection);
    }
    const bool opened = SUCCEEDED(manager->openDatabase(description, database, connection, /*askLogin=*/true));
    servers_.add(login, *connection);
    return opened;
  }

  bool addCatalog(IDatabase* database, CServer* connection, int32_t* id) {
    if (!CCatalog::checkAndRepairDatabase(database)) {
      database->closeCatalog();
      return false;
    }
    const auto remote = queryInterface<IRemoteDatabase>(database);
    return remote ? addServedCatalog(remote, connection, id) : addLocalCatalog(database, id);
  }

  bool addLocalCatalog(IDatabase* database, int32_t* id) {
    CRefPtr<CCatalogCollection> member;
    return CCatalogCollection::createFromLocalDatabase(database, member.out()) &&
           (collection || CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out())) &&
           collection->addCatalogCollection(member, id);
  }

  bool addServedCatalog(IRemoteDatabase* database, CServer* connection, int32_t* id) {
    int32_t idOnServer = 0;
    if (!connection || FAILED(database->getDatabaseID(&idOnServer))) return false;
    server = connection;
    return (collection || connection->newMultiCatalogCollection(collection.out())) &&
           collection->addRemoteDatabase(idOnServer, id);
  }

  CollectionServers servers_;
  bool mayAsk_ = false;
  std::map<int32_t, CXString> askedCopies_;
};

}  // namespace

bool CCollectionFileMCC::Load(const osFileSpec& file, CCollectionSpec* spec, CMultiCatalogCollection** collection,
                              CServer** server) {
  return LoadUnicode(file, spec, collection, server);
}

bool CCollectionFileMCC::LoadUnicode(const CXString& path, CCollectionSpec* spec, CMultiCatalogCollection** collection,
                                     CServer** server, const CollectionServers* servers) {
  Loader loader(*collection, servers);
  {
    const ErrorCollector errors;
    if (!loader.load(path, spec)) return false;
  }
  if (!*collection) *collection = loader.collection.detach();
  if (server && loader.server) *server = loader.server.detach();
  if (loader.catalogIDs.contains(kSkippedCatalog)) reportError(FieldError::kCollectionIncomplete);
  if (!loader.stranger.isEmpty() && updGetProductHasUI()) reportError(FieldError::kOtherCatalog, loader.stranger);
  return true;
}
