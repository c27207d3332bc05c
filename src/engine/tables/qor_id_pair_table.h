// A relation table, kept as one index from left to right IDs and one the other way. Safe to call from any thread.
// A change takes write access, so that both sides reach the disk together. The callers of IIDPairTableExtension
// hold access themselves.
#pragma once

#include "engine/table_files/id_pair_table_files.h"
#include "engine/tables/abstract_table.h"
#include "interfaces/database/id_pair_table.h"

class CQorIDPairTable final : public ComDerived<CAbstractTable, IIDPairTable, IIDPairTableExtension, ITableMisc> {
 public:
  explicit CQorIDPairTable(const TableContext& context);

  HRESULT getPairCount(int32_t* count) override;
  HRESULT addPair(int32_t left, int32_t right) override;
  HRESULT removePair(int32_t left, int32_t right) override;
  HRESULT removeLeft(int32_t left) override { return removeKey(Side::kLeft, left); }
  HRESULT removeRight(int32_t right) override { return removeKey(Side::kRight, right); }
  HRESULT getRights(int32_t left, IIDList** rights) override { return getPartners(Side::kLeft, left, rights); }
  HRESULT getLefts(int32_t right, IIDList** lefts) override { return getPartners(Side::kRight, right, lefts); }
  HRESULT addRights(int32_t left, IIDList* rights) override { return addPartners(Side::kLeft, left, rights); }
  HRESULT addLefts(IIDList* lefts, int32_t right) override { return addPartners(Side::kRight, right, lefts); }

  HRESULT addAllLefts(IIDList* list) override;
  HRESULT subtractAllLefts(IIDList* list) override;
  HRESULT addRightsOf(std::span<const int32_t> lefts, IIDList* list) override;
  HRESULT addLeftsOf(std::span<const int32_t> rights, IIDList* list) override;
  HRESULT getPairAt(int32_t position, int32_t* left, int32_t* right) override;

  HRESULT countRecords(int32_t* count) override { return getPairCount(count); }
  HRESULT copyLayoutFrom(IUnknown*) override { return S_OK; }
  HRESULT copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) override;
  HRESULT checkRecordFile(IProgress* progress, bool* cancelled) override;
  HRESULT prepareReorganization(int32_t) override { return fail(TableError::kNotSupported); }
  HRESULT reorganize(int32_t, int32_t, int32_t) override { return fail(TableError::kNotSupported); }

 private:
  enum class Side { kLeft, kRight };
  enum class IfMissing { kLeaveNull, kCreate };
  using Index = CInterfacePtr<IIntegerIndex>;

  static Side opposite(Side side) { return side == Side::kLeft ? Side::kRight : Side::kLeft; }

  bool deleteFiles() override { return files_.deletePairFiles(); }
  bool openSide(Side side, IfMissing ifMissing, Index* index);
  /// Calls `change(near, far)` under write access, with the index whose keys are of `side` first.
  template <typename Change>
  HRESULT changeSides(Side side, Change change);

  HRESULT removeKey(Side side, int32_t key);
  HRESULT getPartners(Side side, int32_t key, IIDList** partners);
  HRESULT addPartners(Side side, int32_t key, IIDList* partners);
  /// Both are empty on failure.
  CInterfacePtr<IIDList> valuesOfKeys(Side side, std::span<const int32_t> keys);
  CInterfacePtr<IIDList> distinctKeys(Side side);

  bool checkPairFiles(IProgress* progress, bool* stopped);
  bool purgeOrphanPairs(Side side, const CXString& table, IProgress* progress, double progressShare);

  CIDPairTableFiles files_;
};
