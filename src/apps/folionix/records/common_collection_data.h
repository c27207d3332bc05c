// The values that the user has last used in the program's windows. They are kept with the session's preferences.
// Main thread only; the session must outlive the object.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "services/heap/ref.h"

class CLRUSettings;
class CPictaraSession;

class CCommonCollectionData {
 public:
  explicit CCommonCollectionData(CPictaraSession* session) : session_(session) {}

  CPictaraSession* GetSession() const { return session_; }

  int32_t GetLRUValue(const CXString& key, int32_t fallback) const;
  CXString GetLRUText(const CXString& key, const CXString& fallback = {}) const;
  bool SetLRUValue(const CXString& key, int32_t value);
  bool SetLRUText(const CXString& key, const CXString& text);

  /// The oldest first.
  std::vector<CXString> GetPrefStringList(const CXString& key) const;
  /// Appends the text in place of an equal one, whatever its case, and drops the oldest beyond `most`.
  bool AddToPrefStringList(const CXString& key, const CXString& text, int32_t most);

 protected:
  void SetSession(CPictaraSession* session) { session_ = session; }

 private:
  CRefPtr<CLRUSettings> Settings() const;

  CPictaraSession* session_;
};
