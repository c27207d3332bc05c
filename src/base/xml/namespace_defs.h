// The namespace prefixes that are in scope at one element of a document that is being written.
#pragma once

#include <vector>

#include "base/text/cxstring.h"

class CNamespaceDefs {
 public:
  /// The outermost scope, which knows only the prefix "xml".
  CNamespaceDefs();
  /// The parent must outlive it.
  explicit CNamespaceDefs(const CNamespaceDefs* parent) : parent_(parent) {}

  /// Null when the namespace is not in scope.
  const CXString* findPrefix(const CXString& uri) const;
  bool hasPrefix(const CXString& prefix) const;

  /// Binds and answers the preferred prefix, or "ns" when that is no valid one, numbered if it is taken.
  CXString declareNamespace(const CXString& uri, const CXString& preferred);

 private:
  struct tNamespace {
    CXString uri;
    CXString prefix;
  };

  const tNamespace* find(CXString tNamespace::*member, const CXString& value) const;

  const CNamespaceDefs* parent_ = nullptr;
  std::vector<tNamespace> declared_;
};
