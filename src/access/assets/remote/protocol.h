// The messages between the proxies of assets and their stubs. See docs/remote-assets.md.
#pragma once

#include "base/values/pack_access.h"
#include "interfaces/network/target.h"

namespace assets {

inline constexpr uint32_t kRequestTimeoutMs = 300'000;

namespace message {

// To the asset-store manager's stub.
inline constexpr int32_t kCountModules = "cMod"_fcc;
inline constexpr int32_t kGetModuleID = "gMID"_fcc;
inline constexpr int32_t kGetActive = "gAct"_fcc;
inline constexpr int32_t kSetActive = "sAct"_fcc;  ///< Also to a format entry.

// To the asset-store manager itself.
inline constexpr int32_t kTestModule = "Test"_fcc;
inline constexpr int32_t kSend = "Send"_fcc;
inline constexpr int32_t kOpenStream = "OStr"_fcc;  ///< Also to an asset.
inline constexpr int32_t kGetAsset = "gAss"_fcc;
inline constexpr int32_t kCheckPermission = "CPrm"_fcc;
inline constexpr int32_t kToFilterManager = "FMgr"_fcc;
inline constexpr int32_t kGetPreview = "gPrv"_fcc;

// To the filter manager's stub and its entries.
inline constexpr int32_t kBuildTable = "lFoL"_fcc;
inline constexpr int32_t kSaveTable = "sFoL"_fcc;
inline constexpr int32_t kUpdateTable = "Updt"_fcc;
inline constexpr int32_t kCountFormats = "cFoE"_fcc;
inline constexpr int32_t kGetFormat = "gFoE"_fcc;
inline constexpr int32_t kMoveFormat = "Move"_fcc;
inline constexpr int32_t kFormatInfo = "Info"_fcc;

// To an asset.
inline constexpr int32_t kGetContainer = "gCon"_fcc;
inline constexpr int32_t kGetChild = "fNam"_fcc;
inline constexpr int32_t kGetHostAsset = "gHst"_fcc;
inline constexpr int32_t kGetRemotePreview = "gRPv"_fcc;

// To a stream. The last five are posted, and answered by posts.
inline constexpr int32_t kGetSize = "GSiz"_fcc;
inline constexpr int32_t kSetSize = "SSiz"_fcc;
inline constexpr int32_t kPutInPlace = "PutP"_fcc;  ///< To a draft, once it is whole.
inline constexpr int32_t kReadNow = "READ"_fcc;
inline constexpr int32_t kReadNowCompressed = "ZRED"_fcc;
inline constexpr int32_t kRead = "read"_fcc;
inline constexpr int32_t kReadCompressed = "zred"_fcc;
inline constexpr int32_t kWrite = "writ"_fcc;
inline constexpr int32_t kWriteCompressed = "zwrt"_fcc;
inline constexpr int32_t kTransferFailed = "Fail"_fcc;

// To a pixmap.
inline constexpr int32_t kGetPixmapInfo = "GInf"_fcc;
inline constexpr int32_t kGetPixels = "GPix"_fcc;
inline constexpr int32_t kGetQuality = "GQlt"_fcc;
inline constexpr int32_t kSetQuality = "SQlt"_fcc;

}  // namespace message

namespace key {

// Modules
inline constexpr FourCC kModule = "ASID"_fcc;
inline constexpr FourCC kModuleCount = "nMod"_fcc;
inline constexpr FourCC kModuleIndex = "xMod"_fcc;
inline constexpr FourCC kModuleActive = "mAct"_fcc;
inline constexpr FourCC kAccepted = "Acce"_fcc;
inline constexpr FourCC kMessage = "Mess"_fcc;
inline constexpr FourCC kReply = "Repl"_fcc;
inline constexpr FourCC kWritable = "Writ"_fcc;
inline constexpr FourCC kInnerCode = "MgID"_fcc;
inline constexpr FourCC kInnerPack = "MgPk"_fcc;
inline constexpr FourCC kUserName = "UNam"_fcc;
inline constexpr FourCC kPermission = "Perm"_fcc;
inline constexpr FourCC kCatalog = "CNam"_fcc;
inline constexpr FourCC kGranted = "HPrm"_fcc;
inline constexpr FourCC kPreviewInterface = "PvID"_fcc;
inline constexpr FourCC kReference = "ARef"_fcc;

// Formats
inline constexpr FourCC kFormatCount = "nFoE"_fcc;
inline constexpr FourCC kEntryIndex = "xFoE"_fcc;
inline constexpr FourCC kFrom = "from"_fcc;
inline constexpr FourCC kTo = "tooo"_fcc;
inline constexpr FourCC kLanguage = "Lang"_fcc;
inline constexpr FourCC kFilterID = "FiID"_fcc;
inline constexpr FourCC kFormatName = "Fomt"_fcc;
inline constexpr FourCC kFilterName = "Filt"_fcc;
inline constexpr FourCC kFormatActive = "Actv"_fcc;
inline constexpr FourCC kEntryPosition = "Indx"_fcc;
inline constexpr FourCC kFormatIndex = "FlIx"_fcc;
inline constexpr FourCC kFormatExtensions = "dExt"_fcc;
inline constexpr FourCC kFormatMacType = "dTyp"_fcc;

// Assets
inline constexpr FourCC kCreated = "cDat"_fcc;
inline constexpr FourCC kModified = "mDat"_fcc;
inline constexpr FourCC kMacType = "McFT"_fcc;
inline constexpr FourCC kMacCreator = "McFC"_fcc;
inline constexpr FourCC kExtension = "NmEx"_fcc;
inline constexpr FourCC kAssetName = "NmCt"_fcc;
inline constexpr FourCC kHasData = "hDSt"_fcc;
inline constexpr FourCC kInsideAsset = "AInA"_fcc;
inline constexpr FourCC kModifiedSeconds = "mSec"_fcc;
inline constexpr FourCC kModifiedFraction = "mNan"_fcc;  ///< Nanoseconds.
inline constexpr FourCC kPlaceMark = "Plac"_fcc;
inline constexpr FourCC kFork = "Rsrc"_fcc;
inline constexpr FourCC kChildType = "ReID"_fcc;
inline constexpr FourCC kChildName = "Name"_fcc;

// Streams
inline constexpr FourCC kPosition = "Pos "_fcc;
inline constexpr FourCC kSize = "Size"_fcc;  ///< Also of an asset that is a file.
inline constexpr FourCC kDraft = "Drft"_fcc;
inline constexpr FourCC kData = "Data"_fcc;

// Pixmaps
inline constexpr FourCC kDepth = "Dept"_fcc;
inline constexpr FourCC kWidth = "Widt"_fcc;
inline constexpr FourCC kHeight = "Heig"_fcc;
inline constexpr FourCC kQuality = "Qual"_fcc;
inline constexpr FourCC kTransfer = "Comp"_fcc;
inline constexpr FourCC kLeft = "SLft"_fcc;
inline constexpr FourCC kTop = "STop"_fcc;
inline constexpr FourCC kRight = "SRgt"_fcc;
inline constexpr FourCC kBottom = "SBtm"_fcc;
inline constexpr FourCC kRotation = "DRot"_fcc;
inline constexpr FourCC kPixels = "PixD"_fcc;

}  // namespace key

/// A stub offers these as bits.
enum PixelTransfer : int32_t { kTransferRaw = 0, kTransferZLib = 1, kTransferJpeg = 2 };

/// No block of a stream is larger.
inline constexpr uint32_t kLargestBlock = 16 << 20;

/// What a request has brought; either part may be missing.
struct Reply {
  explicit operator bool() const { return succeeded; }

  bool succeeded = false;
  CInterfacePtr<IPack> pack;
  CInterfacePtr<ITarget> target;
};

/// Sends and waits. Fails without a target or a request.
inline Reply ask(ITarget* target, int32_t code, IPack* request, IMessageSink* caller = nullptr) {
  Reply reply;
  reply.succeeded =
      target && request &&
      SUCCEEDED(target->sendAndWait(code, request, caller, reply.pack.out(), reply.target.out(), kRequestTimeoutMs));
  return reply;
}

}  // namespace assets
