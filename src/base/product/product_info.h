// What kind of program this process is. It is set at start-up, and asked wherever servers and desktop programs differ.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

struct ProductInfo {
  /// Zero-terminated; names the product's settings and its per-user folder.
  std::array<char, 256> keyName{};
  uint16_t productCode = 0;
  std::array<uint8_t, 2> programBytes{};  ///< Only stored here, for the programs and the engine.
  bool isServer = false;
  std::array<uint8_t, 2> componentBytes{};  ///< Only stored here, for other components.
  bool hasUI = false;
  bool isServerApplication = false;  ///< A server that is run as an application.
  bool freeThreaded = false;

  bool operator==(const ProductInfo&) const = default;

  std::string_view name() const { return keyName.data(); }
  void setName(std::string_view name) {
    keyName.fill('\0');
    name.copy(keyName.data(), keyName.size() - 1);
  }

  bool isAnyServer() const { return isServer || isServerApplication; }
  bool isCatalogServer() const {
    return productCode == kCatalogServerCodes[0] || productCode == kCatalogServerCodes[1];
  }

  static constexpr std::array<uint16_t, 2> kCatalogServerCodes = {1794, 1796};
};

/// Any thread may set or read the record.
bool updSetInfo(const ProductInfo& info);

/// The record, all empty until it is set. It stays valid, and unchanged by later settings, for the life of the process.
const ProductInfo& productInfo();
void updGetInfo(const ProductInfo** info, bool* isSet);
bool updGetProductHasUI();

/// The path of the product's machine-wide settings; false while it has no key name.
bool updGetRegistryPath(char* path, int32_t capacityBytes);
