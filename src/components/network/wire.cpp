#include "components/network/wire.h"

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/values/pack_access.h"
#include "interfaces/errors/error_info.h"

namespace network {
namespace {

template <class Value, class Argument>
struct ErrorField {
  FourCC key;
  HRESULT (IOrvidErrorInfo::*get)(Value*);
  HRESULT (IOrvidErrorInfo::*set)(Argument);
};

constexpr ErrorField<int32_t, int32_t> kErrorNumbers[] = {
    {"Code"_fcc, &IOrvidErrorInfo::getErrorCode, &IOrvidErrorInfo::setErrorCode},
    {"SysC"_fcc, &IOrvidErrorInfo::getSystemErrorCode, &IOrvidErrorInfo::setSystemErrorCode},
    {"Line"_fcc, &IOrvidErrorInfo::getSourceLine, &IOrvidErrorInfo::setSourceLine},
};

constexpr ErrorField<CXString, const CXString&> kErrorTexts[] = {
    {"Mesg"_fcc, &IOrvidErrorInfo::getMessage, &IOrvidErrorInfo::setMessage},
    {"Para"_fcc, &IOrvidErrorInfo::getMessageParameter, &IOrvidErrorInfo::setMessageParameter},
    {"SysM"_fcc, &IOrvidErrorInfo::getSystemMessage, &IOrvidErrorInfo::setSystemMessage},
    {"Modl"_fcc, &IOrvidErrorInfo::getModuleName, &IOrvidErrorInfo::setModuleName},
    {"File"_fcc, &IOrvidErrorInfo::getSourceFile, &IOrvidErrorInfo::setSourceFile},
};

Pack packError(IOrvidErrorInfo* error) {
  Pack pack = Pack::record();
  for (const auto& field : kErrorNumbers) {
    if (int32_t number = 0; SUCCEEDED((error->*field.get)(&number))) pack.putLong(field.key, number);
  }
  for (const auto& field : kErrorTexts) {
    if (CXString text; SUCCEEDED((error->*field.get)(&text))) pack.putString(field.key, text.view());
  }
  return pack;
}

void raiseError(PackView pack) {
  const auto error = createInstance<IOrvidErrorInfo>(CLSID_OrvidError);
  if (!error) return;
  for (const auto& field : kErrorNumbers) {
    if (const auto number = pack.getLong(field.key)) (error->*field.set)(*number);
  }
  for (const auto& field : kErrorTexts) {
    if (const auto text = pack.getString(field.key)) (error->*field.set)(*text);
  }
  uerSetErrorInfoAsError(error);
}

}  // namespace

Pack newMessage(Kind kind) {
  Pack message = Pack::record();
  message.putLong(key::kKind, static_cast<int32_t>(kind));
  return message;
}

Kind kindOf(PackView message) { return static_cast<Kind>(message.getLong(key::kKind).value_or(0)); }

Pack receiveMessage(IChannel* channel, const FrameLimits& limits) {
  std::vector<uint8_t> frame;
  return SUCCEEDED(channel->receive(limits, &frame)) ? Pack::fromBytes(frame) : Pack();
}

bool putBody(Pack& message, IPack* body) {
  const packs::LockedBytes locked(body);
  return !locked.view() || message.putPack(key::kBody, locked.view());
}

CInterfacePtr<IPack> bodyOf(PackView message) {
  const PackView body = message[key::kBody];
  return body ? newPack(body.bytes()) : nullptr;
}

void putFailure(Pack& answer, HRESULT result) {
  answer.putLong(key::kResult, result);
  if (CInterfacePtr<IOrvidErrorInfo> error; SUCCEEDED(takePendingErrorInfo(error.out()))) {
    answer.putPack(key::kError, packError(error));
  }
}

HRESULT resultOf(PackView answer) {
  const HRESULT result = answer.getLong(key::kResult).value_or(S_OK);
  if (FAILED(result) && answer.has(key::kError)) raiseError(answer[key::kError]);
  return result;
}

}  // namespace network
