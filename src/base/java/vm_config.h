// What the file "JVMConfig.xml" says about the Java VM that a program hosts; "JVMServerConfig.xml" in a server. The
// user's own file comes before that of the installation.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/text/cxstring.h"

struct JavaVMConfig {
  /// As `JNI_CreateJavaVM` takes it.
  int32_t version = 0x00010004;
  /// That of the VM's library, or of the Java installation that holds it.
  std::string path = "/usr/lib/jvm/default-java";
  /// The class path comes last. Variables have their values.
  std::vector<std::string> arguments;
  bool ignoreUnrecognized = true;

  /// Where Java code starts and stops, with names as JNI has them; empty for nowhere.
  std::string startClass;
  std::string startMethod;
  std::string stopMethod;

  /// Empty when there is no file, or none that can be read.
  static std::optional<JavaVMConfig> read();

  /// That of `libjvm.so`.
  std::string libraryPath() const;
};
