/*
 * Keeps the prefix bindings of nested XML elements as a chain of scopes, each of which stores what
 * was declared in it and points to its parent. Lookups by URI and by prefix share one search that
 * goes from the innermost scope outwards. A new binding goes into the scope it is declared on,
 * under a prefix that is free in the whole chain, so it does not hide an outer one.
 */
#include "base/xml/namespace_defs.h"

#include <algorithm>

namespace {

bool isNameStart(char16_t c) { return c == u'_' || (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z'); }
bool isNamePart(char16_t c) { return isNameStart(c) || c == u'-' || c == u'.' || (c >= u'0' && c <= u'9'); }

/// An attribute that was parsed has its URI as prefix, which seldom is one.
bool isValidPrefix(const CXString& prefix) {
  return !prefix.isEmpty() && isNameStart(prefix[0]) && std::ranges::all_of(prefix, isNamePart) && prefix != u"xmlns";
}

}  // namespace

CNamespaceDefs::CNamespaceDefs() : declared_{{u"http://www.w3.org/XML/1998/namespace", u"xml"}} {}

const CXString* CNamespaceDefs::findPrefix(const CXString& uri) const {
  const tNamespace* found = find(&tNamespace::uri, uri);
  // Points into the scope's vector, so a later declaration in that scope may invalidate it.
  return found ? &found->prefix : nullptr;
}

bool CNamespaceDefs::hasPrefix(const CXString& prefix) const { return find(&tNamespace::prefix, prefix) != nullptr; }

CXString CNamespaceDefs::declareNamespace(const CXString& uri, const CXString& preferred) {
  const CXString base = isValidPrefix(preferred) ? preferred : u"ns";
  CXString prefix = base;
  // With "ns" and "ns1" taken, the answer is "ns2".
  for (int32_t number = 1; hasPrefix(prefix); ++number) prefix = base + CXString(number);
  declared_.push_back({uri, prefix});
  return prefix;
}

const CNamespaceDefs::tNamespace* CNamespaceDefs::find(CXString tNamespace::*member, const CXString& value) const {
  for (const CNamespaceDefs* scope = this; scope; scope = scope->parent_) {
    const auto found = std::ranges::find(scope->declared_, value, member);
    if (found != scope->declared_.end()) return &*found;
  }
  return nullptr;
}
