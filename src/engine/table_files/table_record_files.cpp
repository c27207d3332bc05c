#include "engine/table_files/table_record_files.h"

#include "base/error/error.h"
#include "engine/storage/index/string_index.h"
#include "engine/storage/master/definition_keys.h"
#include "engine/storage/records/record_file.h"

using namespace storage;

namespace {

constexpr FourCC kRecords = definition_key::kRecordFile;
constexpr FourCC kBlobRecords = "BlbR"_fcc;
constexpr FourCC kViewPermissions = "VPrm"_fcc;

}  // namespace

CInterfacePtr<IRecordFile> CTableRecordFiles::openRecordFile(FourCC key, bool readOnly, bool* damaged) {
  const CInterfacePtr<IRecordFile> file = makeObject<CRecordFile>();
  const bool opened = listing(key).open(*file, !readOnly);
  if (key == kRecords) hasRecordFile_ = opened;

  int32_t recovery = 0;
  check(masterTable_->getTableRecordRecovery(tableName_, &recovery));
  check(file->setRecordRecovery(recovery));
  bool unfinished = false;
  check(file->isMarkedAsChanging(&unfinished));
  if (unfinished) setOptional(damaged, true);
  return file;
}

CInterfacePtr<IStringIndex> CTableRecordFiles::openStringIndex(bool readOnly) {
  const CInterfacePtr<IStringIndex> index = makeObject<CStringIndex>();
  listing(kViewPermissions).open(*index, !readOnly);
  return index;
}

bool CTableRecordFiles::openFiles(bool readOnly, bool* damaged) {
  if (filesOpen_) return true;
  filesOpen_ = SUCCEEDED(guarded([&] {
    if (!recordFile_) recordFile_ = openRecordFile(kRecords, readOnly, damaged);
    if (!stringIndex_) stringIndex_ = openStringIndex(readOnly);
  }));
  return filesOpen_;
}

bool CTableRecordFiles::getRecordFile(IRecordFile** file) const {
  if (!recordFile_) return fail(Fault::kBadArgument);
  return SUCCEEDED(recordFile_.handOut(file));
}

bool CTableRecordFiles::getStringIndex(IStringIndex** index) const {
  if (!stringIndex_) return fail(Fault::kBadArgument);
  return SUCCEEDED(stringIndex_.handOut(index));
}

bool CTableRecordFiles::deleteFiles() {
  filesOpen_ = false;
  return SUCCEEDED(guarded([&] {
    for (const FourCC key : {kRecords, kBlobRecords}) {
      if (!listing(key).number()) continue;
      const auto file = key == kRecords && recordFile_ ? std::move(recordFile_) : openRecordFile(key, false, nullptr);
      listing(key).unlist();  // first, since a mirror may refuse it
      check(file->deleteFile());
      hasRecordFile_ = false;
    }
    if (!listing(kViewPermissions).number()) return;
    const auto index = stringIndex_ ? std::move(stringIndex_) : openStringIndex(false);
    check(index->deleteIndex());
    listing(kViewPermissions).unlist();
  }));
}
