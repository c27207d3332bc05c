// The catalog's categories as a plug-in sees them while it fills a record. Each operation answers S_OK when it found
// or made the category. A parent of 0 is the root that the catalog has chosen for the plug-in's categories.
#pragma once

#include "platform/com/unknown.h"

class CXString;

struct ICategoryList : IUnknown {
  static constexpr IID kIID = "B12FB4E0-8924-11D2-8F5F-0000C0E166DC"_guid;
  static constexpr int32_t kDefaultRoot = 0;

  virtual HRESULT GetCategoryName(int32_t category, CXString* name) = 0;
  virtual HRESULT GetCategoryType(int32_t category, int32_t* type) = 0;
  virtual HRESULT CountKids(int32_t category, int32_t* count) = 0;
  virtual HRESULT GetIndKid(int32_t category, int32_t index, int32_t* kid) = 0;
  /// By a category path, of which a single name is one: below the default root, else from the top.
  virtual HRESULT FindCategory(const CXString& path, int32_t* category) = 0;
  virtual HRESULT FindMacFolderCategory(int32_t volume, int32_t directory, int32_t* category) = 0;
  /// The category of a folder of the file system.
  virtual HRESULT FindCategoryByPath(const CXString& folder, int32_t* category) = 0;
  /// Makes whatever is missing of a category path.
  virtual HRESULT CreateCategoryPath(const CXString& path, int32_t parent, int32_t* category) = 0;
  virtual HRESULT CreateMacFolderCategory(int32_t volume, int32_t directory, const CXString& name, int32_t parent,
                                          int32_t* category) = 0;
  /// Makes the category of a folder of the file system.
  virtual HRESULT CreateCategory(const CXString& folder, const CXString& name, int32_t parent, int32_t* category) = 0;
  virtual HRESULT FindURLCategory(const CXString& address, int32_t* category) = 0;
  virtual HRESULT CreateURLCategory(const CXString& address, const CXString& name, int32_t parent,
                                    int32_t* category) = 0;
};

struct ICategoryList2 : ICategoryList {
  using Base = ICategoryList;
  static constexpr IID kIID = "91A7D060-E926-11D3-9F90-0080AD783050"_guid;

  virtual HRESULT CreateRelatedCategory(const CXString& name, int32_t parent, int32_t original, int32_t* category) = 0;
  virtual HRESULT GetParent(int32_t category, int32_t* parent) = 0;
};
