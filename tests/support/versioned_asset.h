// An asset that has versions, as no store of this program gives its assets. Its content, if any, is that of `file`.
#pragma once

#include <algorithm>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_versions.h"
#include "platform/com/com_object.h"

// Keeps a list of versions in memory and leaves content, dates and unknown interfaces to `file`,
// if there is one. Selecting a version sets `inUse`, which decides what deleting and the version
// information refer to, while the data stream is that of `file` whichever version is selected.
// Checking in and rolling back both append a version through add. Tests may set the public members
// directly, but the list must not be empty when a version is looked up or added.
class VersionedAsset final : public ComObject<IAssetAccess, IAssetAccessVersions, IAssetAccessVersions4> {
 public:
  struct Version {
    int32_t number;
    CXString comment{};
  };

  HRESULT QueryInterface(const IID& iid, void** object) override {
    // The own interfaces come first, so version calls stay here. An interface that comes from
    // `file` belongs to that object and leads past this one.
    const HRESULT own = ComObject::QueryInterface(iid, object);
    return FAILED(own) && file ? file->QueryInterface(iid, object) : own;
  }

  HRESULT GetName(CXString* name) override { return answer(name, CXString("plan.txt")); }
  HRESULT GetMacTypeCreator(CXString*, CXString*) override { return S_OK; }
  HRESULT GetExtension(CXString* extension) override { return answer(extension, CXString("txt")); }
  HRESULT Delete() override {
    // With 0 the whole asset goes, so all versions are erased; otherwise just the selected one. Of
    // 1, 2 and 3 with 2 in use, 1 and 3 remain.
    std::erase_if(versions, [this](const Version& each) { return inUse == 0 || each.number == inUse; });
    return S_OK;
  }
  // S_FALSE counts as success, though no container is handed out.
  HRESULT GetContainer(IAssetAccess**) override { return S_FALSE; }
  bool IsContainer() override { return false; }
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override {
    return file ? file->OpenDataStream(mode, stream) : E_FAIL;
  }
  HRESULT GetAssetParser(IAssetParser**) override { return E_FAIL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_FAIL; }
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override { return answer(same, other == this); }
  HRESULT CopyFrom(IAssetAccess*) override { return E_FAIL; }
  HRESULT OpenForkStream(StreamMode, IDataStream**) override { return E_FAIL; }
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override {
    return file ? file->GetDates(created, modified) : E_FAIL;
  }
  HRESULT Reveal() override { return E_FAIL; }
  HRESULT CreateChild(const GUID&, const CXString&, int32_t, IAssetAccess**) override { return E_FAIL; }

  HRESULT CountVersions(int32_t* count) override { return answer(count, static_cast<int32_t>(versions.size())); }
  // The index is a position, not a version number: with versions 1 and 3, index 1 answers 3.
  HRESULT GetVersionAt(int32_t index, int32_t* version) override { return answer(version, versions.at(index).number); }
  // The number is not checked against the list here.
  HRESULT SelectVersion(int32_t version) override { return answer(&inUse, version); }
  HRESULT GetSelectedVersion(int32_t* version) override { return answer(version, inUse); }
  HRESULT GetVersionInfo(uint32_t*, CXString*, CXString* comment) override { return answer(comment, used().comment); }
  HRESULT SetVersionInfo(uint32_t, const CXString&, const CXString& comment) override {
    return answer(&used().comment, comment);
  }
  HRESULT CheckOut(IAssetAccess*) override { return toResult(!refuses); }
  HRESULT UndoCheckOut() override { return S_OK; }
  HRESULT CheckIn(IAssetAccess* copy, uint32_t, const CXString&, const CXString& comment) override {
    // The content is copied first, so a failed copy adds no version. Without a file, only the list
    // grows.
    return file && FAILED(file->CopyFrom(copy)) ? E_FAIL : add(comment);
  }
  // Ignores the number of the old version and leaves the content alone; it only adds a version
  // with `text` as its comment.
  HRESULT RollBack(const CXString& text, int32_t) override { return add(text); }

  /// The oldest first.
  std::vector<Version> versions{{1}};
  /// 0 for the newest.
  int32_t inUse = 0;
  // Makes CheckOut fail.
  bool refuses = false;
  CInterfacePtr<IAssetAccess> file;

 private:
  // A number other than 0 must be in the list, since the result of the search is used unchecked.
  Version& used() { return inUse == 0 ? versions.back() : *std::ranges::find(versions, inUse, &Version::number); }

  HRESULT add(const CXString& comment) {
    // Counts on from the last entry, not from the size: after 1 and 3 comes 4.
    versions.push_back({versions.back().number + 1, comment});
    return S_OK;
  }

  template <class T>
  static HRESULT answer(T* result, T value) {
    *result = std::move(value);
    return S_OK;
  }
};
