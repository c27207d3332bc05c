#include "engine/storage/btree/btree.h"

#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

constexpr uint32_t kHeaderNode = 0;
constexpr uint32_t kMagic = 0x65657254;         // "Tree"
constexpr uint32_t kPartialMagic = 0x74726150;  // "Part"
constexpr size_t kMagicAt = 0, kRootAt = 4, kRootLevelAt = 8, kCountAt = 12, kNodesUsedAt = 16, kFirstFreeAt = 20;
constexpr size_t kNotesAt = 24;

}  // namespace

BTree BTree::create(LogicalFile file) {
  file.setPages(1);
  BTree tree(file);
  Node(tree.pin(kHeaderNode, Access::kOverwrite).data()).makeBlank();
  tree.nodesUsed_ = 1;
  const Step root = tree.allocateNode();
  root.node().assign({}, 0, 0);
  tree.root_ = root.number;
  tree.writeHeader();
  return tree;
}

BTree BTree::open(LogicalFile file) {
  BTree tree(file);
  const PinnedBlock block = tree.pin(kHeaderNode, Access::kRead);
  const uint8_t* header = Node(block.data()).payload();
  tree.root_ = load<uint32_t>(header + kRootAt);
  tree.rootLevel_ = load<uint32_t>(header + kRootLevelAt);
  tree.count_ = load<uint32_t>(header + kCountAt);
  tree.nodesUsed_ = load<uint32_t>(header + kNodesUsedAt);
  tree.firstFreeNode_ = load<uint32_t>(header + kFirstFreeAt);
  for (size_t i = 0; i < tree.notes_.size(); ++i)
    tree.notes_[i] = load<uint64_t>(header + kNotesAt + i * sizeof(uint64_t));
  const auto magic = load<uint32_t>(header + kMagicAt);
  tree.isPartial_ = magic == kPartialMagic;
  require((magic == kMagic || tree.isPartial_) && tree.rootLevel_ < Node::kMaxLevel &&
              tree.nodesUsed_ <= file.size() / kBlockSize && tree.count_ <= INT32_MAX,
          Fault::kDamaged);
  return tree;
}

bool BTree::isNode(Bytes block) {
  return load<uint32_t>(block.data()) == checksum(block.subspan(sizeof(uint32_t))) && Node::isWellFormed(block.data());
}

std::optional<BTree::Notes> BTree::notesIn(Bytes block) {
  const uint8_t* header = Node(const_cast<uint8_t*>(block.data())).payload();
  if (load<uint32_t>(header + kMagicAt) != kMagic || !isNode(block)) return std::nullopt;
  Notes notes;
  for (size_t i = 0; i < notes.size(); ++i) notes[i] = load<uint64_t>(header + kNotesAt + i * sizeof(uint64_t));
  return notes;
}

void BTree::writeHeader() {
  const PinnedBlock block = pin(kHeaderNode, Access::kWrite);
  uint8_t* header = Node(block.data()).payload();
  store(header + kMagicAt, isPartial_ ? kPartialMagic : kMagic);
  store(header + kRootAt, root_);
  store(header + kRootLevelAt, rootLevel_);
  store(header + kCountAt, count_);
  store(header + kNodesUsedAt, nodesUsed_);
  store(header + kFirstFreeAt, firstFreeNode_);
  for (size_t i = 0; i < notes_.size(); ++i) store(header + kNotesAt + i * sizeof(uint64_t), notes_[i]);
}

void BTree::setNotes(const Notes& notes, bool isPartial) {
  if (notes == notes_ && isPartial == isPartial_) return;
  notes_ = notes;
  isPartial_ = isPartial;
  writeHeader();
}

PinnedBlock BTree::pin(uint32_t number, Access access) const {
  return file_.container().pin(file_.number(), number, access, &Node::isWellFormed);
}

// Levels must fall by one at each step, so a damaged tree cannot lead in circles.
PinnedBlock BTree::pinNode(uint32_t number, uint32_t level, Access access) const {
  require(number < nodesUsed_, Fault::kDamaged);
  PinnedBlock block = pin(number, access);
  require(Node(block.data()).level() == level, Fault::kDamaged);
  return block;
}

void BTree::reserve(uint32_t insertions) {
  const uint64_t needed = nodesUsed_ + uint64_t{insertions} * (rootLevel_ + 2);
  if (needed <= nodesReserved_) return;
  file_.reserve(needed * kBlockSize);
  nodesReserved_ = file_.size() / kBlockSize;
}

BTree::Step BTree::allocateNode() {
  if (firstFreeNode_ == kHeaderNode) {
    Step step{pin(nodesUsed_, Access::kOverwrite), nodesUsed_};
    ++nodesUsed_;
    return step;
  }
  require(firstFreeNode_ < nodesUsed_, Fault::kDamaged);
  Step step{pin(firstFreeNode_, Access::kWrite), firstFreeNode_};
  require(step.node().isBlank(), Fault::kDamaged);
  firstFreeNode_ = load<uint32_t>(step.node().payload());
  return step;
}

void BTree::freeNode(Step& step) {
  step.node().makeBlank();
  store(step.node().payload(), std::exchange(firstFreeNode_, step.number));
}

BTree::Path BTree::descend(Bytes key, Access access) const {
  Path path;
  uint32_t number = root_;
  for (uint32_t level = rootLevel_;; --level) {
    Step& step = path.steps[level];
    step.block = pinNode(number, level, access);
    step.number = number;
    const Node node = step.node();
    bool exact = false;
    step.index = node.lowerBound(key, exact);
    if (level == 0) {
      path.place = {path.place.position + step.index, exact};
      return path;
    }
    if (!exact && step.index > 0) --step.index;
    path.place.position += node.keysBefore(step.index);
    number = node.child(step.index).node;
  }
}

KeySet::Place BTree::find(Bytes key) const { return descend(key, Access::kRead).place; }

std::optional<Key> BTree::firstFrom(Bytes key) const {
  const Path path = descend(key, Access::kRead);
  const Step& leaf = path.steps[0];
  if (leaf.index == leaf.node().size()) return at(path.place.position);
  return Key(leaf.node().prefix()).addBytes(leaf.node().suffix(leaf.index));
}

std::optional<Key> BTree::at(uint32_t position) const {
  std::optional<Key> found;
  scan(position, 1, [&](Bytes key) { found.emplace(key); });
  return found;
}

void BTree::scan(uint32_t position, uint32_t limit, const Visitor& visit) const {
  if (position >= count_) return;
  limit = std::min(limit, count_ - position);
  scanNode(root_, rootLevel_, position, limit, visit);
  require(limit == 0, Fault::kDamaged);
}

void BTree::scanNode(uint32_t number, uint32_t level, uint32_t skip, uint32_t& limit, const Visitor& visit) const {
  const PinnedBlock block = pinNode(number, level, Access::kRead);
  const Node node(block.data());
  const uint32_t size = node.size();
  if (level == 0) {
    Key key(node.prefix());
    const size_t shared = node.prefix().size();
    for (uint32_t i = skip; i < size && limit > 0; ++i, --limit) {
      key.truncate(shared);
      visit(key.addBytes(node.suffix(i)));
    }
    return;
  }
  for (uint32_t i = 0; i < size && limit > 0; ++i) {
    const Child child = node.child(i);
    if (skip < child.keys) scanNode(child.node, level - 1, skip, limit, visit);
    skip -= std::min(skip, child.keys);
  }
}

void BTree::addToCounts(Path& path, int32_t change) {
  for (uint32_t level = 1; level <= rootLevel_; ++level) {
    const Step& step = path.steps[level];
    const Child child = step.node().child(step.index);
    step.node().setChild(step.index, {child.node, child.keys + change});
  }
  count_ += change;
}

KeySet::Place BTree::insert(Bytes key) {
  reserve(1);
  Path path = descend(key, Access::kWrite);
  if (path.place.found) return path.place;
  addToCounts(path, 1);
  insertAt(path, 0, key, {});
  writeHeader();
  return path.place;
}

void BTree::insertAt(Path& path, uint32_t level, Bytes key, Child child) {
  const Step& step = path.steps[level];
  if (step.node().tryInsert(step.index, key, child)) return;

  NodeEntries entries;
  step.node().appendTo(entries);
  entries.keys.insert(step.index, key);
  if (level > 0) entries.children.insert(entries.children.begin() + step.index, child);
  if (entries.fit(0, entries.keys.size())) return step.node().assign(entries, 0, entries.keys.size());
  split(path, entries);
}

size_t BTree::chooseSplit(const Path& path, const NodeEntries& entries) const {
  const size_t size = entries.keys.size();
  const size_t added = path.steps[entries.level].index;
  // Keys that arrive in order leave full nodes behind. Record IDs do so within each value, in the middle of the tree.
  const bool continuesRun =
      entries.level == 0 && added >= size * 3 / 4 &&
      commonPrefix(entries.keys[size / 4], entries.keys[added]) + sizeof(uint32_t) >= entries.keys[added].size();
  const bool appends = path.place.position + 1 == count_;
  const size_t preferred = appends || continuesRun ? std::min(added + 1, size - 1) : size / 2;
  if (entries.fit(0, preferred) && entries.fit(preferred, size)) return preferred;
  // Keys of very unequal sizes, or a new one that lacks the prefix of the others.
  for (size_t distance = 0; distance <= size / 2; ++distance) {
    for (const size_t at : {size / 2 - distance, size / 2 + distance}) {
      if (at > 0 && at < size && entries.fit(0, at) && entries.fit(at, size)) return at;
    }
  }
  throw StorageError(Fault::kDamaged);
}

void BTree::split(Path& path, const NodeEntries& entries) {
  const uint32_t level = entries.level;
  const size_t size = entries.keys.size();
  const size_t at = chooseSplit(path, entries);
  const Step& leftStep = path.steps[level];
  const Step rightStep = allocateNode();
  leftStep.node().assign(entries, 0, at);
  rightStep.node().assign(entries, at, size);
  const Child left{leftStep.number, entries.weight(0, at)};
  const Child right{rightStep.number, entries.weight(at, size)};

  Bytes bound = entries.keys[at];
  if (level == 0) bound = bound.first(std::min(bound.size(), commonPrefix(entries.keys[at - 1], bound) + 1));
  linkSibling(path, level, left, right, bound);
}

/// Enters what has become of the path's node on a level, and its new neighbour, into the level above.
void BTree::linkSibling(Path& path, uint32_t level, Child left, Child right, Bytes bound) {
  if (level < rootLevel_) {
    Step& parent = path.steps[level + 1];
    parent.node().setChild(parent.index++, left);
    return insertAt(path, level + 1, bound, right);
  }
  NodeEntries top{static_cast<uint8_t>(level + 1), {}, {left, right}};
  top.keys.add({});
  top.keys.add(bound);
  const Step root = allocateNode();
  root.node().assign(top, 0, top.keys.size());
  root_ = root.number;
  ++rootLevel_;
}

void BTree::insertSorted(const KeyList& keys) {
  for (size_t next = 0; next < keys.size();) {
    reserve(1);
    Path path = descend(keys[next], Access::kWrite);
    const size_t stop = fillLeaf(path, keys, next);
    if (stop > next) {
      next = stop;
    } else if (path.place.position == count_ && !path.steps[0].node().mayTake(keys[next])) {
      next = appendLeaf(path, keys, next);
    } else {
      addToCounts(path, 1);
      insertAt(path, 0, keys[next++], {});
    }
    writeHeader();
  }
}

/// The lowest key that belongs behind the path's leaf; none for the last leaf. It lies in a node of the path.
std::optional<Bytes> BTree::boundAbove(const Path& path, uint32_t rootLevel) {
  for (uint32_t level = 1; level <= rootLevel; ++level) {
    const Step& step = path.steps[level];
    if (step.index + 1 < step.node().size()) return step.node().suffix(step.index + 1);
  }
  return std::nullopt;
}

/// Puts the keys from `next` on into the path's leaf, while they belong there and fit. Returns the first one left.
size_t BTree::fillLeaf(Path& path, const KeyList& keys, size_t next) {
  const std::optional<Bytes> upperBound = boundAbove(path, rootLevel_);
  Node leaf = path.steps[0].node();
  const uint32_t sizeBefore = leaf.size();
  bool atEnd = false;
  for (const size_t first = next; next < keys.size(); ++next) {
    if (next > first && compareKeys(keys[next], keys[next - 1]) == 0) continue;
    if (next > first && upperBound && compareKeys(keys[next], *upperBound) >= 0) break;
    bool present = false;
    const uint32_t index = atEnd ? leaf.size() : leaf.lowerBound(keys[next], present);
    atEnd = index == leaf.size();
    if (!present && !leaf.tryInsert(index, keys[next])) break;
  }
  addToCounts(path, static_cast<int32_t>(leaf.size() - sizeBefore));
  return next;
}

/// The same for a new leaf at the end of the tree, behind a full one.
size_t BTree::appendLeaf(Path& path, const KeyList& keys, size_t next) {
  NodeEntries entries;
  const size_t stop = entries.addWhileFitting(keys, next);
  const auto added = static_cast<uint32_t>(entries.keys.size());
  const Step& lastStep = path.steps[0];
  const Node last = lastStep.node();
  const Key lastKey = Key(last.prefix()).addBytes(last.suffix(last.size() - 1));
  const Bytes bound = keys[next].first(std::min(keys[next].size(), commonPrefix(lastKey, keys[next]) + 1));

  const Step leaf = allocateNode();
  leaf.node().assign(entries, 0, added);
  addToCounts(path, static_cast<int32_t>(added));
  path.place.position = count_ - 1;
  linkSibling(path, 0, {lastStep.number, last.size()}, {leaf.number, added}, bound);
  return stop;
}

KeySet::Place BTree::remove(Bytes key) {
  Path path = descend(key, Access::kWrite);
  if (!path.place.found) return path.place;
  addToCounts(path, -1);
  Node leaf = path.steps[0].node();
  const bool wasSparse = leaf.isSparse();
  leaf.erase(path.steps[0].index);
  tidyAfterRemoval(path, wasSparse);
  writeHeader();
  return path.place;
}

void BTree::removeSorted(const KeyList& keys) {
  for (size_t next = 0; next < keys.size();) {
    Path path = descend(keys[next], Access::kWrite);
    const std::optional<Bytes> upperBound = boundAbove(path, rootLevel_);
    Node leaf = path.steps[0].node();
    const bool wasSparse = leaf.isSparse();
    const uint32_t sizeBefore = leaf.size();
    for (; next < keys.size() && (!upperBound || compareKeys(keys[next], *upperBound) < 0); ++next) {
      bool present = false;
      const uint32_t index = leaf.lowerBound(keys[next], present);
      if (present) leaf.erase(index);
    }
    addToCounts(path, static_cast<int32_t>(leaf.size()) - static_cast<int32_t>(sizeBefore));
    tidyAfterRemoval(path, wasSparse);
    writeHeader();
  }
}

void BTree::tidyAfterRemoval(Path& path, bool wasSparse) {
  if (rootLevel_ == 0) return;
  // A leaf whose neighbour was too full tries again now and then, not at every key.
  constexpr uint32_t kRetryInterval = 16;
  const Node leaf = path.steps[0].node();
  if (leaf.size() == 0) {
    dropEmptyNodes(path);
  } else if (leaf.isSparse() && (!wasSparse || leaf.size() % kRetryInterval == 0)) {
    mergeWithNeighbour(path);
  }
  shortenTree();
}

void BTree::dropEmptyNodes(Path& path) {
  for (uint32_t level = 0; level < rootLevel_ && path.steps[level].node().size() == 0; ++level) {
    freeNode(path.steps[level]);
    path.steps[level + 1].node().erase(path.steps[level + 1].index);
  }
}

void BTree::mergeWithNeighbour(Path& path) {
  Node parent = path.steps[1].node();
  if (parent.size() < 2) return;
  const uint32_t first = std::min(path.steps[1].index, parent.size() - 2);
  const auto stepTo = [&](uint32_t index) {
    const uint32_t number = parent.child(index).node;
    return Step{pinNode(number, 0, Access::kWrite), number};
  };
  const Step left = stepTo(first);
  Step right = stepTo(first + 1);
  NodeEntries entries;
  left.node().appendTo(entries);
  right.node().appendTo(entries);
  const size_t size = entries.keys.size();
  if (!entries.fit(0, size)) return;
  left.node().assign(entries, 0, size);
  parent.setChild(first, {left.number, entries.weight(0, size)});
  parent.erase(first + 1);
  freeNode(right);
}

void BTree::shortenTree() {
  while (rootLevel_ > 0) {
    Step root{pinNode(root_, rootLevel_, Access::kWrite), root_};
    require(root.node().size() > 0, Fault::kDamaged);
    if (root.node().size() > 1) return;
    root_ = root.node().child(0).node;
    --rootLevel_;
    freeNode(root);
  }
}

}  // namespace storage
