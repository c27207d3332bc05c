#include "apps/folionix/records/named_view_sets.h"

#include "base/error/error.h"

namespace {

template <class Set, class Sets>
CRefPtr<Set> setNamed(const CRefPtr<Sets>& sets, const CXString& name) {
  CRefPtr<Set> set;
  if (sets && !sets->getSet(name, set.out())) sets->getDefaultSet(set.out());
  return set;
}

}  // namespace

CRefPtr<CRecordViewSet> recordViewSetNamed(CPictaraSession* session, const CXString& name) {
  const ErrorSilencer silence;
  CRefPtr<CRecordViewSets> sets;
  CRecordViewSets::createRecordViewSets(session, false, sets.out());
  return setNamed<CRecordViewSet>(sets, name);
}

CRefPtr<CCategoryViewSet> categoryViewSetNamed(CPictaraSession* session, const CXString& name) {
  const ErrorSilencer silence;
  CRefPtr<CCategoryViewSets> sets;
  CCategoryViewSets::createCategoryViewSets(session, false, sets.out());
  return setNamed<CCategoryViewSet>(sets, name);
}
