// Changes one item of an input that is a pack, and leaves a sound pack. Changes of single bytes seldom do that, since
// every container holds the lengths of its items.
#include <random>

#include "base/error/error.h"
#include "base/pack/pack.h"

// Supplied by libFuzzer. It changes the bytes in place and returns their new count, which is at
// most maxSize.
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

namespace {

using Random = std::minstd_rand;

Pack mutatedValue(PackView item, Random& random) {
  constexpr size_t kMostGrowth = 64;
  std::vector<uint8_t> value(item.data().begin(), item.data().end());
  const size_t size = value.size();
  // The buffer's size is the limit for the change below. An empty value always gets 64 bytes of
  // room and others one time in four, so 10 bytes may become up to 74, or else stay within 10.
  value.resize(size == 0 || random() % 4 == 0 ? size + kMostGrowth : size);
  value.resize(LLVMFuzzerMutate(value.data(), size, value.size()));
  return Pack::of(item.type(), value);
}

// Goes down through the containers until one item is changed, then rebuilds each container on the
// way back up, so that the lengths fit again.
Pack mutated(PackView pack, Random& random) {
  if (!pack_type::isContainer(pack.type())) return mutatedValue(pack, random);
  std::vector<PackItem> items;
  for (const PackItem& item : pack) items.push_back(item);
  // An empty container gets itself as its one item, since the choice below divides by the number
  // of items.
  if (items.empty()) items.push_back({0, pack});

  const auto chosen = items.begin() + random() % items.size();
  const PackItem other = items[random() % items.size()];
  // Declared outside the switch because the items hold only views: the changed value must live
  // until the result is built from them.
  Pack changed;
  // Removing, doubling, replacing and adding an item each come up once in 16 times. The other 12
  // go on into the chosen item.
  switch (random() % 16) {
    case 0:
      items.erase(chosen);
      break;
    case 1:
      items.insert(chosen, other);
      break;
    case 2:
      chosen->value = random() % 2 == 0 ? other.value : pack;
      break;
    case 3: {
      PackItem added = other;
      LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(&added.key), sizeof added.key, sizeof added.key);
      items.push_back(added);
      break;
    }
    default:
      chosen->value = changed = mutated(chosen->value, random);
  }

  Pack result = pack.isList() ? Pack::list() : Pack::record();
  for (const auto& [key, value] : items) pack.isList() ? result.appendPack(value) : result.putPack(key, value);
  return result;
}

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
  const ErrorSilencer silence;
  Random random(seed);
  // One time in four the pack is passed over, so that plain changes of bytes, which may leave it
  // unsound, are tried as well.
  const Pack pack = random() % 4 == 0 ? Pack() : Pack::fromBytes({data, size});
  const Pack changed = pack ? mutated(pack, random) : Pack();
  // The type as read straight from the input differs from the pack's own when the input has the
  // other byte order. The result is then swapped, to keep the order that the input had.
  const bool isForeign = pack && PackView({data, size}).type() != pack.view().type();
  if (!changed || changed.bytes().size() > maxSize || (isForeign && !upkSwap(changed.get(), false))) {
    return LLVMFuzzerMutate(data, size, maxSize);
  }
  // This fits, as results above maxSize have gone to the plain mutation.
  std::ranges::copy(changed.bytes(), data);
  return changed.bytes().size();
}
