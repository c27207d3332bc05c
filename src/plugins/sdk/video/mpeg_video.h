// The headers of an MPEG-1 or MPEG-2 video stream, and its picture at a time. Only pictures that stand alone are whole:
// nothing is predicted from others. A read fails for damage, and what was decoded until then stays.
#pragma once

#include <string>

#include "plugins/sdk/video/mpeg_codes.h"
#include "plugins/sdk/video/video_planes.h"

/// What the headers of a stream tell, as far as they were read.
struct MpegSequence {
  int32_t version = 0;  ///< 1 or 2.
  uint32_t width = 0;
  uint32_t height = 0;
  double frameRate = 0;
  uint32_t bitRateValue = 0;  ///< In units of 400 bits a second; 0 when the stream does not tell.
  uint32_t chromaFormat = 1;  ///< 1 for 4:2:0, 2 for 4:2:2, 3 for 4:4:4.
  bool progressive = true;
  std::optional<uint32_t> videoFormat{};  ///< 0 component, 1 PAL, 2 NTSC, 3 SECAM, 4 MAC, 5 not told.

  uint32_t macroblockColumns() const { return wholeMacroblocks(width); }
  uint32_t macroblockRows() const {
    return progressive ? wholeMacroblocks(height) : 2 * wholeMacroblocks((height + 1) / 2);
  }
};

class CMpegVideo {
 public:
  explicit CMpegVideo(IDataStream* stream) : bits_(stream) {}

  const MpegSequence& sequence() const { return sequence_; }
  /// The texts that the encoder left, one a line, in no known encoding.
  const std::string& userData() const { return userData_; }
  VideoPlanes takePlanes() { return std::move(planes_); }

  /// Reads the first sequence header.
  bool OpenMpegStream();
  /// Seconds, by its pictures: from the start of a long stream the rest is inferred.
  double measureDuration();

  /// Decodes the picture nearest to that time, or one from the middle of a stream that ends before.
  bool DecodeMpegVideoFrame(double seconds);

 private:
  /// Where the headers lie that a picture needs.
  struct PicturePlace {
    uint64_t sequence = 0;
    std::optional<uint64_t> group{};
    uint64_t picture = 0;
  };
  struct PictureHeader {
    uint32_t type = 1;
    uint32_t structure = 3;
    std::array<std::array<uint32_t, 2>, 2> vectorCodes{};  ///< Forward and backward; across and down.
    uint32_t dcPrecision = 0;
    bool framePredictionOnly = true;
    bool concealmentVectors = false;
    bool linearScale = true;
    bool intraTable = false;
    bool alternateScan = false;

    bool isFrame() const { return structure == 3; }
  };
  struct Macroblock {
    mpeg::MacroblockType type;
    uint32_t motionType = 0;
    bool fieldTransform = false;
    uint32_t column = 0;
    uint32_t row = 0;
  };
  using Matrix = std::array<uint8_t, kBlockSamples>;  ///< Row by row.

  /// These three begin behind a start code, and read the extension that completes the header with it.
  bool ParseSequenceHeader();
  bool ParsePictureHeader();
  /// The time that it shows, in seconds.
  double ParseGopHeader();
  /// Reads the further extensions and the texts that follow a header.
  bool ParseExtensionsAndUserData();

  /// Goes to the next start code, and behind it when it is that of this extension.
  bool enterExtension(uint32_t id);
  bool ParseSequenceExtension();
  void ParseSequenceDisplayExtension();
  void ParseSequenceScalableExtension();
  void ParsePictureCodingExtension();
  void ParseQuantMatrixExtension();
  void appendUserData();
  void SetDefaultQuantMatrices();
  void loadMatrix(std::initializer_list<size_t> matrices);

  /// Walks over the headers from the start; `visit` is told the time of each picture, and stops the walk by false.
  template <class Visit>
  void walk(double wanted, Visit&& visit);
  std::optional<PicturePlace> SeekMpegPicture(double seconds);
  bool decodeAt(const PicturePlace& place);
  bool DecodePictureData();
  void doubleLines();
  bool DecodeSlice(uint32_t position);
  int32_t readAddressIncrement();
  bool DecodeMacroblock(int32_t address);
  Macroblock readMacroblockModes();
  void DecodeMotionVectors(size_t direction, uint32_t motionType);
  void decodeMotionVector(size_t direction, bool isDualPrime);
  uint32_t readPattern();
  void readScale();
  void ResetDcPredictors();
  /// The coefficients, ready for the transform.
  DctBlock readBlock(bool intra, size_t component);
  void readMean(DctBlock& block, size_t component);
  int32_t readEscapedLevel();
  int16_t dequantise(int32_t level, int32_t weight, bool intra) const;
  void storeBlock(const DctBlock& block, const Macroblock& macroblock, uint32_t index);

  StreamBits bits_;
  MpegSequence sequence_;
  bool isUpperLayer_ = false;   ///< Its pictures only add to those of another stream.
  bool isPartitioned_ = false;  ///< Another stream may hold the finest details.
  std::string userData_;
  VideoPlanes planes_;

  PictureHeader picture_;
  /// For intra blocks and others, of luminance and then of colour.
  std::array<Matrix, 4> matrices_{};
  int32_t scale_ = 0;
  uint32_t macroblocksLeft_ = 0;  ///< Slices that repeat each other would take for ever.
  std::array<int32_t, 3> dcPredictors_{};
};
