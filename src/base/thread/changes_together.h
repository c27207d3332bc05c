// A command that changes many records of a server, each for itself, needs the answer to one change for none of the
// others. So they wait here for each other, and then travel together.
//
//   ChangesTogether together;
//   for (size_t step = 0; step < records.size(); ++step) {
//     together.beginStep(step);
//     change(records[step]);  // succeeds for now
//   }
//   together.finish();
//   for (const auto& [step, error] : together.takeFailures()) tell(records[step], error);
//
// Whatever else the thread asks a server for comes after them, and finds them done.
#pragma once

#include <cstdint>
#include <vector>

#include "interfaces/network/request_group.h"

struct ITarget;

class ChangesTogether {
 public:
  struct Failure {
    size_t step;
    SavedError error;
  };

  ChangesTogether();
  ChangesTogether(const ChangesTogether&) = delete;
  ChangesTogether& operator=(const ChangesTogether&) = delete;
  ~ChangesTogether();

  /// The thread's own, or null.
  static ChangesTogether* current();

  /// Later failures are told with this number.
  void beginStep(size_t step) { step_ = step; }
  /// For whoever is about to send a change to a record. False when that has to be done at once.
  bool add(ITarget* target, uint32_t timeoutMs, int32_t recordID, int32_t code, const CInterfacePtr<IPack>& request);
  /// Sends what waits, and waits for the answers.
  void finish();
  std::vector<Failure> takeFailures();

  /// While it lives, changes are made at once: for those whose outcome decides what comes next.
  class [[nodiscard]] AtOnce {
   public:
    explicit AtOnce(bool needed = true);
    AtOnce(const AtOnce&) = delete;
    AtOnce& operator=(const AtOnce&) = delete;
    ~AtOnce();

   private:
    const bool needed_;
  };

 private:
  struct Waiting {
    size_t step;
    int32_t recordID;
  };

  ChangesTogether* const outer_;
  int32_t atOnce_ = 0;
  size_t step_ = 0;
  CInterfacePtr<IRequestGroup> group_;  ///< Where those that wait go.
  uint32_t timeoutMs_ = 0;
  std::vector<Waiting> waiting_;
  std::vector<GroupedRequest> requests_;  ///< One for each that waits.
  std::vector<Failure> failures_;
};
