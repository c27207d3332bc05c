/*
 * Checks that a sound survives setData and getData, and that one missing item makes it unusable
 * without making it unreadable.
 */
#include "cataloging/assets/audio_field.h"

#include <gtest/gtest.h>

namespace {

TEST(AudioField, SurvivesItsStoredFormAndNeedsAllItsItems) {
  const std::vector<uint8_t> samples = {1, 2, 3, 4};
  Pack sound = Pack::record();
  sound.putLong("COMP"_fcc, sound_compression::kSignedHighFirst);
  sound.putLong("SIZE"_fcc, 16);
  sound.putLong("CHAN"_fcc, 2);
  sound.putLong("MSEC"_fcc, 5);
  sound.putBytes("DATA"_fcc, samples);
  CAudioField field;
  audioInfo info;
  ASSERT_TRUE(field.setData(sound.bytes()));
  // RATE is still missing here.
  EXPECT_FALSE(field.getInfo(&info) || field.startPlaying());

  sound.putLong("RATE"_fcc, 8000 << 16);
  CAudioField copy;
  ASSERT_TRUE(field.setData(sound.bytes()) && copy.setData(field.getData()) && copy.getInfo(&info));
  // Two channels of 2 bytes each.
  EXPECT_EQ(info.bytesPerFrame, 4);
  // One byte short of the sound, to see it cut off.
  std::vector<uint8_t> start(3);
  EXPECT_TRUE(copy.getSampleData(start));
  EXPECT_EQ(start, (std::vector<uint8_t>{1, 2, 3}));
  // Bare samples are no pack, so the earlier sound must remain.
  EXPECT_FALSE(copy.setData(samples));
  EXPECT_EQ(copy.getSampleDataSize(), samples.size());
}

}  // namespace
