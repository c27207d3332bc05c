// The sets that say how records are printed. Lengths are in millimetres.
#pragma once

#include "services/sets/named_sets.h"

// Reads print settings from the pack at each call. Measures that are not stored fall back to an
// upright A4 page with margins of 20, so a set without any values prints on 210 by 297 and leaves
// 170 by 257 between the margins.
class CPrintSet final : public CPrefsSet {
 public:
  CPrintSet() : CPrefsSet("PrintSet") {}
  static bool createPrintSet(CPictaraSession* session, bool child, IPack* pack, CPrintSet** set) {
    return prefs::create(set, session, child, pack);
  }

  double getTopMargin() const { return length(kTopMargin, kDefaultMargin); }
  double getLeftMargin() const { return length(kLeftMargin, kDefaultMargin); }
  double getBottomMargin() const { return length(kBottomMargin, kDefaultMargin); }
  double getRightMargin() const { return length(kRightMargin, kDefaultMargin); }
  double getPageWidth() const { return length(kPageWidth, kA4Width); }
  double getPageHeight() const { return length(kPageHeight, kA4Height); }
  // Width and height are not swapped for landscape: with no stored size `getPageWidth` still gives
  // 210, and the caller has to apply the orientation.
  bool getLandscape() const { return prefs::flag(pack(), kOrientation); }
  // This and the simple mode are handed on as stored, with no check of their range.
  int32_t getLayoutMode() const { return prefs::number(pack(), kLayoutMode); }
  int32_t getSimpleMode() const { return prefs::number(pack(), kSimpleMode); }
  /// The record view set and the view to print with.
  CXString getSpecificRVS() const { return prefs::text(pack(), kViewSet); }
  CXString getSpecificViewMode() const { return prefs::text(pack(), kViewMode); }

 private:
  // These keys are the stored format. If one changes, sets saved earlier lose that value without
  // an error, and a measure silently becomes its default.
  static constexpr FourCC kTopMargin = "PMTp"_fcc;
  static constexpr FourCC kLeftMargin = "PMLf"_fcc;
  static constexpr FourCC kBottomMargin = "PMBt"_fcc;
  static constexpr FourCC kRightMargin = "PMRt"_fcc;
  static constexpr FourCC kPageWidth = "PgWt"_fcc;
  static constexpr FourCC kPageHeight = "PgHt"_fcc;
  static constexpr FourCC kOrientation = "POrt"_fcc;
  static constexpr FourCC kLayoutMode = "Mode"_fcc;
  static constexpr FourCC kSimpleMode = "SpMd"_fcc;
  static constexpr FourCC kViewSet = "SSpS"_fcc;
  static constexpr FourCC kViewMode = "SSpV"_fcc;
  static constexpr double kDefaultMargin = 20;
  static constexpr double kA4Width = 210;
  static constexpr double kA4Height = 297;

  // The fallback is for a missing value, not for zero: a stored margin of 0 stays 0 and does not
  // become 20.
  double length(FourCC key, double fallback) const { return prefs::value<double>(pack(), key).value_or(fallback); }
};

class CPrintSets final : public TypedSetList<CPrintSet> {
 public:
  CPrintSets() : TypedSetList("PrintSets") {}
  static bool createPrintSets(CPictaraSession* session, bool child, CPrintSets** sets) {
    return prefs::create(sets, session, child, set_kind::kPrint);
  }
};
