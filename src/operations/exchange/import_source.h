// An export file that is being read into a catalog: its header, its columns matched to fields, and its lines.
#pragma once

#include <vector>

#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/progress.h"
#include "operations/exchange/field_values.h"
#include "operations/exchange/import.h"
#include "operations/operations_error.h"

class ImportSource {
 public:
  using Tokens = std::vector<CXString>;

  struct ColumnRec {
    CXString name;
    GUID uid;
    std::optional<GUID> field;  ///< Nothing for a column that is ignored.
    BaseType type = BaseType::kString;
  };

  ImportSource(CAppEnv* environment, ICatalog* target, ICategories* tree, IDataStream* stream)
      : env(environment), catalog(target), categories(tree), stream_(stream) {}

  bool open(LayoutKind kind, bool silent);

  bool isEndOfStream() const { return position_ + 1 >= size_; }
  /// At least one token.
  std::optional<Tokens> readLine();
  /// Reports that the line just read is faulty.
  Failure refuseLine() const { return fail(DataError::kBadExportFile, lineNumber_); }

  /// False once the user has cancelled.
  bool showProgress(const CXString& text);
  bool isInteractive() const { return progress_ != nullptr; }
  bool hasFixedColumns() const { return version >= t_VersionOfExportFormat::kV4; }
  std::optional<size_t> columnOf(const GUID& uid) const;

  CAppEnv* const env;
  const CInterfacePtr<ICatalog> catalog;
  const CInterfacePtr<ICategories> categories;
  CInterfacePtr<ITableLayout> layout;
  t_VersionOfExportFormat version = t_VersionOfExportFormat::kUnknown;
  std::vector<ColumnRec> columns;
  bool uniqueCategoryNames = false;

 private:
  std::optional<std::string> readRawLine();
  bool checkHeaderVersion(LayoutKind kind);
  bool importHeader();
  bool readColumnLine(bool names);
  bool matchColumns();

  const CInterfacePtr<IDataStream> stream_;
  CInterfacePtr<IProgress> progress_;
  uint64_t size_ = 0;
  uint64_t position_ = 0;  ///< Of the first unread byte, which may lie in the buffer.
  std::string buffer_;
  std::string_view unread_;
  int64_t lineNumber_ = 0;
  bool utf8_ = false;
};
