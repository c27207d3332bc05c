// What every module looks at first, to find out whether an asset is its own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/com/unknown.h"

/// An extension as it is compared.
inline std::u16string inSmallLetters(std::u16string_view extension) {
  std::u16string small(extension);
  for (char16_t& unit : small) unit += unit >= u'A' && unit <= u'Z' ? u'a' - u'A' : 0;
  return small;
}

/// Answered by the wrappers in which the host shows an asset to all its modules. They read these things once. The
/// views hold until the asset's data are written or it is asked for another interface. Nothing is reported.
struct IAssetGlance : IUnknown {
  static constexpr IID kIID = "6F3B7C52-0A9D-4E36-8D14-C25E90B7A1F3"_guid;
  static constexpr size_t kHeadSize = 16 * 1024;

  /// In small letters and without the dot. Nothing when the asset cannot tell.
  virtual std::optional<std::u16string_view> PeekExtension() = 0;
  /// The first `kHeadSize` bytes, or all of a smaller asset. Empty when it cannot be read.
  virtual std::span<const uint8_t> PeekHead() = 0;
  /// Of a file or folder of the file system, which answers none of the interfaces that the assets of other stores have.
  /// Empty for any other asset.
  virtual const std::string& PeekPath() = 0;
};
