// The classes of OrvidComponents that can be created by class id.
#include "base/com/module.h"

#include "components/codec/zlib_codec.h"
#include "components/dom/dom_implementation.h"
#include "components/errors/error.h"
#include "components/errors/error_list.h"
#include "components/factory/components_factory.h"
#include "components/file_ref/file_ref.h"
#include "components/network/channel.h"
#include "components/network/connection_manager.h"
#include "components/network/remote_progress.h"
#include "components/network/tcp_protocol.h"
#include "components/network/user_info.h"
#include "components/pack/pack.h"
#include "components/progress/progress_dialog.h"
#include "components/query/complex_query.h"
#include "components/record/record_obj.h"

constexpr ComponentClass kClasses[] = {
    // Value objects
    componentClass<CComponentsFactory>(CLSID_ComponentsFactory, "Orvid.coms.ComponentsFactory.1",
                                       "Orvid Components public object factory"),
    componentClass<CComplexQuery>(CLSID_ComplexQuery, "Orvid.coms.ComplexQuery.1", "Orvid Complex Query"),
    componentClass<CFileRef>(CLSID_FileRef, "Orvid.coms.FileRef.1", "Orvid FileRef Utilities"),
    componentClass<CPack>(CLSID_Pack, "Orvid.coms.Pack.1", "Orvid Package Utilities"),
    componentClass<CRecordObj>(CLSID_Record, "Orvid.coms.Record.1", "Orvid Database Record Utility"),
    componentClass<CZLibCodec>(CLSID_ZLibCodec, "Orvid.coms.ZLibCodec.1", "Orvid ZLIB Codec"),

    // Errors and progress
    componentClass<COrvidError>(CLSID_OrvidError, "Orvid.Error.1", "Orvid Error Utility"),
    componentClass<COrvidErrorList>(CLSID_OrvidErrorList, "Orvid.ErrorList.1", "Orvid Error List Utility"),
    componentClass<CProgressDialog>(CLSID_ProgressDialog, "Orvid.coms.ProgressDialog.1",
                                    "Orvid Components - Progress Dialog Object"),

    // Network
    componentClass<CChannel>(CLSID_Channel, "Orvid.nop.Channel.1", "Orvid Network Channel Utility"),
    componentClass<CConnectionManager>(CLSID_ConnectionManager, "Orvid.nop.ConnectionManager.1",
                                       "Orvid Network Connection Manager"),
    componentClass<CNetwork>(CLSID_Network, "Orvid.nop.Network.1", "Orvid Network Utility"),
    componentClass<CNetworkProtoTCP>(CLSID_NetworkProtoTCP, "Orvid.nop.NetworkProtoTCP.1",
                                     "Orvid Network TCP Protocol"),
    componentClass<CProgressClient>(CLSID_ProgressClient, "Orvid.coms.ProgressClient.1",
                                    "Orvid Components - Progress Object (Client)"),
    componentClass<CProgressServer>(CLSID_ProgressServer, "Orvid.coms.ProgressServer.1",
                                    "Orvid Components - Progress Object (Server)"),
    componentClass<CUserInfo>(CLSID_UserInfo, "Orvid.coms.UserInfo.1", "Orvid User Info component"),

    // XML
    componentClass<CDOMImplementation>(CLSID_DOMImplementation, "Orvid.coms.DOMImplementation.1",
                                       "Orvid DOM Implementation"),
};

FOLIONIX_COMPONENT_MODULE(kClasses)
