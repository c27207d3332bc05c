#include "operations/exchange/imported_relations.h"

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "operations/exchange/export_format.h"
#include "operations/saving/record_finder.h"

void ImportedRelations::add(const std::string& numberInFile, int32_t recordID, Values values) {
  if (!numberInFile.empty()) newNumbers_.emplace(numberInFile, recordID);
  if (values.empty()) return;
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
    for (auto [field, relations] : values) {
      relations.renumberThisCatalog(newNumber);
      if (relations.countXRefAssets() == 0) continue;
      if (!record) record = records.find(recordID);
      if (record) stored &= relations.saveToAssetTagField(record, field);
    }
    if (record) stored &= SUCCEEDED(record->saveRecord());
  }
  return stored;
}
