// How a document's description gets into its record.
#pragma once

#include "interfaces/catalog/asset_information.h"
#include "plugins/filters/pdf/pdf_document.h"

void StorePDFFields(const PdfDocument& document, const CPdfOptions& options, IAssetInformation* record);
