/*
 * Turns the records or categories of a catalog into separated text lines on a stream, under a
 * header that names the columns. Preparing the object collects the columns and writes that header;
 * after that each record or category is formatted column by column into a line held in memory,
 * which goes to the stream only once it is complete. Before values can be read, every column is
 * matched to a field of the catalog at hand, and in a merged file this is repeated whenever the
 * catalog changes. State kept between lines covers the catalogs met, the shift and maximum of
 * category IDs, the first text that lost characters and whether the stream has failed.
 */
#include "operations/exchange/export.h"

#include <algorithm>
#include <unordered_set>

#include "base/categories/keyword_list.h"
#include "base/com/registry.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/code_page.h"
#include "cataloging/tag/tag_context.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/fields/common_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/export_format.h"
#include "operations/exchange/field_values.h"
#include "operations/exchange/import.h"
#include "operations/exchange/line_breaks.h"
#include "operations/operations_error.h"
#include "services/layout/super_layout.h"

using namespace export_format;

namespace {

constexpr int32_t kExportingCategories = 32828;

struct ListedCategory {
  KeywordRecord record;
  CXString name;
};

/// Parents come before their children.
std::optional<std::vector<ListedCategory>> listCategories(ICategories* categories, bool visibleOnly) {
  std::vector<ListedCategory> all;
  const auto note = [&](const KeywordRecord& record, bool visible, std::u16string_view name) {
    if (visible || !visibleOnly) all.push_back({record, name});
    return true;
  };
  // No value means that the traversal failed; a catalog without matching categories gives an empty
  // list instead.
  if (FAILED(categories->traverseCategories(false, 0, INT32_MAX, note))) return std::nullopt;
  return all;
}

// The set is both seed and result. One pass is enough because parents come first: with {5} given,
// 7 below 5 is added, and 9 below 7 then finds its parent already there.
void addDescendants(const std::vector<ListedCategory>& tree, std::unordered_set<int32_t>* ids) {
  for (const auto& [record, name] : tree) {
    if (ids->contains(record.parentID)) ids->insert(record.id);
  }
}

/// The chosen categories, the originals of the aliases among and below them, and all that lies above and below these.
std::unordered_set<int32_t> completeChoice(const std::vector<ListedCategory>& tree, std::span<const int32_t> chosen) {
  std::unordered_set<int32_t> ids(chosen.begin(), chosen.end());
  // There may be further aliases below an original.
  for (size_t known = 0; known < ids.size();) {
    known = ids.size();
    addDescendants(tree, &ids);
    for (const auto& [record, name] : tree) {
      if ((record.flags & kwAlias) && ids.contains(record.id)) ids.insert(record.originalID);
    }
  }
  // Going backwards meets children before parents, so a parent added here passes on its own parent
  // later in the same pass. This has to follow the loop above: ancestors added earlier would draw
  // in all their other descendants.
  for (auto category = tree.rbegin(); category != tree.rend(); ++category) {
    if (ids.contains(category->record.id)) ids.insert(category->record.parentID);
  }
  return ids;
}

}  // namespace

// Reserved characters are replaced after conversion, pair by pair, so kReserved and kSubstitutes
// must stay in step.
std::string CExport::token(const CXString& text) {
  std::string bytes = utf8_ ? text.toUtf8() : text::toForeign(text.view());
  // What an encoding lacks becomes a question mark.
  const bool isLossy = !utf8_ && std::ranges::count(bytes, '?') > std::ranges::count(text.view(), u'?');
  if (isLossy && !firstLossy_) firstLossy_ = text;
  for (size_t i = 0; i < kReserved.size(); ++i) std::ranges::replace(bytes, kReserved[i], kSubstitutes[i]);
  return bytes;
}

// A UTF-8 export has nothing to report, as token notes losses only for the other encoding.
bool CExport::checkAllWasWritten() const {
  return !firstLossy_ || reportError(DataError::kCharactersLost, *firstLossy_);
}

bool CExport::initialize(CAppEnv*, ICatalog* catalog, ICategories* categories, IDataStream* stream, bool utf8,
                         LayoutKind kind, bool noProgress) {
  const auto layout = layoutOf(catalog, kind);
  int32_t count = 0;
  if (!layout || FAILED(layout->getFieldCount(&count))) return false;
  for (int32_t i = 0; i < count; ++i) {
    Column column{};
    tTypedString type;
    bool named = false;
    if (FAILED(layout->getIndFieldGUID(i, &column.uid)) || FAILED(layout->getFieldType(column.uid, &type)) ||
        FAILED(layout->getFieldName(column.uid, oiuGetModuleDefaultLanguage(), &column.name, &named))) {
      return false;
    }
    column.type = type.type;
    columns_.push_back(std::move(column));
  }
  return writeHeader(stream, utf8, kind, noProgress) && useCatalog(catalog, categories);
}

bool CExport::initializeMerged(const CSuperLayout* layout, CAppEnv*, IDataStream* stream, bool utf8, LayoutKind kind,
                               bool noProgress) {
  merged_ = true;
  for (const auto& field : layout->getMasterFields()) {
    // Category paths get no column here, since exportAssetTag puts them at the end of each line.
    if (field.uid() == record_field_uid::kCategories) continue;
    Column& column = columns_.emplace_back(Column{field.uid(), field.name, field.type.type});
    // The order of the entries matters: useCatalog takes the first one that the catalog has.
    for (const tSuperFieldEntry& entry : field.entries) column.memberFields.push_back(entry.fieldUID);
  }
  // No catalog is chosen yet. The first call after this has to be exportAssetTag or
  // exportCategoriesOfCatalog, which choose one; the other exports rely on that having happened.
  return writeHeader(stream, utf8, kind, noProgress);
}

// Expects columns_ to be filled. The members are set first because token and writeLine depend on
// them.
bool CExport::writeHeader(IDataStream* stream, bool utf8, LayoutKind kind, bool noProgress) {
  stream_ = stream;
  utf8_ = utf8;
  kind_ = kind;
  noProgress_ = noProgress;

  std::string names;
  std::string uids;
  for (const Column& column : columns_) {
    // Looks at the UIDs rather than the names to tell the first column, because a first column
    // with an empty name would otherwise cost the second its separator.
    const std::string_view separator(&kSeparator, uids.empty() ? 0 : 1);
    names.append(separator).append(token(column.name));
    uids.append(separator).append(column.uid.toString());
  }
  // These extra columns must keep the order in which exportAssetTag and writeCategoryLine append
  // their items after the field values. The IDs on category lines and the paths on record lines
  // follow without a heading.
  names.append(1, kSeparator).append(kLineBreaksName);
  uids.append(1, kSeparator).append(kLineBreaksColumn.toString());
  if (kind == LayoutKind::kRecords) {
    names.append(1, kSeparator).append(kRecordNumberName);
    uids.append(1, kSeparator).append(kRecordNumberColumn.toString());
  }
  std::string header(kind == LayoutKind::kRecords ? kRecordVersions[static_cast<int>(t_VersionOfExportFormat::kV5)]
                                                  : kCategoryVersions[static_cast<int>(t_VersionOfExportFormat::kV6)]);
  if (utf8) header.append(1, kLineEnd).append(kUtf8);
  for (const std::string_view line : {kNames, {names}, kUIDs, {uids}, kData}) header.append(1, kLineEnd).append(line);
  return SUCCEEDED(stream->setPosition(0)) && writeLine(std::move(header));
}

bool CExport::useCatalog(ICatalog* catalog, ICategories* categories) {
  categories_ = categories;
  // The test of layout_ makes a catalog whose layout could not be had be tried again, instead of
  // passing as ready on the second call.
  if (layout_ && catalog == catalog_) return true;
  catalog_ = catalog;
  layout_ = layoutOf(catalog, kind_);
  if (!layout_) return fail(DataError::kNoCatalog);

  const auto isPresent = [&](const GUID& field) {
    bool present = false;
    return SUCCEEDED(layout_->hasField(field, &present)) && present;
  };
  fields_.clear();
  for (const Column& column : columns_) {
    // In a merged file with member fields A and B, a catalog that has only B gets B, and one with
    // neither gets no field. Otherwise the column's own UID is the field. fields_ keeps the same
    // indexes as columns_.
    const auto member = std::ranges::find_if(column.memberFields, isPresent);
    fields_.push_back(!merged_                              ? column.uid
                      : member == column.memberFields.end() ? std::nullopt
                                                            : std::optional(*member));
  }
  return true;
}

/// Each value is followed by a separator.
bool CExport::appendValues(FieldValues& values, std::string* line, LineBreaks* breaks) {
  for (size_t i = 0; i < columns_.size(); ++i) {
    // A column without a field here still yields an empty value, so that later values stay under
    // their headings.
    const auto text = fields_[i] ? values.formatFieldValue(*fields_[i], columns_[i].type) : CXString();
    if (!text) return false;
    // Must see the text before token replaces characters in it.
    breaks->note(columns_[i].uid, *text);
    line->append(token(*text)) += kSeparator;
  }
  return true;
}

bool CExport::writeLine(std::string line) {
  line += kLineEnd;
  // Once a write has failed, nothing more is sent to the stream.
  streamFailed_ = streamFailed_ || FAILED(stream_->write(line.data(), line.size()));
  return !streamFailed_;
}

// A false return while streamFailed is still false means that nothing of this record was written,
// so the caller can go on with the next.
bool CExport::exportAssetTag(IAssetTag* record, ICatalog* catalog, ICategories* categories) {
  if (merged_ && !useCatalog(catalog, categories)) return false;
  const auto information = queryInterface<IAssetInformation>(record);
  const auto assigned = queryInterface<IAssetTagCategories>(record);
  FieldValues values(layout_, information);
  std::string line;
  std::string paths;
  LineBreaks breaks;
  int32_t count = 0;
  int32_t number = 0;
  if (!appendValues(values, &line, &breaks) || FAILED(record->getRecordID(&number)) || !assigned ||
      FAILED(assigned->countCategories(&count))) {
    return false;
  }
  for (int32_t i = 0; i < count && categories_; ++i) {
    int32_t id = 0;
    bool exists = false;
    CXString path;
    // Chosen anew for each category, so that falling back to the other tree for one does not
    // affect the next.
    CInterfacePtr<ICategories> tree = categories_;
    if (FAILED(assigned->getCategoryID(i, &id)) || FAILED(tree->categoryExists(id, &exists))) return false;
    // The user may only have hidden it.
    if (!exists) tree = cataloging::categoriesInUse(catalog_, categories_);
    if (!exists && FAILED(tree->categoryExists(id, &exists))) return false;
    // A category found in neither tree is left out, but the record is still written.
    if (!exists) continue;
    if (FAILED(tree->getCategoryPath(id, &path))) return false;
    breaks.note(record_field_uid::kCategories, path);
    paths.append(1, kSeparator).append(token(path));
  }
  // The paths come last because their number varies. With | as separator, two values, two paths
  // and record 7 give: value|value|breaks|7|path|path.
  return writeLine(line + breaks.noted() + kSeparator + numberInFile(number) + paths);
}

bool CExport::exportCategoriesOfCatalog(ICatalog* catalog, ICategories* categories, CategoryChoice chosen,
                                        int32_t count, bool visibleOnly) {
  // If the highest ID written so far is 40, category 3 of the next catalog becomes 43, provided it
  // lies above kTopLevelCategory. For the first catalog the shift is 0.
  idOffset_ = highestID_;
  return useCatalog(catalog, categories) && exportCategories(chosen, count, visibleOnly);
}

bool CExport::exportCategories(CategoryChoice chosen, int32_t count, bool visibleOnly) {
  auto listed = listCategories(categories_, visibleOnly);
  if (!listed) return false;
  if (chosen) {
    // The choice is completed on the full tree, as the link between two visible categories may be
    // a hidden one. Hidden ones are still not written, because the visible list lacks them.
    const auto tree = visibleOnly ? listCategories(categories_, false) : listed;
    if (!tree) return false;
    const auto wanted = completeChoice(*tree, *chosen);
    std::erase_if(*listed, [&](const ListedCategory& category) { return !wanted.contains(category.record.id); });
  }

  // The dialog is created once and kept, so in a merged file one bar runs across all catalogs,
  // which is why its maximum then comes from the caller. If it cannot be created, the export goes
  // on without it.
  if (!noProgress_ && !progress_ && (progress_ = createInstance<IProgress>(CLSID_ProgressDialog))) {
    const CXString title = moduleString(kExportingCategories);
    progress_->init(&title, true, true);
    progress_->setMaximum(merged_ ? count : static_cast<int32_t>(listed->size()));
  }
  return std::ranges::all_of(
      *listed, [&](const auto& category) { return writeCategoryLine(category.record, category.name.view()); });
}

bool CExport::exportCategoryBranch(int32_t top) {
  const auto tree = listCategories(categories_, false);
  if (!tree) return false;
  std::unordered_set<int32_t> branch{top};
  addDescendants(*tree, &branch);
  std::vector<int32_t> originals;
  for (const auto& [record, name] : *tree) {
    const bool isAlias = (record.flags & kwAlias) && branch.contains(record.id);
    // Originals inside the branch are written with it anyway.
    if (isAlias && !branch.contains(record.originalID)) originals.push_back(record.originalID);
  }
  const auto others = originals.empty() ? std::unordered_set<int32_t>() : completeChoice(*tree, originals);
  const auto writeIf = [&](auto isWanted) {
    return std::ranges::all_of(*tree, [&](const ListedCategory& category) {
      return !isWanted(category.record.id) || writeCategoryLine(category.record, category.name.view());
    });
  };
  // Two passes keep the branch ahead of everything else. If 5 is the top, below 2, and its alias 6
  // has its original 8 below 2 as well, the lines come as 5, 6, 2, 8. The second condition keeps
  // categories in both sets from being written twice.
  return writeIf([&](int32_t id) { return branch.contains(id); }) &&
         writeIf([&](int32_t id) { return others.contains(id) && !branch.contains(id); });
}

// Parent and original IDs pass through here too, so references shift along with the IDs they point
// to. IDs up to kTopLevelCategory stay as they are in every catalog.
std::string CExport::idInFile(int32_t category) {
  const int32_t id = category > kTopLevelCategory ? category + idOffset_ : category;
  highestID_ = std::max(highestID_, id);
  return std::to_string(id);
}

// Record numbers can recur between catalogs, so those of later ones are prefixed with the
// catalog's position: record 7 stays "7" in the first and becomes "1", kNumberMark, "7" in the
// second. A new catalog is added after its position is taken, which is then the old size.
std::string CExport::numberInFile(int32_t record) {
  const auto catalog = std::ranges::find(catalogs_, catalog_) - catalogs_.begin();
  if (catalog == std::ssize(catalogs_)) catalogs_.push_back(catalog_);
  return (catalog > 0 ? std::to_string(catalog) + kNumberMark : std::string()) + std::to_string(record);
}

bool CExport::writeCategoryLine(const KeywordRecord& category, std::u16string_view name) {
  FieldValues values(layout_, categories_, category.id);
  std::string line;
  LineBreaks breaks;
  if (!appendValues(values, &line, &breaks)) return false;
  line += breaks.noted() + kSeparator + idInFile(category.id) + kSeparator + idInFile(category.parentID);
  // Only aliases have this further item, so its presence sets them apart on the line.
  if (category.flags & kwAlias) line += kSeparator + idInFile(category.originalID);
  if (!writeLine(std::move(line))) return false;
  if (!progress_) return true;

  progress_->addValue(1);
  progress_->setText(name);
  // Asked after the line has been written, so a cancel leaves the stream at the end of a whole
  // line.
  bool cancelled = false;
  progress_->isCancelled(&cancelled);
  return !cancelled || reportError(Error::kUserCancel);
}
