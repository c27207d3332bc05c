// Starts and stops the base library. The thread that starts it becomes the main thread.
#pragma once

/// Sets up threads, languages, files, notifications and string lists. A further call does nothing.
bool libInit();
void libExit();

/// The name under which the base library reports errors.
const char* libGetModuleName();

/// What a program keeps for the length of `main`: the base library, the component layer, and the modules of
/// "Components" and "ServerModules". Register the product information (`updSetInfo`) first.
class Runtime {
 public:
  Runtime();
  ~Runtime();
  Runtime(const Runtime&) = delete;
  Runtime& operator=(const Runtime&) = delete;

  bool started() const { return started_; }

 private:
  bool started_;
};
