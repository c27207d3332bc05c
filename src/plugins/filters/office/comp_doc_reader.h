// What every compound document says about itself: its property sets and the picture in them. One thread uses a reader.
#pragma once

#include "interfaces/pixmap/pixmap.h"
#include "platform/gui/types.h"
#include "plugins/sdk/compound/struct_storage.h"

/// Texts are empty, and other values missing, where the document does not have them.
struct tSummaryInfo {
  CXString title, subject, author, keywords, comments, templateName, lastSavedBy, revision, application;
  std::optional<FileTime> editingTime, lastPrinted, created, lastSaved;
  std::optional<int32_t> pageCount, wordCount, characterCount, security;
};

struct tDocSummaryInfo {
  CXString category, presentationFormat, partTitles, manager, company;
  std::optional<int32_t> lineCount, paragraphCount, slideCount, noteCount, hiddenSlideCount, clipCount;
  bool linksOutOfDate = false;
};

/// One that the author has added.
struct CUserProperty {
  CXString name;
  std::variant<std::monostate, CXString, FileTime, int32_t, bool> value;
};

class CCompDocReader {
 public:
  static std::optional<CCompDocReader> Open(IAssetAccess* asset);

  const CStructStorage& storage() const { return storage_; }
  // Nothing when the document lacks the set.
  std::optional<tSummaryInfo> ReadSummaryInformation() const;
  std::optional<tDocSummaryInfo> ReadDocumentSummaryInformation() const;
  std::vector<CUserProperty> ReadUserProperties() const;
  /// A drawing is fitted into the box; a bitmap keeps its size. Empty when there is no picture that can be read.
  CInterfacePtr<IPixmap> MakeThumbnail(int32_t width, int32_t height) const;

 private:
  explicit CCompDocReader(CStructStorage storage) : storage_(std::move(storage)) {}

  CStructStorage storage_;
};

/// The size that a metafile gets in the box; nothing when one of the sides is 0.
std::optional<gui::Size> FitMetafileSize(const MetafilePict& picture, int32_t width, int32_t height);

/// Seconds since 1970, for the times from then to 2106.
std::optional<uint32_t> FileTimeToUnixSeconds(FileTime time);
