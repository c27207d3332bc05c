// The place where a catalog keeps copies of its assets, as its properties describe it. A value.
#pragma once

#include <cstdint>
#include <vector>

class CPictaraSession;
struct CAppEnv;
struct IAssetAccess;
struct IAssetRef;
struct ICatalog;
struct IPack;

class CentralAssetLocation {
 public:
  /// The usage with which every asset of the catalog lies there. It is also the highest.
  static constexpr uint32_t kForAllAssets = 3;
  enum class Change { kUnregister, kRegister };

  struct Target {
    IAssetRef* location = nullptr;
    IAssetAccess* folder = nullptr;
    /// For reaching each asset.
    uint32_t flags = 0;
  };

  /// Copies the assets that lie elsewhere, with their related files, and points the records at the copies. One that
  /// fails, such as a missing file, keeps no other from its place.
  static bool transferAllAssetsToCentralLocation(CAppEnv* env, ICatalog* catalog, const Target& target);

  /// Adds the fields by which the originals of copies are known, as those who catalog there later may not be allowed
  /// to.
  static void prepareCatalog(CPictaraSession* session, ICatalog* catalog);

  explicit CentralAssetLocation(IPack* properties);
  bool operator==(const CentralAssetLocation&) const = default;

  /// Tells the location's store that the catalog begins or ends to use it. A catalog that begins to use it for all
  /// assets has them copied there. Without a location there is nothing to do.
  bool updateCentralAssetLocationMode(CPictaraSession* session, ICatalog* catalog, Change change) const;

 private:
  uint32_t usage_ = 0;
  std::vector<uint8_t> reference_;
};
