#include <gtest/gtest.h>

#include "cataloging/assets/asset_error.h"
#include "cataloging/workers/cataloger_job.h"

namespace {

using namespace std::chrono_literals;

TEST(CatalogerChannel, AWriteThatNobodyReadsBreaksTheChannel) {
  CCatalogerChannel channel;
  ASSERT_TRUE(channel.initialize([] { return true; }));
  EXPECT_FALSE(channel.listen(1ms));
  uerIgnoreError();
  EXPECT_FALSE(channel.sendCmd(CatalogerCommand::kIsAlive));
  EXPECT_TRUE(isPendingError(AssetError::kChannelTimedOut));
}

TEST(ProgressLine, AnAwkwardNameNeverCostsTheRecordID) {
  const CXString name = CXString(u"a\tb") + std::u16string(400, u'\u20AC');
  const std::string text = ProgressLine{.method = kAssetUpdated, .name = name, .recordID = 1234567}.format();
  EXPECT_LE(text.size(), 279u);
  const auto line = ProgressLine::parse(text);
  ASSERT_TRUE(line);
  EXPECT_EQ(line->method, kAssetUpdated);
  EXPECT_EQ(line->recordID, 1234567);
  EXPECT_TRUE(line->name.startsWith(u"a b") && line->name.endsWith(u"\u20AC"));
  EXPECT_FALSE(ProgressLine::parse("#\t12"));
}

TEST(CatalogerJob, SurvivesItsPackAndNeedsTheKeysOfItsKind) {
  const CatalogerJob job{
      .kind = CatalogerCommand::kUpdate, .logOn = {u"host", u"ann", u"secret", 3}, .recordID = 9, .force = true};
  const auto pack = job.toOptionPack();
  const auto copy = CatalogerJob::fromOptionPack(job.kind, pack);
  ASSERT_TRUE(copy);
  EXPECT_TRUE(copy->logOn == job.logOn && copy->recordID == 9 && copy->force);
  EXPECT_FALSE(CatalogerJob::fromOptionPack(CatalogerCommand::kCheckIn, pack));
  EXPECT_FALSE(CatalogerJob::fromOptionPack(job.kind, std::span(pack).first(pack.size() / 2)));
}

}  // namespace
