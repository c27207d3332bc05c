// Slides of presentations as assets.
#pragma once

#include "interfaces/assets/asset_access.h"

inline constexpr CLSID CLSID_SlideDeckStore = "E8439E35-9910-42BD-9A36-29167F3D3906"_guid;

/// The id stays with the slide wherever it moves, until a program that gives all of them anew saves the presentation. A
/// whole presentation has -1, and a slide that is yet to receive its content 0.
struct CSlide {
  int32_t id = 0;
  int32_t index = 0;  ///< From 1.
};

/// Answered by an asset that is one slide of a presentation, and by a presentation as a place for slides.
struct IPowerPointAssetAccess : IUnknown {
  static constexpr IID kIID = "7F2209E1-CC87-4A48-B407-FBC211C46772"_guid;

  virtual HRESULT GetSlide(CSlide* slide) = 0;
  virtual HRESULT GetPresentation(IAssetAccess** presentation) = 0;
  /// The presentation as a file, which is a temporary copy where need be. It lives as long as this asset.
  virtual HRESULT GetPresentationPath(CXString* path) = 0;
};
