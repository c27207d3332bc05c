/*
 * Pins down the edge cases of points, rectangles and regions that callers could easily assume
 * otherwise.
 */
#include <gtest/gtest.h>

#include "framework/geometry/region.h"

TEST(Geometry, ArithmeticWrapsInItsOwnWidth) {
  // 70000 - 65536 = 4464: only the low 16 bits stay.
  EXPECT_EQ(ZT_Rect(gui::Rect{70000, 0, 0, 0}).left(), 4464);
  EXPECT_EQ(ZT_LongPoint(INT32_MAX, 0) + ZT_LongPoint(1, -1), ZT_LongPoint(INT32_MIN, -1));
  EXPECT_TRUE(ZT_Size(3, 4) >= ZT_Size(5, 6));
  EXPECT_FALSE(ZT_Point(3, 4) >= ZT_Point(5, 6));
}

TEST(Geometry, EdgesBelongToARectangle) {
  ZT_Rect rect(0, 0, 10, 10);
  EXPECT_TRUE(rect.Contains(ZT_Point(10, 10)));
  EXPECT_TRUE(rect.Intersect({10, 0, 20, 10}));
  // The overlap is now (10, 0, 10, 10): no width, yet not the all-zero rectangle.
  EXPECT_FALSE(rect.IsEmpty());
  EXPECT_FALSE(rect.Intersect({11, 0, 20, 10}));
}

TEST(Geometry, OnlyAShortRectangleInsetsWhicheverWayUpItIs) {
  ZT_Rect narrow(0, 10, 20, 0);
  ZT_LongRect wide(0, 10, 20, 0);
  narrow.Inset(2, 3);
  wide.Inset(2, 3);
  // The top lies at 10 and the bottom at 0, so the short one moves them towards each other, to 7
  // and 3, and the wide one apart.
  EXPECT_EQ(narrow, ZT_Rect(2, 7, 18, 3));
  EXPECT_EQ(wide, ZT_LongRect(2, 13, 18, -3));
}

TEST(Region, CombinesShapesWithoutTheirFarEdges) {
  const ZT_Region both = ZT_Region(0, 0, 10, 10) + ZT_Region(20, 0, 30, 10);
  EXPECT_EQ(both.Bounds(), ZT_Rect(0, 0, 30, 10));
  EXPECT_FALSE(both.Contains(ZT_Point(10, 5)));
  // Overlap is enough for a rectangle; this one reaches past the square.
  EXPECT_TRUE(both.Contains(ZT_Rect(8, 8, 15, 15)));
  EXPECT_EQ(both - ZT_Region(0, 0, 10, 10), ZT_Region(0, 0, 10, 10) + ZT_Point(20, 0));
  EXPECT_EQ(ZT_Region(10, 10, 10, 50).Bounds(), ZT_ZERO_RECT);
}
