// Keeps the two cross-reference fields in step: a reference in one of them has a back-reference in the other field of
// the record that it names. References into other catalogs are left alone.
#pragma once

#include <array>
#include <functional>
#include <span>

#include "interfaces/catalog/super_collection_types.h"
#include "operations/saving/record_saving.h"
#include "services/values/asset_xref_field.h"

class CPictaraSession;
struct CAppEnv;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;

/// Saves the record when `edit` has changed one of its cross-reference fields. What others add to that at the same
/// moment stays: `edit` may be called again, with what the field holds by then.
bool editRelations(CAppEnv* env, IAssetTag* record, const GUID& field, tWriteMetaMode mode, bool stamp,
                   const std::function<bool(CAssetXRefField&)>& edit);

/// What saving a record is about to change in its cross-reference fields.
class XRefChanges {
 public:
  /// Before the record is stored.
  bool capture(ICatalog* catalog, IAssetTag* record);
  bool any() const { return changes_[0].differs || changes_[1].differs; }
  /// After it.
  bool mirror(CAppEnv* env, ICatalog* catalog, IAssetTag* record) const;

 private:
  struct Change {
    bool differs = false;
    CAssetXRefField before;
    CAssetXRefField now;
  };

  std::array<Change, 2> changes_;
};

/// Whether a record that another one lists as contained names that one as its container. One that doesn't belongs to
/// somebody else. True where the catalog lacks the field for it.
bool namesContainer(IAssetTag* record, int32_t containerID);

/// Lists a record below another one of the same catalog, which that record then names in turn. What others list there
/// at the same moment stays.
bool addSubRecord(CAppEnv* env, ICatalog* catalog, int32_t masterID, int32_t subID, const CXString& subName,
                  const GUID& relation);

bool removeBackReferences(CAppEnv* env, ICatalog* catalog, IAssetTag* record, bool interactive);

/// For a record that has come back after its deletion. Call it when all are back that were deleted with it.
bool restoreBackReferences(CAppEnv* env, ICatalog* catalog, IAssetTag* record);

/// The numbers are those of the dialog's buttons.
enum class RelationAnswer : int32_t { kCancel = 2, kYes = 3, kNo = 4 };

/// Tells the user of the records that are related to one that is to be deleted, and deletes nothing. When its asset
/// goes too, `contained` receives the records of assets inside it that `doomed` does not list, if they are to go with
/// it.
RelationAnswer askAboutRelatedRecords(IAssetTag* record, bool assetGoes, std::span<const tRecordRec> doomed,
                                      std::vector<int32_t>* contained);

/// Keeps those that are protected or that the user may not delete. A protected one is a failure, once the others
/// have gone.
bool deleteRelatedRecords(ICatalog* catalog, std::span<const int32_t> records, CPictaraSession* session, CAppEnv* env);

/// Both steps at once, for a record whose asset has gone already or stays. What the second reports stays pending.
RelationAnswer duCheckRelatedRecords(IAssetTag* record, bool assetGone, std::span<const tRecordRec> doomed,
                                     CPictaraSession* session, CAppEnv* env);
