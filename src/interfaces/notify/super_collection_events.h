// What a collection of several catalogs tells its listeners: the events of one catalog, each led by the ID that the
// catalog has in the collection.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

// Splits the events by subject into separate COM interfaces, so that one object can implement just
// those it needs. Record and field IDs come with their catalog's ID, so whatever a listener keeps
// about them belongs under both. The order of methods and arguments is the binary contract behind
// each IID.
class CXString;

struct INotifyClosingSC : IUnknown {
  static constexpr IID kIID = "0EB1F30E-2D6F-48FF-881F-412F0EC15743"_guid;

  virtual HRESULT hasClosed(int32_t catalogID) = 0;
};

struct INotifyDBPropertiesSC : IUnknown {
  static constexpr IID kIID = "1F7A809F-8DA0-4B7D-BB8C-2D06A292BE0B"_guid;

  virtual HRESULT nameChanged(int32_t catalogID, const CXString& name) = 0;
  virtual HRESULT writeAccessPasswordChanged(int32_t catalogID) = 0;
  virtual HRESULT catalogPropertiesChanged(int32_t catalogID) = 0;
  // A notice, not a question: there is no argument for an answer.
  virtual HRESULT isDamaged(int32_t catalogID) = 0;
  virtual HRESULT userPermsChanged(int32_t catalogID) = 0;
  virtual HRESULT accessibleHasChanged(int32_t catalogID, bool accessible) = 0;
};

struct INotifySuperCollectionRecords : IUnknown {
  static constexpr IID kIID = "DD3A482E-2C66-4916-BBAC-3E2FB1B5D4E9"_guid;

  virtual HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) = 0;
  // For example, (2, 7, 4, 0, true) says that record 7 of catalog 2 went from position 4 to 0,
  // itself unchanged.
  virtual HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition, int32_t newPosition,
                                bool moved) = 0;
  virtual HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) = 0;
  virtual HRESULT collectionChanged(int32_t catalogID, int32_t count) = 0;
};

struct INotifyTableLayoutSC : IUnknown {
  static constexpr IID kIID = "7FE8F484-8E6D-4B01-82CC-47C447065D2C"_guid;

  virtual HRESULT fieldAdded(int32_t catalogID, int32_t field) = 0;
  virtual HRESULT fieldUpdated(int32_t catalogID, int32_t field) = 0;
  virtual HRESULT fieldDeleted(int32_t catalogID, int32_t field) = 0;
};

// Carries no positions. The method names recur in `INotifySuperCollectionRecords` with other
// arguments, so a class that implements both must override both sets.
struct INotifyTableRecordsSC : IUnknown {
  static constexpr IID kIID = "19E54AE2-35AE-4E21-A7CA-9FF2146ADB06"_guid;

  virtual HRESULT recordAdded(int32_t catalogID, int32_t recordID) = 0;
  virtual HRESULT recordUpdated(int32_t catalogID, int32_t recordID) = 0;
  virtual HRESULT recordDeleted(int32_t catalogID, int32_t recordID) = 0;
};
