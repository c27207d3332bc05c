// The classes of PictaraComponents that can be created by class id.
#include "base/com/module.h"

#include "access/assets/filters/filter_mgr.h"
#include "access/assets/remote/asset_store_mgr_client.h"
#include "access/assets/remote/filter_mgr_client.h"
#include "access/assets/remote/manager_stubs.h"
#include "access/assets/stores/asset_store_mgr.h"
#include "access/catalog/asset_tag_super_collection.h"
#include "access/catalog/catalog_obj.h"
#include "access/collections/collection_local.h"
#include "access/collections/record_cache.h"
#include "access/collections/remote/collection_client.h"
#include "access/collections/remote/collection_server.h"
#include "access/collections/remote/super_collection_client.h"
#include "access/database/db_manager_local.h"
#include "access/database/db_persistence_mgr.h"
#include "access/database/remote/database_client.h"
#include "access/database/remote/database_server.h"
#include "access/manager/db_manager_client.h"
#include "access/manager/db_manager_server.h"
#include "access/manager/remote_file_manager_client.h"
#include "access/manager/remote_file_manager_server.h"
#include "access/options/options_mgr.h"
#include "access/options/options_mgr_client.h"
#include "access/options/remote/options_client.h"
#include "access/tables/remote/id_pair_table_client.h"
#include "access/tables/remote/id_pair_table_server.h"
#include "access/tables/remote/record_browser_client.h"
#include "access/tables/remote/record_browser_server.h"
#include "access/tables/remote/string_list_table_client.h"
#include "access/tables/remote/string_list_table_server.h"
#include "access/tables/remote/table_client.h"
#include "access/tables/remote/table_server.h"
#include "access/users/remote/authentication_manager_client.h"
#include "access/users/remote/authentication_manager_server.h"
#include "access/users/users_catalog_setup.h"
#include "interfaces/database/remote_classes.h"

constexpr ComponentClass kClasses[] = {
    // Catalogs
    componentClass<CCatalogObj>(CLSID_Catalog, "Orvid.ctl.Catalog.1", "Orvid Catalog"),
    componentClass<CAssetTagSuperCollection>(CLSID_AssetTagSuperCollection, "Orvid.ctl.AssetTagSuperCollection.1",
                                             "Asset Tag Super Collection"),

    // Databases
    componentClass<CDBPersistenceMgr>(CLSID_DBPersistenceMgr, "Orvid.gdb.DBPersistenceMgr.1",
                                      "Database persistence manager"),
    componentClass<CDBManagerLocal>(CLSID_DBManagerLocal, "Orvid.gdb.DBManagerLocal.1", "Database Manager (local)"),
    componentClass<CDatabaseClient>(CLSID_DatabaseClient, "Orvid.gdb.DatabaseClient.1", "Database (Client)"),
    componentClass<CDatabaseServer>(CLSID_DatabaseServer, "Orvid.gdb.DatabaseServer.1", "Database (Server)"),

    // Served tables and lists
    componentClass<CTableClient>(CLSID_TableClient, "Orvid.gdb.CTableClient.1", "TableClient"),
    componentClass<CTableServer>(CLSID_TableServer, "Orvid.gdb.TableServer.1", "Database Table Object (Server)"),
    componentClass<CStringListTableClient>(CLSID_StringListTableClient, "Orvid.gdb.CStringListTableClient.1",
                                           "StringListTableClient"),
    componentClass<CStringListTableServer>(CLSID_StringListTableServer, "Orvid.gdb.StringListTableServer.1",
                                           "Database StringListTable Object (Server)"),
    componentClass<CIDPairTableClient>(CLSID_IDPairTableClient, "Orvid.gdb.CIDPairTableClient.1", "IDPairTableClient"),
    componentClass<CIDPairTableServer>(CLSID_IDPairTableServer, "Orvid.gdb.IDPairTableServer.1",
                                       "Database IDPairTable Object (Server)"),
    componentClass<CRecordBrowserClient>(CLSID_RecordBrowserClient, "Orvid.gdb.RecordBrowserClient.1",
                                         "Client Record Browser"),
    componentClass<CRecordBrowserServer>(CLSID_RecordBrowserServer, "Orvid.gdb.RecordBrowserServer.1",
                                         "Database RecordBrowser Object (Server)"),
    componentClass<CDBManagerClient>(CLSID_DBManagerClient, "Orvid.gdb.DBManagerClient.1", "Database Manager (Client)"),
    componentClass<CDBManagerServer>(CLSID_DBManagerServer, "Orvid.gdb.DBManagerServer.1", "Database Manager (Server)"),
    componentClass<CRemoteFileManagerClient>(CLSID_RemoteFileManagerClient, "Orvid.gdb.RemoteFileManagerClient.1",
                                             "Remote File Manager (Client)"),
    componentClass<CRemoteFileManagerServer>(CLSID_RemoteFileManagerServer, "Orvid.gdb.RemoteFileManagerServer.1",
                                             "Remote File Manager (Server)"),

    // Collections
    componentClass<CCollectionLocal>(CLSID_CollectionLocal, "Orvid.gdb.CollectionLocal.1",
                                     "Local (cached) Record Collection"),
    componentClass<CCollectionClient>(CLSID_CollectionClient, "Orvid.gdb.CollectionClient.1",
                                      "Client Record Collection"),
    componentClass<CCollectionServer>(CLSID_CollectionServer, "Orvid.gdb.CollectionServer.1",
                                      "Database Collection Object (Server)"),
    componentClass<CSuperCollectionClient>(CLSID_SuperCollectionClient, "Orvid.gdb.SuperCollectionClient.1",
                                           "Multi-Catalog Collection (Client)"),
    componentClass<CRecordCache>(CLSID_RecordCache, "Orvid.gdb.RecordCache.1", "The Record Cache"),

    // Assets and filters
    componentClass<CAssetStoreMgr>(CLSID_AssetStoreMgr, "Orvid.AssetStoreMgr.1", "Orvid AssetStore Manager"),
    componentClass<CAssetStoreMgrClient>(CLSID_AssetStoreMgrClient, "Orvid.gdb.AssetStoreMgrClient.1",
                                         "AssetStore Manager (Client)"),
    componentClass<CAssetStoreMgrServer>(CLSID_AssetStoreMgrServer, "Orvid.AssetStoreMgrServer.1",
                                         "Orvid AssetStore Manager Server"),
    componentClass<CFilterMgr>(CLSID_FilterMgr, "Orvid.FilterMgr.1", "Orvid Filter Manager"),
    componentClass<CFilterMgrClient>(CLSID_FilterMgrClient, "Orvid.FilterMgrClient.1", "FilterMgrClient"),
    componentClass<CFilterMgrServer>(CLSID_FilterMgrServer, "Orvid.FilterMgrServer.1", "Orvid Filter Manager Server"),

    // Options and users
    componentClass<COptionsMgr>(CLSID_OptionsMgr, "Orvid.OptionsMgr.1", "OptionsMgr"),
    componentClass<COptionsClient>(CLSID_OptionsClient, "Orvid.OptionsClient.1", "OptionsClient"),
    componentClass<COptionsMgrClient>(CLSID_OptionsMgrClient, "Orvid.OptionsMgrClient.1", "OptionsMgrClient"),
    componentClass<CAuthenticationManagerClient>(
        CLSID_AuthenticationManagerClient, "Orvid.gdb.AuthenticationManagerClient.1", "Client Authentication Manager"),
    componentClass<CAuthenticationManagerServer>(
        CLSID_AuthenticationManagerServer, "Orvid.gdb.AuthenticationManagerServer.1", "Authentication Manager Server"),
    componentClass<CUsersCatalogSetup>(CLSID_UsersCatalogSetup, "Orvid.gdb.UsersCatalogSetup.1", "Users Catalog Setup"),
};

FOLIONIX_COMPONENT_MODULE(kClasses)
