// What the comments of an EPS file say about it. Comments of documents that are placed in the file do not count.
#pragma once

#include <array>

#include "plugins/sdk/postscript/ps_data.h"

enum class DCSKind : int32_t { kNone = 1, kDCS = 2, kLino = 3 };
enum class EPSColorType : int32_t { kNone = 0, kBitmap = 1, kGrey = 2, kRGB = 3, kCMYK = 4, kLab = 5 };
enum class EPSColorFlag : int32_t { kUnknown = 0, kColorPreview = 1, kColor = 2 };

struct tEPSDocInfo {
  /// Cyan, magenta, yellow, black, as files with all plates in them name these.
  using Plates = std::array<DOSEPSHeader::Section, 4>;

  double width = 0;  ///< In inches, like the height.
  double height = 0;
  /// Pixels per inch; 0 when not given.
  double horizontalResolution = 0;
  double verticalResolution = 0;
  EPSColorFlag colorFlag = EPSColorFlag::kUnknown;
  EPSColorType previewColors = EPSColorType::kNone;
  DCSKind dcsKind = DCSKind::kNone;
  std::string postScriptVersion;
  std::string epsfVersion;
  std::string creator;
  std::string copyright;
  std::vector<std::string> colors;
  std::vector<std::string> fonts;
  std::vector<std::string> files;
  std::string profileName;
  std::vector<uint8_t> profile;
  std::vector<uint8_t> photoshopResources;
  /// The whole lines that hold these resources.
  uint64_t photoshopOffset = 0;
  uint64_t photoshopLength = 0;
  uint64_t xmpOffset = 0;
  uint64_t xmpLength = 0;
  /// All of the file was looked at, and it is not cut off.
  bool isWhole = false;
  Plates plates{};
};

enum class EPSExtent { kHeader, kWholeFile };

/// False when the file is no EPS file or a block in its header is damaged. The whole file matters only for the names of
/// placed files, which some programs write at the end.
bool ParseEPSHeader(CPSData& reader, tEPSDocInfo* info, EPSExtent extent = EPSExtent::kHeader);
