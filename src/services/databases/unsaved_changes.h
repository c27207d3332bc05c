// Catalogs that close while their last changes can't be saved, as on a full disk. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/text/cxstring.h"

struct IDatabase;

/// Saves what waits for that. Answers why it can't be saved, or nothing when all is saved. A server sees to its own.
/// `isFileGone`, which may be null, tells whether only a copy can still save anything.
std::optional<CXString> duSaveOrExplain(IDatabase* database, bool* isFileGone = nullptr);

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
