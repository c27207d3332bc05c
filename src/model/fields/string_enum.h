// One entry of a string list, in one language. One thread uses it at a time; the catalog may close, and the entry be
// deleted, on any. Operations fail from then on.
#pragma once

#include "model/fields/catalog_binding.h"

struct IFieldSupport;

class CStringEnum final : public CObjectHeap {
 public:
  static constexpr int32_t kNoID = -1;

  CStringEnum() : CObjectHeap("StringEnum") {}

  bool initialize(CPictaraSession* session, IFieldSupport* moduleFields, const GUID& moduleField, int32_t valueIndex,
                  uint8_t language);
  bool initialize(CPictaraSession* session, CCatalog* catalog, IStringListTable* table, int32_t id, uint8_t language);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return binding_.getSession(session); }
  /// A deleted entry gives `kNoID` and fails.
  bool getID(int32_t* id) const;
  bool getLanguageID(uint8_t* language) const;
  bool getString(CXString* text);
  bool setString(const CXString& text);

 private:
  std::shared_ptr<const CatalogReferences> use() const;

  CatalogBinding binding_;
  int32_t id_ = kNoID;
  uint8_t language_ = 0;
  GUID moduleField_;
  int32_t valueIndex_ = 0;
};
