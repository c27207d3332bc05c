// The proxies and stubs of a served catalog and its parts. A proxy offers IMessageClient, a stub IMessageSink and
// ISetBaseObject.
#pragma once

#include "platform/com/guid.h"

// Gives the proxy and the stub of each kind of served object separate class ids, the Client
// constant for the proxy and the Server constant for the stub, so that each end of a connection
// can create its own half.
inline constexpr CLSID CLSID_DatabaseClient = "75D37AD0-48B0-11D2-AB9F-008048E82F96"_guid;
inline constexpr CLSID CLSID_DatabaseServer = "42E933A0-4CB7-11D2-ABA2-008048E82F96"_guid;
inline constexpr CLSID CLSID_TableClient = "B8955520-4E2A-11D2-ABA4-008048E82F96"_guid;
// The two ids of a pair cannot be derived from each other: this one starts with 5A92C980, its
// proxy's with B8955520. Swapping them would name the wrong half.
inline constexpr CLSID CLSID_TableServer = "5A92C980-4E2F-11D2-ABA4-008048E82F96"_guid;
inline constexpr CLSID CLSID_StringListTableClient = "27B37460-4EE0-11D2-9C37-0080C78984A7"_guid;
inline constexpr CLSID CLSID_StringListTableServer = "039F3D00-52E7-11D2-83ED-008048E85C63"_guid;
inline constexpr CLSID CLSID_IDPairTableClient = "B483A130-513A-11D2-ABA6-008048E82F96"_guid;
inline constexpr CLSID CLSID_IDPairTableServer = "85929790-52E4-11D2-83ED-008048E85C63"_guid;
inline constexpr CLSID CLSID_RecordBrowserClient = "BE4103E0-512B-11D2-ABA6-008048E82F96"_guid;
inline constexpr CLSID CLSID_RecordBrowserServer = "75440E60-5C39-11D2-9C55-0080C78984A7"_guid;
inline constexpr CLSID CLSID_CollectionClient = "38208810-5132-11D2-ABA6-008048E82F96"_guid;
inline constexpr CLSID CLSID_CollectionServer = "6A58FA20-68C9-11D2-9C68-0080C78984A7"_guid;
// Unlike the other proxies here, this one has no Server constant beside it, so code that walks the
// ids in pairs must treat it separately.
inline constexpr CLSID CLSID_OptionsClient = "7AE2C2F0-63E9-11D5-A0CE-0080AD783050"_guid;
inline constexpr CLSID CLSID_AuthenticationManagerClient = "496DB665-251F-4B12-B9B3-963CA9EE1B2C"_guid;
inline constexpr CLSID CLSID_AuthenticationManagerServer = "86EC183C-78EC-49CE-8214-52471AE4C15F"_guid;
