/*
 * Runs a step by starting the test's own executable again with an option, the step's name and its
 * arguments. The constructors of the steps fill a table in both processes, so the second one finds
 * the body under the same name. Its exit status carries the outcome back to wait().
 */
#include "tests/support/second_process.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>

namespace {

constexpr std::string_view kStepOption = "--step";
constexpr int kFirstStepArgument = 3;

// Built at first use, so steps at namespace scope can register before main in whatever order they
// are constructed.
std::map<std::string, ProcessStep::Body>& steps() {
  static std::map<std::string, ProcessStep::Body> all;
  return all;
}

}  // namespace

bool StepProcess::wait() {
  if (id_ <= 0) return false;
  int status = 0;
  const pid_t ended = TEMP_FAILURE_RETRY(waitpid(id_, &status, 0));
  // Once the process is collected its number may be reused, so a later kill() must find nothing to
  // signal.
  id_ = 0;
  return ended > 0 && WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS;
}

void StepProcess::kill() {
  if (id_ <= 0) return;
  ::kill(id_, SIGKILL);
  wait();
}

ProcessStep::ProcessStep(const char* name, Body body) : name_(name) { steps().emplace(name, body); }

StepProcess ProcessStep::start(const StepArguments& arguments) const {
  StepArguments words{std::filesystem::read_symlink("/proc/self/exe"), std::string(kStepOption), name_};
  words.insert(words.end(), arguments.begin(), arguments.end());
  std::vector<char*> argv;
  for (std::string& word : words) argv.push_back(word.data());
  argv.push_back(nullptr);

  pid_t id = 0;
  EXPECT_EQ(posix_spawn(&id, argv[0], nullptr, nullptr, argv.data(), environ), 0);
  return StepProcess(id);
}

bool ProcessStep::isRequested(int argc, char** argv) { return argc >= kFirstStepArgument && argv[1] == kStepOption; }

int ProcessStep::runRequested(int argc, char** argv) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // a test that crashes leaves no step behind
  steps().at(argv[2])(StepArguments(argv + kFirstStepArgument, argv + argc));
  // Expectations that fail outside a running test are recorded in the ad hoc result.
  return testing::UnitTest::GetInstance()->ad_hoc_test_result().Failed() ? EXIT_FAILURE : EXIT_SUCCESS;
}
