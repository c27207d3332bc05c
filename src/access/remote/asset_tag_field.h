// One field of a served table, which its proxy fills from the server's answers and notices. Safe to call from any
// thread.
#pragma once

#include <mutex>
#include <optional>

#include "access/access_error.h"
#include "interfaces/database/asset_tag_field.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"

class CAssetTagField final : public ComObject<IAssetTagField> {
 public:
  static constexpr uint8_t kNoLanguage = 255;

  HRESULT getLocalizedName(CXString* name, uint8_t* language) override;
  HRESULT getFieldUID(GUID* uid) override { return get(uid_, uid); }
  HRESULT getFieldID(int32_t* id) override { return get(id_, id); }
  HRESULT getFieldName(CXString* name) override { return get(name_, name); }
  HRESULT getFieldKind(tTypedString* kind) override { return get(kind_, kind); }
  HRESULT getFieldType(int32_t* type) override { return get(type_, type); }
  HRESULT getFieldPack(IPack** pack) override { return getPack(pack_, pack); }
  HRESULT getKindText(CXString* text) override;
  HRESULT getNamesPack(IPack** pack) override { return getPack(names_, pack); }

  HRESULT setLocalizedName(const CXString& name, uint8_t language) override {
    return set(localizedName_, LocalizedName{name, language});
  }
  HRESULT setFieldUID(const GUID& uid) override { return set(uid_, uid); }
  HRESULT setFieldID(int32_t id) override { return set(id_, id); }
  HRESULT setFieldName(const CXString& name) override { return set(name_, name); }
  HRESULT setFieldKind(const tTypedString& kind) override;
  HRESULT setFieldType(int32_t type) override { return set(type_, type); }
  HRESULT setFieldPack(IPack* pack) override { return set(pack_, CInterfacePtr(pack)); }
  HRESULT setKindText(const CXString& text) override;
  HRESULT setNamesPack(IPack* pack) override { return set(names_, CInterfacePtr(pack)); }

 private:
  struct LocalizedName {
    CXString text;
    uint8_t language = kNoLanguage;
  };

  template <class T>
  HRESULT get(const T& member, T* value) const;
  template <class T>
  HRESULT get(const std::optional<T>& member, T* value) const;
  HRESULT getPack(const CInterfacePtr<IPack>& member, IPack** pack) const;
  template <class T, class Value>
  HRESULT set(T& member, Value value);

  mutable std::mutex lock_;
  int32_t id_ = 0;
  int32_t type_ = 0;
  CXString name_;
  LocalizedName localizedName_;
  std::optional<GUID> uid_;
  std::optional<tTypedString> kind_;
  CInterfacePtr<IPack> pack_;
  CInterfacePtr<IPack> names_;
};

template <class T>
HRESULT CAssetTagField::get(const T& member, T* value) const {
  if (!value) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  *value = member;
  return S_OK;
}

template <class T>
HRESULT CAssetTagField::get(const std::optional<T>& member, T* value) const {
  std::optional<T> found;
  if (!value) return fail(AccessError::kBadArgument);
  get(member, &found);
  if (!found) return fail(AccessError::kNoTarget);
  *value = *found;
  return S_OK;
}

template <class T, class Value>
HRESULT CAssetTagField::set(T& member, Value value) {
  T changed(std::move(value));  // The earlier value is released outside the lock.
  const std::scoped_lock guard(lock_);
  std::swap(member, changed);
  return S_OK;
}
