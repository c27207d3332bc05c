// The life of the collection, its identity and its listeners.
#include <ranges>

#include "interfaces/notify/super_collection_events.h"
#include "interfaces/notify/update_source.h"
#include "model/collection/binding.h"
#include "model/record/new_object.h"
#include "model/record/records_error.h"

namespace {

/// So that a super collection which outlives the wrapper does not keep calling the wrapper's listeners.
void stopListening(IAssetTagSuperCollection* records, IUnknown* listener) {
  const ErrorSilencer quiet;
  const auto source = queryInterface<IUpdateSource>(records);
  if (source && listener) source->removeListener(listener);
}

/// A super collection of served catalogs would close the records of its members, which belong to their collections. The
/// first catalog goes last, since the super collection lives on its connection.
void releaseServedCatalogs(IAssetTagSuperCollection* records) {
  const ErrorSilencer mayBeGone;
  CListOf<int32_t> ids;
  CMultiCatalogCollection::createCatalogMap(records, &ids);
  for (const int32_t id : std::views::reverse(ids.items())) records->removeCatalogByID(id);
}

}  // namespace

bool CMultiCatalogCollection::createLocalMultiCatalogCollection(CMultiCatalogCollection** collection) {
  *collection = nullptr;
  CPictaraSession* session = CPictaraSession::peekLocalPictaraSession();
  return session && session->newMultiCatalogCollection(collection);
}

CMultiCatalogCollection::CMultiCatalogCollection() : CObjectHeap("MultiCatalogCollection") {}

CMultiCatalogCollection::~CMultiCatalogCollection() { reset(); }

bool CMultiCatalogCollection::initialize(IRef* parent, CPictaraSession* session, CServer* server,
                                         IAssetTagSuperCollection* records, bool closes) {
  if (!session || !records) return fail(ClassesError::kBadArgument);
  const auto binding = std::make_shared<Binding>();
  binding->parent = parent;
  binding->session = session;
  binding->server = server;
  binding->records = records;
  binding->id.bind(records);
  binding->closes = closes;
  binding->sets = std::make_unique<AllowedSets>(session, records);
  const bool listening = binding->sets->listen();

  reset();
  const std::scoped_lock guard(lock_);
  binding_ = binding;
  remote_ = server != nullptr;
  return listening;
}

void CMultiCatalogCollection::unbind() {
  std::unique_lock guard(lock_);
  const auto binding = std::exchange(binding_, nullptr);
  const auto recordListener = std::move(recordListener_);
  const auto catalogListener = std::move(catalogListener_);
  guard.unlock();

  if (!binding) return;
  stopListening(binding->records, recordListener);
  stopListening(binding->records, catalogListener);
  if (!binding->closes) return;
  if (binding->server) releaseServedCatalogs(binding->records);
  binding->records->reset();
}

void CMultiCatalogCollection::reset() { end(false); }

bool CMultiCatalogCollection::close() {
  end(true);
  return true;
}

void CMultiCatalogCollection::end(bool closesMembers) {
  const std::scoped_lock membership(membershipLock_);
  // The session and the server must outlast the members.
  const auto binding = peekBinding();
  unbind();

  std::unique_lock guard(lock_);
  const std::vector<Member> members = std::exchange(members_, {});
  guard.unlock();
  for (const Member& member : members) {
    if (member.collection->leave() && closesMembers) member.collection->closeWithCatalog();
  }
}

bool CMultiCatalogCollection::goOnWith(CServer* server, const std::vector<int32_t>& databaseIDs,
                                       CMultiCatalogCollection** former) {
  CRefPtr<CMultiCatalogCollection> other;
  if (!server->newMultiCatalogCollection(other.out())) return false;
  int32_t count = 0;
  if (!other->addRemoteDatabases(CListOf<int32_t>(databaseIDs)) || !other->countCatalogs(&count) ||
      std::cmp_not_equal(count, databaseIDs.size())) {
    other->close();
    return false;
  }
  goOnAs(std::move(other), former);
  return true;
}

void CMultiCatalogCollection::goOnAs(CRefPtr<CMultiCatalogCollection> other, CMultiCatalogCollection** former) {
  const std::scoped_lock membership(membershipLock_);
  std::unique_lock guard(lock_);
  std::swap(binding_, other->binding_);
  std::swap(members_, other->members_);
  const auto recordListener = std::exchange(recordListener_, nullptr);
  const auto catalogListener = std::exchange(catalogListener_, nullptr);
  liveFilter_.clear();
  unfiltered_.reset();
  searches_.clear();
  guard.unlock();
  stopListening(other->peekIAssetTagSuperCollection(), recordListener);
  stopListening(other->peekIAssetTagSuperCollection(), catalogListener);
  if (recordListener) setRecordListener(recordListener);
  if (catalogListener) setCatalogListener(catalogListener);
  giveRef(std::move(other), former);
}

void CMultiCatalogCollection::handleClosingProc(void* context) {
  static_cast<CMultiCatalogCollection*>(context)->unbind();
}

std::shared_ptr<const CMultiCatalogCollection::Binding> CMultiCatalogCollection::peekBinding() {
  const std::scoped_lock guard(lock_);
  return binding_;
}

std::shared_ptr<const CMultiCatalogCollection::Binding> CMultiCatalogCollection::open() {
  auto binding = peekBinding();
  if (!binding) reportError(RecordsError::kCollectionNotOpen);
  return binding;
}

bool CMultiCatalogCollection::getPictaraSession(CPictaraSession** session) {
  const auto binding = open();
  return binding && shareRef(binding->session, session);
}

bool CMultiCatalogCollection::getServer(CServer** server) {
  const auto binding = open();
  return binding && shareRef(binding->server, server);
}

bool CMultiCatalogCollection::getAssetTagSuperCollection(IAssetTagSuperCollection** records) {
  const auto binding = open();
  return binding && (!records || shareRef(binding->records, records));
}

bool CMultiCatalogCollection::getParent(IRef** parent) {
  const auto binding = peekBinding();
  return shareRef(binding ? binding->parent : nullptr, parent);
}

CPictaraSession* CMultiCatalogCollection::peekPictaraSession() {
  const auto binding = peekBinding();
  return binding ? binding->session.get() : nullptr;
}

IAssetTagSuperCollection* CMultiCatalogCollection::peekIAssetTagSuperCollection() {
  const auto binding = peekBinding();
  return binding ? binding->records.get() : nullptr;
}

bool CMultiCatalogCollection::isRemote() {
  const std::scoped_lock guard(lock_);
  return remote_;
}

uint32_t CMultiCatalogCollection::getID() {
  const auto binding = open();
  return binding ? binding->id.value() : 0;
}

uint32_t CMultiCatalogCollection::hashCode() {
  const uint32_t id = getID();
  return id == 0 ? 0 : identityHash(id);
}

bool CMultiCatalogCollection::equals(CMultiCatalogCollection* other) {
  return other && hashCode() == other->hashCode();
}

template <class Listener>
bool CMultiCatalogCollection::setListener(Listener* listener, CInterfacePtr<Listener>* stored) {
  const auto binding = open();
  const auto source = binding ? binding->records.template as<IUpdateSource>() : nullptr;
  if (!source) return false;
  std::unique_lock guard(lock_);
  const auto previous = std::exchange(*stored, listener);
  guard.unlock();
  const bool removed = !previous || SUCCEEDED(source->removeListener(previous));
  return listener ? SUCCEEDED(source->addListener(Listener::kIID, listener)) : removed;
}

bool CMultiCatalogCollection::setRecordListener(INotifySuperCollectionRecords* listener) {
  return setListener(listener, &recordListener_);
}

bool CMultiCatalogCollection::setCatalogListener(INotifyClosingSC* listener) {
  return setListener(listener, &catalogListener_);
}
