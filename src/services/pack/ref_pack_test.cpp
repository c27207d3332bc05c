/*
 * Checks that in-process packs behave like the component packs and stay consistent under sharing,
 * damage and threads. The main test drives both kinds with the same random changes and compares
 * their bytes; the others build small trees, change a nested pack directly and look at the root,
 * or read on one thread while another writes.
 */
#include "services/pack/ref_pack.h"

#include <random>
#include <thread>

#include "base/values/pack_access.h"
#include "tests/support/results.h"

namespace {

constexpr FourCC kA = "AAAA"_fcc;
constexpr FourCC kB = "BBBB"_fcc;

bool isModified(IPack* pack) {
  bool modified = false;
  queryInterface<IRefPack>(pack)->isModified(&modified);
  return modified;
}

// Makes one random change, or none at depth 3. Plain values use keys 1 to 6, the list uses 99 and
// nested records use `kA` and the key after it, so a container is never looked up under a plain
// value's key. The draws depend only on the generator and the record's content, which keeps two
// equal packs in step.
void changeAtRandom(IPack* record, std::mt19937& random, int depth = 0) {
  const FourCC key = random() % 6 + 1;
  const FourCC nestedKey = kA + random() % 2;
  const std::string bytes(random() % 9, static_cast<char>(random()));
  const uint32_t choice = random() % 7;
  const auto rewrite = [&](FourCC itemKey, const auto& value) {
    // The component pack moves an item whose length changes, so both are made to append.
    if (packs::has(record, itemKey)) record->recDeleteItem(itemKey);
    EXPECT_TRUE(packs::put(record, itemKey, value));
  };
  if (choice == 0) {
    rewrite(key, static_cast<int32_t>(random()));
  } else if (choice == 1) {
    rewrite(key, bytesOf(bytes));
  } else if (choice == 2) {
    const auto list = packs::has(record, 99) ? packs::getPack(record, 99) : newListPack();
    // The position runs from 0 to the count, so appending is included. The insertion also leaves
    // at least one item for the modulo in the deletion below.
    EXPECT_OK(list->listInsertData(random() % (packs::count(list) + 1), pack_type::kByte, bytes.data(), bytes.size()));
    if (random() % 2) list->listDeleteItem(random() % packs::count(list));
    rewrite(99, list);
  } else if (choice == 3) {
    rewrite(key, CXString(std::string(bytes.size(), 'x')));
  } else if (choice == 4) {
    random() % 2 ? rewrite(key, random() % 2 == 0) : rewrite(key, random() / 3.0);
  } else if (depth < 3) {
    const auto nested = packs::has(record, nestedKey) ? packs::getPack(record, nestedKey) : newRecordPack();
    changeAtRandom(nested, random, depth + 1);
    // Deleting the old item unlinks the nested pack, so putting it back can link the same object.
    rewrite(nestedKey, nested);
  }
}

TEST(RefPack, GivesTheSameBytesAsTheComponentPack) {
  auto inProcess = rpkNewRec();
  const auto component = newRecordPack();
  // Equal seeds give both packs the same sequence. A shared generator would hand them different
  // changes.
  std::mt19937 first(7);
  std::mt19937 second(7);
  for (int step = 0; step < 2000; ++step) {
    changeAtRandom(inProcess, first);
    changeAtRandom(component, second);
    ASSERT_EQ(packs::bytes(inProcess), packs::bytes(component)) << step;
    // Carrying on with a clone also tests changes to a pack that was built from another one's
    // content.
    if (step % 100 == 0) inProcess = rpkClonePack(inProcess);
  }
}

TEST(RefPack, AncestorsSeeAChildThatWasSerialisedOrReplacedOnItsOwn) {
  const auto root = rpkClonePack(packs::record(kA, packs::record(kA, packs::record(kB, 1)), kB, 2));
  const auto leaf = packs::getPack(packs::getPack(root, kA), kA);
  EXPECT_FALSE(isModified(root));

  ASSERT_OK(leaf->recPutLong(kB, 5));
  // Serialising the leaf by itself must not use up the news of its change: the root still has to
  // report it and write the 5.
  packs::bytes(leaf);
  EXPECT_TRUE(isModified(root));
  EXPECT_EQ(packs::bytes(root), packs::bytes(packs::record(kA, packs::record(kA, packs::record(kB, 5)), kB, 2)));

  const auto list = packs::bytes(newListPack());
  // The leaf turns from a record into a list without its ancestors being told, and the root's
  // bytes must still follow.
  ASSERT_OK(leaf->setData(list.data(), list.size()));
  EXPECT_EQ(packs::bytes(root), packs::bytes(packs::record(kA, packs::record(kA, newListPack()), kB, 2)));
}

TEST(RefPack, LinksAFreePackAndCopiesItemsAndAncestors) {
  const auto parent = rpkNewRec();
  const auto child = rpkNewRec();
  // The first key links the child itself. The child then has a parent, so the second key gets a
  // copy.
  ASSERT_TRUE(packs::put(parent, kA, child, kB, child));
  // Linking the parent below its own child would close a loop, so a copy is stored. The linked
  // child under `kA` shows the new item; the earlier copy under `kB` stays empty.
  ASSERT_OK(child->recPutPack(kA, parent));
  EXPECT_EQ(packs::count(packs::getPack(parent, kA)), 1);
  EXPECT_EQ(packs::count(packs::getPack(parent, kB)), 0);
  EXPECT_NE(packs::getPack(child, kA).get(), parent.get());
}

TEST(RefPack, RefusesChangesWhileLockedAndDamagedBytes) {
  const auto pack = rpkClonePack(packs::record(kA, 1));
  double wrongType = 0;
  EXPECT_FAILS(pack->recGetDouble(kA, &wrongType), 0);
  {
    // Keeps the data locked until the end of this block; the same kind of write succeeds after it.
    const packs::LockedBytes locked(pack);
    EXPECT_FAILS(pack->recPutLong(kB, 2), 0);
    EXPECT_FAILS(pack->recDeleteItem(kA), 0);
  }
  ASSERT_OK(pack->recPutLong(kB, 2));

  const auto bytes = packs::bytes(pack);
  // The full form has 40 bytes: 8 for kind and count, 16 for each long. Cutting 6 damages the last
  // item, yet `setData` accepts it, because items are only parsed when a change needs them.
  ASSERT_OK(pack->setData(bytes.data(), bytes.size() - 6));
  EXPECT_FAILS(pack->recPutLong(kA, 3), Error::kBadArgument);
}

TEST(RefPack, LosesNoChangeMadeWhileAnAncestorIsRead) {
  constexpr int32_t kChanges = 2000;
  const auto root = rpkClonePack(packs::record(kA, packs::record(kB, 0)));
  std::jthread writer([child = packs::getPack(root, kA)] {
    for (int32_t value = 1; value <= kChanges; ++value) EXPECT_OK(child->recPutLong(kB, value));
  });
  // Serialising overlaps the writes, so a change may arrive while the root's form is being made.
  // If it were taken as already included, the last comparison would show an old value.
  for (int read = 0; read < kChanges; ++read) packs::bytes(root);
  writer.join();
  EXPECT_EQ(packs::bytes(root), packs::bytes(packs::record(kA, packs::record(kB, kChanges))));
}

TEST(RefPack, CarriesAPackThatIsTooDeepButDoesNotConvertIt) {
  constexpr uint32_t kDepth = 100'000;
  constexpr uint32_t kWord = sizeof(uint32_t);
  // Each list holds the next: its type, its count, and the length of its one item.
  std::vector<uint32_t> words;
  for (uint32_t below = kDepth; below > 0; --below) {
    // The length leaves out the nested list's type word. With `below` at 1 the inner list is type
    // and count, so 1 word remains; at 2 it has 5 words, of which 4 remain.
    words.insert(words.end(), {pack_type::kList, 1, (3 * below - 2) * kWord});
  }
  words.insert(words.end(), {pack_type::kList, 0});
  const auto size = static_cast<int32_t>(words.size() * kWord);

  const auto pack = rpkNewList();
  ASSERT_OK(pack->setData(words.data(), size));
  CInterfacePtr<IPack> inner;
  // Opens one level only; the inner pack keeps the rest as bytes, so depth costs no recursion
  // here.
  ASSERT_OK(pack->listGetPack(0, inner.out()));
  EXPECT_EQ(std::ssize(packs::bytes(rpkCopyPack(pack, pack_type::kList))), size);
  EXPECT_TRUE(FAILED(pack->swapByteOrder(true)));
  uerIgnoreError();
}

TEST(RefPack, AReaderMakesNoChangeOfAnotherThreadFail) {
  const auto pack = rpkClonePack(packs::record(kA, 0));
  // The thread is declared after the pack, so it is stopped and joined before the pack goes away,
  // even when an assertion leaves the test early.
  const std::jthread reader([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      packs::find<int32_t>(pack, kA);
      packs::count(pack);
      packs::kind(pack);
      packs::bytes(pack);
    }
  });
  for (int32_t value = 0; value < 50'000; ++value) ASSERT_OK(pack->recPutLong(kA, value));
}

}  // namespace
