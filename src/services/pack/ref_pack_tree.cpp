/*
 * Keeps a pack either as its serialised form or as a list of items whose containers are packs of
 * their own. A form is split one level at a time, when something first needs the items, and is
 * rebuilt from them when a change has made it stale. Nested packs do not notify their parents: a
 * change takes a number from a shared clock, and an ancestor compares the latest number below it
 * with that of its form. Changes run from `beginChange` to `endChange` under `lock_`, and
 * `hasParent_` keeps a pack from being linked in two places.
 */
#include <algorithm>

#include "base/pack/pack_layout.h"
#include "base/values/pack_access.h"
#include "services/pack/ref_pack_object.h"

namespace {

// One counter serves all packs, so change numbers from different packs can be compared.
std::atomic<uint64_t> changeClock = 0;

void appendWord(std::vector<uint8_t>& bytes, uint32_t word) {
  const ByteSpan wordBytes = bytesOfValue(word);
  bytes.insert(bytes.end(), wordBytes.begin(), wordBytes.end());
}

/// Null unless the pack is an in-process one.
CRefPack* nodeOf(IPack* pack) {
  CRefPack* node = nullptr;
  if (const auto inProcess = queryInterface<IRefPack>(pack)) inProcess->getRefPack(&node);
  return node;
}

}  // namespace

CRefPack::CRefPack(ByteSpan binaryForm) {
  if (const PackView pack(binaryForm); pack) {
    kind_ = pack.type();
    form_ = OwnedHandle::copyOf(binaryForm);
  }
}

CInterfacePtr<CRefPack> rpkNewFromPack(IPack* source) {
  if (!source) return nullptr;
  // Locking an in-process pack's data would make other threads' changes fail meanwhile.
  CRefPack* const node = nodeOf(source);
  // The temporary `LockedBytes` lives to the end of the statement, long enough for the constructor
  // to copy the bytes.
  return node ? makeObject<CRefPack>(node->binaryForm()) : makeObject<CRefPack>(packs::LockedBytes(source).bytes());
}

// Adds no reference: the pointer is good only while the caller holds the pack by other means.
HRESULT CRefPack::getRefPack(CRefPack** pack) {
  *pack = this;
  return S_OK;
}

HRESULT CRefPack::getKind(FourCC* kind) {
  const Guard guard(lock_);
  *kind = kind_;
  return S_OK;
}

HRESULT CRefPack::isModified(bool* modified) {
  const Guard guard(lock_);
  *modified = modified_;
  for (const Item& item : items_) {
    // Stops asking after the first modified pack, as a later unmodified one would overwrite the
    // answer with false.
    if (!*modified && item.nested) item.nested->isModified(modified);
  }
  return S_OK;
}

// Setting marks this pack alone, since ancestors find out by asking; clearing goes down through
// the whole tree.
HRESULT CRefPack::setModified(bool modified) {
  const Guard guard(lock_);
  if (modified) {
    endChange();
    return S_OK;
  }
  modified_ = false;
  for (const Item& item : items_) {
    if (item.nested) item.nested->setModified(false);
  }
  return S_OK;
}

CRefPack::Bytes CRefPack::binaryForm() {
  const Guard guard(lock_);
  if (!split_) return {form_.bytes().begin(), form_.bytes().end()};

  Bytes bytes;
  uint32_t count = 0;
  appendWord(bytes, kind_);
  // Holds the place of the count, which is known only after the loop because items with an empty
  // form are skipped.
  appendWord(bytes, count);
  for (const Item& item : items_) {
    const Bytes form = item.binaryForm();
    if (form.empty()) continue;
    // The length leaves out the type word and the padding added below: a long has a form of 8
    // bytes and a length of 4.
    appendWord(bytes, static_cast<uint32_t>(form.size() - sizeof(FourCC)));
    if (kind_ == pack_type::kRecord) appendWord(bytes, item.key);
    bytes.insert(bytes.end(), form.begin(), form.end());
    bytes.resize(roundUpTo(bytes.size(), pack_layout::kWord));
    ++count;
  }
  std::memcpy(bytes.data() + pack_layout::kCountOffset, &count, sizeof count);
  return bytes;
}

uint64_t CRefPack::latestChange() {
  const Guard guard(lock_);
  uint64_t latest = changedAt_;
  for (const Item& item : items_) {
    if (item.nested) latest = std::max(latest, item.nested->latestChange());
  }
  return latest;
}

bool CRefPack::refreshForm() {
  // A locked form must stay in place, even when a nested pack has changed.
  if (split_ && dataLocks_ == 0 && latestChange() > formMadeAt_) {
    // The clock is read before serialising. If it stands at 7 and a change numbered 8 comes in
    // meanwhile, 8 is later than `formMadeAt_` and the form is made again; reading it afterwards
    // could hide that change.
    const uint64_t now = changeClock;
    form_ = OwnedHandle::copyOf(binaryForm());
    if (form_) formMadeAt_ = now;
  }
  return form_ != nullptr;
}

bool CRefPack::split() {
  // A pack without a kind has nothing to split and counts as done.
  if (split_ || kind_ == pack_type::kPack) return true;
  if (!pack_type::isContainer(kind_)) return false;

  // Items are collected aside, so damaged bytes leave `items_` and the stored form as they were.
  std::vector<Item> items;
  PackIterator stored = PackView(form_.get()).begin();
  for (; stored != std::default_sentinel; ++stored) {
    Item& item = items.emplace_back();
    item.key = kind_ == pack_type::kList ? kListItemKey : stored->key;
    const ByteSpan bytes = stored->value.bytes();
    if (pack_type::isContainer(stored->value.type())) {
      item.nested = makeObject<CRefPack>(bytes);
      item.nested->hasParent_ = true;
    } else {
      item.value.assign(bytes.begin(), bytes.end());
    }
  }
  if (stored.damaged()) return fail(Error::kBadArgument);

  items_ = std::move(items);
  split_ = true;
  // The form still matches the items, so it need not be rebuilt until something changes.
  formMadeAt_ = changedAt_;
  return true;
}

bool CRefPack::setKind(FourCC kind) {
  const Guard guard(lock_);
  // A container is split first, so its items survive the change of kind; the old form still names
  // the old kind.
  if (dataLocks_ > 0 || (pack_type::isContainer(kind_) && !split())) return false;
  kind_ = kind;
  split_ = true;
  touch();
  return true;
}

bool CRefPack::attach(ByteSpan binaryForm) {
  const Guard guard(lock_);
  // The copy comes before the old content is dropped, so a failure loses nothing.
  OwnedHandle form = OwnedHandle::copyOf(binaryForm);
  if (dataLocks_ > 0 || !form) return false;
  removeAllItems();
  form_ = std::move(form);
  kind_ = PackView(form_.get()).type();
  split_ = false;
  modified_ = false;
  // New content counts as unmodified, but ancestors must still see that their forms are stale.
  touch();
  return true;
}

// The first change decides the kind of a pack that has none: `put` makes it a record, `insert` a
// list. The caller holds `lock_`.
bool CRefPack::beginChange(FourCC kindIfNone) {
  if (dataLocks_ > 0) return false;
  return kind_ == pack_type::kPack ? setKind(kindIfNone) : split();
}

void CRefPack::endChange() {
  modified_ = true;
  touch();
}

void CRefPack::touch() { changedAt_ = ++changeClock; }

bool CRefPack::reaches(const CRefPack* other) {
  if (other == this) return true;
  const Guard guard(lock_);
  return std::ranges::any_of(items_, [&](const Item& item) { return item.nested && item.nested->reaches(other); });
}

std::optional<CRefPack::Item> CRefPack::adopt(FourCC key, IPack* pack) {
  if (!pack) return std::nullopt;
  CRefPack* const node = nodeOf(pack);
  // A free in-process pack is linked itself, so later changes by its holder show up here. The test
  // for a loop comes first because `exchange` claims the pack; of two threads claiming it, only
  // one gets false and links it. Otherwise a copy is stored.
  if (node && !node->reaches(this) && !node->hasParent_.exchange(true)) return Item{key, {}, node};

  auto copy = rpkNewFromPack(pack);
  if (!node && copy->kind_ == pack_type::kPack) copy->initRecord();
  copy->hasParent_ = true;
  return Item{key, {}, std::move(copy)};
}

void CRefPack::unlink(const Item& item) {
  if (item.nested) item.nested->hasParent_ = false;
}

// The pointer leads into `items_`: use it under `lock_` and before items are added or removed.
// Null also stands for a pack that cannot be split.
CRefPack::Item* CRefPack::findItem(FourCC key) {
  if (!split()) return nullptr;
  const auto found = std::ranges::find(items_, key, &Item::key);
  return found == items_.end() ? nullptr : &*found;
}

CRefPack::Item* CRefPack::itemAt(int32_t index) {
  return split() && index >= 0 && index < std::ssize(items_) ? &items_[index] : nullptr;
}

bool CRefPack::put(Item item) {
  const Guard guard(lock_);
  if (!beginChange(pack_type::kRecord)) {
    // `adopt` has already marked the nested pack as having a parent. Without this it could never
    // be linked elsewhere.
    unlink(item);
    return false;
  }
  // A replaced item keeps its position; a new key goes to the end.
  if (Item* old = findItem(item.key)) {
    unlink(*old);
    *old = std::move(item);
  } else {
    items_.push_back(std::move(item));
  }
  endChange();
  return true;
}

bool CRefPack::insert(int32_t index, Item item) {
  const Guard guard(lock_);
  const bool changeable = beginChange(pack_type::kList);
  // Resolved after `beginChange`, because splitting is what fills `items_`.
  if (index == kAtEnd) index = static_cast<int32_t>(items_.size());
  if (!changeable || index < 0 || index > std::ssize(items_)) {
    unlink(item);
    return false;
  }
  items_.insert(items_.begin() + index, std::move(item));
  endChange();
  return true;
}

// The item must come from `findItem` or `itemAt` under the same lock. Those have split the pack
// already, so only the data lock is tested here.
bool CRefPack::remove(Item* item) {
  if (!item || dataLocks_ > 0) return false;
  unlink(*item);
  items_.erase(items_.begin() + (item - items_.data()));
  endChange();
  return true;
}

void CRefPack::removeAllItems() {
  std::ranges::for_each(items_, unlink);
  items_.clear();
}

std::optional<CRefPack::Bytes> CRefPack::valueForm(FourCC type, const void* data, int32_t length) {
  const auto value = pack_layout::checkedBytes(data, length);
  if (!value) return std::nullopt;
  Bytes bytes;
  appendWord(bytes, type);
  bytes.insert(bytes.end(), value->begin(), value->end());
  return bytes;
}

// `length` goes in as the buffer's room and comes back as the full size: with room for 4 of 10
// bytes, 4 are copied and 10 is returned, which tells the caller that data was cut. For a
// container only type and size are given.
void CRefPack::copyValue(PackView item, FourCC* type, void* buffer, int32_t* length) {
  if (type) *type = item.type();
  if (!length) return;
  const auto size = static_cast<int32_t>(item.data().size());
  if (buffer && !pack_type::isContainer(item.type())) {
    std::copy_n(item.data().data(), std::clamp(*length, 0, size), static_cast<uint8_t*>(buffer));
  }
  *length = size;
}
