// Lists of assets in memory, as stores, actions and the cataloger take them. One thread uses a list at a time.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_action.h"
#include "platform/com/com_object.h"

struct CAppEnv;

/// Files, whose accesses are made when they are asked for.
class CFileAssetCollection final : public ComObject<IAssetAccessCollection> {
 public:
  /// The environment is borrowed.
  explicit CFileAssetCollection(CAppEnv* env = nullptr) : env_(env) {}

  void addFile(const CXString& path) { files_.push_back(path); }

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;

 private:
  CAppEnv* const env_;
  std::vector<CXString> files_;
};

/// A list that only its maker can add to.
class CAssetCollection final : public ComObject<IAssetAccessCollection> {
 public:
  void addAsset(IAssetAccess* asset) { assets_.emplace_back(asset); }

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};

class CAssetCollection2 final : public ComObject<IAssetAccessCollection2> {
 public:
  static HRESULT CreateInstance(IAssetAccessCollection2** collection);

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;
  HRESULT Append(IAssetAccess* asset) override;
  HRESULT RemoveAt(int32_t index) override;
  HRESULT RemoveAll() override;

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};
