#include "components/query/complex_query.h"

#include <algorithm>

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
  const packs::LockedBytes whole(pack);
  return toResult(whole.view().isList() ? loadList(whole.view()) : appendLoaded(whole.view()));
}

HRESULT CComplexQuery::setView(std::shared_ptr<const QueryView> view) {
  return toResult(std::ranges::all_of(items_, [&](const CInterfacePtr<IQuery>& item) {
    const auto limited = item.as<IUserQuery>();
    return limited && SUCCEEDED(limited->setView(view));
  }));
}

bool CComplexQuery::loadList(PackView list) {
  for (const PackItem& element : list) {
    if (!appendLoaded(element.value)) return false;
  }
  return true;
}

bool CComplexQuery::appendLoaded(PackView element) {
  if (!pack_type::isContainer(element.type())) return fail(Error::kBadArgument);
  CInterfacePtr<IQuery> item;
  if (element.isList()) {
    const auto nested = makeObject<CComplexQuery>();
    if (nested->loadList(element)) item = nested;
  } else {
    item = loadQuery(CPack::copyOf(element.bytes()));
  }
  if (!item) return false;
  items_.push_back(std::move(item));
  return true;
}
