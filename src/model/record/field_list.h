// A list of module fields: all that the default asset handling set offers for a table, which cannot be edited, or those
// that are linked to one catalog field, in which case every change is saved at once.
//
// Safe to call from any thread. Once the catalog has closed, a list and its entries fail with error 3003.
#pragma once

#include <memory>
#include <mutex>

#include "base/text/cxstring.h"
#include "interfaces/catalog/table_layout.h"
#include "services/heap/object_heap.h"

class CCatalog;
class CFieldListEntry;
class CModuleFields;
class CPictaraSession;
class CStringEnumList;
enum class ValueInterpretation : int32_t;

class CFieldList final : public CObjectHeap {
 public:
  enum class Mode { kLinks, kModuleFields };

  CFieldList();
  /// A list of module fields needs neither `catalog` nor `field`.
  bool initialize(CPictaraSession* session, CCatalog* catalog, Mode mode, LayoutKind table, const GUID* field);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session);
  bool countFieldListEntry(int32_t* count);
  bool getFieldListEntry(int32_t position, CFieldListEntry** entry);

  bool addFieldListEntry(const CLSID& module, const GUID& field, int32_t position, CFieldListEntry** entry);
  bool addFieldListEntry(const CLSID& module, const GUID& field, CFieldListEntry** entry);
  bool addAllMatchingModuleFields();
  bool moveFieldListEntry(int32_t from, int32_t to);
  bool removeFieldListEntry(int32_t position);

 private:
  friend class CFieldListEntry;
  struct State;

  ~CFieldList() override;

  std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(mutex_); }
  bool checkConsistency() const;
  bool checkEditable() const;
  bool checkAdminPermission() const;
  bool checkOffered(const CLSID& module, const GUID& field) const;

  mutable std::recursive_mutex mutex_;
  std::unique_ptr<State> state_;  ///< Guarded by the mutex, also while an entry uses it.
};

/// One module field, as it stood in its list when the entry was made.
class CFieldListEntry final : public CObjectHeap {
 public:
  CFieldListEntry();
  bool initialize(CFieldList* list, int32_t position);
  void reset() override { list_.release(); }

  bool getPictaraSession(CPictaraSession** session);
  /// Both write their answer even when they fail.
  bool getFieldUID(GUID* field);
  bool getModuleClassUID(CLSID* module);
  bool getModuleName(uint8_t language, CXString* name);
  bool getModuleName(CXString* name);
  bool getName(uint8_t language, CXString* name);
  bool getName(CXString* name);
  bool getFieldType(BaseType* type);
  bool getFieldFlags(uint32_t* flags);
  bool getFieldValueInterpretation(ValueInterpretation* interpretation);
  bool getStringEnumList(CStringEnumList** list);
  /// Only of a module's categories field. Empty when the module names none.
  bool getDefaultMasterCategoryName(CXString* name);

 private:
  ~CFieldListEntry() override;

  std::unique_lock<std::recursive_mutex> lock() const;
  bool checkConsistency() const;
  CModuleFields& directory() const;

  CRefPtr<CFieldList> list_;
  CLSID module_;
  GUID field_;
};
