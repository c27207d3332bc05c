// An opened PDF file with what its record needs. That can be made early, on another thread than the one that uses it.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "plugins/filters/pdf/document/pdf_reader.h"
#include "plugins/filters/pdf/pdf_options.h"

/// The file behind an asset, in its place as long as this lives. The path is empty when there is none.
struct PdfFile {
  PdfFile() = default;
  explicit PdfFile(IAssetAccess* asset);

  CXString path;
  CInterfacePtr<IUnknown> keeper;
};

struct PdfRecordNeeds {
  CPdfOptions options;
  uint32_t thumbnailSide = 0;
  bool thumbnail = true;
  uint32_t textLimit = 0;  ///< In bytes of UTF-8; 0 for no text.
};

class PdfDocument {
 public:
  static constexpr size_t kHeadSize = 64;

  /// Null when the stream is no readable PDF file. Other files are refused after `kHeadSize` bytes.
  static std::shared_ptr<PdfDocument> open(IDataStream* stream);
  /// By the first `kHeadSize` bytes of a file.
  static bool isSignature(ByteSpan head);

  CPDFReader& reader() { return *reader_; }
  const std::shared_ptr<CPDFReader>& sharedReader() const { return reader_; }
  bool isIllustrator() const { return isIllustrator_; }
  /// Whether the first page is more than a stand-in for Illustrator's own data.
  bool hasRealPage() const;

  /// Does the slow work for a record. A second call only reads a text that the first one had no need of.
  void prepare(const CXString& path, const PdfRecordNeeds& needs);

  // ---- What has been prepared
  const CTypeSpecificRec& info() const { return info_; }
  const std::optional<CPDFRect>& pageBox() const { return pageBox_; }
  const CXString& text() const { return text_; }
  const CInterfacePtr<IPixmap>& drawnPage() const { return drawnPage_; }

 private:
  std::shared_ptr<CPDFReader> reader_ = std::make_shared<CPDFReader>();
  bool isIllustrator_ = false;
  bool isPrepared_ = false;
  bool hasReadText_ = false;
  CTypeSpecificRec info_;
  std::optional<CPDFRect> pageBox_;
  CXString text_;
  CInterfacePtr<IPixmap> drawnPage_;
};
