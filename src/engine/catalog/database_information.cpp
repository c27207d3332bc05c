// Where the catalog is, what it can do, and figures about it.
#include "base/com/registry.h"
#include "base/product/product_info.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "engine/storage/index/sort_map.h"
#include "engine/storage/io/guarded.h"
#include "engine/storage/records/page_survey.h"
#include "platform/system/file_system.h"

namespace {

// Answers questions about this catalog and about files that aren't open yet. What needs the
// container checks the catalog's state first, and the figures are gathered inside reading(). The
// kind of a file is decided by its first four bytes, and if they say nothing, by a search for the
// page structure through a read-only view of the stream. A location is kept as a record of class,
// path and saved file reference: loadLocation opens by the reference, while isSameLocation goes by
// the path.
constexpr FourCC kCatalogTypeCode = ".kcf"_fcc;
constexpr FourCC kBackupTypeCode = "PcBk"_fcc;
constexpr int64_t kKilobyte = 1024;

/// Users of a server can name any file, again and again.
constexpr uint64_t kMostSearchedByServer = uint64_t{64} << 20;

HRESULT answerYes(bool* answer) {
  *answer = true;
  return S_OK;
}

// Rounds down and stops at the largest int32_t: 2047 bytes give 1, and 3 TB, which would be
// 3,221,225,472, give 2,147,483,647.
int32_t kilobytesOf(int64_t bytes) { return static_cast<int32_t>(std::min<int64_t>(bytes / kKilobyte, INT32_MAX)); }

/// A file as the container's code reads it, but without a lock, and without the journal beside it: that may be another
/// program's. What is behind the limit seems not to be there.
class PlainFile final : public storage::File {
 public:
  explicit PlainFile(IDataStream* stream, uint64_t limit = UINT64_MAX) : stream_(stream), limit_(limit) {}

  bool isWritable() const override { return false; }
  uint64_t size() override {
    const std::optional<uint64_t> bytes = streams::size(stream_);
    storage::require(bytes.has_value(), storage::Fault::kReadFailed);
    return std::min(*bytes, limit_);
  }
  void read(uint64_t offset, storage::MutableBytes bytes) override {
    const uint64_t end = size();
    // A read across the end gets zeros for the rest: of 200 bytes wanted at 900 in a file of 1000,
    // 100 are read and 100 are zeros. Comparing first keeps `end - offset` from wrapping around,
    // and a read wholly behind the end doesn't touch the stream.
    const size_t length = offset < end ? std::min<uint64_t>(bytes.size(), end - offset) : 0;
    std::ranges::fill(bytes.subspan(length), 0);
    storage::require(length == 0 || streams::readAt(stream_, offset, bytes.first(length)), storage::Fault::kReadFailed);
  }
  // Changing calls end in an exception, so code that may write has to run inside storage::guarded.
  void write(uint64_t, storage::Bytes) override { refuse(); }
  void resize(uint64_t) override { refuse(); }
  void sync() override { refuse(); }

 private:
  [[noreturn]] static void refuse() { throw storage::StorageError(storage::Fault::kReadOnly); }

  const CInterfacePtr<IDataStream> stream_;
  const uint64_t limit_;
};

/// A file that doesn't begin as a catalog may be a damaged one, which opens and can be repaired. Only for a name that
/// promises one the whole file is looked through, or as much as a server takes the time for.
CatalogFileKind kindOfDamagedFile(IDataStream* stream, const CXString& path) {
  constexpr uint64_t kVersionAt = 4;
  // Stays kOther on each early return and also when the storage code throws, because the result of
  // guarded is dropped and the kind is set in the last step.
  auto kind = CatalogFileKind::kOther;
  const ErrorSilencer onlyAQuestion;
  storage::guarded([&] {
    const auto open = [&](uint64_t limit) {
      return storage::JournaledFile(storage::posixFileSystem(), std::make_unique<PlainFile>(stream, limit),
                                    path.toUtf8());
    };
    const storage::JournaledFile file = open(UINT64_MAX);
    // Catalogs consist of whole pages, so one byte too many already rules a file out before
    // anything is searched.
    if (file.size() % storage::kPageSize != 0) return;
    std::optional<CPageMaps::Format> format = storage::findPageList(file);
    if (!format && path.endsWith(CXString(kCatalogExtension), kCompareIgnoreCase)) {
      // The limit of 64 MB holds for the rescue search alone. `file` was opened without one, and
      // the version is read from there.
      const uint64_t limit = productInfo().isAnyServer() ? kMostSearchedByServer : UINT64_MAX;
      const auto rescued = storage::rescueHeader(open(limit), storage::surveyPages);
      if (rescued) format = rescued->format;
    }
    if (!format) return;
    std::array<uint8_t, sizeof(uint16_t)> version;
    file.read(kVersionAt, version);
    // Both conditions are needed for a backup, and the version is read in the byte order that the
    // page list was found in. Whatever else has a page list counts as a catalog.
    const bool isBackup =
        !format->wideEntries && storage::load<uint16_t>(version.data(), format->order) == kBackupFormatVersion;
    kind = isBackup ? CatalogFileKind::kBackup : CatalogFileKind::kCatalog;
  });
  return kind;
}

CXString formatVersionText(int32_t version) {
  return version == kCurrentFormatVersion ? u"7.0" : version == kOldFormatVersion ? u"6.0" : u"?";
}

}  // namespace

HRESULT CCommonDatabase::hasPropertiesDialog(bool* present) { return checkUsable() ? answerYes(present) : E_FAIL; }
HRESULT CCommonDatabase::canCompact(bool* possible) { return checkUsable() ? answerYes(possible) : E_FAIL; }
// This answer and the next two don't depend on the state, so a catalog that fails checkUsable gets
// a yes as well.
HRESULT CCommonDatabase::canRepair(bool* possible) { return answerYes(possible); }
HRESULT CCommonDatabase::canRebuild(bool* possible) { return answerYes(possible); }
HRESULT CCommonDatabase::canBackup(bool* possible) { return answerYes(possible); }

HRESULT CCommonDatabase::showPropertiesDialog(intptr_t owner) {
  if (!checkUsable()) return E_FAIL;
  const auto dialog = createInstance<IQorPropertiesDialog>(CLSID_QorDBPropDlgClient);
  if (!dialog) return fail(CatalogError::kMissingInterface);
  return dialog->show(this, owner);
}

HRESULT CCommonDatabase::getCommandsClassID(CLSID* id) {
  *id = CLSID_DBSelector;
  return S_OK;
}

HRESULT CCommonDatabase::getPropertiesDialogClassIDs(CLSID* server, CLSID* client) {
  *server = CLSID_QorDBPropDlgServer;
  *client = CLSID_QorDBPropDlgClient;
  return S_OK;
}

HRESULT CCommonDatabase::getSerial(int32_t* serial) {
  *serial = serial_;
  return S_OK;
}

HRESULT CCommonDatabase::getContainerMark(bool* marked) {
  return checkUsable() ? container_->getMarkFlag(marked) : E_FAIL;
}

HRESULT CCommonDatabase::getFileRef(IFileRef** file) { return checkUsable() ? container_->getFileRef(file) : E_FAIL; }

HRESULT CCommonDatabase::getFileRef(IFileRef** file, bool* known) {
  // Set before the file is asked for, so it is true even if that fails. The caller may pass null.
  if (known) *known = true;
  return getFileRef(file);
}

HRESULT CCommonDatabase::getFilePath(CXString* path) {
  CInterfacePtr<IFileRef> file;
  return SUCCEEDED(getFileRef(file.out())) ? file->getPath(path) : E_FAIL;
}

HRESULT CCommonDatabase::getFileKind(IFileRef* file, CatalogFileKind* kind) {
  *kind = CatalogFileKind::kOther;
  if (!file) return fail(CatalogError::kNullPointer);
  CInterfacePtr<IDataStream> stream;
  std::array<uint8_t, sizeof(FourCC)> head{};
  if (FAILED(file->openStream(StreamMode::kRead, stream.out())) || !streams::readAt(stream, 0, head)) return E_FAIL;

  const auto code = std::bit_cast<FourCC>(head);
  // Turned around after `code` was taken, so that both byte orders can be compared: a file that
  // begins with PcBk and one that begins with kBcP are both backups.
  std::ranges::reverse(head);
  const auto is = [&](FourCC type) { return code == type || std::bit_cast<FourCC>(head) == type; };
  if (is(kCatalogTypeCode)) *kind = CatalogFileKind::kCatalog;
  if (is(kBackupTypeCode)) *kind = CatalogFileKind::kBackup;
  if (*kind != CatalogFileKind::kOther) return S_OK;
  CXString path;
  if (FAILED(file->getPath(&path))) return E_FAIL;
  *kind = kindOfDamagedFile(stream, path);
  return S_OK;
}

HRESULT CCommonDatabase::getFormatVersion(int32_t* version, int32_t* minorVersion) {
  *version = 0;
  if (minorVersion) *minorVersion = 0;
  // In these two states the container isn't asked. The answer is version 0 and no error.
  if (state_ == State::kNew || state_ == State::kClosed) return S_OK;
  return container_->getFormatVersion(version, minorVersion);
}

HRESULT CCommonDatabase::getSortLanguages(std::vector<uint8_t>* languages) {
  *languages = listSortMapLanguages();
  return S_OK;
}

HRESULT CCommonDatabase::getClassID(CLSID* id) {
  *id = CLSID_QorDatabase;
  return toResult(checkOpen());
}

// The class and the path are what isSameLocation compares, and the saved file reference is what
// loadLocation opens. The path therefore has to stay in the record although loading doesn't read
// it.
HRESULT CCommonDatabase::saveLocation(IPack** location) {
  CInterfacePtr<IFileRef> file;
  CXString path;
  if (FAILED(getFileRef(file.out())) || FAILED(file->getPath(&path))) return E_FAIL;
  const auto savedFile = packs::save(file);
  if (!savedFile) return E_FAIL;
  return packs::record(kClassKey, CLSID_QorDatabase, kLocationKey, path, kFileKey, savedFile.get()).handOut(location);
}

HRESULT CCommonDatabase::loadLocation(IPack* location) {
  if (!checkNew()) return E_FAIL;
  // A location without a class is accepted as one of this class. A different class is a bad
  // argument.
  if (packs::find<GUID>(location, kClassKey).value_or(CLSID_QorDatabase) != CLSID_QorDatabase) {
    return fail(CatalogError::kBadArgument);
  }
  const auto savedFile = packs::getPack(location, kFileKey);
  const auto file = newFileRef();
  return savedFile && file && packs::load(file, savedFile) ? open(file) : E_FAIL;
}

HRESULT CCommonDatabase::isSameLocation(IPack* location, bool* same) {
  *same = false;
  CXString path;
  if (FAILED(getFilePath(&path))) return E_FAIL;
  const auto wanted = packs::find<CXString>(location, kLocationKey);
  // Stricter than loadLocation: a location without a class or a path is not the same, which is an
  // answer and no error.
  if (!wanted || packs::find<GUID>(location, kClassKey) != CLSID_QorDatabase) return S_OK;
  // One file may have several names, and another one may have got a name that this one had.
  std::string present;
  // Asks for the present path, as the file may have been renamed since it was opened.
  if (FAILED(storage::guarded([&] { present = container_->container().presentPath(); }))) return E_FAIL;
  const auto own = platform::fileStatus(present);
  // If the wanted name leads to a file, the identity of the two files decides, whatever their
  // names. If it leads to none, just the texts of the paths can be compared.
  const auto named = platform::fileStatus(wanted->toUtf8());
  *same = named ? own && own->isSameFile(*named) : *wanted == path;
  return S_OK;
}

HRESULT CCommonDatabase::getMemoryFigures(int32_t* usedInTotal, int32_t* usedByCatalog, int32_t* recommended,
                                          int32_t* required) {
  MemoryFigures figures;
  // The caller's four values are written after this has succeeded, so a failure leaves them as
  // they were.
  if (!reading([&] { return SUCCEEDED(container_->getMemoryFigures(&figures)); })) return E_FAIL;
  *usedInTotal = figures.usedInTotal;
  *usedByCatalog = figures.usedByContainer;
  *recommended = figures.recommended;
  *required = figures.required;
  return S_OK;
}

HRESULT CCommonDatabase::getDiskFigures(int32_t* reclaimable, int32_t* freeOnDisk) {
  return toResult(reading([&] {
    int32_t freePages = 0;
    if (FAILED(container_->getFreeSpace(&freePages))) return false;
    // The 64-bit constant keeps the product from overflowing: 3,000,000 pages give 3,072,000,000
    // bytes, more than an int32_t holds. The sum stays in bytes until the end, so that small
    // amounts from several tables aren't rounded away one by one.
    int64_t bytes = freePages * kKilobyte;
    for (const auto& table : allTables()) {
      int64_t inTable = 0;
      if (FAILED(table->getReclaimableSize(&inTable))) return false;
      bytes += inTable;
    }
    *reclaimable = kilobytesOf(bytes);
    // Free space that can't be found out is reported as 0 and doesn't fail the call.
    const auto onVolume = platform::freeSpace(container_->container().path());
    *freeOnDisk = kilobytesOf(static_cast<int64_t>(onVolume.value_or(0)));
    return true;
  }));
}

HRESULT CCommonDatabase::getDeletedRecordCount(int32_t* count) {
  *count = 0;
  return toResult(reading([&] {
    for (const auto& table : allTables()) {
      int32_t inTable = 0;
      // Tables that don't offer ITable are left out. After a failure `count` may hold the sum of
      // the tables before, so it is a total only with S_OK.
      const auto records = table.as<ITable>();
      if (records && FAILED(records->getRecoverableCount(&inTable))) return false;
      *count += inTable;
    }
    return true;
  }));
}

HRESULT CCommonDatabase::getStatistics(IPack** statistics) {
  int64_t size = 0;
  // The state is checked first, so the container isn't touched in a catalog that isn't usable.
  if (!checkUsable() || FAILED(container_->getFileSize(&size))) return E_FAIL;
  return packs::record(kFormatVersionKey, formatVersionText(formatVersion_), kCurrentSizeKey, size, kMaximumSizeKey,
                       getMaxCatalogSize())
      .handOut(statistics);
}
