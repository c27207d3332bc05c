// QuarkXPress documents that an extension offers without their pages, on the real host.
#include <filesystem>
#include <fstream>

#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/multi_page_asset.h"
#include "interfaces/assets/quark_asset.h"
#include "plugins/filters/quark/quark_options.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/silent_asset.h"
#include "tests/support/test_pictures.h"

namespace {

// Gives the Quark reader made-up documents and checks which picture it shows for each preview
// choice. `OfferedDocument` plays the document that an extension offers: it has a header to read,
// two selectors and a way to write a preview to a path. This class stands for the file behind it
// and can give nothing but a pixmap. `QuarkDocuments::preview` stores the choice, starts a reader
// with it and asks for the picture.
class DocumentFile final : public ComDerived<SilentAsset, IMultiPageAssetAccess> {
 public:
  explicit DocumentFile(IPixmap* preview) : preview_(preview) {}

  HRESULT GetPageIndex(int32_t*) override { return E_FAIL; }
  HRESULT GetText(CXString*) override { return E_FAIL; }
  HRESULT GetPageInfo(double*, double*, double*, double*, int32_t*) override { return E_FAIL; }
  HRESULT GetPreview(int32_t, int32_t, IPixmap** preview) override {
    return CInterfacePtr<IPixmap>(preview_).handOut(preview);
  }
  HRESULT GetReferencedFiles(CXString*) override { return E_FAIL; }
  HRESULT GetFonts(CXString*) override { return E_FAIL; }

 private:
  const CInterfacePtr<IPixmap> preview_;
};

class OfferedDocument final : public ComDerived<SilentAsset, IQXPAssetAccess, IQXPDocument, IMultiTypeAsset> {
 public:
  // Remembered so that the test can look whether the reader has removed the file.
  std::string previewPath;
  // Empty until the test sets it, which is how a document without a file is played.
  CInterfacePtr<IAssetAccess> file;

  HRESULT OpenDataStream(StreamMode, IDataStream** stream) override {
    // The length is given because the text starts with two null bytes, at which a plain C string
    // would end: 2 + 6 + 9 makes 17.
    return newMemoryStream(bytesOf(std::string_view("\0\0MMXPR3 and more", 17))).handOut(stream);
  }
  HRESULT GetSourceAccess(IAssetAccess** source) override { return CInterfacePtr<IAssetAccess>(this).handOut(source); }
  HRESULT GetFileAccess(IAssetAccess** access, CXString*) override {
    return CInterfacePtr<IAssetAccess>(file).handOut(access);
  }
  HRESULT QueryAs(const IID&, void**) override { return E_FAIL; }

  // The reader passes these two on to `WritePreview`, where they become width and height. A
  // picture of 30 x 40 thus proves that they arrived in the right order.
  HRESULT GetSelectors(int32_t* first, int32_t* second) override {
    *first = 30;
    *second = 40;
    return S_OK;
  }
  HRESULT GetDocument(IQXPDocument** document) override { return CInterfacePtr<IQXPDocument>(this).handOut(document); }
  HRESULT GetDocumentRecord(int32_t, int32_t, int32_t, IPack**) override { return E_FAIL; }
  HRESULT WritePreview(int32_t first, int32_t second, const CXString& path) override {
    previewPath = path.toUtf8();
    const auto bytes = makePicture("-size " + std::to_string(first) + 'x' + std::to_string(second) + " xc:red", "png");
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // when the method returns.
    std::ofstream(previewPath, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return S_OK;
  }
};

class QuarkDocuments : public CatalogingTest {
 protected:
  CInterfacePtr<IPixmap> preview(IAssetAccess* document, int32_t choice) const {
    constexpr int32_t kPart = 1;
    const auto options = makeObject<MemoryOptions>();
    // The choice has to be in the options before the module is initialised with them.
    kQXPSettings.save(options, {.previewChoice = choice});
    const auto module = createInstance<IPlugInModule>(CLSID_QuarkDocReader);
    EXPECT_OK(module->Initialize(env_->assetStoreMgr, options));
    CInterfacePtr<IPixmap> found;
    // The result code is left aside: a preview that can't be had shows as an empty pointer, which
    // the test expects in one case.
    module.as<IFilter>()->GetAssetObject(document, kPart, IPixmap::kIID, 0, 0, found.outVoid());
    return found;
  }
};

TEST_F(QuarkDocuments, ShowThePictureThatTheyWriteOrThatTheirFileHas) {
  const auto document = makeObject<OfferedDocument>();
  const auto written = preview(document, 0);
  const ReadPixels pixels(written);
  EXPECT_EQ(std::pair(pixels.width, pixels.height), std::pair(30u, 40u));
  EXPECT_FALSE(std::filesystem::exists(document->previewPath));

  // Choice 1 takes the picture from the document's file, so there is none until `file` is set.
  // After that it has to be the very pixmap that the file holds.
  EXPECT_FALSE(preview(document, 1));
  document->file = makeObject<DocumentFile>(written);
  EXPECT_EQ(preview(document, 1), written);
}

}  // namespace
