// Describes a plug-in's fields from a constant table, which must outlive it. It never changes, so threads may share it.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "interfaces/plugins/field_support.h"
#include "platform/com/com_object.h"

/// An entry of a string-list field. Names are numbers in the plug-in's string list.
struct tFieldValueRec {
  int32_t id;
  int32_t name;
};

struct tFieldInfoRec {
  static constexpr uint32_t kDefaultFlags = field_flag::kLinkWhenUpdating | field_flag::kReadAllWhenAdding;

  GUID uid;
  BaseType type;
  int32_t name;
  std::span<const tFieldValueRec> values{};
  uint32_t flags = kDefaultFlags;
  /// When absent, that of the well-known field with this UID.
  std::optional<ValueInterpretation> interpretation{};
};

using FieldTable = std::span<const tFieldInfoRec>;

/// One table of the rows of several.
template <size_t... kCounts>
constexpr auto joinFields(const std::array<tFieldInfoRec, kCounts>&... tables) {
  std::array<tFieldInfoRec, (kCounts + ...)> joined{};
  auto end = joined.begin();
  ((end = std::ranges::copy(tables, end).out), ...);
  return joined;
}

/// A plug-in class may derive from this with `ComDerived`, to answer the interfaces itself.
class CFieldSupport : public ComObject<IFieldSupport, IFieldSupport2, IFieldSupport3, IFieldSupport4> {
 public:
  explicit CFieldSupport(FieldTable fields = {}) : fields_(fields) {}

  HRESULT GetFieldCount(int32_t* count) override;
  HRESULT GetFieldUID(int32_t index, GUID* uid) override;
  HRESULT GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) override;
  HRESULT GetFieldType(const GUID& uid, BaseType* type) override;
  HRESULT GetFieldValueCount(const GUID& uid, int32_t* count) override;
  HRESULT GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID, CXString* name,
                            bool* found) override;
  HRESULT GetFieldFlags(const GUID& uid, uint32_t* flags) override;
  HRESULT GetFieldString(CXString* text) override;
  HRESULT GetFieldValueInterpretation(const GUID& uid, ValueInterpretation* interpretation) override;

  /// The first row with the UID, or null.
  const tFieldInfoRec* FindField(const GUID& uid) const;

 private:
  const FieldTable fields_;
};
