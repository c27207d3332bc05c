#include "base/error/debug.h"

#include "base/error/error.h"
#include "base/pack/pack_view.h"

namespace {

constinit std::atomic<bool> debugging = false;
constinit std::atomic<bool> interaction = true;

bool canWalk(PackView pack, int depth) {
  if (depth > kMaxPackDepth) return false;
  PackIterator item = pack.begin();
  for (; item != pack.end(); ++item) {
    if (!canWalk(item->value, depth + 1)) return false;
  }
  return pack && !item.damaged();
}

}  // namespace

void dbgInit() { debugging = true; }
void dbgExit() { debugging = false; }

bool dbgDumpPack(ConstHandle pack) { return canWalk(PackView(pack), 0) || reportError(Error::kBadArgument); }

bool oerInit() {
  interaction = true;
  return true;
}

bool oerGetInteraction() { return interaction; }
bool oerSetInteraction(bool interactive) { return interaction.exchange(interactive); }
