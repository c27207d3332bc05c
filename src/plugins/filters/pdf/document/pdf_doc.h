// Finds the objects of a PDF file and decodes its streams. It reads what is asked for and keeps little, so a file may
// have any size. Damage makes single questions fail; how much work a file can cause is limited. Nothing is reported.
// One thread uses a document at a time.
#pragma once

#include <functional>
#include <map>
#include <set>

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"
#include "plugins/filters/pdf/crypt/crypt_filter.h"
#include "plugins/filters/pdf/document/object_table.h"
#include "plugins/filters/pdf/streams/stream_filters.h"
#include "plugins/filters/pdf/syntax/pdf_parser.h"

struct PdfObject {
  /// Empty unless the value is a dictionary.
  const PdfDictionary& dictionary() const;

  PDFReference id;
  PdfValue value;
  /// Where the data of a stream begin in the file; 0 for other objects.
  uint64_t data = 0;
};

/// An image with its decoded samples.
struct CPDFImage {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t bitsPerComponent = 0;
  pdf_streams::ColorModel model = pdf_streams::ColorModel::kNone;
  /// Of an indexed image: the highest index, and the colours that the indices stand for.
  uint32_t highValue = 0;
  pdf_streams::Bytes lookup;
  pdf_streams::Bytes data;
  /// The smallest and largest value of each component; empty when the file gives none.
  std::vector<double> decode;
};

/// What a page has itself or from the nodes above it.
struct CPDFInheritableInfo {
  std::optional<CPDFRect> mediaBox;
  std::optional<CPDFRect> cropBox;
  /// Clockwise, 0 to 3.
  std::optional<int32_t> quarterTurns;
};

class CPDFDoc {
 public:
  using Bytes = pdf_streams::Bytes;

  CPDFDoc() = default;
  CPDFDoc(const CPDFDoc&) = delete;
  CPDFDoc& operator=(const CPDFDoc&) = delete;

  /// Called once. Nothing else may be used before it has succeeded.
  bool Open(IDataStream* stream);

  uint32_t GetPageCount() const { return static_cast<uint32_t>(pages_.size()); }
  PDFReference page(size_t index) const { return pages_[index]; }
  const CXRefTrailer& trailer() const { return trailer_; }
  /// Such as 1.4.
  double version() const { return version_; }
  bool isEncrypted() const { return static_cast<bool>(trailer_.encrypt); }
  /// Whether the file says by itself where its objects lie. One that is cut or damaged may lack some.
  bool isWhole() const { return isWhole_; }

  /// Strings come decrypted, and are empty where that is impossible.
  std::optional<PdfObject> GoToObject(PDFReference id);
  /// The value itself, or what it refers to.
  PdfValue resolve(const PdfValue& value);
  /// Empty unless there is a dictionary.
  PdfDictionary resolveDictionary(const PdfValue& value);
  /// The first numbers of a list; nothing when there are fewer.
  std::optional<std::vector<double>> resolveNumbers(const PdfValue& list, size_t count);
  /// Either pair of opposite corners describes a box.
  std::optional<CPDFRect> resolveBox(const PdfValue& corners);

  /// Decoded by all of its filters.
  std::optional<Bytes> ReadStream(const PdfObject& object, uint64_t mostBytes = pdf_streams::kLargestStream);
  std::optional<Bytes> ReadIndirectStream(const PdfValue& reference);
  std::optional<CPDFImage> ReadImageDictionary(const PdfValue& reference);

  /// Fails for a page without any size.
  std::optional<CPDFInheritableInfo> GetInheritedPageInfo(PDFReference page);
  /// The page's own value of the key, or that of the nearest node above it.
  PdfValue inheritedValue(PDFReference page, std::string_view key);

  /// False once the file has caused more work than a sound one of its size can.
  bool spendWork(uint64_t bytes) { return work_.spend(bytes); }

 private:
  struct ObjectStream {
    Bytes data;
    std::vector<uint32_t> numbers;
    /// One more than there are objects.
    std::vector<size_t> offsets;
  };
  struct FoundObject {
    PDFReference id;  ///< None for a trailer.
    uint64_t offset = 0;
  };

  ByteSpan bytesAt(uint64_t offset, size_t count);
  template <class Read>
  auto parseAt(uint64_t offset, Read read);
  std::optional<PdfObject> readObjectAt(uint64_t offset);

  bool OpenByTables();

  // ---- Where the objects lie
  bool ReadHeader();
  std::optional<uint64_t> findStartOfXRef();
  bool ReadCrossReference();
  bool ReadXRefSection(uint64_t offset, CXRefTrailer& trailer);
  /// Answers where the trailer's dictionary begins.
  std::optional<uint64_t> readXRefTable(uint64_t offset);
  bool ReadXRefStream(uint64_t offset, CXRefTrailer* trailer);
  bool DecodeXRefStream(const PdfDictionary& dictionary, const std::array<uint32_t, 3>& widths, ByteSpan data);
  CXRefTrailer ReadTrailer(const PdfDictionary& dictionary);
  /// How many numbers of objects a file of this size can need.
  uint64_t mostObjects() const;
  const ObjectStream* objectStream(uint32_t number);

  // ---- What to do when that is unknown
  /// Finds the objects, the encryption and the pages by their own words.
  bool Recover();
  /// From the end of the file to its start.
  std::vector<FoundObject> findObjects();
  /// The newest one that names the catalog counts.
  void takeTrailer(const PdfValue& dictionary);

  // ---- Pages
  bool LoadPageTree();
  bool WalkPageTree(PDFReference node, int32_t depth, std::set<uint32_t>& visited);
  /// Calls `visit` with the page's dictionary and then those above it, until that is false.
  void climb(PDFReference page, const std::function<bool(const PdfDictionary&)>& visit);
  /// Valid until the next call.
  const PdfDictionary& nodeAbove(PDFReference node);

  // ---- Encryption
  void ReadEncryptDictionary();
  CCryptFilter cryptFilterNamed(const PdfDictionary& encrypt, const std::string& name, uint32_t keyBits) const;
  PdfValue decrypted(const PdfValue& value, PDFReference owner) const;
  /// Null when the stream is not encrypted.
  const CCryptFilter* filterFor(const PdfDictionary& dictionary) const;

  // ---- Streams and images
  std::optional<Bytes> readStoredBytes(const PdfObject& object);
  /// The length of a stream by its end mark.
  std::optional<uint64_t> findStreamEnd(uint64_t start);
  std::vector<pdf_streams::tPDFFilterParams> ReadDecodeParms(const PdfDictionary& dictionary, size_t filters);
  bool ReadColorSpace(const PdfValue& value, CPDFImage& image);
  pdf_streams::ColorModel ReadColorSpaceFamily(const PdfValue& value, int32_t depth = 0);

  CInterfacePtr<IDataStream> stream_;
  uint64_t size_ = 0;
  Bytes window_;
  uint64_t windowStart_ = 0;
  pdf_streams::WorkBudget work_;

  double version_ = 0;
  ObjectTable xref_;
  CXRefTrailer trailer_;
  std::vector<PDFReference> pages_;
  std::map<PDFReference, PdfObject> nodes_;
  uint64_t nodesKept_ = 0;

  bool isWhole_ = false;
  CEncryptInfo security_;
  CCryptFilter streamFilter_;
  CCryptFilter stringFilter_;
  CCryptFilter embeddedFileFilter_;

  std::map<uint32_t, ObjectStream> objectStreams_;
  size_t objectStreamBytes_ = 0;
  /// The streams that are being read, so that none waits for itself.
  std::set<uint32_t> openStreams_;
};
