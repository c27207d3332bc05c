#include "services/heap/object_heap.h"

#include <gtest/gtest.h>

namespace {

class Logged final : public CObjectHeap {
 public:
  Logged(const char* className, std::string* log) : CObjectHeap(className), log_(log) {}
  ~Logged() override { *log_ += "deleted "; }
  void reset() override { *log_ += "reset "; }
  void ClearChilds() override {
    ReleaseChild();
    *log_ += "cleared ";
  }

 private:
  std::string* log_;
};

TEST(ObjectHeap, AParentOutlivesTheClearingOfItsChildren) {
  std::string log;
  makeObject<Logged>("Parent", &log)->AddChildRef();
  EXPECT_EQ(log, "cleared deleted ");
}

TEST(ObjectHeap, StopResetsLaterObjectsOfTheClassOnce) {
  std::string early, wanted, other;
  const auto first = makeObject<Logged>("Catalog", &early);
  CObjectHeap::start();
  const auto second = makeObject<Logged>("Catalog", &wanted);
  const auto third = makeObject<Logged>("Record", &other);
  CObjectHeap::stop("Catalog");
  EXPECT_EQ(early + "|" + wanted + "|" + other, "|reset |");
  CObjectHeap::stop(nullptr);
  EXPECT_EQ(early + "|" + wanted + "|" + other, "|reset |reset ");
}

}  // namespace
