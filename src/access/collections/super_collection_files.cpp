// Saving the collection into a folder of collections, and filling it from there.
#include "access/access_error.h"
#include "access/collections/collections_folder.h"
#include "access/collections/super_collection_local.h"
#include "base/product/product_info.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "model/files/collection_file.h"
#include "services/sets/collection_sets.h"

namespace {

// Only whether folder is 0 matters, not which other number it is. No reference and no path both
// end as an empty optional, so callers have one case to handle.
std::optional<CollectionsFolder> openFolder(CPictaraSession* session, int32_t folder) {
  CInterfacePtr<IFileRef> reference;
  CXString path;
  if (!CCollectionSet::getCollectionsFolderRef(session, folder != 0, true, reference.out())) return std::nullopt;
  if (FAILED(reference->getPath(&path))) return std::nullopt;
  return CollectionsFolder(path);
}

// A missing file, one that doesn't open and one that can't be read to its end all give null.
CInterfacePtr<IPack> readCollectionFile(const CCollectionSet& set) {
  CInterfacePtr<IFileRef> file;
  CInterfacePtr<IDataStream> stream;
  if (!set.getCollectionFile(file.out()) || FAILED(file->openStream(StreamMode::kRead, stream.out()))) return nullptr;
  const auto bytes = streams::readAll(stream);
  return bytes ? newPack(*bytes) : nullptr;
}

}  // namespace

// There are three outcomes: the ID of the member at that path, kSkippedCatalog if no member is
// there, and nothing if a member's path can't be read before a match is found. In that last case
// nobody could say that the catalog is absent.
std::optional<int32_t> CSuperCollectionLocal::findCatalogAt(const CXString& location) const {
  for (const tCollectionRec& member : members()) {
    const auto database = member.database();
    CXString path;
    if (!database || FAILED(database->getFilePath(&path))) return std::nullopt;
    if (path == location) return member.catalogID;
  }
  return kSkippedCatalog;
}

// Gives one ID for each location, in the order of the set. If the set names A, B and C and only A
// and C are members, the list is A's ID, kSkippedCatalog, C's ID, so B still takes up its place.
std::optional<CatalogIDList> CSuperCollectionLocal::findCatalogs(const CCollectionSet& set) const {
  CListOf<CXString> locations;
  if (!set.getListOfCatalogLocations(&locations)) return std::nullopt;
  CatalogIDList ids;
  for (const CXString& location : locations) {
    const auto id = findCatalogAt(location);
    if (!id) return std::nullopt;
    ids.append(*id);
  }
  return ids;
}

// The mode picks what is filled: kSpec leaves the records alone, kRecords leaves the spec alone,
// and another mode fills both. The set, its catalogs and its file are all read first, so a failure
// there changes nothing.
HRESULT CSuperCollectionLocal::fillFromCollectionSet(const CXString& setName, CPictaraSession* session,
                                                     CCollectionSpec* spec, tFillFromSetMode mode) {
  CInterfacePtr<CCollectionSets> sets;
  CInterfacePtr<CCollectionSet> set;
  if (!CCollectionSets::createCollectionSets(session, false, sets.out()) || !sets->getSet(setName, set.out())) {
    return E_FAIL;
  }
  const auto catalogs = findCatalogs(*set.get());
  const auto saved = catalogs ? readCollectionFile(*set.get()) : nullptr;
  if (!saved) return E_FAIL;

  if (mode != tFillFromSetMode::kSpec &&
      !CCollectionFileMCC::loadCollectionFromPack(nullptr, this, &*catalogs, saved)) {
    return E_FAIL;
  }
  // The records are loaded by now and stay so if the spec then fails to load. A null spec counts
  // as success.
  return toResult(mode == tFillFromSetMode::kRecords || !spec || spec->LoadFromPack(saved, &*catalogs, true));
}

HRESULT CSuperCollectionLocal::saveToCollectionsFolder(const CXString&, int32_t namePattern, const CXString& fileName,
                                                       int32_t folder, int32_t, CPictaraSession* session,
                                                       CXString* writtenName) {
  // The pack is made before the folder is opened, so the lock below is not held while the members
  // are read.
  CatalogIDList catalogs;
  for (const tCollectionRec& member : members()) catalogs.append(member.catalogID);
  const auto content = newRecordPack();
  if (!content || !CCollectionFileMCC::saveCollectionToPack(nullptr, this, &catalogs, content)) return E_FAIL;

  const auto files = openFolder(session, folder);
  if (!files) return E_FAIL;
  static std::mutex serversFolders;  // Or requests that run at once would all find room.
  // The lock is taken on servers only. The guard lives until the method returns, so that checking
  // for room and writing the file are one step for other requests.
  std::unique_lock guard(serversFolders, std::defer_lock);
  if (productInfo().isAnyServer()) {
    guard.lock();
    if (!files->hasRoomFor(fileName, content)) return E_FAIL;
  }
  std::optional<CXString> name;
  // An empty file name asks for a new file, whose name saveAsNew finds with the letter given;
  // otherwise the file of that name is written. If writing fails, name stays empty, which gives
  // both the result and whether writtenName is set.
  if (fileName.isEmpty()) {
    name = files->saveAsNew(namePattern != 0 ? 'A' : 'C', content);
  } else if (files->save(fileName, content)) {
    name = fileName;
  }
  if (name && writtenName) *writtenName = *name;
  return toResult(name.has_value());
}

// A folder that can't be opened and a file that can't be removed look the same to the caller.
HRESULT CSuperCollectionLocal::deleteCollectionFile(const CXString& fileName, int32_t folder,
                                                    CPictaraSession* session) {
  const auto files = openFolder(session, folder);
  return toResult(files && files->remove(fileName));
}
