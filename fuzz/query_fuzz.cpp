// Loads any bytes as a query, as a server does with a client's request, and reads all that an evaluator would.
#include "base/error/error.h"
#include "base/runtime/runtime.h"
#include "base/values/pack_access.h"
#include "interfaces/values/query_conditions.h"

namespace {

void readQuery(IQuery* query) {
  int32_t count = 0;
  if (const auto complex = queryInterface<IComplexQuery>(query)) {
    complex->getItemCount(&count);
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IQuery> item;
      complex->getItem(index, item.out());
      readQuery(item);
    }
    return;
  }

  query->getConditionCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    FieldCondition field;
    PairedCondition paired;
    PairedReferenceCondition reference;
    LinkCondition link;
    query->getFieldCondition(index, &field);
    query->getPairedCondition(index, &paired);
    query->getPairedReferenceCondition(index, &reference);
    queryInterface<IQuery3>(query)->getLinkConditionWithSubQuery(index, &link);
    if (link.subQuery) readQuery(link.subQuery);
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Runtime runtime;
  const ErrorSilencer silencer;
  const auto query = newComplexQuery().as<IQuery>();
  if (packs::load(query, newPack({data, size}))) {
    readQuery(query);
    packs::save(query);
  }
  return 0;
}
