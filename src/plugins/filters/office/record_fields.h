// Puts what was read from a document into the fields of its record.
#pragma once

#include "plugins/filters/office/comp_doc_reader.h"
#include "plugins/filters/office/text_options.h"
#include "plugins/sdk/module/field_support.h"

struct IAssetInformation;
struct IAssetStoreMgr;

namespace office {

/// Every field that the filter fills.
extern const FieldTable kFields;

void StoreSummaryFields(const tSummaryInfo& info, IAssetInformation* record);
void StoreDocSummaryFields(const tDocSummaryInfo& info, IAssetInformation* record);
void StoreUserPropertiesText(const std::vector<CUserProperty>& properties, IAssetInformation* record);
void StoreFlashPixFields(const CStructStorage& document, IAssetInformation* record);

/// What the text steps work with. `stores` may be null.
struct TextJob {
  const CStructStorage& document;
  IAssetAccess* asset;
  IAssetInformation* record;
  IAssetStoreMgr* stores;
  tOfficeTextOptions options;
};
/// These are false when the record has texts of the document, and those can't be read any more.
bool StoreWordText(const TextJob& job);
bool StoreExcelText(const TextJob& job);
bool StorePowerPointText(const TextJob& job);

}  // namespace office
