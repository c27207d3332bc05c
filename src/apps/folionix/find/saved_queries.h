// Where queries are kept: by name in the preferences of a session, the user's own or shared, and as files. Nothing is
// cached. Failures are reported. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/table_layout.h"
#include "services/heap/ref.h"

class CNamedSets;
class CPictaraSession;

namespace finding {

struct QueryText {
  CXString text;
  bool complex = false;

  bool operator==(const QueryText&) const = default;
};

/// A saved query or a query file, as a menu lists it.
struct QueryEntry {
  CXString name;
  bool isFile = false;
};

class SavedQueries {
 public:
  /// The session must outlive the object.
  SavedQueries(CPictaraSession* session, LayoutKind table) : session_(session), table_(table) {}

  bool mayManageOwn() const;
  bool mayCreateShared() const;
  bool mayDeleteShared() const;

  /// Both are sorted.
  std::vector<CXString> names() const;
  std::vector<CXString> deletableNames() const;
  /// The saved queries and then the files of the query folder.
  std::vector<QueryEntry> entries() const;

  /// Whether the query of that name is everybody's, and not the user's own.
  bool isShared(const CXString& name) const;

  std::optional<QueryText> load(const QueryEntry& entry) const;
  /// Replaces a query of that name, which stays when the new one cannot be saved.
  bool save(const CXString& name, const QueryText& query, bool shared) const;
  /// Leaves one that is no longer `shared`, or has become so.
  bool remove(const CXString& name, bool shared) const;

 private:
  CRefPtr<CNamedSets> sets() const;
  bool allows(const char16_t* forRecords, const char16_t* forCategories) const;

  CPictaraSession* const session_;
  const LayoutKind table_;
};

}  // namespace finding

/// The folder is made when it is missing.
CXString GetQueryFolderPath(LayoutKind table);
/// Query files are UTF-8.
std::optional<finding::QueryText> ReadQueryFile(const CXString& path);
bool WriteQueryFile(const CXString& path, const CXString& text);
