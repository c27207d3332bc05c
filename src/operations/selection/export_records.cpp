// Exporting records and categories into a text file.
#include <cerrno>

#include "base/error/error.h"
#include "base/file/file_error.h"
#include "base/product/product_info.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/values/data_stream.h"
#include "operations/catalogs/catalog_files.h"
#include "operations/dialogs/export_format_dialog.h"
#include "operations/exchange/export.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "platform/com/com_object.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "services/layout/super_layout.h"

namespace {

/// A buffered stream that is only appended to, and takes the place of its file with `commit`. A file that has appeared
/// there meanwhile stays.
class ExportFile final : public ComObject<IDataStream> {
 public:
  static CInterfacePtr<ExportFile> create(const osFileSpec& path) {
    // Comes before the file is opened, so a path that holds a catalog is refused untouched.
    if (!checkReplacesNoCatalog(path)) return nullptr;
    const auto file = makeObject<ExportFile>(path);
    if (file->file_) return file;
    // Relies on errno from the failed opening, so no other call may come between that and this
    // line.
    reportError(Error::kFileNotFound, path, SystemError{errno});
    return nullptr;
  }

  explicit ExportFile(const osFileSpec& path)
      : path_(path), isNew_(platform::isMissing(path.toUtf8())), file_(path.toUtf8()) {}

  bool commit() {
    // What is still in the buffer has to reach the file before this takes its place.
    if (FAILED(flush())) return false;
    return (isNew_ ? file_.commitAsNew() : file_.commit()) || failFileOperation(Error::kCannotChangeFile, path_);
  }

  // Size and position are the same number, as writing happens at the end alone.
  HRESULT getSize(uint64_t* size) override { return getPosition(size); }
  HRESULT setSize(uint64_t size) override { return setPosition(size); }
  HRESULT getPosition(uint64_t* position) override {
    *position = size_;
    return S_OK;
  }
  HRESULT setPosition(uint64_t position) override {
    // After ten bytes, position 10 is accepted and 9 or 11 is reported as a bad parameter. So move
    // succeeds just for a distance of 0.
    return toResult(position == size_ || reportError(Error::kFileBadParameter, path_));
  }
  HRESULT move(int64_t distance) override { return setPosition(size_ + distance); }
  HRESULT read(void*, uint64_t) override { return fail(Error::kFileAccessDenied, path_); }

  HRESULT write(const void* data, uint64_t count) override {
    buffer_.append(static_cast<const char*>(data), count);
    // Counts the bytes at once, also those that are still in the buffer, so getPosition is right
    // between two flushes.
    size_ += count;
    return buffer_.size() < kBufferSize ? S_OK : flush();
  }

  HRESULT flush() override {
    if (!file_.write(buffer_)) return toResult(failFileOperation(Error::kReadWriteFailed, path_));
    buffer_.clear();
    return S_OK;
  }

 private:
  static constexpr size_t kBufferSize = 256 * 1024;

  const osFileSpec path_;
  // Declared before file_ and therefore set before it, so it tells whether the path was free
  // before the AtomicFile was made.
  const bool isNew_;
  platform::AtomicFile file_;
  std::string buffer_;
  uint64_t size_ = 0;
};

CInterfacePtr<ExportFile> beginExport(CAppEnv* env, const osFileSpec& path, bool interactive, bool* utf8) {
  // The question comes first, so an export that the user declines has created no file. Without
  // interaction the caller's utf8 holds.
  return !interactive || CSelectionHelper::getUTFWarning(env, utf8) ? ExportFile::create(path) : nullptr;
}

bool mergeRecordFields(IAssetTagSuperCollection* collection, CSuperLayout* merged) {
  int32_t count = 0;
  if (FAILED(collection->countCatalogs(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    int32_t id = 0;
    // The id goes with the fields, so the merged layout can tell the catalogs apart. The first
    // failure ends the loop and leaves the layout partly filled, which the callers answer by
    // giving up.
    if (FAILED(collection->getIndCatalog(index, catalog.out(), &id, nullptr, nullptr)) ||
        !merged->appendAllFields(catalog, id)) {
      return false;
    }
  }
  return true;
}

bool mergeCategoryFields(const tSimpleCategoryRec& section, CSuperLayout* merged) {
  CInterfacePtr<ITableLayout> layout;
  int32_t count = 0;
  if (FAILED(section.catalog->getCategoryLayout(layout.out())) || FAILED(layout->getFieldCount(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    GUID field;
    if (FAILED(layout->getIndFieldGUID(index, &field)) ||
        !merged->appendOneField(field, field, layout, section.catalogID)) {
      return false;
    }
  }
  return true;
}

}  // namespace

bool CSelectionHelper::getUTFWarning(CAppEnv* env, bool* utf8) {
  int32_t stored = 0;
  // The stored choice replaces what the caller passed in and is what the dialog starts from.
  // Without a user interface it is the answer.
  if (FAILED(env->options->getOptionIntegerValue(option_id::kExportAsUTF8, &stored))) return false;
  *utf8 = stored != 0;
  if (updGetProductHasUI() && !CExportFormatDialog::ask(utf8)) return false;
  // Reached after consent, so a declined dialog leaves the stored option as it was.
  return SUCCEEDED(env->options->setOptionIntegerValue(option_id::kExportAsUTF8, *utf8));
}

bool CSelectionHelper::ExportSelectedAssetTags(CAppEnv* env, const osFileSpec& path, bool allRecords, bool interactive,
                                               bool utf8) {
  const auto file = beginExport(env, path, interactive, &utf8);
  if (!file) return false;
  // Declared before the exporter that gets its address, so it is destroyed after it.
  CSuperLayout merged;
  CExport exporter;
  // Records of several catalogs need one common layout, which must be complete before the exporter
  // starts. A single catalog is passed on as it is.
  const bool ready =
      superCollection_
          ? mergeRecordFields(superCollection_, &merged) &&
                exporter.initializeMerged(&merged, env, file, utf8, LayoutKind::kRecords, !interactive)
          : exporter.initialize(env, catalog_, categories_, file, utf8, LayoutKind::kRecords, !interactive);
  const auto ExportRecord = [&](const SelectedRecord& record) {
    const bool written = exporter.exportAssetTag(record.tag, record.catalog, record.categories);
    // A stream that fails counts as a cancelled run, so the check below returns before anything is
    // committed.
    cancelled_ = exporter.streamFailed();
    return written;
  };
  // Records that have been deleted since the list was made are passed over and do not count as
  // failed.
  const uint32_t flags = run_flag::kWithoutGone | run_flag::allRecordsIf(allRecords);
  if (!ready || !DoOnSelectionHelper({SelectionText::kExporting, flags, ExportRecord}) || cancelled_) return false;
  // When some records have failed, an existing file is kept rather than replaced by an incomplete
  // export. Where there is none, the part that succeeded is still committed.
  if (failed_ > 0 && !platform::isMissing(path.toUtf8())) return fail(SelectionError::kExportIncomplete, path);
  return file->commit() && exporter.checkAllWasWritten();
}

bool CSelectionHelper::ExportSelectedCategories(CAppEnv* env, const osFileSpec& path,
                                                const std::vector<int32_t>* categoryIDs, bool interactive, bool utf8,
                                                bool visibleOnly) {
  const auto file = beginExport(env, path, interactive, &utf8);
  CExport exporter;
  // The chain stops at the first step that fails, so the file is committed only after the exporter
  // has finished. Without a list of ids the choice is nullopt.
  return file && exporter.initialize(env, catalog_, categories_, file, utf8, LayoutKind::kCategories, !interactive) &&
         exporter.exportCategories(categoryIDs ? CExport::CategoryChoice(*categoryIDs) : std::nullopt, 0,
                                   visibleOnly) &&
         file->commit() && exporter.checkAllWasWritten();
}

bool CSelectionHelper::ExportSelectedCategoriesSC(CAppEnv* env, const osFileSpec& path,
                                                  const std::vector<tCategoryRec>* categories, bool interactive,
                                                  bool utf8, bool visibleOnly) {
  if (!sections_) return fail(Error::kBadArgument);
  const auto file = beginExport(env, path, interactive, &utf8);
  if (!file) return false;
  CSuperLayout merged;
  int32_t total = 0;
  // The layout must know the fields of all sections before the first category is written, hence a
  // loop of its own.
  for (const tSimpleCategoryRec& section : *sections_) {
    if (!mergeCategoryFields(section, &merged)) return false;
    total += section.rows;
  }
  std::vector<tCategoryRec> chosen = categories ? *categories : std::vector<tCategoryRec>();
  // Unused places in the list would otherwise count towards the total.
  std::erase_if(chosen, [](const tCategoryRec& entry) { return entry.categoryID == tCategoryRec::kUnused; });
  // Sections with 10 and 5 rows give a total of 15, but with three chosen categories it is 3.
  if (categories) total = static_cast<int32_t>(chosen.size());

  CExport exporter;
  if (!exporter.initializeMerged(&merged, env, file, utf8, LayoutKind::kCategories, !interactive)) return false;
  for (const tSimpleCategoryRec& section : *sections_) {
    std::vector<int32_t> ids;
    for (const tCategoryRec& entry : chosen) {
      if (entry.catalogID == section.catalogID) ids.push_back(entry.categoryID);
    }
    // A section without a chosen category gets an empty list here, which is not the same as
    // nullopt, the value for no choice at all.
    const auto choice = categories ? CExport::CategoryChoice(ids) : std::nullopt;
    if (!exporter.exportCategoriesOfCatalog(section.catalog, section.categories, choice, total, visibleOnly))
      return false;
  }
  return file->commit() && exporter.checkAllWasWritten();
}
