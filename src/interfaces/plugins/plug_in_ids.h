// The class ids of the plug-ins that other code asks for by name.
#pragma once

#include "platform/com/guid.h"

// Gives callers compile-time constants to compare or to create a plug-in with, so they need no
// header of the plug-in itself. Each is parsed from its text by the _guid literal and, being
// inline, is one object however many source files include it. The value is the plug-in's identity:
// with one digit changed, it names another class.
inline constexpr CLSID CLSID_AnyFileReader = "1438AB30-0E87-11D3-A015-0000C0E166DC"_guid;
inline constexpr CLSID CLSID_QtMovieReader = "7AE5F1A0-18DD-11D3-A020-0000C0E166DC"_guid;
inline constexpr CLSID CLSID_TextReader = "E61BAAC2-978F-47E3-A09B-0DBCA2366F21"_guid;
inline constexpr CLSID CLSID_IptcReader = "258F9CA0-901B-11D2-8E1D-008048FDADA5"_guid;
inline constexpr CLSID CLSID_XmpPacketReader = "814B7531-E7F0-11D5-B5E2-0050BAEBA6C7"_guid;
inline constexpr CLSID CLSID_OleDocReader = "BED93ED4-5039-40BA-B05B-8FD433519724"_guid;
// Compare whole ids, since parts recur: this one and CLSID_IptcReader both end in 008048FDADA5.
inline constexpr CLSID CLSID_EpsReader = "098021E9-8F63-11D2-8E16-008048FDADA5"_guid;
inline constexpr CLSID CLSID_QuarkDocReader = "ACBD8941-AFE7-11D4-B4C1-0050BAEBA6C7"_guid;
inline constexpr CLSID CLSID_PdfInspector = "2334D801-104D-11D4-904D-0080AD80C556"_guid;
inline constexpr CLSID CLSID_PixelConverter = "6244BF10-976D-11D3-9F4F-0080AD783050"_guid;
inline constexpr CLSID CLSID_WmfReader = "2FEC8D6A-DE85-4ADB-BA3F-7BB57CFA1FC0"_guid;
inline constexpr CLSID CLSID_InddReader = "3353E900-AE42-11D3-8FD6-0080AD80C556"_guid;
inline constexpr CLSID CLSID_FhDocReader = "EF7C8398-F781-11D4-AE93-0050E4203624"_guid;
inline constexpr CLSID CLSID_TagFileBridge = "0E8A86B0-3795-11D3-9EEB-0080AD783050"_guid;
