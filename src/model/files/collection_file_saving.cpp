/*
 * Gathers what a saved collection holds in one pack and hands that to a `FileWriter` with the
 * magic of its form. `SaveUnicode` describes the catalogs first, because this fills the ID list
 * that the records and the window settings are then saved with. `Save5` writes the oldest form
 * instead: at most one catalog, a plain list of record IDs and two fixed views. In both, a part
 * that fails ends the save before anything is passed to `write`.
 */
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/field_error.h"
#include "model/files/collection_file.h"
#include "model/files/collection_file_writer.h"
#include "model/files/collection_keys.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

using namespace collection_file;

// The views of the oldest form.
constexpr FourCC kDetailsView = "DTVW"_fcc;
constexpr FourCC kThumbnailView = "THVW"_fcc;
constexpr FourCC kColumnField = "FILD"_fcc;
constexpr FourCC kColumnAlignment = "ALGN"_fcc;
constexpr FourCC kColumnWidth = "CILW"_fcc;
constexpr FourCC kColumnUsesFont = "USFT"_fcc;
constexpr int32_t kNameAlignment = 2;
constexpr int32_t kThumbnailAlignment = 1;
constexpr int32_t kStandardWidth = 100;

// `ids` and the descriptions grow together, so the position of an ID in `ids` is also that of its
// catalog in the file. One catalog that cannot be described or is not admitted fails the whole
// save.
bool describeCatalogs(IAssetTagSuperCollection* records, const CXString& path, FileWriter* writer, CatalogIDList* ids,
                      IPack* content) {
  std::vector<std::vector<uint8_t>> descriptions;
  int32_t count = 0;
  if (FAILED(records->countCatalogs(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    int32_t id = 0;
    if (FAILED(records->getIndCatalog(index, catalog.out(), &id, nullptr, nullptr))) return false;
    const auto description = describeCatalog(catalog, path);
    if (!description || !writer->admit(description)) return false;
    ids->append(id);
    descriptions.push_back(packs::bytes(description));
  }
  return putCatalogs(content, descriptions);
}

bool putRecordIDs(IAssetTagCollection* records, IPack* content) {
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(records->countRecords(&count))) return false;
  // Without records there is no range to ask for, and `list` stays null.
  if (count > 0 && FAILED(records->getRecordIDs(0, count, list.out()))) return false;
  const auto ids = id_lists::read(list);
  return ids && packs::put(content, kRecords, std::span<const int32_t>(*ids));
}

bool putStandardViews(IPack* content) {
  const auto columns = newListPack();
  const auto addColumn = [&](const GUID& field, int32_t alignment) {
    const auto column = packs::record(kColumnField, field, kColumnAlignment, alignment, kColumnWidth, kStandardWidth,
                                      kColumnUsesFont, 0);
    return column && SUCCEEDED(columns->listAppendPack(column));
  };
  // One list serves both views, so the order matters: the details view is put while it holds only
  // the name column, and the thumbnail column is appended after that. The thumbnail view thus gets
  // two columns, name and thumbnail.
  return columns && addColumn(record_field_uid::kRecordName, kNameAlignment) &&
         packs::put(content, kDetailsView, columns.get()) &&
         addColumn(record_field_uid::kThumbnail, kThumbnailAlignment) &&
         packs::put(content, kThumbnailView, columns.get());
}

}  // namespace

bool CCollectionFileMCC::Save(const CCollectionSpec* spec, CMultiCatalogCollection* collection, IFileRef* file) {
  CXString path;
  return SUCCEEDED(file->getPath(&path)) && SaveUnicode(spec, collection, path);
}

bool CCollectionFileMCC::SaveUnicode(const CCollectionSpec* spec, CMultiCatalogCollection* collection,
                                     const CXString& path) {
  const CInterfacePtr<IAssetTagSuperCollection> records = collection->peekIAssetTagSuperCollection();
  if (!records) return fail(FieldError::kCollectionClosed);
  const auto content = newRecordPack();
  FileWriter writer(path);
  CatalogIDList catalogs;
  // Without a `spec`, the file still gets its catalogs and records, but no window settings.
  return content && describeCatalogs(records, path, &writer, &catalogs, content) &&
         saveCollectionToPack(records, nullptr, &catalogs, content) &&
         (!spec || spec->SaveToPack(content, &catalogs, collection->isRemote())) &&
         packs::put(content, kPasswordRemembered, int32_t{0}) && writer.write(kMagic, content);
}

bool CCollectionFileMCC::Save5(IAssetTagCollection* records, IDatabase* database, ICatalog* catalog, IFileRef* file) {
  const auto content = newRecordPack();
  CXString path;
  if (!content || FAILED(file->getPath(&path))) return false;
  FileWriter writer(path);
  // This form does not open again.
  if (writer.replacesCollection()) return fail(Error::kFileExists, path);
  if (database) {
    CInterfacePtr<IPack> description;
    // `kCatalogs` holds the pack of the one catalog itself here, not a list of packs as in the
    // newer form.
    if (!duGetPersistPackByCatalog(catalog, description.out()) || !writer.admit(description) ||
        !packs::put(content, kCatalogs, description.get()))
      return false;
  }
  // Without `records`, the list of IDs is left out, but both views are still written.
  return (!records || putRecordIDs(records, content)) && putStandardViews(content) && writer.write(kMagic5, content);
}
