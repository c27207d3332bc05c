// Decodes one picture of H.263 video, or of its variant in Flash video. Only pictures that stand alone are whole:
// nothing is predicted from others.
#pragma once

#include "platform/media/picture.h"
#include "plugins/sdk/video/h263_codes.h"
#include "plugins/sdk/video/video_planes.h"

/// The sizes that have numbers; empty for others.
media::Size H263PictureSize(uint32_t sourceFormat);

/// The same for Flash video, whose code the reader is at; some codes have the sides behind them.
media::Size SparkPictureSize(StreamBits& bits);

class CH263Picture {
 public:
  /// The position is that of the picture's start code.
  CH263Picture(IDataStream* stream, uint64_t position) : bits_(stream, position) {}

  bool DecodeH263Picture();
  /// False when there is no such picture. A damaged one is black from the damage on.
  bool DecodeSparkPicture();

  media::Size size() const { return size_; }
  VideoPlanes& planes() { return planes_; }

 private:
  enum class Coding { kPlain, kSpark0, kSpark1 };
  struct Slice {
    uint32_t first = 0;
    uint32_t width = 0;  ///< Of a rectangle; 0 for macroblocks that just follow each other.
  };

  bool readPictureHeader();
  bool readExtendedType();
  void readCustomSize();
  bool readSparkHeader();
  void skipFurtherInformation();
  bool startPlanes();

  bool decodeGroups();
  bool decodeSlices();
  std::optional<Slice> DecodeVideoPacketHeader(bool isFirst);
  /// Goes behind the start code of a group or slice, if one comes next.
  bool enterStartCode(bool onlyLook = false);

  bool decodeMacroblock(uint32_t address);
  void decodeVectors(h263::MacroblockType type, bool hasAnother);
  int32_t DecodeH263VectorDifference();
  DctBlock readBlock(bool intra, bool isCoded);
  h263::Coefficient readCoefficient(int32_t& level);

  uint32_t macroblockCount() const { return columns_ * rows_; }

  StreamBits bits_;
  VideoPlanes planes_;
  media::Size size_;

  Coding coding_ = Coding::kPlain;
  bool isIntra_ = true;
  bool isBidirectional_ = false;  ///< Each macroblock has one of a second picture with it.
  bool hasLongVectors_ = false;
  bool hasSlices_ = false;
  bool hasRectangles_ = false;
  bool hasSubBitstreams_ = false;
  bool isReduced_ = false;  ///< Stored at half the size.
  int32_t quantiser_ = 1;
  uint32_t columns_ = 0;
  uint32_t rows_ = 0;
};

/// The position of the picture nearest to that time among those that stand alone; 0 when there is none.
uint64_t SeekH263Picture(IDataStream* stream, double seconds);
