// What a worker is asked to do, and the option pack in which that travels. Each kind of job uses some of the members.
#pragma once

#include "cataloging/workers/cataloger_channel.h"
#include "platform/com/guid.h"

struct ICatalog;

struct CatalogLogOn {
  CXString server{};
  CXString user{};
  CXString password{};
  int32_t catalogID = 0;

  bool operator==(const CatalogLogOn&) const = default;
};

struct CatalogerJob {
  CatalogerCommand kind{};
  CatalogLogOn logOn{};
  CXString clientID{};
  CXString handlingSet{};
  /// The binary form of the asset-store manager's list of servers, or empty.
  std::vector<uint8_t> storeSettings{};
  bool showUI = false;

  int32_t recordID = 0;
  /// The assets to catalog, the destination of a record's conversion, or the source of a file's.
  CXString path{};
  CXString permissionTemplate{};
  int32_t flags = 0;
  int32_t categoryID = -1;
  CXString checkInUser{};
  CXString comment{};
  bool keepCheckedOut = false;
  bool force = false;
  CXString destination{};
  CXString parameters{};
  CLSID converter{};
  int32_t assetVersion = 0;

  /// Has the worker log on to a served catalog as this process has.
  bool logOnTo(ICatalog* catalog, int32_t catalogID);

  bool needsCatalog() const { return kind != CatalogerCommand::kConvertFiles; }

  /// Empty on failure.
  std::vector<uint8_t> toOptionPack() const;
  static std::optional<CatalogerJob> fromOptionPack(CatalogerCommand kind, std::span<const uint8_t> bytes);
};
