// What the find windows remember, among the last used values of a session. Main thread only.
#pragma once

#include <vector>

#include "apps/folionix/records/common_collection_data.h"
#include "interfaces/catalog/table_layout.h"

namespace finding {

class FindSettings : public CCommonCollectionData {
 public:
  /// The session must outlive the object.
  FindSettings(CPictaraSession* session, LayoutKind table) : CCommonCollectionData(session), table_(table) {}

  /// Of "pos.x", "pos.y", "view.complex", "query" and "complex.query".
  CXString windowKey(const char* name) const;
  /// Of "search.method" and "new.collection". Each kind of window has always kept these under the other's prefix.
  CXString choiceKey(const char* name) const;

  /// The values that were last looked for in a text field, the newest first.
  std::vector<CXString> valueHistory(const GUID& field) const;
  void rememberFieldValue(const GUID& field, const CXString& value);

 private:
  const LayoutKind table_;
};

}  // namespace finding
