// How a catalog is found again: its location as a pack, from which an object of the same class opens it.
#pragma once

#include "platform/com/unknown.h"

struct IPack;

struct IPersistence : IUnknown {
  static constexpr IID kIID = "79A9F731-D14E-11D2-A769-0000C000CDD3"_guid;
  static constexpr FourCC kClassKey = "ClID"_fcc;
  static constexpr FourCC kLocationKey = "LocS"_fcc;
  static constexpr FourCC kFileKey = "File"_fcc;

  virtual HRESULT getClassID(CLSID* id) = 0;
  virtual HRESULT saveLocation(IPack** location) = 0;
  /// Opens the catalog.
  virtual HRESULT loadLocation(IPack* location) = 0;
  virtual HRESULT isSameLocation(IPack* location, bool* same) = 0;
};
