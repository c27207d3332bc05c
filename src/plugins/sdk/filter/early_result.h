// Lets a filter do the slow part of reading an asset before the turn of its record has come:
//
//   HRESULT CScoreReader::NewReadAhead(IAssetAccess* asset, int32_t, IReadAhead** work) {
//     if (!filter::hasExtension(asset, {"sco"})) return S_FALSE;
//     return filter::newReadAhead(asset, [stream = filter::openData(asset)] { return drawScore(stream);
//     }).handOut(work);
//   }
//
// where drawScore answers a std::optional<Score>. GetAssetInformation then begins with
// `filter::takeReadAhead<Score>(record, asset)`, and draws the score itself when that is empty.
#pragma once

#include <optional>
#include <type_traits>
#include <utility>

#include "base/error/error.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/plugins/read_ahead.h"
#include "platform/com/com_object.h"
#include "plugins/sdk/store/read_only_asset.h"

namespace filter {
namespace early_detail {

/// Its address stands for the type within one plug-in.
template <class Result>
inline char kindOf = 0;

struct IEarlyResult : IUnknown {
  static constexpr IID kIID = "8C1F5A45-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  /// A std::optional of the type that `kind` stands for; null when this is of another kind or for another asset.
  virtual void* find(const void* kind, IAssetAccess* asset) = 0;
};

template <class Work>
class EarlyResult final : public ComObject<IReadAhead, IEarlyResult> {
 public:
  /// What the host has wrapped around the asset would keep it open.
  EarlyResult(IAssetAccess* asset, Work work) : asset_(unwrapped(asset)), work_(std::move(work)) {}

  void Run() override {
    const ErrorSilencer silence;
    result_ = (*work_)();
    work_.reset();  // So that the file is closed.
  }

  void* find(const void* kind, IAssetAccess* asset) override {
    const ErrorSilencer silence;
    bool same = false;
    if (kind != &kindOf<typename Result::value_type>) return nullptr;
    return SUCCEEDED(asset->IsSameAsset(asset_, &same)) && same ? &result_ : nullptr;
  }

 private:
  using Result = std::invoke_result_t<Work&>;

  const CInterfacePtr<IAssetAccess> asset_;
  std::optional<Work> work_;
  Result result_;
};

}  // namespace early_detail

/// `work` runs once, on any thread, so it brings the asset's opened data along and uses neither the asset nor the host.
/// It answers a std::optional, empty when the asset is to be read as usual.
template <class Work>
CInterfacePtr<IReadAhead> newReadAhead(IAssetAccess* asset, Work work) {
  return makeObject<early_detail::EarlyResult<Work>>(asset, std::move(work));
}

/// What this plug-in has read ahead of the asset, if the record brings that along. It is given away once.
template <class Result>
std::optional<Result> takeReadAhead(IUnknown* record, IAssetAccess* asset) {
  const auto holder = queryInterface<IReadAheadHolder>(record);
  const auto early = queryInterface<early_detail::IEarlyResult>(holder ? holder->PeekReadAhead() : nullptr);
  auto* result = early ? early->find(&early_detail::kindOf<Result>, asset) : nullptr;
  return result ? std::exchange(*static_cast<std::optional<Result>*>(result), std::nullopt) : std::nullopt;
}

}  // namespace filter
