// What the user has chosen for text files in an asset handling set. A plain value.
#pragma once

#include <cstdint>

struct IOptions;

struct CPlainTextOptions {
  static constexpr int32_t kLargestPreview = 8192;
  static constexpr bool isPreviewSize(double size) { return size >= 1 && size <= kLargestPreview; }

  bool copyText = false;
  /// In bytes, with each run of line breaks counted as one.
  uint32_t maximumLength = 16000;
  bool dropBlankLines = false;
  int32_t previewSize = 1024;

  bool operator==(const CPlainTextOptions&) const = default;

  /// `options` may be null. What is missing keeps its default.
  static CPlainTextOptions load(IOptions* options);
  void save(IOptions* options) const;
};
