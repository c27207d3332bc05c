// An export file that is being read into a catalog: its header, its columns matched to fields, and its lines.
// Editors and spreadsheets may have saved it again, with a byte order mark, other line ends, quoted tokens, lines that
// are filled up with empty tokens, or in another encoding.
#pragma once

#include <bit>
#include <span>
#include <vector>

#include "base/util/scope_guard.h"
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
    /// Only of records. The columns for them have no names, and come last, until people name them or add others.
    bool holdsCategories = false;
    BaseType type = BaseType::kString;
    bool isNamesake = false;  ///< Another one has the field, and leaves it to this one where it is empty itself.
    std::optional<ValueInterpretation> interpretation;  ///< Once it was asked for.
    int32_t unreadCount = 0;
    int64_t firstUnreadLine = 0;
  };

  /// `shown` is the user's view of the categories, which may lack some of them.
  ImportSource(CAppEnv* environment, ICatalog* target, ICategories* shown, IDataStream* stream);

  bool open(LayoutKind kind, bool silent);

  /// Passes over empty lines.
  bool isEndOfStream();
  /// At least one token.
  std::optional<Tokens> readLine();
  /// Reports that the line just read is faulty.
  Failure refuseLine() const { return fail(DataError::kBadExportFile, lineNumber_); }

  int64_t lineNumber() const { return lineNumber_; }
  /// What is reported in the guard's scope is about that line.
  ScopedValue<int64_t> goBackTo(int64_t line) { return {lineNumber_, line}; }

  /// Sets the field of a column from the line just read, and remembers a token that is no value of it, that another
  /// column leaves no place for, or whose field this catalog lacks.
  void setValue(const FieldValues& values, size_t column, const Tokens& tokens);
  /// Remembers that the column's token in the line just read was left out.
  void noteLeftOut(size_t column);
  /// Reports which columns had tokens that were left out, and whether a category was taken for another one.
  bool checkAllWasRead() const;

  /// What comes below a category that is an alias here belongs below its original.
  int32_t asParent(int32_t category) const;

  /// By its name, from which a spreadsheet may have taken zeros: it makes "5" of the month "05".
  bool findKid(int32_t parent, CXString name, int32_t* id) const;

  /// Has the user's view show categories that have come with the import.
  void showCategories(std::span<const int32_t> ids) const;

  /// False once the user has cancelled.
  bool showProgress(const CXString& text);
  /// In the line just read, if a spreadsheet has dropped them, and the zeros around numbers.
  void restoreLineBreaks(Tokens& tokens) const;
  bool isInteractive() const { return progress_ != nullptr; }
  /// Whether another program has saved the file again, and people may have typed some of it.
  bool isEdited() const { return quoting_ != Quoting::kNone; }
  bool isFromSpreadsheet() const { return quoting_ >= Quoting::kSomeTexts; }
  bool hasFixedColumns() const { return version >= t_VersionOfExportFormat::kV4; }
  std::optional<size_t> columnOf(const GUID& uid) const;
  /// The paths of the categories in a line of a record.
  std::vector<CXString> categoriesIn(const Tokens& tokens) const;

  CAppEnv* const env;
  const CInterfacePtr<ICatalog> catalog;
  /// With those that the user has hidden, which an import must not make a second time.
  const CInterfacePtr<ICategories> categories;
  CInterfacePtr<ITableLayout> layout;
  t_VersionOfExportFormat version = t_VersionOfExportFormat::kUnknown;
  std::vector<ColumnRec> columns;
  bool uniqueCategoryNames = false;
  /// The list is that of a catalog with a central folder, which this one hasn't had.
  bool bringsSources = false;
  /// Set when the catalog had a category elsewhere, and takes no second one of the name.
  bool mergedByName = false;
  /// Those that the records have brought along.
  std::vector<int32_t> newCategories;

 private:
  /// What other programs have put between quotes, in which they write each quote twice.
  enum class Quoting : uint8_t {
    kNone,
    kTextsWithQuotes,  ///< Perhaps: a text that only begins and ends with a quote is left as it is.
    kSomeTexts,        ///< By a spreadsheet, as the empty tokens show that fill up its lines; or else none at all.
    kEveryText         ///< By a spreadsheet; at least each text that begins with a quote.
  };

  /// The encoding too, unless a later line names it.
  bool recognizeText();
  void recognizeUtf8();
  bool fillBuffer();
  bool hasMore() const { return !unread_.empty() || position_ < size_; }
  std::optional<std::string> readRawLine();
  std::optional<size_t> endOfToken(std::string& line, size_t start);
  bool hasQuotedNumber(std::span<const std::string> texts) const;
  void takeOffQuotes(std::string& token) const;
  CXString decode(const std::string& token) const;
  std::optional<std::string> readKeyword();
  bool checkHeaderVersion(LayoutKind kind);
  bool importHeader();
  /// Whether a spreadsheet has divided the names of the columns, and so the texts, elsewhere than at tabs.
  bool isDivided() const;
  bool readColumnLine(bool names);
  bool matchColumns();
  void findCategoryColumns();
  /// Whether the column holds a category of each record.
  bool isCategory(size_t column) const { return column >= columns.size() || columns[column].holdsCategories; }
  /// Whether the column stands behind those that an export names.
  bool isAdded(size_t column) const { return exportedColumns_ > 0 && column >= exportedColumns_; }
  ValueInterpretation interpretationOf(ColumnRec& column) const;
  bool holdsDates(ColumnRec& column) const;
  /// How the whole file writes its dates.
  DateConventions findDateConventions() const;

  const CInterfacePtr<ICategories> shown_;
  const CInterfacePtr<IDataStream> stream_;
  CInterfacePtr<IProgress> progress_;
  uint64_t size_ = 0;
  uint64_t position_ = 0;  ///< Of the first byte behind the buffer.
  std::string buffer_;
  std::string_view unread_;
  int64_t lineNumber_ = 0;
  int64_t addedLines_ = 0;            ///< To the line last read.
  std::optional<std::endian> units_;  ///< Of a file in UTF-16; the buffer has it in UTF-8.
  std::optional<bool> isUtf8_;        ///< Nothing while all was ASCII and no encoding was named.
  char lineEnd_ = '\r';
  Quoting quoting_ = Quoting::kNone;
  size_t exportedColumns_ = 0;
  size_t width_ = 0;  ///< The tokens of each line, if only some texts are quoted.
  LayoutKind kind_ = LayoutKind::kRecords;
  std::optional<DateConventions> dates_;  ///< Once they were asked for.
};
