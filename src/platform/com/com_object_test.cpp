/*
 * Checks the reference counting and interface lookup of component classes, and the text form of
 * GUIDs. The small classes below give an interface that extends another and a derived class that
 * adds an unrelated one.
 */
#include "platform/com/com_object.h"

#include <gtest/gtest.h>

namespace {

struct IShape : IUnknown {
  static constexpr IID kIID = "11111111-0000-0000-0000-000000000001"_guid;
  virtual int corners() = 0;
};
// `Base` leads the lookup on to the id of `IShape`; without it only the newer id would be found.
struct IShape2 : IShape {
  using Base = IShape;
  static constexpr IID kIID = "11111111-0000-0000-0000-000000000002"_guid;
};
struct IPainted : IUnknown {
  static constexpr IID kIID = "11111111-0000-0000-0000-000000000003"_guid;
  virtual int colour() = 0;
};

class Square : public ComObject<IShape2> {
 public:
  explicit Square(int& destroyed) : destroyed_(destroyed) {}
  int corners() override { return 4; }

 protected:
  ~Square() override {
    // The count now stands at `kDying`, so this reference raises and lowers it without reaching
    // zero, which would delete the object twice.
    const CInterfacePtr<IShape> passing(this);
    EXPECT_FALSE(tryAddRef());
    ++destroyed_;
  }

 private:
  int& destroyed_;
};

class PaintedSquare : public ComDerived<Square, IPainted> {
 public:
  using ComDerived::ComDerived;
  int colour() override { return 7; }
};

TEST(ComObject, AnswersItsInterfacesWithOneIdentityAndDiesOnce) {
  int destroyed = 0;
  CInterfacePtr<IPainted> painted = makeObject<PaintedSquare>(destroyed);
  auto shape = painted.as<IShape>();
  ASSERT_TRUE(shape);
  EXPECT_EQ(shape->corners(), 4);
  EXPECT_EQ(shape.as<IPainted>()->colour(), 7);
  EXPECT_TRUE(isSameObject(shape, painted));

  painted = nullptr;
  // `shape` still holds the object, through another interface but the same count.
  EXPECT_EQ(destroyed, 0);
  shape = nullptr;
  EXPECT_EQ(destroyed, 1);
  EXPECT_FALSE(makeObject<Square>(destroyed).as<IPainted>());
}

TEST(Guid, ReadsItsOwnTextAndRefusesOthers) {
  EXPECT_EQ("af4b2e00-5f6a-11d2-8f20-0000c0e166dc"_guid.toString(), "{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");
  const GUID id = GUID::generate();
  EXPECT_EQ(GUID::parse(id.toString()), id);
  // Empty, braces only, an unclosed brace that leaves 37 characters, a wrong divider, and a letter
  // beyond F.
  for (const char* text : {"", "{}", "{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC", "AF4B2E00+5F6A-11D2-8F20-0000C0E166DC",
                           "AF4B2E0G-5F6A-11D2-8F20-0000C0E166DC"}) {
    EXPECT_FALSE(GUID::parse(text)) << text;
  }
}

}  // namespace
