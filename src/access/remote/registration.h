// How a proxy registers with its stub. Each kind of stub takes these packs under a message code of its own.
#pragma once

#include "platform/com/four_cc.h"

namespace remote::registration {

inline constexpr FourCC kCommand = "COMC"_fcc;
inline constexpr FourCC kProductCode = "PrID"_fcc;
inline constexpr FourCC kProtocolVersion = "Vers"_fcc;
inline constexpr FourCC kID = "URGI"_fcc;

inline constexpr int32_t kRegister = "REGS"_fcc;
inline constexpr int32_t kUnregister = "UNRG"_fcc;

/// Posted to a registered client: it must leave. See `CServerTargetList::disconnectClients`.
inline constexpr int32_t kPleaseDisconnect = "DiCl"_fcc;

}  // namespace remote::registration
