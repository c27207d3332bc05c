// What tables of every kind share: their name, listeners, closing, and access to the catalog's container.
// Safe to call from any thread. A table may outlive its catalog, and then refuses everything with error 8026.
#pragma once

#include <atomic>

#include "base/util/scope_guard.h"
#include "engine/tables/abstract_update_source.h"
#include "engine/tables/table_context.h"
#include "engine/tables/table_error.h"
#include "platform/com/com_object.h"

class CAbstractTable : public ComObject<ITablePrivate, IUpdateSource> {
 public:
  CAbstractTable(TableContext context, std::initializer_list<IID> notifications);

  /// Called once, before any other use. `*damaged`, which may be null, is set when the table needs repair.
  virtual bool open(bool* /*damaged*/) { return true; }

  const TableContext& context() const { return context_; }
  const CXString& name() const { return context_.name; }

  HRESULT close() override;
  HRESULT deleteTable() override;
  HRESULT getName(CXString* name) override;
  HRESULT getNameLocked(CXString* name) override { return getName(name); }
  HRESULT getTableKind(TableKind* kind) override;

  // The answers of a table without a record file.
  HRESULT compactRecordFile(IProgress*, bool*) override { return S_OK; }
  HRESULT getDataSize(int64_t* bytes) override;
  HRESULT getReclaimableSize(int64_t* bytes) override { return CAbstractTable::getDataSize(bytes); }
  HRESULT addRecordRaw(int32_t, IRecord*) override { return fail(TableError::kNotSupported); }
  HRESULT addRecordRawSimple(IRecord*, int32_t*) override { return fail(TableError::kNotSupported); }
  HRESULT updateRecordRawSimple(int32_t, IRecord*) override { return fail(TableError::kNotSupported); }
  HRESULT deleteRecordRawSimple(int32_t) override { return fail(TableError::kNotSupported); }
  HRESULT loadFieldIndexKind(int32_t, int32_t*) override { return fail(TableError::kNotSupported); }

  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

 protected:
  virtual bool deleteFiles() { return true; }

  CDBMasterTable& masterTable() const { return *context_.masterTable; }
  const CAbstractUpdateSource& updateSource() const { return updateSource_; }
  bool checkOpen() const { return !closed_ || reportError(TableError::kTableClosed, name()); }

  /// Run `work`, which answers a bool or an HRESULT, with shared or exclusive access, if the table is open.
  template <typename Work>
  HRESULT reading(Work work) const {
    return withAccess(&IPhysicalFile::beginRead, &IPhysicalFile::endRead, work);
  }
  template <typename Work>
  HRESULT writing(Work work) const {
    return withAccess(&IPhysicalFile::beginWrite, &IPhysicalFile::endWrite, work);
  }

 private:
  using AccessStep = HRESULT (IPhysicalFile::*)();

  static bool succeeded(bool result) { return result; }
  static bool succeeded(HRESULT result) { return SUCCEEDED(result); }

  template <typename Work>
  HRESULT withAccess(AccessStep begin, AccessStep end, Work& work) const {
    IPhysicalFile* const file = context_.physicalFile;
    if (!checkOpen() || FAILED((file->*begin)())) return E_FAIL;
    ScopeGuard releaseAfterException([&] { (file->*end)(); });
    // The table may have been closed while this thread waited.
    const bool worked = checkOpen() && succeeded(work());
    releaseAfterException.dismiss();
    return toResult(SUCCEEDED((file->*end)()) && worked);
  }

  const TableContext context_;
  CAbstractUpdateSource updateSource_;
  std::atomic<bool> closed_ = false;
};
