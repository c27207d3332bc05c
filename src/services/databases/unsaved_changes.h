// Catalogs that close while their last changes can't be saved, as on a full disk. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/text/cxstring.h"

struct IDatabase;

enum class SavingTrouble {
  kPassing,    ///< A later attempt may succeed.
  kFileGone,   ///< Only a copy can still save anything.
  kBrokenOff,  ///< The latest changes are lost, and others can be saved once the catalog has been opened anew.
  kForGood,    ///< The same, but another program has overwritten the file.
};

/// Saves what waits for that. Answers why it can't be saved, or nothing when all is saved. A server sees to its own.
/// `trouble` may be null.
std::optional<CXString> duSaveOrExplain(IDatabase* database, SavingTrouble* trouble = nullptr);
/// Whether the disk has broken a change off, so that the catalog takes no more of them.
bool duIsBrokenOff(IDatabase* database);

/// A free path for a copy beside the file: "Name (mark).kcf", or with a number. Empty when nobody can tell.
CXString duPathForCopy(const std::string& file, const std::string& mark);
/// Saves one of a catalog whose own file has gone while nobody can be asked about it.
bool duKeepChangesInCopy(IDatabase* database);

/// While one lives, these files close without a question: their user has agreed to lose what can't be saved.
class [[nodiscard]] LossAccepted {
 public:
  explicit LossAccepted(std::vector<CXString> paths);
  LossAccepted(const LossAccepted&) = delete;
  LossAccepted& operator=(const LossAccepted&) = delete;
  ~LossAccepted();

  static bool isFor(IDatabase* database);

 private:
  const std::vector<CXString> outer_;
};
