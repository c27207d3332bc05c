// The classes of the database engine that can be created by class id.
#include "base/com/module.h"

#include "engine/catalog/common_database.h"
#include "engine/commands/db_selector.h"
#include "engine/commands/remote_properties.h"
#include "engine/indexers/phoneme_index.h"
#include "engine/layout/default_layout.h"
#include "engine/storage/index/string_index.h"

namespace {

// Each row ties a C++ class to its class id, a name under which it can be asked for and a readable
// description. CDBSelector alone also passes a category, CATID_DatabaseEngine. The two properties
// dialogs are separate classes with ids of their own, so neither row can stand in for the other.
constexpr ComponentClass kClasses[] = {
    componentClass<CQorDatabase>(CLSID_QorDatabase, "Orvid.qor.Database.1", "Pictara engine database object"),
    componentClass<CBuiltInLayout>(CLSID_BuiltInLayout, "Orvid.qor.BuiltInLayout.1", "Pictara built-in catalog layout"),
    componentClass<CPhysicalFile>(CLSID_PhysicalFile, "Orvid.qor.PhysicalFile.1", "Pictara database engine file"),
    componentClass<CDBSelector>(CLSID_DBSelector, "Orvid.qor.DBSelector.1", "Pictara engine database selector",
                                CATID_DatabaseEngine),
    componentClass<CQorDBPropDlgClient>(CLSID_QorDBPropDlgClient, "Orvid.qor.QorDBPropDlgClient.1",
                                        "Orvid Pictara Engine -- DB Properties Dialog (Client)"),
    componentClass<CQorDBPropDlgServer>(CLSID_QorDBPropDlgServer, "Orvid.qor.QorDBPropDlgServer.1",
                                        "Orvid Pictara DB Engine - Properties Dialog (Server)"),
    componentClass<CStringIndex>(CLSID_StringIndex, "Orvid.qor.StringIndex.1",
                                 "Pictara database engine string index file"),
    componentClass<CPhonemeIndex>(CLSID_PhonemeIndex, "Orvid.qor.PhonemeIndex.1",
                                  "Pictara database engine phoneme index file"),
};

}  // namespace

// Stands outside the unnamed namespace, while the table itself stays private to this source. The
// macro gets the whole array, so a further class needs only a row above.
FOLIONIX_COMPONENT_MODULE(kClasses)
