// A plug-in's options as a table. Their defaults are those of a plain struct, and the table says where each is stored
// and which values are sound.
//
//   struct SceneOptions {
//     bool detectCuts = true;
//     int32_t frameStep = 2;
//   };
//   constexpr OptionTable kSceneOptions(Option("B73910F7-F36D-45DE-888E-09E2C3707777"_guid, &SceneOptions::detectCuts),
//                                       Option("4828405F-DA7E-4FB3-8485-B6D0A07DC69A"_guid, &SceneOptions::frameStep,
//                                              1, 1000));
//
//   const SceneOptions chosen = kSceneOptions.load(options());
//
// Options are bool, 32-bit integers, enums and CXString.
#pragma once

#include <cstdint>
#include <limits>
#include <tuple>
#include <type_traits>

#include "base/text/cxstring.h"
#include "interfaces/options/options.h"

namespace option_values {

/// These leave `*value` alone, and report nothing, when the option has no value or cannot be read.
bool read(IOptions* options, const GUID& key, int32_t* value);
bool read(IOptions* options, const GUID& key, CXString* value);
bool write(IOptions* options, const GUID& key, int32_t value);
bool write(IOptions* options, const GUID& key, const CXString& value);

}  // namespace option_values

template <class Values, class T>
class Option {
 public:
  constexpr Option(const GUID& key, T Values::*member) : key_(key), member_(member) {}
  /// A stored value outside of these limits reads as the default.
  constexpr Option(const GUID& key, T Values::*member, int64_t least, int64_t most)
      : key_(key), member_(member), least_(least), most_(most) {}

  void load(IOptions* options, Values& values) const {
    if constexpr (std::is_same_v<T, CXString>) {
      option_values::read(options, key_, &(values.*member_));
    } else if (int32_t stored = 0; option_values::read(options, key_, &stored)) {
      const T value = static_cast<T>(stored);
      if (const auto number = static_cast<int64_t>(value); number >= least_ && number <= most_) values.*member_ = value;
    }
  }

  bool save(IOptions* options, const Values& values) const {
    if constexpr (std::is_same_v<T, CXString>) {
      return option_values::write(options, key_, values.*member_);
    } else {
      return option_values::write(options, key_, static_cast<int32_t>(values.*member_));
    }
  }

  bool isEqual(const Values& a, const Values& b) const { return a.*member_ == b.*member_; }

 private:
  static_assert(std::is_same_v<T, CXString> || sizeof(T) <= sizeof(int32_t));

  GUID key_;
  T Values::*member_;
  int64_t least_ = std::numeric_limits<int64_t>::min();
  int64_t most_ = std::numeric_limits<int64_t>::max();
};

template <class Values, class... T>
class OptionTable {
 public:
  constexpr explicit OptionTable(const Option<Values, T>&... options) : options_(options...) {}

  /// `options` may be null.
  Values load(IOptions* options) const {
    Values values;
    if (options) std::apply([&](const auto&... option) { (option.load(options, values), ...); }, options_);
    return values;
  }

  /// Stops at the first value that cannot be stored.
  bool save(IOptions* options, const Values& values) const {
    return options &&
           std::apply([&](const auto&... option) { return (option.save(options, values) && ...); }, options_);
  }

  bool areEqual(const Values& a, const Values& b) const {
    return std::apply([&](const auto&... option) { return (option.isEqual(a, b) && ...); }, options_);
  }

 private:
  std::tuple<Option<Values, T>...> options_;
};
