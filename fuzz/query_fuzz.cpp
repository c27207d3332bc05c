// Loads any bytes as a query, as a server does with a client's request, and reads all that an evaluator would.
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "interfaces/values/query_conditions.h"
#include "tests/support/test_runtime.h"

namespace {

// Walks the whole tree: the items of a complex query, and the queries that link conditions hold.
// Only a query that isn't complex has its own conditions read.
void readQuery(IQuery* query) {
  // Starts at zero, so that a count that isn't delivered leads to no turns of the loop.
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
    // New in each turn, so a getter that fills in nothing doesn't leave the values of the
    // condition before.
    FieldCondition field;
    PairedCondition paired;
    PairedReferenceCondition reference;
    LinkCondition link;
    // Each condition is asked for as all four kinds, whatever kind it is, so the getters are also
    // tried on conditions that don't fit them.
    query->getFieldCondition(index, &field);
    query->getPairedCondition(index, &paired);
    query->getPairedReferenceCondition(index, &reference);
    queryInterface<IQuery3>(query)->getLinkConditionWithSubQuery(index, &link);
    if (link.subQuery) readQuery(link.subQuery);
  }
}

}  // namespace

Inputs makeSeeds() {
  using enum Combination;
  using enum QueryOperator;
  const CXString table = u"Records";
  const CXString name = u"Name";
  const auto query = newQuery(table);
  // The last number is the size of the value in bytes: four characters of two bytes make 8.
  query->addFieldCondition(kOr, 1, nullptr, kContains, pack_type::kUnicode, u"word", 8);
  query->addPairedCondition(kAnd, 2, 3, &table, kSimilar, 100, 20, 5, 5, 0);
  query->addPairedReferenceCondition(kOr, 2, 3, nullptr, kNotSimilar, 7, &name, 1, 5, 5, 0);
  query->addLinkCondition(kAnd, nullptr, u"Categories", u"Relations", kEqual, 4, &name, 0);
  const auto outer = newQuery(table);
  // The first query becomes the condition of a second. In the complex query below it therefore
  // occurs twice, as an item of its own and inside outer.
  outer.as<IQuery3>()->addLinkSubQueryCondition(kOr, nullptr, u"Categories", u"Relations", kEqual, query, 0);
  const auto complex = newComplexQuery();
  complex->appendItem(query);
  complex->appendItem(outer);
  return {packs::bytes(packs::save(query)), packs::bytes(packs::save(outer)), packs::bytes(packs::save(complex))};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silencer;
  // The input is loaded into a complex query, whichever of the three seeds it stems from.
  const auto query = newComplexQuery().as<IQuery>();
  if (packs::load(query, newPack({data, size}))) {
    readQuery(query);
    // What was loaded must also stand being saved. The result is not compared with the input.
    packs::save(query);
  }
  return 0;
}
