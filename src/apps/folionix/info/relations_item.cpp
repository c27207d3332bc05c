// The row of the assets that one record is related to, with a tab for each kind of relation.
#include <algorithm>
#include <array>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/tabbed_list_item.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/relations.h"
#include "interfaces/database/database.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/values/asset_xref_field.h"

namespace info {
namespace {

// The title depends on the side from which a relation is seen: the same kind reads as variants for
// the sub-assets and as variant of for the masters.
struct RelationKind {
  GUID id;
  Text titleOfSubAssets;
  Text titleOfMasters;
  /// The others are what cataloging has found in the files.
  bool removable;
};

// The order is that of the tabs: the constructor makes the titles from this array, and
// SelectedTab() is used as an index into it.
constexpr std::array kKinds{
    RelationKind{kContainmentRelation, Text::kContained, Text::kContained, false},
    RelationKind{kDefaultXRefRelation, Text::kReferenced, Text::kReferenced, false},
    RelationKind{kVariantRelation, Text::kVariants, Text::kVariantOf, true},
    RelationKind{kAlternateRelation, Text::kAlternates, Text::kAlternateOf, true},
};

/// Which of the collection's catalogs a link to another catalog leads to.
std::optional<int32_t> catalogAt(const CCollectionData& data, const std::vector<uint8_t>& location) {
  // A link may name its catalog in either of two forms, by the persistent pack or by the catalog
  // reference, so both are compared. No result means that the catalog is not in this collection,
  // and OpenRows then opens it by its location.
  for (const int32_t id : data.GetCatalogIDs()) {
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<IPack> identification;
    if (SUCCEEDED(data.GetSuperCollection()->getCatalogByID(id, catalog.out(), nullptr, nullptr)) &&
        duGetPersistPackByCatalog(catalog, identification.out()) &&
        (packs::bytes(identification) == location || catalogReferenceOf(catalog) == location)) {
      return id;
    }
  }
  return std::nullopt;
}

// Works on a copy of the relations in links_. Removing a row only marks its link; Write applies
// the marks to the stored relations, and RevertDisplay drops them by reading anew.
class RelationsItem final : public TabbedListItem {
 public:
  RelationsItem(CInfoContents& contents, const tViewFieldInfo& field) : TabbedListItem(contents, field) {
    std::vector<CXString> titles;
    for (const RelationKind& kind : kKinds) titles.push_back(TitleOf(kind));
    SetTabs(titles);
  }

  bool IsModified() const override { return std::ranges::any_of(links_, &Link::removed); }

  void RevertDisplay() override {
    links_.clear();
    const auto item = Items().only();
    // Links are listed for a single item only; with several the lists stay empty.
    if (const auto uid = item ? GetItemFieldUID(item->catalog()) : std::nullopt) {
      RelationsOf(*item, *uid).enumerateXRefAssets([this](const CXString& name, const Reference& reference) {
        links_.push_back({name, reference});
        return true;
      });
    }
    FillList();
  }

 private:
  using Reference = CAssetXRefField::Reference;
  struct Link {
    CXString name;
    Reference reference;
    bool removed = false;
  };

  // A record without a value gives empty relations, not an error.
  static CAssetXRefField RelationsOf(const ShownItem& item, const GUID& uid) {
    const ErrorSilencer silence;
    CAssetXRefField relations;
    if (const auto bytes = item.read(uid, BaseType::kData)) relations.setData(std::get<BytesValue>(*bytes));
    return relations;
  }

  // Record, location and relation must all match, since records in different catalogs can share an
  // ID and one record can be linked in several ways.
  static void Remove(CAssetXRefField& relations, const Reference& unwanted) {
    for (size_t asset = 0; asset < relations.countXRefAssets(); ++asset) {
      size_t count = 0;
      relations.countXRefIndAssetRefs(asset, &count);
      for (size_t index = 0; index < count; ++index) {
        Reference held;
        relations.getXRefIndAssetIndRef(asset, index, &held);
        if (held.recordID == unwanted.recordID && held.location == unwanted.location &&
            held.relation == unwanted.relation) {
          bool assetRemoved = false;
          relations.removeXRefIndAssetIndRef(asset, index, &assetRemoved);
          // Stops at the first match. The removal changes the counts and positions the loops work
          // with, so they must not go on.
          return;
        }
      }
    }
  }

  CXString TitleOf(const RelationKind& kind) const {
    return moduleString(field_.uid == record_field_uid::kRelatedSubAssets ? kind.titleOfSubAssets
                                                                          : kind.titleOfMasters);
  }

  // The key of a row is its index in links_, not its place in the list. If links 0 and 2 are
  // variants and 1 is an alternate, the variants get the keys 0 and 2. Removed links stay in
  // links_ but get no row, so the other keys remain valid.
  std::vector<Row> RowsOf(const RelationKind& kind) const {
    std::vector<Row> rows;
    for (int32_t index = 0; index < std::ssize(links_); ++index) {
      const Link& link = links_[index];
      if (!link.removed && link.reference.relation == kind.id) rows.push_back({link.name, index});
    }
    return rows;
  }

  std::vector<Row> Rows() const override { return RowsOf(kKinds[SelectedTab()]); }
  bool RowsAreRemovable() const override { return !IsReadOnly() && kKinds[SelectedTab()].removable; }

  void RemoveRows(std::vector<int32_t> keys) override {
    for (const int32_t key : keys) links_[key].removed = true;
  }

  // Opens the chosen records in a new window. Those in catalogs of this collection are collected
  // directly, and the others are grouped by location so that each further catalog is opened once.
  void OpenRows(const std::vector<int32_t>& keys) override {
    CCollectionWindow& window = contents_.GetCollectionWindow();
    std::vector<tRecordRec> near;
    std::map<std::vector<uint8_t>, std::vector<const Link*>> farByCatalog;
    for (const int32_t key : keys) {
      const Reference& reference = links_[key].reference;
      // An empty location stands for the catalog of the shown record itself.
      const auto catalogID = reference.location.empty() ? Items().ids().front().catalogID
                                                        : catalogAt(contents_.GetCollectionData(), reference.location);
      if (catalogID) {
        near.push_back({*catalogID, reference.recordID});
      } else {
        farByCatalog[reference.location].push_back(&links_[key]);
      }
    }
    CRefPtr<CMultiCatalogCollection> related;
    // The new collection starts with the near records; AddFromOtherCatalog adds to them catalog by
    // catalog.
    if (!window.GetCollection()->clone(related.out(), false, near)) return;
    for (const auto& [location, links] : farByCatalog) {
      // One catalog that cannot be added ends the whole action: the error names the first of its
      // links, and no window opens, not even for the near records.
      if (AddFromOtherCatalog(*related.get(), location, links)) continue;
      reportError(InfoError::kRelatedCatalogNotOpen, links.front()->name);
      return;
    }
    (new CCollectionWindow(window.GetSuperCommander()))->OpenCollection(related, nullptr);
  }

  static bool AddFromOtherCatalog(CMultiCatalogCollection& collection, std::span<const uint8_t> location,
                                  const std::vector<const Link*>& links) {
    const ErrorSilencer silence;
    CInterfacePtr<IDatabase> database;
    CRefPtr<CCatalogCollection> catalog;
    std::vector<tRecordRec> records;
    int32_t catalogID = 0;
    // The found records are noted before the catalog is added, because afterwards they would
    // include all of its records. The found set is then emptied and filled with the noted records
    // and the linked ones: 2 found before and 3 links make 5.
    if (!collection.getFoundRecords(&records) || !duOpenDatabaseByReference(location, database.out()) ||
        !CCatalogCollection::createFromLocalDatabase(database, catalog.out()) ||
        !collection.addCatalogCollection(catalog, &catalogID)) {
      return false;
    }
    // The linked records get the ID under which the collection has just taken in the catalog, as
    // the link itself knows only a location.
    for (const Link* link : links) records.push_back({catalogID, link->reference.recordID});
    // A catalog joins with all its records.
    return collection.findNoRecords() && collection.addRecords(records, nullptr, false);
  }

  // The links come from RevertDisplay, which reads them itself, so there is no common value.
  std::optional<FieldValue> Read(const ShownItem&, const GUID&) const override { return std::nullopt; }
  bool IsSettled(const CommonValue&) const override { return true; }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    // Starts from the relations as they are stored now and takes out only the marked links, so
    // that whatever else the value holds is written back.
    CAssetXRefField relations = RelationsOf(item, uid);
    for (const Link& link : links_) {
      if (link.removed) Remove(relations, link.reference);
    }
    return relations.saveToAssetTagField(item.tag(), uid);
  }

  CXString PrintText() const override {
    CXString lines;
    // Prints the links of all kinds, not just those of the selected tab, each with its title in
    // parentheses. Links marked as removed are missing here, too.
    for (const RelationKind& kind : kKinds) {
      for (const Row& row : RowsOf(kind)) lines += row.text + u" (" + TitleOf(kind) + u")\r";
    }
    return lines.trimmed();
  }

  // Indexes into this vector serve as row keys, so entries are marked rather than erased until the
  // next RevertDisplay.
  std::vector<Link> links_;
};

}  // namespace

CInfoItem* makeRelationsItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new RelationsItem(contents, field);
}

}  // namespace info
