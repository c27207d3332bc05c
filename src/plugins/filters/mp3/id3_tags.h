// The ID3 tags of a sound file: the short one of version 1 at its end, and that of version 2 at its start. Once they
// are read, any number of threads may ask.
#pragma once

#include <array>

#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"
#include "plugins/filters/mp3/id3_frames.h"
#include "plugins/filters/mp3/id3_text.h"

class CID3TagUtils {
 public:
  using Text = std::optional<CXString>;
  static constexpr int32_t kAnyPicture = 255;

  /// False, and no tags, when the stream cannot be read or holds nothing else. Reports nothing.
  bool ReadTags(IDataStream* stream);

  // ---- How much of the file the tags take, with the zero bytes behind that of version 2.
  uint64_t GetID3v1Size() const;
  uint64_t GetID3v2Size() const { return startSize_; }

  // ---- From the tag of version 2, else from that of version 1.
  Text GetTitle() const;
  Text GetArtist() const;
  Text GetAlbum() const;
  Text GetYear() const;
  Text GetComment() const;
  Text GetGenre() const;

  // ---- From the tag of version 2 only
  Text GetUserURL() const;
  Text GetCopyright() const;
  Text GetComposer() const;
  Text GetTrack() const;
  Text GetEncodedBy() const;
  Text GetOriginalArtist() const;
  Text GetUserText() const;
  /// The first picture, if it is a JPEG or PNG of that type.
  CInterfacePtr<IPixmap> GetPicture(int32_t type = kAnyPicture) const;

 private:
  struct FrameNames {
    std::string_view version2;
    std::string_view later;
  };
  struct ShortField {
    size_t offset;
    size_t size;
  };
  enum class Description { kNone, kPlain, kWithLanguage };

  bool readShortTag(IDataStream* stream, uint64_t size);
  bool readFrames(IDataStream* stream, uint64_t size);
  std::optional<std::vector<uint8_t>> findFrame(FrameNames names, const Id3Frames::Test& test = {}) const;
  std::optional<std::vector<uint8_t>> findComment(FrameNames names) const;
  std::vector<CXString> frameTexts(FrameNames names, Description description = Description::kNone) const;
  Text frameText(FrameNames names, Description description = Description::kNone) const;
  Text shortText(ShortField field) const;

  /// All zero when the file has none.
  std::array<uint8_t, 128> shortTag_{};
  Id3Frames frames_;
  uint64_t startSize_ = 0;
};
