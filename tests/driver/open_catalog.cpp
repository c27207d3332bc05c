/*
 * Opens catalogs for the driver's commands, from a file or from a server, and walks through their
 * records. A path that starts with two slashes leads through a log-on to the server's list of
 * catalogs; any other leads to the local database manager, or to the local session if a file is to
 * be created. One class holds a single catalog, the other a merged view of several from one
 * source. If opening fails, the object stays empty or incomplete, so callers must ask it before
 * they use methods that follow its pointers unchecked.
 */
#include "tests/driver/open_catalog.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <map>

#include "base/containers/list_of.h"
#include "base/error/error.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/db_commands.h"
#include "model/fields/layout_table.h"
#include "model/fields/plug_in_fields.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "model/session/pictara.h"
#include "services/utilities/utils.h"
#include "tests/driver/commands.h"

namespace driver {
namespace {

constexpr std::string_view kServedPrefix = "//";

/// "HOST:PORT" of a served catalog.
std::string addressIn(const std::string& path) {
  const size_t start = kServedPrefix.size();
  // From "//localhost:5000/Art" this takes the 14 characters between position 2 and the slash at
  // 16, "localhost:5000". Without a further slash the length becomes huge, and substr stops at the
  // end of the string.
  return path.substr(start, path.find('/', start) - start);
}

CXString fromEnvironment(const char* variable) {
  const char* value = std::getenv(variable);
  // getenv gives null for a variable that isn't set, and no string may be built from that.
  return value ? value : "";
}

CRefPtr<CServer> logOn(const std::string& path) {
  CRefPtr<CServer> server;
  CServer::connectToServer(addressIn(path), fromEnvironment("CATALOG_USER"), fromEnvironment("CATALOG_PASSWORD"),
                           nullptr, server.out());
  return server;
}

CRefPtr<CServerCatalog> findServed(CServer* server, const std::string& path) {
  CRefPtr<CServerCatalogs> catalogs;
  CRefPtr<CServerCatalog> catalog;
  if (server->getServerCatalogs(catalogs.out())) {
    catalogs->getServerCatalog(path.substr(path.rfind('/') + 1), catalog.out());
  }
  return catalog;
}

/// Null for all.
CInterfacePtr<IIDList> fieldsOf(ICatalog* catalog, FieldList fields) {
  // Without fields there is no layout and so no list. If fields are named but the catalog has none
  // of them, the list is empty rather than null.
  const auto layout = fields.size() == 0 ? nullptr : layoutOf(catalog, LayoutKind::kRecords);
  const auto wanted = layout ? newIDList() : nullptr;
  for (const GUID& field : fields) {
    // A catalog may lack a field. That is no error here; the field is left out.
    const ErrorSilencer quiet;
    if (int32_t id = 0; wanted && SUCCEEDED(layout->getFieldID(field, &id))) wanted->addID(id, nullptr, nullptr);
  }
  return wanted;
}

}  // namespace

CXString absolutePath(const std::string& path) {
  std::error_code error;
  std::string full = std::filesystem::absolute(path, error).lexically_normal();
  // lexically_normal keeps a closing slash: "b/../c/" in "/tmp" becomes "/tmp/c/", and only here
  // "/tmp/c". The root "/" stays as it is.
  if (full.size() > 1 && full.ends_with('/')) full.pop_back();
  return full;
}

bool isServed(const std::string& path) { return path.starts_with(kServedPrefix); }

CInterfacePtr<IDatabase> openDatabase(const std::string& path) {
  CInterfacePtr<IDatabase> database;
  CPictara::g_pILocalDBMgrCommands->openCatalogFile(newFileRef(absolutePath(path)), database.out());
  return database;
}

// ---- One catalog

OpenCatalog::OpenCatalog(const std::string& path, Mode mode) {
  if (!isServed(path)) {
    openFile(path, mode);
    return;
  }
  server_ = logOn(path);
  const auto catalog = server_ ? findServed(server_, path) : nullptr;
  if (catalog) catalog->open(nullptr, collection_.out());
}

void OpenCatalog::openFile(const std::string& path, Mode mode) {
  std::error_code error;
  // A file that exists is opened below in either mode. The error code keeps exists() from
  // throwing.
  if (mode == kCreateIfMissing && !std::filesystem::exists(path, error)) {
    CPictaraSession* session = CPictara::peekLocalPictaraSession();
    if (!session || !session->newCatalogCollection(absolutePath(path), collection_.out())) return;
    if (!addPlugInFields(collection_->peekICatalog())) {
      collection_->reset();
      collection_ = nullptr;
    }
  } else if (const auto database = openDatabase(path)) {
    CCatalogCollection::createFromLocalDatabase(database, collection_.out());
  }
}

OpenCatalog::~OpenCatalog() {
  // The collection goes before the server through which it was opened. After close() it is null
  // and isn't reset twice.
  if (collection_) collection_->reset();
  if (server_) server_->reset();
}

CRefPtr<CPictaraSession> OpenCatalog::session() const {
  CRefPtr<CPictaraSession> session;
  collection_->getPictaraSession(session.out());
  return session;
}

CRefPtr<CMultiCatalogCollection> OpenCatalog::newView() const {
  CRefPtr<CMultiCatalogCollection> view;
  if (server_) {
    server_->newMultiCatalogCollection(view.out());
  } else {
    session()->newMultiCatalogCollection(view.out());
  }
  return view;
}

bool OpenCatalog::close() {
  // What goes wrong in the reset is read from the pending error, so an older one must be dropped
  // first, or it would be taken for a failure to write.
  uerIgnoreError();
  collection_->reset();
  collection_ = nullptr;
  return pendingErrorCode() == 0;
}

// All IDs are read before the first visit, so what the visitor adds isn't visited, and what it
// deletes is met below. The walk stops with false as soon as the visitor returns false.
bool OpenCatalog::forEachRecord(FieldList fields, const RecordVisitor& visit) const {
  // They leave the collection at once when the connection is lost.
  const CInterfacePtr<ICatalog> catalog = collection_->peekICatalog();
  const CInterfacePtr<IAssetTagCollection> records = collection_->peekIAssetTagCollection();
  if (!catalog || !records) return fail(Error::kCatalogNotOpen);
  const auto wanted = fieldsOf(catalog, fields);
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(records->countRecords(&count)) || (count > 0 && FAILED(records->getRecordIDs(0, count, list.out())))) {
    return false;
  }
  const auto ids = id_lists::read(list);
  return ids && std::ranges::all_of(*ids, [&](int32_t id) {
           CInterfacePtr<IAssetTag> record;
           return SUCCEEDED(records->getAssetTagByID(id, wanted, record.out()))
                      ? visit(record.as<IAssetInformation>())
                      : cataloging::wasDeletedMeanwhile();  // Maybe by the visitor.
         });
}

// ---- Several

MergedCatalogs::MergedCatalogs(std::span<const std::string> paths) {
  // The first path decides for all, so there must be at least one.
  const bool served = isServed(paths[0]);
  server_ = served ? logOn(paths[0]) : nullptr;
  const bool made = served ? server_ && server_->newMultiCatalogCollection(view_.out())
                           : CPictara::peekLocalPictaraSession()->newMultiCatalogCollection(view_.out());
  complete_ = made && std::ranges::all_of(paths, [&](const std::string& path) {
                // One view belongs to one server or to the local session. Addresses are compared
                // as text, so two spellings of the same host count as two servers.
                if (isServed(path) != served || (served && addressIn(path) != addressIn(paths[0]))) {
                  return complain("the catalogs must be files, or on one server");
                }
                return served ? addServed(path) : addFile(path);
              });
}

MergedCatalogs::~MergedCatalogs() {
  if (view_) view_->reset();
  if (server_) server_->reset();
}

bool MergedCatalogs::addFile(const std::string& path) const {
  CRefPtr<CCatalogCollection> collection;
  const auto database = openDatabase(path);
  return database && CCatalogCollection::createFromLocalDatabase(database, collection.out()) &&
         view_->addCatalogCollection(collection);
}

bool MergedCatalogs::addServed(const std::string& path) const {
  const auto catalog = findServed(server_, path);
  int32_t id = 0;
  CListOf<int32_t> ids;
  if (!catalog || !catalog->getID(&id)) return false;
  ids.append(id);
  return view_->addRemoteDatabases(ids);
}

bool MergedCatalogs::sort(const CXString& fieldName) const {
  CRefPtr<CPictaraSession> session;
  CRefPtr<CCatalogCollection> first;
  GUID field;
  // The name is looked up in the first catalog alone, and the GUID then sorts the whole view. Each
  // step needs what the one before has filled in.
  return view_->getPictaraSession(session.out()) && view_->getCatalogCollection(0, first.out()) &&
         CUtils::getFieldGUIDFromName(session, first->peekICatalog(), LayoutKind::kRecords, fieldName, &field, true) &&
         view_->setSorting(field);
}

bool MergedCatalogs::forEachRecord(FieldList fields, const RecordVisitor& visit) const {
  IAssetTagSuperCollection* const records = view_->peekIAssetTagSuperCollection();
  std::map<int32_t, CInterfacePtr<IIDList>> wanted;
  std::vector<int32_t> catalogs;
  std::vector<tRecordRec> found;
  if (!view_->getCatalogIDs(&catalogs) || !view_->getFoundRecords(&found)) return false;
  for (const int32_t id : catalogs) {
    CInterfacePtr<ICatalog> catalog;
    if (FAILED(records->getCatalogByID(id, catalog.out(), nullptr, nullptr))) return false;
    // The IDs of fields come from the layout of a catalog, so each catalog needs its own list.
    wanted[id] = fieldsOf(catalog, fields);
  }
  // Records come in the order in which the view lists them. One that can't be fetched ends the
  // walk with false, even if it was only deleted meanwhile.
  return std::ranges::all_of(found, [&](const tRecordRec& item) {
    CInterfacePtr<IAssetTag> record;
    return SUCCEEDED(records->getAssetTag(item.catalogID, item.recordID, wanted[item.catalogID], record.out())) &&
           visit(record.as<IAssetInformation>());
  });
}

}  // namespace driver
