// The messages between the proxy of a served relation table and its stub.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace id_pair_message {

inline constexpr int32_t kCount = "idce"_fcc;
inline constexpr int32_t kAddPair = "idpp"_fcc;
inline constexpr int32_t kRemovePair = "idrp"_fcc;
inline constexpr int32_t kRemoveLeft = "idrl"_fcc;
inline constexpr int32_t kRemoveRight = "idrr"_fcc;
inline constexpr int32_t kGetRights = "idgl"_fcc;
inline constexpr int32_t kGetLefts = "idgr"_fcc;
inline constexpr int32_t kAddRights = "pbLe"_fcc;
inline constexpr int32_t kAddLefts = "pbRi"_fcc;
/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = "idTa"_fcc;

}  // namespace id_pair_message

namespace id_pair_key {

inline constexpr FourCC kCount = "idNE"_fcc;
inline constexpr FourCC kLeft = "idLE"_fcc;
inline constexpr FourCC kRight = "idRI"_fcc;
inline constexpr FourCC kList = "IDLT"_fcc;

}  // namespace id_pair_key
