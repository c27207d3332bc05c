#include "cataloging/assets/asset.h"
#include "interfaces/assets/asset_versions.h"

namespace {

/// Runs `work` on the asset's versions, if it has any.
template <class Work>
bool withVersions(const CInterfacePtr<IAssetAccess>& asset, bool* versioned, const Work& work) {
  const auto versions = asset.as<IAssetAccessVersions>();
  *versioned = versions != nullptr;
  return asset && (!versions || work(*versions.get()));
}

}  // namespace

bool CAsset::getVersionNumbers(bool* versioned, std::vector<int32_t>* numbers) const {
  return withVersions(access(), versioned, [&](IAssetAccessVersions& versions) {
    int32_t selected = 0;
    int32_t count = 0;
    if (FAILED(versions.GetSelectedVersion(&selected)) || FAILED(versions.CountVersions(&count))) return false;
    numbers->clear();
    for (int32_t index = 0; index < count; ++index) {
      if (FAILED(versions.GetVersionAt(index, &numbers->emplace_back()))) return false;
    }
    return SUCCEEDED(versions.SelectVersion(selected));
  });
}

bool CAsset::useVersion(int32_t version, bool* versioned, int32_t* previous) {
  return withVersions(access(), versioned, [&](IAssetAccessVersions& versions) {
    return SUCCEEDED(versions.GetSelectedVersion(previous)) && SUCCEEDED(versions.SelectVersion(version));
  });
}

bool CAsset::getVersionInfo(bool* versioned, uint32_t* date, CXString* user, CXString* comment) const {
  return withVersions(access(), versioned, [&](IAssetAccessVersions& versions) {
    return SUCCEEDED(versions.GetVersionInfo(date, user, comment));
  });
}

bool CAsset::getCheckinDate(bool* versioned, uint32_t* date) const {
  CXString user;
  CXString comment;
  return getVersionInfo(versioned, date, &user, &comment);
}

bool CAsset::getCheckinUser(bool* versioned, CXString* user) const {
  uint32_t date = 0;
  CXString comment;
  return getVersionInfo(versioned, &date, user, &comment);
}

bool CAsset::getCheckinComment(bool* versioned, CXString* comment) const {
  uint32_t date = 0;
  CXString user;
  return getVersionInfo(versioned, &date, &user, comment);
}

bool CAsset::setCheckinComment(const CXString& comment, bool* versioned) {
  return withVersions(access(), versioned, [&](IAssetAccessVersions& versions) {
    uint32_t date = 0;
    CXString user;
    CXString former;
    return SUCCEEDED(versions.GetVersionInfo(&date, &user, &former)) &&
           SUCCEEDED(versions.SetVersionInfo(date, user, comment));
  });
}

bool CAsset::getCheckinThumbnail(bool* versioned, Handle* thumbnail) const {
  *thumbnail = nullptr;
  return withVersions(access(), versioned, [&](IAssetAccessVersions& versions) {
    const auto thumbnails = queryInterface<IAssetAccessVersions3>(&versions);
    int32_t version = 0;
    std::vector<uint8_t> bytes;
    return thumbnails && SUCCEEDED(versions.GetSelectedVersion(&version)) &&
           SUCCEEDED(thumbnails->GetThumbnail(version, &bytes)) && OwnedHandle::copyOf(bytes).handOut(thumbnail);
  });
}
