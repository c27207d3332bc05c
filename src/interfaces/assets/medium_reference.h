// Tells whether a reference still describes the removable medium that holds its file.
#pragma once

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

/// Answered by the references of the file store.
struct IMediumReference : IUnknown {
  static constexpr IID kIID = "5B0C3A6E-7D14-4B0F-9E52-C1A86F2D7B93"_guid;

  /// Whether a new reference to the file at the path would name the same medium, and the same time of the file on it.
  virtual HRESULT DescribesMediumOf(const CXString& path, bool* same) = 0;
  /// What tells the removable medium from all others. Empty for a file elsewhere.
  virtual HRESULT GetMedium(CXString* medium) = 0;
};
