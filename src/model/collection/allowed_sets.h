// The asset handling sets and permission templates that a session's user may use with the catalogs of a super
// collection: those that the user's role allows and the user's preferences hold. The answers for the catalog that was
// last asked about are kept until such a set changes. Safe to call from any thread.
#pragma once

#include <optional>

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "interfaces/catalog/catalog.h"
#include "platform/com/interface_ptr.h"

class CPictaraSession;
struct IAssetTagSuperCollection;

class AllowedSets {
 public:
  using Names = std::optional<CListOf<CXString>>;

  // ---- Questions about an answer. Each fails without one.
  static bool countNames(const Names& names, uint32_t* count);
  static bool nameAt(const Names& names, uint32_t index, CXString* name);
  static bool findName(const Names& names, const CXString& name, bool* exists);

  /// Both must outlive the object.
  AllowedSets(CPictaraSession* session, IAssetTagSuperCollection* records);
  AllowedSets(const AllowedSets&) = delete;
  AllowedSets& operator=(const AllowedSets&) = delete;
  ~AllowedSets();

  /// Starts to follow the user's preferences.
  bool listen();

  /// Without a catalog, what is allowed for all of them.
  Names handlingSets(ICatalog* catalog);
  Names permissionTemplates(ICatalog* catalog);
  /// Whether there is a handling set, a record view set and a category view set to work with.
  bool minimalSetsAvailable(ICatalog* catalog);

  bool getAdvancedState(bool* advanced);
  bool getAskState(const CXString& catalogName, bool* ask);
  /// Fails when the set is not allowed for a catalog of that name; an empty name stands for all catalogs.
  bool getDefaultSet(int32_t kind, const CXString& catalogName, CXString* name);
  /// `catalog` may be null.
  bool getDefaultSet(int32_t kind, ICatalog* catalog, CXString* name);

 private:
  class Listener;

  struct Cache {
    Names all;
    CInterfacePtr<ICatalog> catalog;
    CListOf<CXString> allowed;
    uint64_t revision = 0;
  };

  bool checkAllowed(ICatalog* catalog, const CXString& handlingSet);
  Names assure(FourCC kind, Cache& cache, ICatalog* catalog);
  Names allowedByRole(FourCC kind, ICatalog* catalog) const;

  CPictaraSession* session_;
  IAssetTagSuperCollection* records_;
  CInterfacePtr<Listener> listener_;
  CZthSimpleLock lock_;
  Cache handlingSets_;
  Cache permissionTemplates_;
};
