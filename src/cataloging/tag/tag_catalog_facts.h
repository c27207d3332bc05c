// The faces through which plug-ins learn of the catalog's own fields, and whether its category names are unique.
#pragma once

#include "cataloging/tag/tag_context.h"
#include "interfaces/options/options.h"

// A forward declaration is enough here, as the constructor and destructor are defined in the
// source file, where the full type is known.
class CCatalogFieldSupport;

namespace cataloging {

// Field questions go straight on to the object from `fields()`, with its result codes unchanged.
// Of the option methods, just `getOptionIntegerValue` has an answer, and for one option. The
// others return E_NOTIMPL and leave their out parameters untouched.
class TagCatalogFacts final : public TagFace<IFieldSupport, ICategoryFieldSupport, IOptions> {
 public:
  explicit TagCatalogFacts(TagContext& context);
  ~TagCatalogFacts() override;

  HRESULT GetFieldCount(int32_t* count) override { return fields()->GetFieldCount(count); }
  HRESULT GetFieldUID(int32_t index, GUID* uid) override { return fields()->GetFieldUID(index, uid); }
  HRESULT GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) override {
    return fields()->GetFieldName(uid, language, found, name);
  }
  HRESULT GetFieldType(const GUID& uid, BaseType* type) override { return fields()->GetFieldType(uid, type); }
  HRESULT GetFieldValueCount(const GUID& uid, int32_t* count) override {
    return fields()->GetFieldValueCount(uid, count);
  }
  HRESULT GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID, CXString* name,
                            bool* found) override {
    return fields()->GetFieldValueName(uid, language, index, valueID, name, found);
  }
  HRESULT GetCategoryFieldSupport(IFieldSupport** categoryFields) override;

  HRESULT getOptionIntegerValue(const GUID& option, int32_t* value) override;
  HRESULT getOptionStringValue(const GUID&, char16_t**) override { return E_NOTIMPL; }
  HRESULT getOptionBinaryValueSize(const GUID&, uint32_t*) override { return E_NOTIMPL; }
  HRESULT getOptionBinaryValue(const GUID&, void*, uint32_t, uint32_t*) override { return E_NOTIMPL; }
  HRESULT setOptionIntegerValue(const GUID&, int32_t) override { return E_NOTIMPL; }
  HRESULT setOptionStringValue(const GUID&, const char16_t*) override { return E_NOTIMPL; }
  HRESULT setOptionBinaryValue(const GUID&, const void*, uint32_t) override { return E_NOTIMPL; }
  HRESULT optionHasValue(const GUID&, bool*) override { return E_NOTIMPL; }

 private:
  // Makes the object on first use, so calls have to come through here and not through `fields_`,
  // which is empty until then. The pointer returned is borrowed and carries no reference for the
  // caller.
  IFieldSupport* fields();

  // Lives as long as this face, so field questions share one object.
  CInterfacePtr<CCatalogFieldSupport> fields_;
};

}  // namespace cataloging
