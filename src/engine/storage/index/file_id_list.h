// A sorted list of record IDs in a logical file. Safe to call from any thread.
#pragma once

#include "engine/storage/abstract_file.h"
#include "engine/storage/btree/btree.h"
#include "engine/storage/index_interfaces.h"
#include "interfaces/values/id_list.h"

/// Gives a list class the operations of ILFileBase.
template <typename... Interfaces>
class ListFileObject : public ComObject<Interfaces..., ILFileBase>, public CAbstractFile {
 public:
  HRESULT open(ILogicalFileMgr* container, int32_t number) override { return openFile(container, number); }
  HRESULT create(ILogicalFileMgr* container, int32_t* number) override { return createFile(container, number); }
  HRESULT makeEmpty() override { return emptyFile(); }
  HRESULT deleteFile() override { return deleteOwnFile(); }
  HRESULT markForDeletion() override {
    markTemporary();
    return S_OK;
  }
};

class CFileIDList final : public ListFileObject<IIDList, IIDListExtension> {
 public:
  HRESULT getCount(int32_t* count) override;
  HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override;
  HRESULT removeID(int32_t id, bool* found, int32_t* position) override;
  HRESULT addID(int32_t id, bool* found, int32_t* position) override;
  HRESULT findID(int32_t id, bool* found, int32_t* position) override;
  HRESULT intersect(IIDList* other) override;
  HRESULT subtract(IIDList* other) override;
  HRESULT unite(IIDList* other) override;
  HRESULT clear() override { return emptyFile(); }
  HRESULT copyFrom(IIDList* other) override;

  HRESULT addIDs(std::span<const int32_t> ids) override;
  HRESULT removeIDs(std::span<const int32_t> ids) override;

 private:
  void onEmpty() override;
  void onOpen() override;
  /// Keeps the IDs whose presence in `other` is as asked for.
  void keepByPresence(IIDList* other, bool present);

  std::optional<storage::BTree> tree_;
};
