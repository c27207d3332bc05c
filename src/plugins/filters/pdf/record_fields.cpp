/*
 * Turns what a PdfDocument has found out into fields of a catalog record. The page box becomes
 * inches, numbers that are 0 are left out, and lists become one string with a carriage return
 * between entries. Keywords are parted once and serve twice, as a field and, if the options say
 * so, as categories. Last, a job name links the record to the categories that carry the same name,
 * which needs a record that offers the two category interfaces.
 */
#include "plugins/filters/pdf/record_fields.h"

#include "base/error/error.h"
#include "interfaces/catalog/category_information.h"
#include "interfaces/catalog/category_list.h"
#include "interfaces/values/id_list.h"
#include "plugins/filters/pdf/pdf_fields.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

using namespace record_field_uid;
using namespace pdf_field_uid;

// The separator depends on whether there is text so far, not on the position: "a", "", "b" give
// "a\r\rb", while an empty first entry leaves no trace.
CXString lines(const std::vector<CXString>& texts) {
  CXString all;
  for (const CXString& text : texts) {
    if (!all.isEmpty()) all += u'\r';
    all += text;
  }
  return all;
}

/// Only commas part keywords.
std::vector<CXString> SplitKeywords(const CXString& text) {
  // Traced for "harbour, boats,": the comma at 7 gives "harbour", nine characters go, the comma at
  // 5 gives "boats", and nothing is left, so the last comma adds no empty keyword. Two commas in a
  // row do add one. Blanks in front of a comma stay with the keyword.
  std::vector<CXString> keywords;
  for (std::u16string_view rest = text; !rest.empty();) {
    // Without a further comma find gives npos, which becomes the length, so the last keyword
    // reaches to the end.
    const size_t comma = std::min(rest.find(u','), rest.size());
    keywords.push_back(rest.substr(0, comma));
    // Behind the last keyword there is no comma to drop, and remove_prefix must not go beyond the
    // end.
    rest.remove_prefix(std::min(comma + 1, rest.size()));
    rest.remove_prefix(std::min(rest.find_first_not_of(u' '), rest.size()));
  }
  return keywords;
}

/// The record joins every category that carries the job's name. The first record of a job makes one.
void assignJobCategories(IAssetInformation* record, const CXString& job) {
  const ErrorSilencer silence;
  const auto values = queryInterface<ICategoryInformation>(record);
  const auto categories = queryInterface<ICategoryList>(record);
  CInterfacePtr<IUnsortedIDList> found;
  // Without either interface, or when the search fails, the job name stays a plain field and no
  // category is touched.
  if (!values || !categories || FAILED(values->findByString(kJobName, job, found.out())) || !found) return;
  int32_t count = 0;
  found->getCount(&count);
  int32_t id = 0;
  if (count == 0 && SUCCEEDED(categories->CreateCategoryPath(job, ICategoryList::kDefaultRoot, &id))) {
    // The new category gets the job name as a value because findByString looks for that. Without
    // it the next record of the job would not find the category and would try to make another.
    values->setString(id, kJobName, job);
    record->setLong(kCategories, id);
  }
  for (int32_t i = 0; i < count; ++i) {
    // Asks for one number at a time and uses it only if one was given, since id otherwise still
    // holds the previous one.
    int32_t given = 0;
    if (SUCCEEDED(found->getIDs(i, 1, &id, &given)) && given == 1) record->setLong(kCategories, id);
  }
}

void storeMeasures(const PdfDocument& document, IAssetInformation* record) {
  constexpr double kPointsPerInch = 72;
  // A document without a page box gets an empty one, which the next line turns away, so no size of
  // 0 is stored.
  const CPDFRect box = document.pageBox().value_or(CPDFRect());
  if (box.RoundedWidth() <= 0 || box.RoundedHeight() <= 0) return;
  filter::storeReal(record, kHorizontalResolution, kPointsPerInch);
  filter::storeReal(record, kVerticalResolution, kPointsPerInch);
  // In inches, to fit the resolution of 72: a width of 595.304 points becomes about 8.268, and the
  // two multiplied give the points again.
  filter::storeReal(record, kWidth, box.Width() / kPointsPerInch);
  filter::storeReal(record, kHeight, box.Height() / kPointsPerInch);
}

}  // namespace

void StorePDFFields(const PdfDocument& document, const CPdfOptions& options, IAssetInformation* record) {
  const CTypeSpecificRec& info = document.info();
  storeMeasures(document, record);
  // Where the list of pages stays closed, nobody knows how many there are.
  if (info.pageCount > 0 && filter::wants(record, kPageCount)) {
    record->setLong(kPageCount, static_cast<int32_t>(info.pageCount));
  }
  const std::pair<GUID, double> numbers[] = {
      {kJobTicketVersion, info.jobTicketVersion}, {kJavaScript, info.javaScript}, {kVersion, info.version}};
  // Here 0 means that the document says nothing about it, so the field stays unset.
  for (const auto& [field, value] : numbers) {
    if (value > 0) filter::storeReal(record, field, value);
  }
  const std::vector<CXString> keywords = SplitKeywords(info.keywords);
  const std::pair<GUID, CXString> texts[] = {{kSoftware, info.creator},
                                             {kAuthor, info.author},
                                             {movie_field_uid::kProducer, info.producer},
                                             {kFonts, lines(info.fonts)},
                                             {kJobTicketManager, info.jobTicketManager},
                                             {kAuditComment, info.auditComment},
                                             {kJobName, info.jobName},
                                             {kBaseURI, info.baseURI},
                                             {kTitle, info.title},
                                             {kSubject, info.subject},
                                             {kKeywords, lines(keywords)}};
  for (const auto& [field, value] : texts) CFilterModule::SetStringField(record, field, value);
  // Stored when false, too, unlike the numbers above: a document that is not encrypted is an
  // answer.
  if (filter::wants(record, kEncrypted)) record->setBool(kEncrypted, info.isEncrypted);

  // As text, so that the record knows which categories it has from keywords.
  std::vector<CXString> categories;
  // A path of a single name, so each keyword makes a category of one level.
  for (const CXString& keyword : keywords) categories.push_back(categoryPath({&keyword, 1}));
  if (options.keywordCategories) CFilterModule::SetStringField(record, kCategories, lines(categories));
  // Does not depend on the option for keyword categories.
  if (!info.jobName.isEmpty()) assignJobCategories(record, info.jobName);
}
