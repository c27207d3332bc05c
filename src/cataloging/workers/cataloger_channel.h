// The messages between the cataloger manager and a worker: a code, a length and a payload.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "cataloging/run/processing_method.h"
#include "cataloging/workers/memory_channel.h"

/// The worker announces that a job has begun with the code that follows the job's own.
enum class CatalogerCommand : uint32_t {
  kCatalogAsset = 1,
  kCataloging,
  kCheckIn,
  kCheckingIn,
  kConvert,
  kConverting,
  kConvertFiles,
  kConvertingFiles,
  kUpdate,
  kUpdating,
  kFinished,
  kTerminate,
  kTerminated,
  kIsAlive,
  kAlive,
  kProgressing,
  kError,
};

constexpr CatalogerCommand startCodeOf(CatalogerCommand job) {
  return CatalogerCommand(static_cast<uint32_t>(job) + 1);
}

struct CatalogerMessage {
  CatalogerCommand code{};
  std::vector<uint8_t> payload;

  /// The payload up to its terminator.
  std::string_view text() const;
};

/// How the cataloging of one asset has ended, as a line of text.
struct ProgressLine {
  assetProcessingMethod method = kAssetCounted;
  CXString name{};
  /// The number of assets so far, with `kAssetCounted`.
  int32_t recordID = 0;
  CXString message{};

  /// The name, and only then the message, is shortened to keep the line short.
  std::string format() const;
  /// Nothing for a line that tells of no asset.
  static std::optional<ProgressLine> parse(std::string_view line);
};

class CCatalogerChannel : public CMemoryChannel {
 public:
  static constexpr Timeout kWriteTimeout = std::chrono::minutes(10);

  /// For the whole process, from one second to one hour.
  static bool setReadTimeout(Timeout timeout);
  static Timeout getReadTimeout();

  bool sendCmd(CatalogerCommand code, std::span<const uint8_t> payload = {}, Timeout timeout = kWriteTimeout);
  bool sendText(CatalogerCommand code, const std::string& text);
  std::optional<CatalogerMessage> readCmd(Timeout timeout = getReadTimeout());
};
