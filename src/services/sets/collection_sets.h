// Saved collections. A set names a collection file in the user's or the shared folder, or stands for another set.
#pragma once

#include "services/sets/named_sets.h"

class CCollectionSpec;
class CMultiCatalogCollection;
class CServer;
struct IAssetTagSuperCollection;
struct IFileRef;

namespace collection_set_key {
inline constexpr FourCC kCatalogs = "List"_fcc;
inline constexpr FourCC kCatalogLocation = "Ctlg"_fcc;
inline constexpr FourCC kSpec = "CSpc"_fcc;
}  // namespace collection_set_key

class CCollectionSet final : public CPrefsSet {
 public:
  CCollectionSet() : CPrefsSet("CollectionSet") {}
  static bool createCollectionSet(CPictaraSession* session, bool child, IPack* pack, bool shared,
                                  CCollectionSet** set) {
    return prefs::create(set, session, child, pack, shared);
  }

  static bool getCollectionsFolderRef(CPictaraSession* session, bool shared, bool create, IFileRef** folder);
  /// A set that stands for another one owns no file. Only a plain file name is accepted, here and below.
  static bool deleteCollectionFileOnDisk(IPack* set, IFileRef* optionsFolder);
  bool getCollectionFile(IFileRef** file, CXString* name = nullptr) const;
  bool getCollectionFileName(CXString* name) const;

  bool getListOfCatalogLocations(CListOf<CXString>* locations) const;
  /// Catalogs that the server does not know are left out.
  bool getListOfDatabaseIDs(CServer* server, CListOf<int32_t>* ids) const;
  /// Empty unless the set stands for another one.
  CXString getOriginalSetName() const { return prefs::text(pack(), option_key::kCollectionOriginal); }
  static bool getIsAutoCollection(IPack* set) {
    return (prefs::number(set, option_key::kCollectionFlags) & kCollectionIsAutomatic) != 0;
  }
  bool getIsAutoCollection() const { return getIsAutoCollection(pack()); }
  bool getIsUserCollection() const { return !prefs::flag(pack(), option_key::kCollectionFlags); }
  /// Leaves `*spec` alone when the set was saved without one.
  bool getCollectionSpec(CMultiCatalogCollection* collection, CCollectionSpec* spec) const;
};

struct NewCollectionSet {
  CXString name;
  bool automatic = false;
  bool shared = false;
  /// With another set's name, the new one only stands for that set.
  CXString originalName;
  /// The state of the window; may be null.
  const CCollectionSpec* spec = nullptr;
  /// Whether it takes the place of the set of that name.
  bool replace = false;
  /// A free name is chosen when this is empty, or is taken and nothing is to be replaced.
  CXString fileName;
};

class CCollectionSets final : public TypedSetList<CCollectionSet> {
 public:
  CCollectionSets() : TypedSetList("CollectionSets") {}
  static bool createCollectionSets(CPictaraSession* session, bool child, CCollectionSets** sets) {
    return prefs::create(sets, session, child, set_kind::kCollection);
  }

  bool newSetFromSuperCollection(IAssetTagSuperCollection* collection, const NewCollectionSet& request);
  bool newSetFromMultiCatalogCollection(CMultiCatalogCollection* collection, const NewCollectionSet& request);
};
