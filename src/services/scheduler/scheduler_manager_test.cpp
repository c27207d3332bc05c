#include "services/scheduler/scheduler_manager.h"

#include "base/values/pack_access.h"
#include "services/classes_error.h"
#include "tests/support/results.h"

namespace {

constexpr FourCC kClass = "CLDt"_fcc;
constexpr FourCC kClassID = "CLUI"_fcc;
constexpr FourCC kClassName = "CLAN"_fcc;

struct EchoingHandler : CSchedulerHandler {
  bool listActivities(IPack**) override { return false; }
  bool getClassName(const GUID&, CXString*) override { return false; }
  bool getClassData(const GUID& id, const CXString& name, IPack** data) override {
    return SUCCEEDED(packs::record(kClassID, id, kClassName, name).handOut(data));
  }
};

TEST(SchedulerManager, ForwardsCompleteRequestsUntilItsOwnHandlerIsRemoved) {
  CSchedulerManager* manager = CSchedulerManager::getInstance();
  const CRefPtr<EchoingHandler> handler = new EchoingHandler;
  manager->setHandler(handler);
  manager->removeHandler(CRefPtr<EchoingHandler>(new EchoingHandler));

  const auto wanted = packs::record(kClassID, GUID::generate(), kClassName, CXString(u"Backup"));
  const auto request = packs::record(kClass, wanted);
  CInterfacePtr<IPack> reply;
  EXPECT_TRUE(manager->getActivityClassData(request, reply.out()));
  EXPECT_EQ(packs::bytes(reply), packs::bytes(wanted));
  EXPECT_FAILS(toResult(manager->getActivityClassData(newRecordPack(), reply.out())), 0);

  manager->removeHandler(handler);
  EXPECT_FAILS(toResult(manager->getActivityClassData(request, reply.out())), ClassesError::kNoHandler);
  EXPECT_TRUE(manager->listActivities(request, reply.out()) && packs::kind(reply) == pack_type::kList);
}

}  // namespace
