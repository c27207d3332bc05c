// How the record that filters fill learns which of them have read its asset. So what a file has no more can be told
// from what nobody could read.
#pragma once

#include "platform/com/unknown.h"

struct IFieldSupport;

struct IFilterResults : IUnknown {
  static constexpr IID kIID = "5F0B7C1D-92E4-4A38-8D65-1C3E70B9A2F4"_guid;

  /// After each call of a filter. E_NOTIMPL says that it has found nothing of its kind, which is no failure. Nor need
  /// any other be one: a filter with several formats is called for each of them.
  virtual void NoteFilter(const CLSID& filter, IFieldSupport* fields, HRESULT result) = 0;
  /// By the filter for this kind of file, which has found nothing damaged or locked. Without it, nothing passes for
  /// missing.
  virtual void NoteReadableFile() = 0;
  /// A text for a field that has got one from another place in the asset.
  virtual void NoteOtherText(const GUID& field, const CXString& text) = 0;
};
