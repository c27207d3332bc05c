/*
 * While records are imported, add collects their new numbers and their relations, and store then
 * translates and saves these. It must come after the last add, as a record may refer to one
 * further down.
 */
#include "operations/exchange/imported_relations.h"

#include "base/error/error.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "operations/exchange/export_format.h"
#include "operations/saving/record_finder.h"

namespace {

/// An import takes its time, in which somebody may have related the new record to others.
void addPresent(IAssetTag* record, const GUID& field, CAssetXRefField* relations) {
  const ErrorSilencer mayHaveNone;
  CAssetXRefField present;
  // Without relations in the record there is nothing to merge.
  if (!present.initFromAssetTagField(record, field)) return;
  present.enumerateXRefAssets([&](const CXString& name, const CAssetXRefField::Reference& one) {
    if (!relations->findAssetXRef(one.location, one.recordID)) {
      relations->appendAssetXRef(name, one.location, one.recordID, one.relation);
    }
    return true;
  });
}

}  // namespace

void ImportedRelations::add(const std::string& numberInFile, int32_t recordID, Values values) {
  // If a number occurs twice, the first record keeps it.
  if (!numberInFile.empty()) newNumbers_.emplace(numberInFile, recordID);
  if (values.empty()) return;
  // Without a mark, npos + 1 is 0 and the origin is empty, so "2" is looked up as just "2".
  const size_t mark = numberInFile.find(export_format::kNumberMark);
  related_.push_back({recordID, numberInFile.substr(0, mark + 1), std::move(values)});
}

bool ImportedRelations::store(ICatalog* catalog) {
  const auto related = std::exchange(related_, {});
  RecordFinder records(catalog);
  bool stored = true;
  for (const auto& [recordID, origin, values] : related) {
    const auto newNumber = [&](int32_t former) {
      const auto found = newNumbers_.find(origin + std::to_string(former));
      return found == newNumbers_.end() ? std::nullopt : std::optional(found->second);
    };
    CInterfacePtr<IAssetTag> record;
    // A copy, since related is const and renumbering changes it.
    for (auto [field, relations] : values) {
      relations.renumberThisCatalog(newNumber);
      if (relations.countXRefAssets() == 0) continue;
      if (!record) record = records.find(recordID);
      if (!record) continue;
      // Saving replaces the whole field, so what it holds now has to be added first.
      addPresent(record, field, &relations);
      stored &= relations.saveToAssetTagField(record, field);
    }
    if (record) stored &= SUCCEEDED(record->saveRecord());
  }
  return stored;
}
