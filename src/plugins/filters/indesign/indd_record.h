// What InDesign notes about a document in its tag file, "<name>.tag" in the same folder. A value that is damaged or of
// another kind counts as missing.
#pragma once

#include <optional>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"

struct IAssetAccess;
struct IAssetStoreMgr;
struct IPixmap;

class InddRecord {
 public:
  /// Finds the tag file through the module that keeps such files. With `ofSameVersion`, a tag file with versions is
  /// read in that of the document. Reports nothing.
  static std::optional<InddRecord> read(IAssetStoreMgr* stores, IAssetAccess* document, bool ofSameVersion);

  /// An empty text when there are none.
  CXString fonts() const;
  CXString linkedFiles() const;
  /// Records of linked files, as the catalog's record reads them.
  PackView links() const { return indd()["RLNK"_fcc]; }

  /// In points, of the document or else of its first page.
  std::optional<int32_t> width() const { return pageValue("Wid "_fcc); }
  std::optional<int32_t> height() const { return pageValue("Hei "_fcc); }
  int32_t pageCount() const;
  std::optional<int32_t> layerCount() const { return indd().getLong("NLay"_fcc); }
  std::optional<int32_t> majorVersion() const { return indd().getLong("MajV"_fcc); }
  std::optional<int32_t> minorVersion() const { return indd().getLong("MinV"_fcc); }
  std::optional<std::u16string> text() const { return indd().getString("DTxt"_fcc); }

  /// These are empty when missing.
  ByteSpan xmpPacket() const { return bytesIn(indd(), "XAPD"_fcc); }
  ByteSpan snapshot() const { return bytesIn(indd(), "SJPG"_fcc); }
  ByteSpan picture() const { return bytesIn(indd(), "JPGP"_fcc); }
  PackView pages() const { return indd()["PagL"_fcc]; }
  static ByteSpan pictureOf(PackView page) { return bytesIn(page, "JPGP"_fcc); }

 private:
  explicit InddRecord(Pack tags) : tags_(std::move(tags)) {}

  PackView indd() const { return tags_.view()["Indd"_fcc]; }
  std::optional<int32_t> pageValue(FourCC key) const;
  static ByteSpan bytesIn(PackView record, FourCC key);

  Pack tags_;
};
