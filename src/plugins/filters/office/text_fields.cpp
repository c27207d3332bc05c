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

/// How much of the document's text the record takes, into these fields.
struct WantedText {
  WantedText(const TextJob& job, std::initializer_list<GUID> fields)
      : isKnown(filter::textLimit(job.record, fields, 0) > 0),
        limit(filter::textLimit(job.record, fields, job.options.limit())) {}

  const bool isKnown;  ///< From an earlier reading.
  const uint32_t limit;
};

}  // namespace

bool StoreWordText(const TextJob& job) {
  const WantedText text(job, {kDocumentText, kEndnotes, kFootnotes, kTextBoxes, kCommentText});
  const uint32_t limit = text.limit;
  if (limit == 0 && !filter::wants(job.record, kRelatedSubAssets)) return true;
  auto reader = CMSWordReader::Open(job.document);
  if (!reader) return !text.isKnown;
  if (limit > 0) {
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
  return true;
}

bool StoreExcelText(const TextJob& job) {
  const WantedText text(job, {kDocumentText});
  if (text.limit == 0 || !filter::wants(job.record, kDocumentText)) return true;
  auto reader = CMSExcelReader::ReadWorkbook(job.document);
  if (!reader) return !text.isKnown;
  CFilterModule::SetStringField(job.record, kDocumentText, reader->GetText(text.limit));
  return true;
}

bool StorePowerPointText(const TextJob& job) {
  constexpr GUID kAlways[] = {kFonts, kRelatedSubAssets};
  const WantedText text(job, {kSlideText, kNotesText});
  const uint32_t limit = text.limit;
  if (limit == 0 && !filter::wantsAny(job.record, kAlways).value_or(false)) return true;
  auto reader = CMSPowerPointReader::Open(job.document);
  if (!reader) return !text.isKnown;
  const auto slide = slideIn(job.asset);
  if (limit > 0) {
    storeText(job, kSlideText, [&] {
      return slide ? CXString(reader->GetShapeText(slide).view().substr(0, limit)) : reader->GetSlideText(limit);
    });
    storeText(job, kNotesText, [&] { return reader->GetNotesText(limit, slide); });
  }
  storeText(job, kFonts, [&] { return reader->GetFontNames(); });
  storeLinks(job, [&] { return reader->GetLinkedFiles(slide); });
  return true;
}

}  // namespace office
