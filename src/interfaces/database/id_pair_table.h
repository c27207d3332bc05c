// A relation table: a set of pairs of a left and a right ID. Safe to call from any thread.
#pragma once

#include <span>

#include "platform/com/unknown.h"

struct IIDList;

struct IIDPairTable : IUnknown {
  static constexpr IID kIID = "2E35EA70-513A-11D2-ABA6-008048E82F96"_guid;

  virtual HRESULT getPairCount(int32_t* count) = 0;
  virtual HRESULT addPair(int32_t left, int32_t right) = 0;
  virtual HRESULT removePair(int32_t left, int32_t right) = 0;
  /// Every pair with that ID.
  virtual HRESULT removeLeft(int32_t left) = 0;
  virtual HRESULT removeRight(int32_t right) = 0;
  virtual HRESULT getRights(int32_t left, IIDList** rights) = 0;
  virtual HRESULT getLefts(int32_t right, IIDList** lefts) = 0;
  virtual HRESULT addRights(int32_t left, IIDList* rights) = 0;
  virtual HRESULT addLefts(IIDList* lefts, int32_t right) = 0;
};

/// For queries, which collect IDs in a list of their own.
struct IIDPairTableExtension : IUnknown {
  static constexpr IID kIID = "71DCA4E1-9587-11D2-A74E-0000C000CDD3"_guid;

  virtual HRESULT addAllLefts(IIDList* list) = 0;
  virtual HRESULT subtractAllLefts(IIDList* list) = 0;
  virtual HRESULT addRightsOf(std::span<const int32_t> lefts, IIDList* list) = 0;
  virtual HRESULT addLeftsOf(std::span<const int32_t> rights, IIDList* list) = 0;
  /// Pairs are ordered by their left and then their right ID.
  virtual HRESULT getPairAt(int32_t position, int32_t* left, int32_t* right) = 0;
};
