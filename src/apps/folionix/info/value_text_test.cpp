#include "apps/folionix/info/value_text.h"

#include <gtest/gtest.h>

namespace {

using enum BaseType;
constexpr auto kPlain = ValueInterpretation::kNone;
constexpr auto kBytes = ValueInterpretation::kDataSize;

tViewFieldInfo fieldOf(BaseType type, ValueInterpretation interpretation) {
  tViewFieldInfo field;
  field.type = type;
  field.interpretation = interpretation;
  return field;
}

TEST(ValueText, ReadsBackAsTheSameValue) {
  const std::tuple<BaseType, ValueInterpretation, FieldValue> cases[] = {
      {kInteger, kPlain, INT32_MIN},
      {kInteger, kBytes, 12'345'678},
      {kInteger, kBytes, 16 << 20},
      {kInteger, kBytes, -5},
      {kInt64, kPlain, INT64_MIN},
      {kInt64, kBytes, (int64_t{1} << 60) + 1},
      {kReal, kPlain, 0.1 + 0.2},
      {kReal, kPlain, -1.5e-300},
      {kDate, kPlain, DateValue{1'234'567'891}},
      {kDate, kPlain, DateValue{4'000'000'001}},
  };
  for (const auto& [type, interpretation, value] : cases) {
    const tViewFieldInfo field = fieldOf(type, interpretation);
    const CXString text = info::GetFieldValueString(field, value);
    EXPECT_TRUE(info::parseFieldValue(field, text) == value) << text.toUtf8();
  }
  EXPECT_EQ(info::GetFieldValueString(fieldOf(kReal, kPlain), 100'000.0), "100000");
  for (const auto& [interpretation, text] : {std::pair(info::kDateOnly, "2021-03-04"), {info::kTimeOnly, "13:14:15"}}) {
    const tViewFieldInfo field = fieldOf(kInteger, interpretation);
    const auto value = info::parseFieldValue(field, text);
    ASSERT_TRUE(value) << text;
    EXPECT_TRUE(info::parseFieldValue(field, info::GetFieldValueString(field, *value)) == value) << text;
  }
}

TEST(ValueText, RefusesWhatIsNoValueOfTheField) {
  const std::tuple<BaseType, ValueInterpretation, const char*> cases[] = {
      {kInteger, kPlain, "abc"},       {kInteger, kPlain, "2147483648"},    {kInteger, kBytes, "3 GB"},
      {kInteger, kBytes, "KB"},        {kInteger, kPlain, "1,200"},         {kInt64, kPlain, "12 345"},
      {kInt64, kPlain, "12\u202F345"}, {kInteger, kPlain, "3.5"},           {kInteger, kBytes, "1,500,000"},
      {kReal, kPlain, "1,200"},        {kReal, kPlain, "1.234,56"},         {kReal, kPlain, "nan"},
      {kDate, kPlain, "soon"},         {kInteger, info::kDateOnly, "soon"},
  };
  for (const auto& [type, interpretation, text] : cases) {
    EXPECT_FALSE(info::parseFieldValue(fieldOf(type, interpretation), text)) << text;
  }
  EXPECT_TRUE(info::parseFieldValue(fieldOf(kInteger, kPlain), " 12abc") == FieldValue(12));
  EXPECT_TRUE(info::parseFieldValue(fieldOf(kInteger, kBytes), "1,5 kb") == FieldValue(1536));
  EXPECT_TRUE(info::parseFieldValue(fieldOf(kReal, kPlain), "2,54 cm") == FieldValue(2.54));
}

}  // namespace
