// Writes records or categories as the text that CImport reads. One object writes one stream, on one thread: prepare
// it, which writes the header, then feed it. Each line is written whole or not at all.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/progress.h"
#include "platform/com/interface_ptr.h"

class CSuperLayout;
struct CAppEnv;
struct KeywordRecord;

class CExport {
 public:
  /// Nothing stands for all categories.
  using CategoryChoice = std::optional<std::span<const int32_t>>;

  bool initialize(CAppEnv* env, ICatalog* catalog, ICategories* categories, IDataStream* stream, bool utf8,
                  LayoutKind kind, bool noProgress);
  /// For several catalogs in one file.
  bool initializeMerged(const CSuperLayout* layout, CAppEnv* env, IDataStream* stream, bool utf8, LayoutKind kind,
                        bool noProgress);

  /// Catalog and categories are those of the record, and are looked at only in a merged file.
  bool exportAssetTag(IAssetTag* record, ICatalog* catalog = nullptr, ICategories* categories = nullptr);

  /// Chosen categories come with their ancestors, descendants and originals. `count` is the progress bar's maximum in
  /// a merged file. A cancel is a failure.
  bool exportCategories(CategoryChoice chosen, int32_t count, bool visibleOnly);
  bool exportCategoriesOfCatalog(ICatalog* catalog, ICategories* categories, CategoryChoice chosen, int32_t count,
                                 bool visibleOnly);
  /// The category first, with all below it, so that it comes in at the top of a tree. Then the originals that its
  /// aliases have elsewhere.
  bool exportCategoryBranch(int32_t top);

  /// After a failed write the export cannot go on, unlike after a record that could not be read.
  bool streamFailed() const { return streamFailed_; }
  /// Once the file is in its place: reports whether it lacks characters, for which only UTF-8 has room.
  bool checkAllWasWritten() const;

 private:
  struct Column {
    GUID uid;
    CXString name;
    BaseType type;
    std::vector<GUID> memberFields{};  ///< In a merged file: what the catalogs call the field.
  };

  bool writeHeader(IDataStream* stream, bool utf8, LayoutKind kind, bool noProgress);
  bool useCatalog(ICatalog* catalog, ICategories* categories);
  std::string token(const CXString& text);
  bool appendValues(class FieldValues& values, std::string* line, class LineBreaks* breaks);
  bool writeCategoryLine(const KeywordRecord& category, std::u16string_view name);
  std::string idInFile(int32_t category);
  std::string numberInFile(int32_t record);
  bool writeLine(std::string line);

  std::vector<Column> columns_;
  std::vector<std::optional<GUID>> fields_;  ///< For each column, its field in the catalog at hand.
  CInterfacePtr<ICatalog> catalog_;
  std::vector<CInterfacePtr<ICatalog>> catalogs_;  ///< All that records have come from.
  CInterfacePtr<ICategories> categories_;
  CInterfacePtr<ITableLayout> layout_;
  CInterfacePtr<IDataStream> stream_;
  CInterfacePtr<IProgress> progress_;
  LayoutKind kind_ = LayoutKind::kRecords;
  /// The importer tells categories apart by their IDs, so each catalog's IDs follow those of the one before.
  int32_t idOffset_ = 0;
  int32_t highestID_ = 0;
  bool merged_ = false;
  bool utf8_ = false;
  bool noProgress_ = false;
  bool streamFailed_ = false;
  std::optional<CXString> firstLossy_;  ///< The first text with such characters.
};
