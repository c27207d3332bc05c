#include "components/query/complex_query.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "components/pack/pack.h"
#include "components/query/query_loading.h"

HRESULT CComplexQuery::getItemCount(int32_t* count) {
  *count = static_cast<int32_t>(items_.size());
  return S_OK;
}

HRESULT CComplexQuery::getItem(int32_t index, IQuery** item) {
  if (index < 0 || index >= std::ssize(items_)) return fail(Error::kIndexOutOfRange);
  return items_[index].handOut(item);
}

HRESULT CComplexQuery::appendItem(IQuery* item) {
  if (!item || item == this) return fail(Error::kBadArgument);
  items_.emplace_back(item);
  return S_OK;
}

HRESULT CComplexQuery::saveToPack(IPack** pack) {
  *pack = nullptr;
  const CInterfacePtr<IPack> list = makeObject<CPack>();
  if (FAILED(list->initList())) return E_FAIL;
  for (const auto& item : items_) {
    const auto saved = packs::save(item);
    if (!saved || FAILED(list->listAppendPack(saved))) return E_FAIL;
  }
  return list.handOut(pack);
}

HRESULT CComplexQuery::loadFromPack(IPack* pack) {
  items_.clear();
  if (!checkQueryPack(pack)) return E_FAIL;
  if (packs::kind(pack) != pack_type::kList) return toResult(appendLoaded(pack));

  // One walk: fetching by index would start at the head of the list each time.
  const packs::LockedBytes list(pack);
  for (const PackItem& element : list.view()) {
    if (!pack_type::isContainer(element.value.type())) return fail(Error::kBadArgument);
    if (!appendLoaded(CPack::copyOf(element.value.bytes()))) return E_FAIL;
  }
  return S_OK;
}

bool CComplexQuery::appendLoaded(IPack* pack) {
  auto item = loadQuery(pack);
  if (!item) return false;
  items_.push_back(std::move(item));
  return true;
}
