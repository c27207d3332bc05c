// The fields for the text of documents, and for the files that these refer to.
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/referenced_assets.h"
#include "plugins/filters/office/excel_reader.h"
#include "plugins/filters/office/field_ids.h"
#include "plugins/filters/office/formats.h"
#include "plugins/filters/office/linked_files.h"
#include "plugins/filters/office/record_fields.h"
#include "plugins/filters/office/word_reader.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"

namespace office {
namespace {

using namespace record_field_uid;
using namespace office_field_uid;

/// Stores a text that is made only when the record wants it.
template <class Read>
void storeText(const TextJob& job, const GUID& field, Read read) {
  if (filter::wants(job.record, field)) CFilterModule::SetStringField(job.record, field, read());
}

template <class Read>
void storeLinks(const TextJob& job, Read read) {
  if (!job.stores || !filter::wants(job.record, kRelatedSubAssets)) return;
  if (const auto references = queryInterface<IReferencedAssets>(job.record)) {
    LinkedFiles(job.stores, job.asset).addTo(references, read());
  }
}

}  // namespace

void StoreWordText(const TextJob& job) {
  if (!job.options.copyText && !filter::wants(job.record, kRelatedSubAssets)) return;
  auto reader = CMSWordReader::Open(job.document);
  if (!reader) return;
  if (job.options.copyText) {
    const uint32_t limit = job.options.limit();
    const auto store = [&](const GUID& field, WordPart part) {
      storeText(job, field, [&] { return reader->GetText(part, limit); });
    };
    store(kDocumentText, WordPart::kMain);
    store(kEndnotes, WordPart::kEndnotes);
    store(kFootnotes, WordPart::kFootnotes);
    storeText(job, kTextBoxes, [&] {
      const CXString boxes = reader->GetText(WordPart::kTextBoxes, limit);
      return boxes + reader->GetText(WordPart::kHeaderTextBoxes, limit - boxes.length());
    });
    store(kCommentText, WordPart::kComments);
  }
  storeLinks(job, [&] {
    auto links = reader->GetFieldLinks();
    std::ranges::move(reader->GetAssociatedFileNames(), std::back_inserter(links));
    return links;
  });
}

void StoreExcelText(const TextJob& job) {
  if (!job.options.copyText) return;
  storeText(job, kDocumentText, [&] {
    auto reader = CMSExcelReader::ReadWorkbook(job.document);
    return reader ? reader->GetText(job.options.limit()) : CXString();
  });
}

void StorePowerPointText(const TextJob& job) {
  constexpr GUID kAlways[] = {kFonts, kRelatedSubAssets};
  if (!job.options.copyText && !filter::wantsAny(job.record, kAlways).value_or(false)) return;
  auto reader = CMSPowerPointReader::Open(job.document);
  if (!reader) return;
  const auto slide = slideIn(job.asset);
  if (job.options.copyText) {
    const uint32_t limit = job.options.limit();
    storeText(job, kSlideText, [&] {
      return slide ? CXString(reader->GetShapeText(slide).view().substr(0, limit)) : reader->GetSlideText(limit);
    });
    storeText(job, kNotesText, [&] { return reader->GetNotesText(limit, slide); });
  }
  storeText(job, kFonts, [&] { return reader->GetFontNames(); });
  storeLinks(job, [&] { return reader->GetLinkedFiles(slide); });
}

}  // namespace office
