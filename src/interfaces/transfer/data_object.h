// The data of a drag, as the target and the asset stores see it. Formats and their bytes are those of
// platform/gui/transfer.h. Main thread only; once the drag is over every call fails.
#pragma once

#include "platform/com/unknown.h"
#include "platform/gui/transfer.h"

/// The object has no data in that format.
inline constexpr HRESULT DV_E_FORMATETC = static_cast<HRESULT>(0x80040064);

struct IEnumFORMATETC : IUnknown {
  static constexpr IID kIID = "00000103-0000-0000-C000-000000000046"_guid;

  /// Fills as much of `formats` as there are formats left; S_FALSE when there are none.
  virtual HRESULT Next(std::span<gui::DataFormat> formats, uint32_t* fetched) = 0;
  /// S_FALSE, and no step, when that would leave no format.
  virtual HRESULT Skip(uint32_t count) = 0;
  virtual HRESULT Reset() = 0;
  virtual HRESULT Clone(IEnumFORMATETC** copy) = 0;
};

struct IDataObject : IUnknown {
  static constexpr IID kIID = "0000010E-0000-0000-C000-000000000046"_guid;

  virtual HRESULT GetData(gui::DataFormat format, gui::DataBytes* bytes) = 0;
  /// S_OK when the format is offered.
  virtual HRESULT QueryGetData(gui::DataFormat format) = 0;
  virtual HRESULT EnumFormatEtc(IEnumFORMATETC** formats) = 0;
};
