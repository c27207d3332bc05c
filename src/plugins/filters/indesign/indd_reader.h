// The filter for InDesign documents, and for pages that a store offers from inside them. It reads what InDesign itself
// has noted beside the document, not the document. Any number of threads may use it at once.
#pragma once

#include <memory>

#include "plugins/sdk/filter/filter_module.h"

class InddRecord;
struct IMultiPageAssetAccess;

class CInddReader final : public CFilterModule {
 public:
  CInddReader();

  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  /// A document's preview comes from its notes, and a page's from the page itself. Either may be missing.
  struct Source {
    std::shared_ptr<const InddRecord> notes;
    CInterfacePtr<IMultiPageAssetAccess> page;
  };

  void storeNotes(const InddRecord& notes, IAssetAccess* document, IAssetInformation* record);
  void storeLinks(const InddRecord& notes, IAssetAccess* document, IAssetInformation* record);
  void storePage(IMultiPageAssetAccess* page, IAssetAccess* asset, IAssetInformation* record);
  void storeReferencedFiles(const CXString& paths, IAssetAccess* document, IAssetInformation* record);
  void storeThumbnail(const Source& source, IAssetInformation* record);
  CInterfacePtr<IPixmap> preview(const Source& source, int32_t kind, int32_t size) const;
};
