// The options of a server. It keeps no value. Safe to call from any thread.
#pragma once

#include "access/remote/gdb_object.h"
#include "interfaces/network/target.h"
#include "interfaces/options/options.h"
#include "platform/com/com_object.h"

class COptionsClient final : public ComObject<IOptions, IMessageClient>, public virtual CGDBObject {
 public:
  COptionsClient() : CGDBObject("OptionsClient") {}

  HRESULT attachTarget(ITarget* target) override;

  HRESULT getOptionIntegerValue(const GUID& option, int32_t* value) override;
  HRESULT getOptionStringValue(const GUID& option, char16_t** value) override;
  /// This and the next one each fetch the whole value.
  HRESULT getOptionBinaryValueSize(const GUID& option, uint32_t* size) override;
  HRESULT getOptionBinaryValue(const GUID& option, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT setOptionIntegerValue(const GUID& option, int32_t value) override;
  HRESULT setOptionStringValue(const GUID& option, const char16_t* value) override;
  HRESULT setOptionBinaryValue(const GUID& option, const void* data, uint32_t size) override;
  HRESULT optionHasValue(const GUID& option, bool* present) override;

 private:
  template <class T>
  HRESULT fetchValue(int32_t code, const GUID& option, FourCC key, T* value) const;
  template <class T>
  HRESULT sendValue(int32_t code, const GUID& option, const T& value) const;

  CInterfacePtr<ITarget> target_;
};
