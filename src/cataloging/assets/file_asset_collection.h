// A list of files as the cataloger takes it. One thread uses it at a time.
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
