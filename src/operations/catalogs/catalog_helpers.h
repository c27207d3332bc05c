// Small questions about catalogs and records. No state; failures leave whatever error their cause has reported.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/table_layout.h"
#include "model/fields/layout_table.h"
#include "platform/com/interface_ptr.h"
#include "services/databases/catalog_utilities.h"

struct IAssetInformation;
struct IAssetStoreMgr;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct IDatabase;
struct IFieldSupport;
struct IIDList;
struct IPack;
struct IQuery;

// ---- Catalog references: the pack from which a catalog can be opened again, as bytes in stored order.

bool duGetPersistPackByCatalog(ICatalog* catalog, IPack** pack);
/// Without the password, as plug-ins get it.
std::optional<std::vector<uint8_t>> catalogReferenceOf(ICatalog* catalog);
/// Whoever is logged on. False when either can't tell.
bool isCatalogAt(ICatalog* catalog, std::span<const uint8_t> reference);
bool duOpenDatabaseByReference(std::span<const uint8_t> reference, IDatabase** database);
/// Only for a catalog on a server.
bool duGetConnectInfoByReference(std::span<const uint8_t> reference, int32_t* catalogID, CXString* address,
                                 CXString* userName, CXString* password);
bool duSetPreferredServer(IAssetStoreMgr* stores, ICatalog* catalog);

// ---- Catalogs

/// A strict catalog keeps a copy of every asset in a folder of its own.
bool duCatalogIsStrict(ICatalog* catalog);
/// Makes all that has been stored in the catalog durable. A server has done so before it answered.
bool duSaveToDisk(ICatalog* catalog);
/// Has nothing to do: closing a catalog is what disconnects its clients.
inline bool duDisconnectClients(uint32_t) { return true; }
bool duGetDatabaseID(ICatalog* catalog, int32_t* id);
/// A run over many records ends when its catalog, which may be null, no longer answers.
bool isReachable(ICatalog* catalog);
/// The fields that a record is read with to be changed: all, and the notes of what its asset has given it.
bool duCreateRecordLayoutIDList(ICatalog* catalog, IIDList** fields);
bool duGetFieldSupport(LayoutKind table, IFieldSupport** fields);
/// Of all records. The caller closes it.
bool duCreateAssetTagCollection(ICatalog* catalog, IAssetTagCollection** collection);
/// Whether the test holds for every record that the query finds. False when one cannot be read. A server sends many in
/// one answer if only some `fields` are wanted.
bool allFoundRecords(ICatalog* catalog, IQuery* query, const std::function<bool(IAssetTag* record)>& test,
                     std::span<const GUID> fields = {});
/// The same for those that are directly in the category.
bool allRecordsInCategory(ICatalog* catalog, int32_t categoryID, const std::function<bool(IAssetTag* record)>& test,
                          std::span<const GUID> fields = {});

// ---- Records

CInterfacePtr<ICatalog> catalogOf(IAssetTag* record);
bool duGetCatalogID(IAssetTag* record, int32_t* id);
bool duGetRecordName(IAssetTag* record, CXString* name, bool preferAssetName = false);
/// With all its fields.
bool duGetNewAssetTag(ICatalog* catalog, IAssetTagCollection* collection, IAssetTag** record, int32_t recordID);
/// Empty for a field without a value.
std::optional<std::vector<uint8_t>> readBinaryValue(IAssetInformation* record, const GUID& field);

bool StringToDate(const CXString& text, uint32_t* time);
