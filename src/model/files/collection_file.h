// Reads and writes collection files: the catalogs of a collection, its records in their order, and its window. No
// state.
//
// A file is replaced only once the new one is whole. A new one that holds a password is readable by its owner only.
#pragma once

#include "model/files/collection_spec.h"

class CMultiCatalogCollection;
class CServer;
class CollectionServers;
class osFileSpec;
struct IAssetTagCollection;
struct IAssetTagSuperCollection;
struct ICatalog;
struct IDatabase;
struct IFileRef;
struct ISuperCollection;

class CCollectionFileMCC {
 public:
  /// `spec` may be null.
  static bool Save(const CCollectionSpec* spec, CMultiCatalogCollection* collection, IFileRef* file);
  static bool SaveUnicode(const CCollectionSpec* spec, CMultiCatalogCollection* collection, const CXString& path);
  /// The oldest form, for one catalog, which `Load` does not read. So it replaces no file that does. The first two may
  /// be null.
  static bool Save5(IAssetTagCollection* records, IDatabase* database, ICatalog* catalog, IFileRef* file);

  /// Opens the file's catalogs into `*collection`, which is made if it is null. `server`, which may be null, receives
  /// the connection of served catalogs. A catalog that had to be skipped is reported although the load succeeds.
  /// The records are then restored with `loadCollectionFromPack`, from `spec->catalogIDs` and `spec->filePack`.
  static bool Load(const osFileSpec& file, CCollectionSpec* spec, CMultiCatalogCollection** collection,
                   CServer** server);
  /// `servers` are those that somebody has logged on to already.
  static bool LoadUnicode(const CXString& path, CCollectionSpec* spec, CMultiCatalogCollection** collection,
                          CServer** server, const CollectionServers* servers = nullptr);

  // The parts of a saved collection. Either collection may be null. Without `catalogs`, positions are catalog IDs.
  static bool saveCollectionToPack(IAssetTagSuperCollection* tags, ISuperCollection* records,
                                   const CatalogIDList* catalogs, IPack* pack);
  static bool loadCollectionFromPack(IAssetTagSuperCollection* tags, ISuperCollection* records,
                                     const CatalogIDList* catalogs, IPack* pack);
  static bool saveExpandedCategories(const CatalogIDList* catalogs, const CListOf<tRecordRec>& categories, IPack* pack);
  static bool loadExpandedCategories(const CatalogIDList* catalogs, CListOf<tRecordRec>* categories, IPack* pack);
  static bool saveCategoryCollection(const CatalogIDList* catalogs, const CategoryCollection& categories, IPack* pack);
  static bool loadCategoryCollection(const CatalogIDList* catalogs, CategoryCollection* categories, IPack* pack);

  static void mapToCatalogIndex(const CatalogIDList* catalogs, CListOf<tRecordRec>* pairs);
  /// Drops the pairs of skipped catalogs. A position that the list lacks ends the pairs there, and gives false.
  static bool mapToCatalogID(const CatalogIDList* catalogs, CListOf<tRecordRec>* pairs);
};
