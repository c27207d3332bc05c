#pragma once

#include "platform/com/unknown.h"

inline constexpr CLSID CLSID_SampleFilter = "{7D1F3A60-52B4-4C8E-9E27-61A0C5D3B401}"_guid;

enum class SampleError { kUnreadable = 42 };

struct ISampleFilter : IUnknown {
  static constexpr IID kIID = "{7D1F3A60-52B4-4C8E-9E27-61A0C5D3B402}"_guid;

  /// Always fails, with `SampleError::kUnreadable`.
  virtual HRESULT read(const char* name) = 0;
};
