// The packs that travel in frames, as docs/protocol.md describes them.
#pragma once

#include "base/pack/pack.h"
#include "components/network/transport.h"
#include "platform/com/interface_ptr.h"

struct IPack;

namespace network {

enum class Kind : FourCC {
  kOpen = "soRQ"_fcc,
  kAccepted = "soAK"_fcc,
  kLogOn = "Logi"_fcc,
  kRequest = "Requ"_fcc,
  kReply = "Repl"_fcc,
  kPost = "Post"_fcc,
  kRelease = "Rels"_fcc,
  kQuit = "Quit"_fcc,
  kSearch = "srRQ"_fcc,
  kFound = "srAK"_fcc,
};

namespace key {
inline constexpr FourCC kKind = "cMID"_fcc;
inline constexpr FourCC kVersion = "Vers"_fcc;
inline constexpr FourCC kServerClass = "SvCl"_fcc;
inline constexpr FourCC kPublicKey = "PKey"_fcc;
inline constexpr FourCC kServerKey = "SKey"_fcc;
inline constexpr FourCC kSignature = "Sign"_fcc;
inline constexpr FourCC kSealed = "Seal"_fcc;
inline constexpr FourCC kAdministrator = "IsAd"_fcc;
inline constexpr FourCC kTarget = "TaID"_fcc;
inline constexpr FourCC kSequence = "Sequ"_fcc;
inline constexpr FourCC kCode = "Code"_fcc;
inline constexpr FourCC kBody = "Body"_fcc;
inline constexpr FourCC kCaller = "Call"_fcc;
inline constexpr FourCC kLongTask = "LonT"_fcc;
inline constexpr FourCC kResult = "Rslt"_fcc;
inline constexpr FourCC kError = "erri"_fcc;
inline constexpr FourCC kHostName = "Name"_fcc;
inline constexpr FourCC kPort = "Port"_fcc;
inline constexpr FourCC kOffered = "Offr"_fcc;
}  // namespace key

Pack newMessage(Kind kind);
Kind kindOf(PackView message);

/// None, with the error pending, unless a sound pack arrives.
Pack receiveMessage(IChannel* channel, const FrameLimits& limits);

/// A null pack, or one without data, travels as no body.
bool putBody(Pack& message, IPack* body);
CInterfacePtr<IPack> bodyOf(PackView message);

/// Moves the thread's pending error into an answer.
void putFailure(Pack& answer, HRESULT result);

/// The result that an answer carries; its error, if any, is reported on the calling thread.
HRESULT resultOf(PackView answer);

}  // namespace network
