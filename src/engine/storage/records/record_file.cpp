#include "engine/storage/records/record_file.h"

#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/progress_meter.h"

using namespace storage;

namespace {

constexpr uint64_t kCompactionPortion = uint64_t{16} << 20;

}  // namespace

void CRecordFile::onEmpty() { RecordStore::create(file()); }

void CRecordFile::onOpen() {
  store_ = RecordStore::open(file());
  const bool isWhole = !file().container().mayBeTorn() || store_->agreesWithBlocks();
  openBatches_ = store_->isMarkedAsChanging() || !isWhole ? 1 : 0;
}

void CRecordFile::onDelete() { RecordStore::deleteIndexes(file()); }

HRESULT CRecordFile::newRecordID(int32_t* id) {
  return changing([&] { *id = store_->newID(); });
}

HRESULT CRecordFile::continueBehind(int32_t id, int32_t* last) {
  return changing([&] { *last = store_->continueBehind(id); });
}

HRESULT CRecordFile::getLastID(int32_t* last) {
  return reading([&] { *last = store_->lastID(); });
}

template <typename Work>
HRESULT CRecordFile::changingBlocks(Work&& work) {
  bool damaged = false;
  const HRESULT result = changing([&] {
    work();
    damaged = store_->hasFoundDamage();
  });
  if (damaged) owner()->handleDamage();
  return result;
}

HRESULT CRecordFile::write(Write operation, int32_t id, PackView record) {
  return changingBlocks([&] {
    require(static_cast<bool>(record), Fault::kBadArgument);
    if (file().container().byteOrder() == std::endian::native) return (*store_.*operation)(id, record.bytes());
    const Pack swapped = Pack::copyOf(record);
    check(swapped && upkSwap(swapped.get(), false));
    (*store_.*operation)(id, swapped.bytes());
  });
}

HRESULT CRecordFile::addRecord(int32_t id, PackView record) { return write(&RecordStore::add, id, record); }

HRESULT CRecordFile::addRecord(int32_t id, IPack* record) { return addRecord(id, packs::LockedBytes(record).view()); }

HRESULT CRecordFile::writeRecord(int32_t id, PackView record) { return write(&RecordStore::replace, id, record); }

HRESULT CRecordFile::writeRecord(int32_t id, IPack* record) {
  return writeRecord(id, packs::LockedBytes(record).view());
}

HRESULT CRecordFile::readRecord(int32_t id, Pack* record) {
  return reading([&] {
    const std::vector<uint8_t> data = store_->read(id);
    *record = Pack::copyOf(PackView(data));
    require(static_cast<bool>(*record), Fault::kDamaged);
    if (file().container().byteOrder() != std::endian::native) check(upkSwap(record->get(), true));
  });
}

HRESULT CRecordFile::readRecord(int32_t id, IPack** record) {
  *record = nullptr;
  Pack pack;
  return FAILED(readRecord(id, &pack)) ? E_FAIL : newPack(pack.bytes()).handOut(record);
}

HRESULT CRecordFile::visitRecords(std::span<const int32_t> ids, const IStoredRecords::Visitor& visit,
                                  int32_t* visited) {
  *visited = 0;
  return reading([&] {
    if (file().container().byteOrder() != std::endian::native) return;
    for (const int32_t id : ids) {
      const std::optional<std::vector<uint8_t>> data = store_->readIfSound(id);
      if (!data || !visit(PackView(*data))) return;
      ++*visited;
    }
  });
}

HRESULT CRecordFile::deleteRecord(int32_t id, bool keep, IIDList* relatedIDs) {
  if (!keep || !keepsDeletedRecords_) return changingBlocks([&] { store_->remove(id); });
  return guarded([&] {
    const std::vector<int32_t> related = relatedIDs ? readList(relatedIDs) : std::vector<int32_t>();
    check(changingBlocks([&] { store_->removeRecoverably(id, related); }));
  });
}

// A repair begins its batch on a file that may be unusable.
HRESULT CRecordFile::beginBatch() {
  const HRESULT result = isUnusable() ? S_OK : changing([&] { store_->markAsChanging(true); });
  if (SUCCEEDED(result)) ++openBatches_;
  return result;
}

HRESULT CRecordFile::endBatch() {
  return changing([&] {
    if (openBatches_ > 0) --openBatches_;
    store_->markAsChanging(openBatches_ > 0);
  });
}

HRESULT CRecordFile::isMarkedAsChanging(bool* marked) {
  *marked = isUnusable() || openBatches_ > 0;
  return S_OK;
}

// A repair sizes its progress bar by the counts, so an unusable file answers too.
HRESULT CRecordFile::getRecordCount(int32_t* count) {
  *count = 0;
  return isUnusable() ? S_OK : reading([&] { *count = static_cast<int32_t>(store_->count()); });
}

HRESULT CRecordFile::readFrom(int64_t lowestID, int32_t* cursor, IPack** record, int32_t* id) {
  *record = nullptr;
  const HRESULT result = reading([&] {
    const auto next = lowestID > INT32_MAX ? std::nullopt : store_->firstIDFrom(static_cast<int32_t>(lowestID));
    require(next.has_value(), Fault::kNotFound);
    *cursor = *next;
    setOptional(id, *next);
  });
  return FAILED(result) ? result : readRecord(*cursor, record);
}

HRESULT CRecordFile::getFirstRecord(int32_t* cursor, IPack** record, int32_t* id) {
  return readFrom(INT32_MIN, cursor, record, id);
}

HRESULT CRecordFile::getNextRecord(int32_t* cursor, IPack** record, int32_t* id) {
  return readFrom(int64_t{*cursor} + 1, cursor, record, id);
}

HRESULT CRecordFile::getRecordIDs(int32_t position, int32_t count, int32_t* ids, int32_t* copied) {
  *copied = 0;
  return reading([&] {
    require(position >= 0 && count >= 0, Fault::kBadArgument);
    store_->readIDs(position, count, [&](int32_t id) { ids[(*copied)++] = id; });
  });
}

HRESULT CRecordFile::findRecord(int32_t id, bool* found, int32_t* position) {
  return reading([&] {
    if (!position) return setOptional(found, store_->firstIDFrom(id) == id);
    const KeySet::Place place = store_->find(id);
    setOptional(found, place.found);
    setOptional(position, place.position);
  });
}

HRESULT CRecordFile::getDataSize(int64_t* bytes) {
  return reading([&] { *bytes = static_cast<int64_t>(store_->liveBytes()); });
}

HRESULT CRecordFile::getReclaimableSize(int64_t* bytes) {
  return reading([&] { *bytes = static_cast<int64_t>(store_->reclaimableBytes()); });
}

HRESULT CRecordFile::setRecordRecovery(int32_t value) {
  keepsDeletedRecords_ = value != 0;
  return S_OK;
}

HRESULT CRecordFile::getRecoverableCount(int32_t* count) {
  return reading([&] { *count = static_cast<int32_t>(store_->recoverableCount()); });
}

HRESULT CRecordFile::takeBackRecord(bool* found, int32_t* id, IIDList** relatedIDs) {
  *found = false;
  *relatedIDs = nullptr;
  return guarded([&] {
    const CInterfacePtr<IIDList> list = newIDList();
    check(list != nullptr);
    std::optional<RecordStore::Recovered> recovered;
    check(changingBlocks([&] { recovered = store_->recoverOne(); }));
    if (!recovered) return;
    addToList(list, recovered->relatedIDs);
    *found = true;
    *id = recovered->id;
    check(list.handOut(relatedIDs));
  });
}

// The mark of an unfinished change is off while a portion is committed: the file is whole then.
HRESULT CRecordFile::commitCompaction() {
  if (FAILED(changing([&] { store_->markAsChanging(false); }))) return E_FAIL;
  const HRESULT committed =
      guarded([&] { file().container().commitPortion(std::min(kCompactionPortion, store_->liveBytes())); });
  const HRESULT marked = changing([&] { store_->markAsChanging(openBatches_ > 0); });
  return FAILED(committed) ? committed : marked;
}

HRESULT CRecordFile::compact(IProgress* progress) {
  ProgressMeter meter(progress);
  bool interrupted = false;
  bool finished = false;
  while (!finished) {
    if (FAILED(commitCompaction())) return E_FAIL;
    bool stopped = false;
    const HRESULT result = changing([&] {
      finished = store_->compact(kCompactionPortion, [&] {
        interrupted = FAILED(owner()->checkInterrupt());
        stopped = interrupted || !meter.advance();
        return !stopped;
      });
    });
    if (FAILED(result)) return result;
    finished = finished || stopped;
  }
  return interrupted ? E_FAIL : S_OK;
}

HRESULT CRecordFile::checkAndRepair(IProgress* progress) {
  ProgressMeter meter(progress);
  return replacing([&] {
    store_ = RecordStore::rebuild(file(), [&] { return meter.advance(); });
    openBatches_ = std::min<int32_t>(openBatches_, 1);  // only the repair's own batch is still open
    store_->markAsChanging(openBatches_ > 0);
  });
}

HRESULT CRecordFile::prepareReorganization(int32_t, bool) { return report(StorageError(Fault::kNotSupported)); }

HRESULT CRecordFile::reorganize(int32_t, bool, int32_t, int32_t) { return report(StorageError(Fault::kNotSupported)); }
