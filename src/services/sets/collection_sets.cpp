/*
 * Creates collection sets and finds the files that they name. For a new set the details are
 * gathered in a pack, the super collection writes the collection file, and then the list stores
 * the set through `createSet` or `replaceSet`, so that the stored set names a file already
 * written. Reading goes the other way: the name in the pack is checked and then looked up in the
 * user's or the shared collections folder. A set that stands for another one takes a shorter path
 * and stores that set's name instead of a file, catalogs and spec.
 */
#include "services/sets/collection_sets.h"

#include "base/file/plain_name.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_spec.h"
#include "model/server/server.h"
#include "services/classes_error.h"

using namespace collection_set_key;
using namespace option_key;
using prefs::PackPtr;

namespace {

/// File names come from clients, and must not lead out of the folder.
bool checkFileName(const CXString& name) {
  return isPlainFileName(name) || reportError(Error::kFileBadParameter, name);
}

/// Also while nobody can tell.
bool isFileNameTaken(CPictaraSession* session, bool shared, const CXString& name) {
  // Failures while looking are an answer here, not something to report.
  const ErrorSilencer silence;
  CInterfacePtr<IFileRef> file;
  bool exists = false;
  // A failed step counts as taken, so the caller drops the name and has a free one chosen. The
  // folder is created when absent, which lets the first collection keep the name it asked for.
  return !CCollectionSet::getCollectionsFolderRef(session, shared, true, file.out()) ||
         FAILED(file->moveToChild(name)) || FAILED(file->exists(&exists)) || exists;
}

// One record for each catalog, in the collection's order. A single failure gives null, so that no
// partial list is stored; a collection without catalogs gives an empty list instead.
PackPtr catalogLocations(IAssetTagSuperCollection* collection) {
  const PackPtr list = newListPack();
  int32_t count = 0;
  if (FAILED(collection->countCatalogs(&count))) return nullptr;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<IDatabase> database;
    CXString location;
    if (FAILED(collection->getIndCatalog(index, catalog.out(), nullptr, nullptr, nullptr)) ||
        FAILED(catalog->getDatabase(database.out())) || FAILED(database->getFilePath(&location)) ||
        FAILED(list->listAppendPack(packs::record(kCatalogLocation, location)))) {
      return nullptr;
    }
  }
  return list;
}

// The spec is saved against a catalog map made from the collection. `getCollectionSpec` makes its
// map from the collection it is given and passes the same `true`, so saving and loading must
// change together.
bool putSpec(IPack* set, const CCollectionSpec& spec, IAssetTagSuperCollection* collection) {
  CatalogIDList catalogs;
  const PackPtr saved = newRecordPack();
  return CMultiCatalogCollection::createCatalogMap(collection, &catalogs) && spec.SaveToPack(saved, &catalogs, true) &&
         packs::put(set, kSpec, saved);
}

}  // namespace

// Success means that the folder exists. When it is absent, `create` decides between making it and
// reporting kFileNotFound. `folder` is handed out as the last step, after all checks.
bool CCollectionSet::getCollectionsFolderRef(CPictaraSession* session, bool shared, bool create, IFileRef** folder) {
  const auto manager = getOptionsManager(session).as<IOptionsMgr4>();
  CXString userID;
  CInterfacePtr<IFileRef> found;
  bool exists = false;
  if (!manager || !getOptionsUserID(session, &userID) ||
      FAILED(manager->getOptionsFileRef(userID, {}, shared, found.out())) ||
      FAILED(found->moveToChild(kCollectionsFolderName)) || FAILED(found->exists(&exists))) {
    return false;
  }
  if (!exists && !create) return fail(Error::kFileNotFound, kCollectionsFolderName);
  return (exists || SUCCEEDED(found->createFolder())) && SUCCEEDED(found.handOut(folder));
}

// Having nothing to delete is a success, whether the set stands for another one or its file is
// already gone, so a repeated call does no harm. A set with neither a file name nor an original
// fails.
bool CCollectionSet::deleteCollectionFileOnDisk(IPack* set, IFileRef* optionsFolder) {
  if (packs::has(set, kCollectionOriginal)) return true;
  CXString name;
  CXString folder;
  if (!prefs::read(set, kCollectionFile, &name) || !checkFileName(name) || FAILED(optionsFolder->resolve(&folder)))
    return false;
  // `moveToChild` moves the reference it is called on, so the steps are taken on a new one and the
  // caller's `optionsFolder` stays where it was.
  const auto file = newFileRef(folder);
  bool exists = false;
  return file && SUCCEEDED(file->moveToChild(kCollectionsFolderName)) && SUCCEEDED(file->moveToChild(name)) &&
         SUCCEEDED(file->exists(&exists)) && (!exists || SUCCEEDED(file->deleteFile()));
}

bool CCollectionSet::getCollectionFileName(CXString* name) const {
  name->clear();
  return prefs::read(pack(), kCollectionFile, name);
}

// The folder must exist, but the file itself is not looked for: success gives its place and does
// not prove that it is there.
bool CCollectionSet::getCollectionFile(IFileRef** file, CXString* name) const {
  CXString fileName;
  if (!getCollectionFileName(&fileName)) return fail(ClassesError::kNameNotFound, prefs::text(pack(), kSetName));
  CInterfacePtr<IFileRef> found;
  if (!checkFileName(fileName) || !getCollectionsFolderRef(session(), getIsShared(), false, found.out()) ||
      FAILED(found->moveToChild(fileName)))
    return false;
  if (name) *name = fileName;
  return SUCCEEDED(found.handOut(file));
}

// A missing catalog list fails, while an empty one succeeds with no locations. When an entry has
// no location, those before it remain in `locations`, so go by the result and not by the contents.
bool CCollectionSet::getListOfCatalogLocations(CListOf<CXString>* locations) const {
  locations->removeAll();
  const PackPtr catalogs = prefs::child(pack(), kCatalogs);
  for (int32_t index = 0, count = prefs::countOf(catalogs); index < count; ++index) {
    CXString location;
    if (!prefs::read(prefs::itemAt(catalogs, index), kCatalogLocation, &location)) return false;
    locations->append(std::move(location));
  }
  return catalogs != nullptr;
}

bool CCollectionSet::getListOfDatabaseIDs(CServer* server, CListOf<int32_t>* ids) const {
  ids->removeAll();
  CListOf<CXString> locations;
  if (!getListOfCatalogLocations(&locations)) return false;
  // An unknown location is an ordinary case, so its lookup reports nothing. The ids need not line
  // up with the locations: if the second of three is unknown, `ids` has two entries and the last
  // belongs to the third location.
  const ErrorSilencer silence;
  for (const CXString& location : locations) {
    int32_t id = 0;
    if (server->getIDofDatabaseLocation(location, &id)) ids->append(id);
  }
  return true;
}

bool CCollectionSet::getCollectionSpec(CMultiCatalogCollection* collection, CCollectionSpec* spec) const {
  const PackPtr saved = prefs::child(pack(), kSpec);
  CatalogIDList catalogs;
  return !saved || (collection->createCatalogMap(&catalogs) && spec->LoadFromPack(saved, &catalogs, true));
}

bool CCollectionSets::newSetFromMultiCatalogCollection(CMultiCatalogCollection* collection,
                                                       const NewCollectionSet& request) {
  CInterfacePtr<IAssetTagSuperCollection> records;
  return collection->getAssetTagSuperCollection(records.out()) && newSetFromSuperCollection(records, request);
}

bool CCollectionSets::newSetFromSuperCollection(IAssetTagSuperCollection* collection, const NewCollectionSet& request) {
  const PackPtr set = packs::record(kCollectionFlags, request.automatic ? kCollectionIsAutomatic : 0);
  if (!set) return false;
  // A set cannot stand for itself, so an original name equal to the new name is treated as none.
  // "Trip" with the original "Summer" stores just that reference, "Trip" with the original "Trip"
  // goes on to write a file.
  if (!request.originalName.isEmpty() && request.originalName != request.name) {
    return packs::put(set, kCollectionOriginal, request.originalName) && createSet(request.name, request.shared, set);
  }

  if (!request.fileName.isEmpty() && !checkFileName(request.fileName)) return false;
  // Without this interface `catalogs` is null too, so the test below returns before `files` is
  // used. All that can fail without a file comes first, and then leaves nothing to remove.
  const auto files = queryInterface<IAssetTagSuperCollection6>(collection);
  const PackPtr catalogs = files ? catalogLocations(collection) : nullptr;
  if (!catalogs || !packs::put(set, kCatalogs, catalogs) || (request.spec && !putSpec(set, *request.spec, collection)))
    return false;
  // A new set must neither overwrite another one's file nor, when it is refused, delete that.
  CXString fileName = request.fileName;
  if (!request.replace && !fileName.isEmpty() && isFileNameTaken(session(), request.shared, fileName)) fileName.clear();
  CXString written;
  if (FAILED(files->newSetFromSuperCollection(request.name, request.automatic, fileName, request.shared, 0, session(),
                                              &written)))
    return false;

  // The name that was really used is stored, since the requested one may have been empty or
  // cleared above.
  const bool complete = packs::put(set, kCollectionFile, written);
  // The file may be that of the set which is replaced, so it stays whatever happens.
  if (request.replace) return complete && replaceSet(request.name, set);
  if (complete && createSet(request.name, request.shared, set)) return true;
  // Without `replace` a taken name was cleared before writing, so this file was made for the
  // refused set and can go.
  files->deleteCollectionFile(written, request.shared, session());
  return false;
}
