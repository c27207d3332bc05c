// A pixmap over a device-independent bitmap in a stream, which it keeps. Uncompressed rows are read as they are asked
// for; run-length coded ones are expanded once.
#pragma once

#include <array>
#include <vector>

#include "interfaces/values/data_stream.h"
#include "plugins/sdk/pixmaps/dib_header.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

struct IAssetAccess;

/// The bits of `value` under `mask`, stretched or cut to eight.
uint8_t ExpandMaskedComponent(uint32_t value, uint32_t mask);

class CBMPPixmap final : public RowPixmap {
 public:
  /// E_NOTIMPL for a compression other than those of DibCompression.
  static HRESULT CreatePixmap(IDataStream* stream, const tDIBInfo& info, IPixmap** pixmap);
  static HRESULT CreatePixmapFromAsset(IAssetAccess* asset, const tDIBInfo& info, IPixmap** pixmap);

  HRESULT Init(IDataStream* stream, const tDIBInfo& info);

 private:
  bool isRunLengthCoded() const;
  bool DecodeRLE(uint64_t streamSize);
  bool readMasks();
  bool readColorTable();
  bool readIconMask();

  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;
  void lookUpColors(const uint8_t* row, uint32_t y, uint32_t left, uint32_t count, uint8_t* target) const;
  void expandMasks(const uint8_t* row, uint32_t left, uint32_t count, uint8_t* target) const;

  CInterfacePtr<IDataStream> stream_;
  tDIBInfo info_;
  uint32_t height_ = 0;
  uint64_t rowBytes_ = 0;
  /// Every row of a run-length coded image; of any other, the one in hand.
  std::vector<uint8_t> rows_;
  /// Empty, or as long as any index needs; what the file lacks is black.
  std::vector<uint8_t> colorTable_;
  std::vector<uint8_t> iconMask_;
  std::array<uint32_t, 3> masks_{};
};
