// Reads a movie or a sound file: what it holds, and its picture at any time. An object serves one
// thread at a time; any number of them may work at once. The decoders are loaded by the first
// open(). Only the given source is ever read: references to other files are not followed.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/media/byte_source.h"
#include "platform/media/picture.h"
#include "platform/media/status.h"

namespace media {

enum class TrackKind { kVideo, kSound, kCoverArt, kText, kOther };

/// Whatever does not apply to the kind of track, or is not known, is 0.
struct Track {
  TrackKind kind = TrackKind::kOther;
  std::string codec;      ///< Short, such as "h264".
  std::string codecName;  ///< For people.
  double duration = 0;    ///< Seconds.
  int64_t bitRate = 0;    ///< Bits per second.
  Size size;              ///< As shown: upright, with square pixels.
  double frameRate = 0;
  int32_t sampleRate = 0;
  int32_t channels = 0;
  int32_t bitsPerSample = 0;
};

enum class Annotation {
  kTitle,
  kAuthor,
  kAlbum,
  kComment,
  kCopyright,
  kDirector,
  kProducer,
  kPerformers,
  kWriter,
  kSource,
  kInformation,
  kOriginalFormat,
  kRequirements,
  kSoftware,
};

struct MovieInfo {
  std::string container;
  double duration = 0;  ///< Seconds.
  int64_t bitRate = 0;
  /// Those of the main video track; empty and 0 for a sound.
  Size size;
  double frameRate = 0;
  std::vector<Track> tracks;

  /// Null when there is none of that kind.
  const Track* firstTrack(TrackKind kind) const;
};

/// A frame that can be decoded without others.
struct KeyFrame {
  double time = 0;        ///< Seconds from the movie's start.
  uint64_t position = 0;  ///< In the file.
};

/// Seconds.
struct Segment {
  double start = 0;
  double end = 0;
};

class Movie {
 public:
  /// The source must outlive the movie. The extension helps with formats that have no signature.
  static Result<std::unique_ptr<Movie>> open(ByteSource& source, std::string_view extension = {});

  virtual ~Movie() = default;

  virtual const MovieInfo& info() const = 0;
  /// What it was opened with.
  virtual ByteSource& source() const = 0;
  virtual const std::string& extension() const = 0;
  /// UTF-8; empty when the file has none.
  virtual std::string annotation(Annotation which) const = 0;
  /// The ICC profile of the main video track, or nothing.
  virtual std::vector<uint8_t> iccProfile() const = 0;

  /// The frame that shows at that time, fitted into the box. A time beyond the end gives the last.
  virtual Result<Picture> frameAt(double seconds, Size box = {}) = 0;
  /// The cover picture when the file has one; else the frame at one second, or at the middle of a
  /// shorter movie; else the first frame.
  virtual Result<Picture> poster(Size box = {}) = 0;
  /// Of the main video track. This reads the whole file, and decodes nothing.
  virtual std::vector<KeyFrame> keyFrames() = 0;
  /// When the frames of the main video track start, in the order of the file. Reads as much.
  virtual std::vector<double> frameTimes() = 0;

  /// What a player shows of it; nothing for all.
  const std::optional<Segment>& activeSegment() const { return activeSegment_; }
  void setActiveSegment(const Segment& segment) { activeSegment_ = segment; }

 private:
  std::optional<Segment> activeSegment_;
};

}  // namespace media
