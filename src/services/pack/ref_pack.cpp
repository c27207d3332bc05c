#include "services/pack/ref_pack.h"

#include "base/values/pack_access.h"
#include "services/pack/ref_pack_object.h"

CInterfacePtr<IPack> rpkNewRec() {
  auto pack = makeObject<CRefPack>();
  pack->initRecord();
  return pack;
}

CInterfacePtr<IPack> rpkNewList() {
  auto pack = makeObject<CRefPack>();
  pack->initList();
  return pack;
}

CInterfacePtr<IPack> rpkClonePack(IPack* source) { return rpkNewFromPack(source); }

CInterfacePtr<IPack> rpkCopyPack(IPack* source, FourCC kind) {
  if (!source || !pack_type::isContainer(kind)) return nullptr;
  if (packs::count(source) == 0) return kind == pack_type::kList ? rpkNewList() : rpkNewRec();
  return packs::kind(source) == kind ? rpkClonePack(source) : nullptr;
}
