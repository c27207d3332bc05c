// How videos are recognised, and the streams and files that stand in for them.
#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/video/file_access_wrapper.h"
#include "plugins/sdk/video/mpeg_demux.h"
#include "plugins/sdk/video/mpeg_pixmap.h"
#include "plugins/sdk/video/transport_data_stream.h"
#include "plugins/sdk/video/video_kind.h"
#include "tests/support/filter_rig.h"
#include "tests/support/silent_asset.h"

namespace {

using namespace std::string_literals;

TEST(VideoFilesTest, RecognisesKindsByContentAndThenByName) {
  using enum tVideoKind;
  // Six packets of 188 bytes, each with the G that begins a transport packet.
  std::string packets(1128, 'x');
  for (size_t i = 0; i < packets.size(); i += 188) packets[i] = 'G';
  std::string gif = packets;
  // Still has a G at each packet start, as GIF8 begins with one too, so the marks alone must not
  // make it a transport stream.
  gif.replace(0, 4, "GIF8");
  const std::string video = "\0\0\x01\xB3"s;

  struct Case {
    const char* name;
    std::string content;
    tVideoKind kind;
    tVideoKind restricted;  ///< With neither AVI nor Windows Media allowed.
  };
  // The same MPEG bytes count under .avi but not under .TMP. Without its first byte the packet
  // stream is off by one and no longer recognised. When AVI is not allowed, .AVI falls to
  // QuickTime while .divx stays AVI.
  const Case cases[] = {
      {"a.TMP", video + "......", kVideoKindNone, kVideoKindNone},
      {"a.avi", video + "......", kVideoKindMpegVideo, kVideoKindMpegVideo},
      {"a", "\0\0\x01\xBA......"s, kVideoKindMpegProgram, kVideoKindMpegProgram},
      {"a", packets, kVideoKindMpegTransport, kVideoKindMpegTransport},
      {"a", packets.substr(1), kVideoKindNone, kVideoKindNone},
      {"a", gif, kVideoKindNone, kVideoKindNone},
      {"a.AVI", "RIFF....", kVideoKindAvi, kVideoKindQuickTime},
      {"a.divx", "RIFF....", kVideoKindAvi, kVideoKindAvi},
      {"a.wmv", "........", kVideoKindWindowsMedia, kVideoKindNone},
      {"a.flv", "FLV\x01....", kVideoKindMediaDetector, kVideoKindMediaDetector},
      {"a.swf", "FWS.....", kVideoKindQuickTime, kVideoKindQuickTime},
      {"a.yuv", "........", kVideoKindRawYuv, kVideoKindRawYuv},
      {"a.mp4", "....", kVideoKindNone, kVideoKindNone},
  };
  for (const auto& [name, content, kind, restricted] : cases) {
    SCOPED_TRACE(name);
    const auto asset = memoryAsset(name, bytesOf(content));
    EXPECT_EQ(DetectVideoKind(asset).kind, kind);
    EXPECT_EQ(DetectVideoKind(asset, false, false).kind, restricted);
  }
  // Behind the start code and 8 bytes of the sequence header, the code B5 of an extension tells
  // MPEG-2; the code B8 of a group does not.
  EXPECT_TRUE(DetectVideoKind(memoryAsset(u"a", bytesOf(video + "12345678\0\0\x01\xB5"s))).isMpeg2);
  EXPECT_FALSE(DetectVideoKind(memoryAsset(u"a", bytesOf(video + "12345678\0\0\x01\xB8"s))).isMpeg2);
}

TEST(VideoFilesTest, ReadsSectionsAsOneStream) {
  std::string carrier(600, '\0');
  // Offsets 100 to 109 hold 100 to 109, and offsets 500 to 519 hold 249, 250 and 0 to 17, so a
  // read from the wrong place shows.
  for (size_t i = 0; i < carrier.size(); ++i) carrier[i] = static_cast<char>(i % 251);
  const auto stream = makeObject<CTransportDataStream>(newMemoryStream(bytesOf(carrier)));
  stream->AddSection(100, 10);
  stream->AddSection(300, 0);
  stream->AddSection(500, 20);
  const std::string expected = carrier.substr(100, 10) + carrier.substr(500, 20);
  std::string read(30, '\0');
  // Starts at the beginning, inside the first section, exactly on the border, and at the last
  // byte.
  for (const size_t start : {0, 5, 10, 29}) {
    ASSERT_EQ(stream->setPosition(start), S_OK);
    // One byte more than is left must fail as a whole and leave the position alone, because the
    // next read relies on it.
    EXPECT_TRUE(FAILED(stream->read(read.data(), 31 - start)));
    ASSERT_EQ(stream->read(read.data(), 30 - start), S_OK);
    EXPECT_EQ(read.substr(0, 30 - start), expected.substr(start));
  }
  // The last read ended at 30, so this goes back to 0, and one more step back must fail.
  EXPECT_EQ(stream->move(-30), S_OK);
  EXPECT_TRUE(FAILED(stream->move(-1)));
  EXPECT_TRUE(FAILED(stream->setPosition(31)));
}

// A null stream or a failed read gives an empty text, so the comparison fails instead of the test
// crashing.
std::string contentOf(IDataStream* stream) {
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

/// A header that is longer than its packet leaves nothing, and the next packet is read as usual.
TEST(VideoFilesTest, PacketsEndWhereTheySay) {
  const std::string pack = "\0\0\1\xBA\x44"s + std::string(9, '\0');
  // Both packets say 5 bytes. The first claims 0x20 further header bytes where only 2 are left;
  // the second claims none, which leaves "ab".
  const std::string packets = "\0\0\1\xE0\0\5\x80\0\x20xx\0\0\1\xE0\0\5\x80\0\0ab"s;
  EXPECT_EQ(contentOf(DemuxProgramStream(newMemoryStream(bytesOf(pack + packets)), 1000)), "ab");

  const auto packet = [](const std::string& head, char content) {
    return head + std::string(188 - head.size(), content);
  };
  // Behind the 4 bytes of a packet's head comes the length of a field to skip. 0xFF is more than
  // the packet holds. 0xB5 is 181, and 4 + 1 + 181 = 186 leaves two bytes of 188. The third packet
  // does not begin with G and adds nothing.
  const std::string transport =
      packet("G\1\0\x30\xFF"s, 'x') + packet("G\1\0\x30\xB5"s, 'a') + packet("x\1\0\x10"s, 'x');
  EXPECT_EQ(contentOf(DemuxTransportStream(newMemoryStream(bytesOf(transport)), 1000)), "aa");
}

// Counts its deletions in an integer of the test, which has to outlive it: the count is still read
// when the object may be gone.
class TemporaryFile final : public ComDerived<SilentAsset, IWinFileAssetAccess> {
 public:
  explicit TemporaryFile(int& deletions) : deletions_(deletions) {}

  HRESULT GetPath(CXString* path) override {
    *path = u"/copy";
    return S_OK;
  }
  HRESULT SetPath(const CXString&) override { return E_FAIL; }
  HRESULT OpenDataStream(StreamMode, IDataStream** stream) override { return newMemoryStream().handOut(stream); }
  HRESULT Delete() override {
    ++deletions_;
    return S_OK;
  }

 private:
  int& deletions_;
};

TEST(VideoFilesTest, DeletesATemporaryFileWithItsLastReader) {
  int deletions = 0;
  CInterfacePtr<IAssetAccess> wrapper = CreateFileAccessWrapper(makeObject<TemporaryFile>(deletions));
  CXString path;
  EXPECT_TRUE(GetVideoFilePath(wrapper, nullptr, &path));
  EXPECT_EQ(path, CXString("/copy"));
  CInterfacePtr<IDataStream> stream;
  // The open stream has to keep the file after the wrapper is released; the deletion comes only
  // when the stream goes too.
  ASSERT_EQ(wrapper->OpenDataStream(StreamMode::kRead, stream.out()), S_OK);
  wrapper.release();
  EXPECT_EQ(deletions, 0);
  stream.release();
  EXPECT_EQ(deletions, 1);

  wrapper = CreateFileAccessWrapper(makeObject<TemporaryFile>(deletions));
  // Deleting by hand counts once, and the release behind it must not delete again: the count goes
  // from 1 to 2, not 3.
  wrapper->Delete();
  wrapper.release();
  EXPECT_EQ(deletions, 2);
  EXPECT_FALSE(CreateFileAccessWrapper(makeObject<SilentAsset>()));
}

TEST(VideoFilesTest, MakesNoFrameOfAbsurdSize) {
  // Two pixels of three bytes, all zero.
  EXPECT_EQ(ReadPixels(MakeBlackFramePixmap({2, 1})).bytes, std::vector<uint8_t>(6));
  EXPECT_FALSE(MakeBlackFramePixmap({0, 1}));
  // In 32 bits this area would wrap to 1, so a check of the wrapped product alone would let it
  // pass.
  EXPECT_FALSE(MakeBlackFramePixmap({0xFFFFFFFF, 0xFFFFFFFF}));
  uint32_t side = 0;
  // A pixmap that was never given a picture has no dimensions to tell.
  EXPECT_TRUE(FAILED(makeObject<CMPEGPixmap>()->getDimensions(&side, &side, &side)));
  uerIgnoreError();
}

}  // namespace
