#include "cataloging/workers/cataloger_server.h"

#include <unistd.h>

#include <cstring>

#include "base/error/error_pack.h"
#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "base/resources/module_resources.h"
#include "base/thread/main_thread.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset_error.h"
#include "interfaces/errors/error_info.h"
#include "platform/system/folders.h"

namespace {

using namespace std::chrono_literals;
using Command = CatalogerCommand;

constexpr auto kLivenessTimeout = 10s;
constexpr auto kTerminateTimeout = 100ms;
/// For a worker that has agreed to end to close its catalog.
constexpr auto kExitGrace = 5s;

std::string besideThisLibrary(const CXString& name) {
  const std::string library = platform::modulePathOf(reinterpret_cast<const void*>(&besideThisLibrary));
  return library.substr(0, library.rfind('/') + 1) + name.toUtf8();
}

template <class Number>
void readNumber(const CatalogerMessage& message, Number* number) {
  if (message.payload.size() == sizeof(Number)) std::memcpy(number, message.payload.data(), sizeof(Number));
}

/// A single error becomes the pending one; several are named together.
bool raiseErrorFromPack(std::span<const uint8_t> bytes) {
  if (bytes.empty()) return fail(AssetError::kNoAnswer);
  const Pack pack = Pack::fromBytes(bytes);
  CInterfacePtr<IOrvidErrorList> errors;
  int32_t count = 0;
  if (!pack || !uerCreateCollectedErrorsFromPack(componentsFactory(), newPack(pack.bytes()), errors.out()) ||
      FAILED(errors->getCount(&count))) {
    return fail(AssetError::kNoAnswer);
  }
  CXString all;
  for (int32_t index = 0; index < count; ++index) {
    CXString context;
    CXString text;
    CInterfacePtr<IOrvidErrorInfo> error;
    if (FAILED(errors->getError(index, &context, error.out()))) break;
    if (count == 1) {
      setPendingErrorInfo(error);
      return false;
    }
    if (SUCCEEDED(error->getFullText(&text, &context))) all += CXString(u'\r') + text;
  }
  return fail(AssetError::kWorkerFailed, all);
}

}  // namespace

CXString describePendingError() {
  CInterfacePtr<IOrvidErrorInfo> error;
  CXString text;
  if (FAILED(takePendingErrorInfo(error.out()))) return moduleString(AssetError::kNoReason);
  error->getFullText(&text);
  setPendingErrorInfo(error);
  return text;
}

bool CCatalogerServer::start(const CXString& programName) {
  bool started = channel_.initialize([this] {
    // A job may be waited for on the main thread, on which other threads depend.
    if (isMainThread() && busy_) runMainThreadActions();
    return process_.isAlive();
  });
  if (started) {
    const int32_t keys[] = {channel_.getMutexKey(), channel_.getMemoryKey()};
    const ErrorSilencer quiet;
    started = process_.start({besideThisLibrary(programName), "-x", std::to_string(keys[0]), "-m",
                              std::to_string(keys[1]), "-p", std::to_string(getpid())},
                             keys) &&
              channel_.listen(CCatalogerChannel::getReadTimeout());
  }
  return started || reportError(AssetError::kWorkerNotStarted, programName);
}

void CCatalogerServer::markBusy() {
  busy_ = true;
  lastUse_ = Clock::now();
  ++useCount_;
}

bool CCatalogerServer::isAlive() {
  const ErrorSilencer quiet;
  if (!process_.isAlive() || !channel_.sendCmd(Command::kIsAlive, {}, kLivenessTimeout)) return false;
  const auto answer = channel_.readCmd(kLivenessTimeout);
  if (!answer || answer->code != Command::kAlive) return false;
  readNumber(*answer, &memorySize_);
  return true;
}

void CCatalogerServer::terminate() {
  const ErrorSilencer quiet;
  if (process_.isAlive() && channel_.sendCmd(Command::kTerminate, {}, kTerminateTimeout))
    process_.terminate(kExitGrace);
  kill();
}

void CCatalogerServer::kill() {
  process_.terminate();
  channel_.close();
}

bool CCatalogerServer::send(const CatalogerJob& job) {
  const auto pack = job.toOptionPack();
  if (pack.empty()) return false;
  // A worker closes its catalog in order to convert a file.
  logOn_ = job.logOn;
  return channel_.sendCmd(job.kind, pack) || reportSilence();
}

bool CCatalogerServer::reportSilence() {
  const AssetError reason = process_.isAlive() ? AssetError::kNoAnswer : AssetError::kWorkerEnded;
  terminate();
  return fail(AssetError::kWorkerFailed, moduleString(reason));
}

bool CCatalogerServer::catalogAsset(const CatalogerJob& job, const Listener& listener) {
  const auto tellFailure = [&] {
    if (listener.progress) listener.progress(kAssetFailed, job.path, 0, describePendingError(), listener.data);
    return false;
  };
  if (!send(job)) return tellFailure();
  bool started = false;
  while (const auto reply = channel_.readCmd()) {
    if (reply->code == Command::kError) {
      if (!reply->payload.empty() && listener.errors) {
        listener.errors(reply->payload.data(), static_cast<uint32_t>(reply->payload.size()), listener.data);
        return false;
      }
      raiseErrorFromPack(reply->payload);
      return !started && tellFailure();
    }
    if (!started && reply->code == Command::kCataloging) {
      started = true;
    } else if (started && reply->code == Command::kProgressing) {
      const auto line = ProgressLine::parse(reply->text());
      if (line && listener.progress) {
        listener.progress(line->method, line->name, line->recordID, line->message, listener.data);
      }
    } else if (started && reply->code == Command::kFinished) {
      int32_t result = 1;
      readNumber(*reply, &result);
      return result != 0;
    } else {
      kill();
      const bool hasText = !started && !reply->text().empty();
      reportError(AssetError::kWorkerFailed, hasText ? CXString(reply->text()) : moduleString(AssetError::kNoAnswer));
      return tellFailure();
    }
  }
  reportSilence();
  return tellFailure();
}

bool CCatalogerServer::runJob(const CatalogerJob& job, CXString* resultPath) {
  if (!send(job)) return false;
  bool started = false;
  while (const auto reply = channel_.readCmd()) {
    if (reply->code == Command::kError) {
      if (started) terminate();
      return raiseErrorFromPack(reply->payload);
    }
    if (!started && reply->code != startCodeOf(job.kind)) {
      kill();
      return fail(AssetError::kNoAnswer);
    }
    started = true;
    if (reply->code == Command::kFinished) return true;
    if (reply->code == Command::kProgressing && resultPath) *resultPath = reply->text();
  }
  return reportSilence();
}
