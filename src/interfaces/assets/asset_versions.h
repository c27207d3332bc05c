// What the assets of a versioning store answer. An asset without IAssetAccessVersions has no versions.
#pragma once

#include <vector>

#include "interfaces/assets/asset_access.h"

// Splits versioning over interfaces that each derive from IUnknown alone, so a caller queries for
// each by its own id and can't infer one from another. Versions are listed by index but named by
// number: GetVersionAt turns an index into the number that selecting, thumbnails and rolling back
// take.
struct IAssetAccessVersions : IUnknown {
  static constexpr IID kIID = "6D525631-592F-11D3-9F1A-0080AD783050"_guid;

  virtual HRESULT CountVersions(int32_t* count) = 0;
  /// The newest comes last.
  virtual HRESULT GetVersionAt(int32_t index, int32_t* version) = 0;
  /// For the reads that follow.
  virtual HRESULT SelectVersion(int32_t version) = 0;
  virtual HRESULT GetSelectedVersion(int32_t* version) = 0;
  virtual HRESULT GetVersionInfo(uint32_t* date, CXString* user, CXString* comment) = 0;
  virtual HRESULT SetVersionInfo(uint32_t date, const CXString& user, const CXString& comment) = 0;

  virtual HRESULT CheckOut(IAssetAccess* target) = 0;
  virtual HRESULT UndoCheckOut() = 0;
  virtual HRESULT CheckIn(IAssetAccess* source, uint32_t date, const CXString& user, const CXString& comment) = 0;
};

// Each call names its version itself, unlike GetVersionInfo and SetVersionInfo, which take none.
struct IAssetAccessVersions3 : IUnknown {
  static constexpr IID kIID = "CE2FD267-7B6D-4203-A718-17A86891E272"_guid;

  virtual HRESULT HasThumbnail(int32_t version, bool* present) = 0;
  virtual HRESULT GetThumbnail(int32_t version, std::vector<uint8_t>* bytes) = 0;
  // The untyped pointer carries no length, so `size` has to give it.
  virtual HRESULT SetThumbnail(int32_t version, const void* bytes, uint32_t size) = 0;
};

struct IAssetAccessVersions4 : IUnknown {
  static constexpr IID kIID = "0437D93F-8D9A-461D-95CE-97D5CA92406C"_guid;

  /// Makes a copy of that version the newest.
  virtual HRESULT RollBack(const CXString& text, int32_t version) = 0;
};

struct IAssetAccessVersions5 : IUnknown {
  static constexpr IID kIID = "99A8FF17-457B-46F1-9783-23E0E6D7B7C2"_guid;

  // CheckOut has no parameter for the user. CheckIn needs no such second form, since it takes the
  // name already.
  virtual HRESULT CheckOutForUser(const CXString& user, IAssetAccess* target) = 0;
  virtual HRESULT UndoCheckOutForUser(const CXString& user) = 0;
};
