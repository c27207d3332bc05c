// One plug-in of an asset handling set, as an object of the model. One thread uses it at a time. Without a user
// interface no dialog is offered. Objects that are handed out carry a reference.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/plugins/plug_in_module.h"
#include "services/heap/object_heap.h"

class CAsset;
class CMultiCatalogCollection;
class CPictaraSession;
class CRecord;
struct IAssetAccess;
struct IDataStream;
struct IPack;

enum class ModuleKind : uint32_t {
  kAssetStore = 1,
  kAssetConverter = 2,
  kMetadata = 4,
  kFilter = 8,
  kAssetProcessor = 16,
  kAssetPackaging = 32,
  kAssetAction = 64,
};

class CNativeModule final : public CObjectHeap {
 public:
  CNativeModule();
  ~CNativeModule() override;

  bool initialize(CPictaraSession* session, IPlugInModule* module, const CLSID& id);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const;
  const CLSID& getNativeModuleUID() const { return id_; }
  bool getName(uint8_t language, CXString* name) const;
  bool supportsType(ModuleKind kind) const;

  // ---- Dialogs
  bool showAboutDialog();
  bool hasSetup() const;
  bool showSetupDialog(IPack* options, IPack** changed);
  bool hasParametersDialog() const;
  /// With a `collection`, a module that can have its results cataloged offers that collection's catalogs.
  bool showParametersDialog(IPack* parameters, CMultiCatalogCollection* collection, IPack** edited);
  bool hasFormatPreferencesDialog(IPack* options, int32_t format) const;
  bool showFormatPreferencesDialog(IPack* options, int32_t format, IPack** changed);
  bool canBrowseForAsset(bool withoutFiles, bool withoutFolders) const;
  /// From any thread. Succeeds with null when the user has chosen nothing.
  bool browseForAsset(bool withoutFiles, bool withoutFolders, const CXString& title, const CXString& prompt,
                      CAsset** asset);

  // ---- References and side files
  bool createAssetReferenceData(CAsset* asset, IDataStream** data) const;
  /// `container` may be null.
  bool resolveAssetReferenceData(IDataStream* data, uint32_t flags, CAsset* container, CAsset** asset);
  bool isMetadataAsset(CAsset* asset, bool* isSideFile) const;
  /// Succeeds with null for a module that keeps no side files.
  bool getMetadataAsset(CAsset* asset, CAsset** sideFile);
  bool validateExclusiveAssetReference(const CXString& catalog, IDataStream* reference, bool* exclusive,
                                       bool* valid) const;
  bool getStreamingServerURL(CRecord* record, const CXString& server, int32_t port, const CXString& format,
                             int32_t quality, CXString* url) const;

 private:
  bool mayShowDialogs() const;
  template <class Interface>
  bool answers() const {
    return module_.as<Interface>() != nullptr;
  }
  bool wrap(IAssetAccess* access, CAsset** asset);

  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<IPlugInModule> module_;
  CLSID id_{};
};
