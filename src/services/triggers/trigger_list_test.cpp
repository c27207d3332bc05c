#include "services/triggers/trigger_list.h"

#include "base/values/pack_access.h"
#include "services/classes_error.h"
#include "services/triggers/trigger_manager.h"
#include "tests/support/results.h"

using namespace trigger_key;

namespace {

uint32_t install(CTriggerList& list, const CXString& owner, TriggerEvent event = TriggerEvent::kRecordAdded) {
  uint32_t key = 0;
  EXPECT_TRUE(list.installTrigger(packs::record(kOwner, owner), event, nullptr, GUID::generate(), nullptr, &key));
  return key;
}

TEST(TriggerList, OnlyOwnersAndAdministratorsChangeATrigger) {
  const auto pack = newRecordPack();
  CTriggerList ann(pack, u"ann", false);
  const uint32_t own = install(ann, u"ann");
  const uint32_t foreign = install(ann, u"bob");
  const auto trigger = packs::getPack(pack, own);

  bool removed = true;
  EXPECT_TRUE(ann.removeTrigger(foreign, &removed) && !removed);
  EXPECT_FAILS(toResult(ann.saveTrigger(foreign, trigger)), ClassesError::kForeignTrigger);
  EXPECT_TRUE(ann.saveTrigger(own, trigger));

  CInterfacePtr<IPack> visible;
  ASSERT_TRUE(ann.removeForeignTriggers() && ann.getTriggerList(visible.out()));
  EXPECT_EQ(packs::count(visible), 1);
  EXPECT_TRUE(ann.removeTrigger(trigger.get(), &removed) && removed);
  EXPECT_TRUE(CTriggerList(pack, u"root", true).removeTrigger(foreign, &removed) && removed);
}

struct RecordingHandler : CTriggerActionHandler {
  bool runAction(IPack* info, TriggerEvent, IPack*, const GUID&, IPack* data, IPack*) override {
    EXPECT_EQ(packs::kind(data), pack_type::kRecord);
    runs.push_back(*packs::get<CXString>(info, kOwner) + u" by " + *packs::get<CXString>(info, kInitiatingUser));
    return false;
  }
  bool listActions(TriggerEvent, IPack**) override { return false; }
  bool getClassName(const GUID&, CXString* name) override { return name->setFromUTF8("Mail"); }
  bool getClassData(const GUID&, const CXString&, IPack**) override { return false; }

  std::vector<CXString> runs;
};

struct AddedChecker final : CTriggerConditionChecker {
  CInterfacePtr<IPack> check(TriggerEvent event, IPack*) override {
    return event == TriggerEvent::kRecordAdded ? newRecordPack() : nullptr;
  }
};

TEST(TriggerManager, ForwardsToTheHandlerWhileItIsRegistered) {
  CTriggerManager* manager = CTriggerManager::getInstance();
  const CRefPtr<RecordingHandler> handler = new RecordingHandler;
  manager->setHandler(handler);
  CTriggerList list(newRecordPack(), u"cy", false);
  install(list, u"ann");
  install(list, u"other event", TriggerEvent::kRecordDeleted);
  install(list, u"bob");
  AddedChecker checker;
  list.process(&checker);
  EXPECT_EQ(handler->runs, (std::vector<CXString>{u"ann by cy", u"bob by cy"}));

  const auto request = packs::record("CLDt"_fcc, packs::record("CLUI"_fcc, GUID::generate()));
  CInterfacePtr<IPack> reply;
  ASSERT_TRUE(manager->getActionClassName(request, reply.out()));
  EXPECT_EQ(packs::get<CXString>(reply, "CLAN"_fcc), CXString(u"Mail"));

  manager->removeHandler(handler);
  EXPECT_FAILS(toResult(manager->getActionClassName(request, reply.out())), ClassesError::kNoHandler);
  EXPECT_TRUE(manager->listActions(request, reply.out()) && packs::kind(reply) == pack_type::kList);
}

}  // namespace
