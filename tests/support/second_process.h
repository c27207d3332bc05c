// Runs a step of a test in a second process, which has a started runtime and the same home:
//
//   const ProcessStep kReadBack("readBack", [](const StepArguments& arguments) { EXPECT_EQ(load(arguments[0]), 7); });
//   TEST(Store, SurvivesTheProcess) { ...; EXPECT_TRUE(kReadBack.run({path})); }
#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

using StepArguments = std::vector<std::string>;

/// A running step. It is killed if it still runs when the object goes.
class StepProcess {
 public:
  explicit StepProcess(pid_t id) : id_(id) {}
  ~StepProcess() { kill(); }
  StepProcess(const StepProcess&) = delete;
  StepProcess& operator=(const StepProcess&) = delete;

  pid_t id() const { return id_; }

  /// True when the step ran to its end and none of its expectations failed.
  bool wait();
  /// Ends the process as a crash would.
  void kill();

 private:
  pid_t id_;
};

/// Declare steps at namespace scope, each with a name that is unique in its test program.
class ProcessStep {
 public:
  using Body = void (*)(const StepArguments&);

  ProcessStep(const char* name, Body body);

  StepProcess start(const StepArguments& arguments = {}) const;
  bool run(const StepArguments& arguments = {}) const { return start(arguments).wait(); }

  /// For `main`: whether the command line asks for a step, and that step's exit status.
  static bool isRequested(int argc, char** argv);
  static int runRequested(int argc, char** argv);

 private:
  const char* name_;
};
